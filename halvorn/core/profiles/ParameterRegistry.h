#pragma once

#include <string>
#include <vector>

#include "halvorn/core/profiles/TextDataSet.h"

namespace halvorn {

class FrameworkBehaviour;

/// Other values for a component while something is the case: "Jump", "Aim", "Sliding".
struct ParameterProfile {
  std::string label;            ///< for people
  std::string name;             ///< what it is switched by
  Ref<TextAsset> textAsset;     ///< its values; the default profile may do without
  std::vector<int> suppresses;  ///< places in the list of those that don't count while it is on
  bool active = false;

  TextDataSet data;  ///< read from the text, or captured from the component
};

/// Switches the profiles of one component. Its own values, the default profile, stand last in the
/// list and are written first; those of the active profiles follow, so that the first in the list
/// wins.
class ParameterRegistry {
 public:
  /// Reads the texts of all profiles.
  explicit ParameterRegistry(FrameworkBehaviour& owner);

  /// Gives whether there is such a profile. The default one can't be switched off.
  bool SetProfileActive(std::string_view name, bool active);
  bool IsProfileActive(std::string_view name) const;
  /// Switches all off but the default one.
  void ResetToDefault();
  /// Writes the values of all that are on into the component.
  void ReloadAll();

  /// Sees to it that the default profile stands last and holds the component's present values.
  static void EnsureDefaultProfile(FrameworkBehaviour& owner);
  static bool HasDefaultProfile(const FrameworkBehaviour& owner);  ///< as its last one

 private:
  int Find(std::string_view name) const;
  bool IsSuppressed(int index) const;

  FrameworkBehaviour& owner_;
  std::vector<ParameterProfile>& profiles_;  ///< the owner's
};

}  // namespace halvorn
