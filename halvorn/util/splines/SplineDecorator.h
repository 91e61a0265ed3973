#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class BezierSpline;

/// Lines up copies of prefabs along a spline when it wakes: all items in their order, `frequency`
/// times.
class SplineDecorator : public Behaviour {
 public:
  Ref<BezierSpline> spline;
  int frequency = 1;
  bool lookForward = false;  ///< the copies face along the spline
  std::vector<Ref<Transform>> items;

 protected:
  void Awake() override;

 private:
  TYPE(SplineDecorator, Behaviour)
};

}  // namespace halvorn
