/*
 * Turns passing time into progress along a path and puts the object at the matching point. Update
 * adds the frame's share of duration, Advance settles what happens at the ends according to mode,
 * and the same lambda then serves a spline or a single curve.
 */
#include "halvorn/util/splines/SplineWalker.h"

#include "engine/base/Time.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/splines/BezierSpline.h"

namespace halvorn {

ENUM(WalkMode, Once, Loop, PingPong)
DESCRIBE(SplineWalker, FIELDS(spline, curve, duration, lookForward, mode, progress, goingForward))
AT_START(NeedsOneOf("SplineWalker", {"spline", "curve"}));

void SplineWalker::Advance(float step) {
  progress += goingForward ? step : -step;
  // In each mode, walking back past the start turns it around: -0.1 becomes 0.1, going forward.
  if (progress < 0) {
    progress = -progress;
    goingForward = true;
  } else if (progress > 1 && goingForward) {
    switch (mode) {
      case WalkMode::Once:
        progress = 1;
        break;
      case WalkMode::Loop:
        progress -= std::floor(progress);
        break;
      case WalkMode::PingPong:
        // Mirrors the overshoot so that no distance is lost: 1.1 becomes 0.9.
        progress = 2 - progress;
        goingForward = false;
        break;
    }
  }
}

void SplineWalker::Update() {
  if (duration > 0) Advance(Time::deltaTime / duration);
  const auto follow = [&](const auto& way) {
    const Vector3 position = way.GetPoint(progress);
    transform->SetPosition(position);
    if (lookForward) transform->LookAt(position + way.GetDirection(progress));
  };
  spline || !curve ? follow(*spline) : follow(*curve);
}

}  // namespace halvorn
