#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Grows and shrinks between the size that it has and another.
class ScalePingPong : public Behaviour {
 public:
  Vector3 scaleA{1, 1, 1};         ///< the other size
  float halfPeriod = 1;            ///< seconds from one to the other
  float pause = 0;                 ///< seconds that it rests there
  bool loop = true;                ///< or it stops at the other size
  bool detachWhileScaling = true;  ///< sizes are those in the world, whatever it hangs on

  void Restart();

 protected:
  void Start() override;
  void Update() override;

 private:
  void Apply(Vector3 scale);

  Vector3 scaleB_;
  bool running_ = true, pausing_ = false;
  bool toA_ = true;
  float elapsed_ = 0;

  TYPE(ScalePingPong, Behaviour)
};

/// Leaves what it hangs on after a while.
class TimedDetach : public Behaviour {
 public:
  float delay = 1;  ///< seconds

 protected:
  void Start() override;
  void Update() override;

 private:
  void Detach();

  float detachTime_ = 0;

  TYPE(TimedDetach, Behaviour)
};

}  // namespace halvorn
