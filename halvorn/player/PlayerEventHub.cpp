/*
 * On waking, each Awake here runs its base's first and then registers toggles of its own class as
 * targets; the base also sets time limits for SelectSlot and Aim.
 */
#include "halvorn/player/PlayerEventHub.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PlayerEventHubBase)
DESCRIBE(PlayerEventHub)
DESCRIBE(PlayerAbilityHub)

void PlayerEventHubBase::Awake() {
  RootHandlerHub::Awake();
  for (TimedToggle* activity : {&Jump, &Aim, &Dead, &OutOfControl}) RegisterTarget(*activity);
  SelectSlot.SetMaxActiveDuration(1);
  SelectSlot.SetCooldown(0.2f);
  Aim.SetMinActiveDuration(0.2f);
}

void PlayerAbilityHub::Awake() {
  PlayerEventHub::Awake();
  RegisterTarget(LedgeClimb);
  RegisterTarget(AirJump);
}

}  // namespace halvorn
