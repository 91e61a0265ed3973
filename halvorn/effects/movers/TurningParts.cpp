/*
 * Collects the rotators and wobbles once, when built, so later additions don't take part. Rotators
 * switch at once, while wobbles fade their weight to 0 or 1.
 */
#include "halvorn/effects/movers/TurningParts.h"

#include "halvorn/effects/movers/RotationWobble.h"
#include "halvorn/effects/movers/SimpleRotator.h"

namespace halvorn {

TurningParts::TurningParts(const Component& whole)
    : rotators_(whole.GetComponentsInChildren<SimpleRotator>()),
      wobbles_(whole.GetComponentsInChildren<RotationWobble>()) {}

void TurningParts::SetMoving(bool on) const {
  for (SimpleRotator& rotator : Alive(rotators_)) on ? rotator.Resume() : rotator.Stop();
  for (RotationWobble& wobble : Alive(wobbles_)) wobble.FadeWeight(on ? 1 : 0);
}

}  // namespace halvorn
