/*
 * Switches the targets on and counts down frame by frame; the frame that brings the countdown to
 * zero or below switches them off.
 */
#include "halvorn/util/scenery/TimedActivator.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TimedActivator, FIELDS(duration, targets), CALLS(ActivateAll, RestartTimer),
         MUST_HAVE(targets))

void TimedActivator::SetAllActive(bool active) {
  for (GameObject& target : Alive(targets)) target.SetActive(active);
}

void TimedActivator::ActivateAll() {
  RestartTimer();
  SetAllActive(true);
}

void TimedActivator::Update() {
  // Without this, a countdown that has run out would switch them off again each frame.
  if (remaining_ <= 0) return;
  remaining_ -= Time::deltaTime;
  if (remaining_ <= 0) SetAllActive(false);
}

}  // namespace halvorn
