#pragma once

#include "halvorn/animation/kit/CascadedGainController.h"
#include "halvorn/animation/kit/PointConstraint.h"
#include "halvorn/animation/kit/TargetHandle.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

/// Where a thing that swings belongs below its parent: where it was put, and not where it happened
/// to be as its room fell asleep.
class RestPose {
 public:
  Vector3 position;
  Quaternion rotation = Quaternion::Identity;

  void Wake(const Transform& thing);  ///< it may have been put elsewhere as it slept
  void Sleep(const Transform& thing);

 private:
  // As it fell asleep; at first no pose that anything has.
  Vector3 lastPosition_ = Vector3::One * Mathf::kInfinity;
  Quaternion lastRotation_{0, 0, 0, 0};
};

/// Goes to its target as if on springs, by itself or by pushing its Rigidbody, unless that is
/// kinematic. Without a target it keeps to its place below its parent: a lamp that hangs, an
/// antenna.
class SpringTargetFollower : public TargetHandle {
 public:
  bool drivePosition = true, driveRotation = true;
  CascadedGainController positionGains, rotationGains;  ///< in metres; in radians

  Vector3 velocity, angularVelocity;  ///< metres and radians per second; what pushes it adds here
  Ref<Rigidbody> Body() const;        ///< that it pushes; none if it moves by itself

  void KitUpdate(float dt) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Ref<Rigidbody> body_;
  RestPose rest_;

  TYPE(SpringTargetFollower, TargetHandle)
};

/// Turns a handle towards something, as far as its neck allows. Beyond that it looks ahead again.
class LimitedLookAt : public MotionKitBehaviour {
 public:
  LimitedLookAt();

  Ref<Transform> lookTarget;
  Ref<TargetHandle> handle;    ///< none for the one beside it
  float maxStepDegrees = 20;   ///< it turns no further from its rest
  float maxAngleDegrees = 40;  ///< it follows nothing that is further aside

  void KitUpdate(float dt) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnDrawGizmos() override;

 private:
  Quaternion Rest() const;

  RestPose rest_;
  LookConstraint look_;

  TYPE(LimitedLookAt, MotionKitBehaviour)
};

/// Lags behind when its parent moves, and swings back to its place below it.
class LocalPositionSpring : public Behaviour {
 public:
  bool springEnabled = true;
  CascadedGainController gains;
  Vector3 velocity;  ///< metres per second, in the parent's space

 protected:
  void Start() override;
  void OnEnable() override;
  void Update() override {
    if (!movesInSteps_) Swing();
  }
  void FixedUpdate() override {
    if (movesInSteps_) Swing();
  }

 private:
  void Swing();

  Vector3 restLocalPosition_;
  Vector3 lastParentPosition_;
  bool movesInSteps_ = false;  ///< as its parent does; it would tremble at any other pace

  TYPE(LocalPositionSpring, Behaviour)
};

/// Keeps one thing as far from another as it was at first.
class AnchorOffsetFollower : public Behaviour {
 public:
  Ref<Transform> follower, anchor;

 protected:
  void Start() override;
  void Update() override;

 private:
  Vector3 anchorOffset_;

  TYPE(AnchorOffsetFollower, Behaviour)
};

/// Carries another thing along as it lies beside this one in the prefab.
class OffsetFollower : public MotionKitBehaviour {
 public:
  OffsetFollower() { order = 10; }

  Ref<Transform> follower;
  float release = 0;  ///< 0 keeps the offset, towards 1 it comes nearer, at 1 it is left alone
  // Recorded while the prefab is read.
  Vector3 positionOffset;
  Quaternion rotationOffset = Quaternion::Identity;

  void KitUpdate(float dt) override;

 protected:
  void OnFieldsChanged() override;

 private:
  TYPE(OffsetFollower, MotionKitBehaviour)
};

}  // namespace halvorn
