#pragma once

#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

// Effects that move by themselves, each in one way. As part of an effect from a pool they go on
// from where they were the last time, unless that has a ChildPoseReset.

/// Begins to tumble about an axis drawn at random.
class RandomAxisSpinner : public Behaviour, public PoolHooks {
 public:
  float spinDelay = 0;   ///< seconds
  float targetRate = 0;  ///< radians a second
  float rampTime = 0;    ///< seconds until it turns as fast

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }
  void Update() override;

 private:
  float timer_ = 0;
  Vector3 axis_;

  TYPE(RandomAxisSpinner, Behaviour)
};

/// Goes back and forth, and rests at both ends. It comes from the other one first.
class PingPongMover : public Behaviour, public PoolHooks {
 public:
  Vector3 otherPoint;    ///< the one end; the other is where it stood
  float travelTime = 1;  ///< seconds for one way
  float holdTime = 0;    ///< seconds at each end
  bool useLocal = false;

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }
  void Update() override;

 private:
  Vector3 startPoint_;
  float progress_ = 0;
  bool reversed_ = false, holding_ = false;

  TYPE(PingPongMover, Behaviour)
};

/// Flies along its z axis, and finds its speed on the way.
class ForwardMover : public Behaviour, public PoolHooks {
 public:
  float startSpeed = 0, endSpeed = 0;  ///< metres a second
  float rampTime = 0;                  ///< seconds from one to the other
  float delay = 0;                     ///< seconds before that
  bool detachOnRamp = false;           ///< it leaves what it hangs on then
  std::vector<Ref<GameObject>> detachables;

  void DetachAll();

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }
  void Update() override;

 private:
  float timer_ = 0;
  bool ramping_ = false;

  TYPE(ForwardMover, Behaviour)
};

/// Turns about its z axis and beats along it.
class SpinPulse : public Behaviour {
 public:
  float spinSpeed = 0;       ///< degrees a second
  float pulseFrequency = 0;  ///< radians a second
  float pulseAmplitude = 0;  ///< of its scale

 protected:
  void Awake() override;
  void Update() override;

 private:
  Vector3 baseScale_;

  TYPE(SpinPulse, Behaviour)
};

/// Circles about where it began.
class CircleMotion : public Behaviour, public PoolHooks {
 public:
  float radius = 0;     ///< metres
  float frequency = 0;  ///< radians a second

 protected:
  void Start() override { startPosition_ = transform->Position(); }
  void OnSpawned() override { StartAgain(); }
  void Update() override;

 private:
  Vector3 startPosition_;

  TYPE(CircleMotion, Behaviour)
};

/// Finds back to where it was in its parent, however it is pushed about.
class SmoothLocalReturn : public Behaviour, public PoolHooks {
 public:
  float speed = 0;  ///< share of the way a second
  bool returnPosition = true, returnRotation = false;

 protected:
  void Start() override;
  void OnSpawned() override;
  void Update() override;

 private:
  Vector3 restPosition_;
  Quaternion restRotation_;

  TYPE(SmoothLocalReturn, Behaviour)
};

/// Flies past without end: behind the last point it comes in again, turned and grown at random.
class WrapAroundScroller : public Behaviour {
 public:
  float speed = 4000;                 ///< metres a second against the world's z axis
  float farEnd = 9150;                ///< metres before and behind the middle of the world
  int smallest = 200, largest = 800;  ///< its scale

 protected:
  void Update() override;

 private:
  TYPE(WrapAroundScroller, Behaviour)
};

}  // namespace halvorn
