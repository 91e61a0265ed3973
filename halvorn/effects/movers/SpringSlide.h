#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/motion/UnitSpring.h"

namespace halvorn {

/// Lets its part shoot up to a height as if on a spring.
class SpringSlide : public Behaviour {
 public:
  float dampingRatio = 0.5f;  ///< below 1 it goes too far at first
  float frequency = 8;        ///< stiffness, radians a second
  float slideHeight = 0;      ///< metres, local
  Ref<Behaviour>
      linkedDriver;  ///< lets it swing once it is up; whoever it belongs to switches it on

  /// It is there when the time is over, wherever it swings.
  void Begin(float seconds);
  bool IsRunning() const { return remaining_ > 0; }

 protected:
  void Update() override;

 private:
  Vector3 start_, target_;
  float remaining_ = 0;  ///< seconds
  UnitSpring spring_;

  TYPE(SpringSlide, Behaviour)
};

}  // namespace halvorn
