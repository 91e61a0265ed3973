#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class BezierSpline;
class CubicBezierCurve;

enum class WalkMode { Once, Loop, PingPong };

/// Moves its object along a spline. Each of the spline's curves takes the same time.
class SplineWalker : public Behaviour {
 public:
  Ref<BezierSpline> spline;
  Ref<CubicBezierCurve> curve;  ///< instead of a spline, where one curve will do
  float duration = 1;           ///< seconds from one end to the other; 0 stands still
  bool lookForward = false;     ///< faces where it goes
  WalkMode mode = WalkMode::Once;
  float progress = 0;  ///< 0 to 1
  bool goingForward = true;

 protected:
  void Update() override;

 private:
  void Advance(float step);

  TYPE(SplineWalker, Behaviour)
};

}  // namespace halvorn
