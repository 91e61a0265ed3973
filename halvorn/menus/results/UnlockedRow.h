#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
}

namespace halvorn {

class IconTextGroup;

/// Tells what the player has unlocked, where he won or lost it, and what his coins would buy.
class UnlockedRow : public Behaviour {
 public:
  Ref<IconTextGroup> entryPrefab;
  Ref<Transform> entryParent;
  Ref<GameObject> header;              ///< there while something is new; may be none
  Ref<GameObject> whereFound;          ///< only for weapons and gadgets; may be none
  Ref<Label> offerText;                ///< may be none
  std::vector<Ref<Label>> besideNews;  ///< lines on its right, or in its middle if nothing is new
  bool namesTogether = false;          ///< those of several things stand behind the last of them

  /// All that nobody has told him of yet, and what this great machine gives; empty for none.
  void Show(const std::string& machine = {});
  bool IsEmpty() const;  ///< there was nothing to tell

 protected:
  void Start() override;

 private:
  /// Names are those of birds and beasts, and say nothing to whoever hasn't met them.
  struct NamedThing {
    Ref<Label> label;
    std::string kind;
  };

  void Write();
  void FitEntries();
  void PlaceBeside(bool hasNews);
  static void WriteTogether(const std::vector<NamedThing>& things);
  Ref<IconTextGroup> AddEntry();
  static std::string DescribeOffer();

  std::vector<std::string> news_;  ///< discoveries that he hadn't been told of
  std::string machine_;
  float narrow_ = 0;  ///< as wide as lines beside news are

  TYPE(UnlockedRow, Behaviour)
};

}  // namespace halvorn
