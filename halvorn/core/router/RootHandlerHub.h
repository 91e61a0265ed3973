#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "halvorn/core/router/MessageRouter.h"

namespace halvorn {

class FrameworkBehaviour;
class TimedToggle;

/// A router that also switches the profiles of all parts of its tree. An activity registered here
/// turns the profile of its own name on everywhere while it lasts.
///
/// A tree is what hangs on one scene root. So everything that has a hub is a root of its own, also
/// when it stands in a room: two hubs below one root would share their parts.
class RootHandlerHub : public MessageRouter {
 public:
  /// The parts that have no other part on their parent, in the order of the tree.
  const std::vector<Ref<FrameworkBehaviour>>& Components() const { return components_; }

  void RegisterTarget(TimedToggle& toggle);

  /// FrameworkBehaviour::SetProfileActive on all of them.
  void Broadcast(std::string_view profile, bool active, bool recursive = true,
                 bool includeInactive = false);
  /// The same for one of several who may want it at once: it lasts until the last one lets go.
  /// True if that has switched it.
  bool Share(std::string_view profile, bool active);
  /// Brings the profiles in line with all activities.
  void ApplyToggleStates();
  void ResetParameters();

 protected:
  void Awake() override;

 private:
  bool IsKnown(std::string_view profile) const;

  struct ProfileSwitch;
  std::vector<Ref<FrameworkBehaviour>> components_;
  std::vector<std::shared_ptr<ProfileSwitch>> switches_;
  std::map<std::string, int, std::less<>> shares_;  ///< how many want each profile

  TYPE(RootHandlerHub, MessageRouter)
};

}  // namespace halvorn
