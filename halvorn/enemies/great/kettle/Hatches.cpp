#include "halvorn/enemies/great/kettle/Hatches.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"

namespace halvorn {

DESCRIBE(HatchDoor, FIELDS(blocker, animator, guardedBody, openState, closeState),
         CALLS(SwitchOn, SwitchOff))
DESCRIBE(HatchCycler, FIELDS(closedTime, openTime, atOnce, hatches, shownObjects),
         CALLS(SwitchOn, SwitchOff))

void HatchDoor::SetOpen(bool open) {
  if (std::exchange(open_, open) == open) return;
  if (animator) animator->Play(open ? openState : closeState);
  if (blocker) blocker->SetEnabled(!open);
  if (guardedBody) guardedBody->invulnerable = !open;
}

void HatchCycler::Switch(bool on) {
  running_ = on;
  for (GameObject& object : Alive(shownObjects)) object.SetActive(on);
  closedPhase_ = true;
  CloseAll();
}

void HatchCycler::CloseAll() {
  for (HatchDoor& hatch : Alive(hatches)) hatch.SwitchOff();
}

/// Across from one another, and round.
void HatchCycler::OpenNext() {
  const std::size_t count = hatches.size();
  for (int i = 0; i < atOnce && count > 0; ++i)
    if (const auto hatch = hatches[(next_ + i * count / atOnce) % count]) hatch->SwitchOn();
  ++next_;
}

void HatchCycler::Update() {
  if (!running_) return;
  timer_ += Time::deltaTime;
  if (timer_ > closedTime + openTime) {
    timer_ = 0;
    closedPhase_ = true;
    CloseAll();
  } else if (timer_ > closedTime && std::exchange(closedPhase_, false)) {
    OpenNext();
  }
}

}  // namespace halvorn
