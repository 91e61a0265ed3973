/*
 * Switches named profiles on and off in the parts below one scene root. Awake gathers the parts to
 * address, and Broadcast passes each change to those that are still alive. Registered activities
 * reach Broadcast through a small switch object when they start and stop, while Share counts
 * several claims on one profile and broadcasts for the first and the last of them.
 */
#include "halvorn/core/router/RootHandlerHub.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/FrameworkBehaviour.h"
#include "halvorn/core/router/TimedToggle.h"

namespace halvorn {

DESCRIBE(RootHandlerHub)

/// Follows one activity.
struct RootHandlerHub::ProfileSwitch : Tracked {
  ProfileSwitch(RootHandlerHub& hub, std::string profile) : hub(hub), profile(std::move(profile)) {}
  void TurnOn() { hub.Broadcast(profile, true); }
  void TurnOff() { hub.Broadcast(profile, false); }

  RootHandlerHub& hub;
  const std::string profile;
};

void RootHandlerHub::Awake() {
  MessageRouter::Awake();
  if (transform->Root()->GetComponentsInChildren<RootHandlerHub>(true).size() > 1)
    Log::Error("Below one scene root there is another hub; each needs a root of its own", this);
  for (const auto& part : transform->Root()->GetComponentsInChildren<FrameworkBehaviour>(true)) {
    // Looks at the direct parent only: a part below a plain object is kept, even if there is
    // another part further up.
    const auto parent = part->CachedParent();
    if (!parent || !parent->GetComponent<FrameworkBehaviour>()) components_.push_back(part);
  }
}

void RootHandlerHub::RegisterTarget(TimedToggle& toggle) {
  if (toggle.name.empty()) return Log::Error("An activity without a name switches nothing", this);
  // The delegates below get a bare pointer, so switches_ has to keep the object. Being held by
  // pointer, it stays in place when the vector grows.
  switches_.push_back(std::make_shared<ProfileSwitch>(*this, toggle.name));
  toggle.onActivated.Add(Bind<&ProfileSwitch::TurnOn>(switches_.back().get()));
  toggle.onDeactivated.Add(Bind<&ProfileSwitch::TurnOff>(switches_.back().get()));
}

void RootHandlerHub::Broadcast(std::string_view profile, bool active, bool recursive,
                               bool includeInactive) {
  // An unknown name is only reported; the broadcast goes out all the same.
  if (!IsKnown(profile)) Log::Warning(Text("No part of it has a profile named ", profile), this);
  for (FrameworkBehaviour& part : Alive(components_))
    part.SetProfileActive(profile, active, recursive, includeInactive);
}

bool RootHandlerHub::Share(std::string_view profile, bool active) {
  int& wanted = shares_[std::string(profile)];
  wanted += active ? 1 : -1;
  // With two takers the count goes 1, 2 and only the first broadcasts; as they let go it goes 1, 0
  // and only the last does. Each release must follow a claim, or the count falls below 0 and the
  // next claim doesn't reach 1.
  const bool changes = wanted == (active ? 1 : 0);
  if (changes) Broadcast(profile, active);
  return changes;
}

/// Activities may do without profiles.
bool RootHandlerHub::IsKnown(std::string_view profile) const {
  const auto isActivity = [&](const RouterMessage* message) {
    return message->name == profile && dynamic_cast<const TimedToggle*>(message);
  };
  if (std::any_of(Messages().begin(), Messages().end(), isActivity)) return true;
  for (const auto& part : transform->Root()->GetComponentsInChildren<FrameworkBehaviour>(true))
    for (const ParameterProfile& its : part->profiles)
      if (its.name == profile) return true;
  return false;
}

// Goes by the activities alone and sends "off" for the idle ones, too. The counts of Share are
// neither read nor changed.
void RootHandlerHub::ApplyToggleStates() {
  for (const RouterMessage* message : Messages())
    if (const auto* toggle = dynamic_cast<const TimedToggle*>(message))
      Broadcast(toggle->name, toggle->IsActive());
}

void RootHandlerHub::ResetParameters() {
  for (FrameworkBehaviour& part : Alive(components_)) part.ReloadParameters();
}

}  // namespace halvorn
