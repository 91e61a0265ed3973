/*
 * Opens and shuts lids over things that can be hurt, singly or in timed rounds. A HatchDoor
 * changes its collider, the guarded body and its frame at once, and leaves the animation to its
 * next Update. A HatchCycler counts time while it runs and drives its doors through their SwitchOn
 * and SwitchOff.
 */
#include "halvorn/enemies/great/kettle/Hatches.h"

#include <utility>

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/combat/damage/DamageableBody.h"

namespace halvorn {

DESCRIBE(HatchDoor, FIELDS(blocker, animator, guardedBody, indicator, openState, closeState),
         CALLS(SwitchOn, SwitchOff), MUST_HAVE(guardedBody))
DESCRIBE(HatchCycler, FIELDS(closedTime, openTime, atOnce, hatches, shownObjects, guardedBody),
         CALLS(SwitchOn, SwitchOff), MUST_HAVE(hatches))

/// Once a frame: who ends may shut what the next one opens again.
void HatchDoor::Update() {
  constexpr float kBlend = 0.1f;  // seconds; it may be half-way
  if (std::exchange(shown_, open_) != open_ && animator)
    animator->CrossFade(open_ ? openState : closeState, kBlend);
}

void HatchDoor::SetOpen(bool open) {
  if (std::exchange(open_, open) == open) return;
  if (blocker) blocker->SetEnabled(!open);
  if (!guardedBody) return;
  guardedBody->invulnerable = !open;
  if (indicator) indicator->SetFramed(guardedBody->GetComponent<Renderer>(), open);
}

void HatchCycler::Switch(bool on) {
  running_ = on;
  for (GameObject& object : Alive(shownObjects)) object.SetActive(on);
  closedPhase_ = true;
  CloseAll();
}

void HatchCycler::OpenAll() {
  for (HatchDoor& hatch : Alive(hatches)) hatch.SwitchOn();
}

void HatchCycler::CloseAll() {
  for (HatchDoor& hatch : Alive(hatches)) hatch.SwitchOff();
  // Switch sets running_ before it comes here, so switching on makes the guarded body
  // invulnerable, while switching off leaves it as it is.
  if (running_ && guardedBody) guardedBody->invulnerable = true;
}

/// Across from one another, and round.
void HatchCycler::OpenNext() {
  // With six hatches and atOnce 2, i * 6 / 2 gives 0 and 3; in the next round next_ is 1 and it is
  // the turn of 1 and 4.
  const std::size_t count = hatches.size(), open = atOnce > 0 ? atOnce : count;
  for (std::size_t i = 0; i < open && count > 0; ++i)
    if (const auto hatch = hatches[(next_ + i * count / open) % count]) hatch->SwitchOn();
  ++next_;
  if (guardedBody) guardedBody->invulnerable = false;
}

void HatchCycler::Update() {
  if (!running_) return;
  timer_ += Time::deltaTime;
  // With 1.5 s shut and 3 s open, the hatches open once past 1.5 and shut once past 4.5.
  // closedPhase_ lets OpenNext run a single time in each round.
  if (timer_ > closedTime + openTime) {
    timer_ = 0;
    closedPhase_ = true;
    CloseAll();
  } else if (timer_ > closedTime && std::exchange(closedPhase_, false)) {
    OpenNext();
  }
}

}  // namespace halvorn
