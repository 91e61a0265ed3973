#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/animation/walkers/BipedWalker.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

/// Moves bones or bodies. All of them run in one pass, by `order`: after each step of physics, and
/// once a frame after the animation.
class MotionKitBehaviour : public Behaviour {
 public:
  int order = 0;
  bool runsInUpdate = false;
  bool runsInFixedUpdate = true;

  virtual void KitUpdate(float dt) = 0;
  virtual void KitFixedUpdate(float dt) { KitUpdate(dt); }

  static void Tick();
  static void FixedTick();

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  static void Run(bool fixed, float dt);
  static inline Static<std::vector<Ref<MotionKitBehaviour>>> behaviours_;  ///< by order

  TYPE(MotionKitBehaviour, Behaviour)
};

/// Bends a limb of two bones so that its end reaches a point. Both lie along z and
/// hang on this object, neither on the other.
class TwoBoneRig : public Behaviour {
 public:
  Ref<Transform> upper, lower;
  float upperLength = 1, lowerLength = 1;  ///< metres
  Vector3 bendAxis = Vector3::Up;          ///< where the knee points; never along the limb
  float kneeSpeed = 12;           ///< radians per second about the line between hip and end
  Vector3 localOffset{0, -1, 0};  ///< where its end rests, in this object's space

  float Scale() const { return transform->LossyScale().y; }  ///< of the lengths above
  float MaxDistance() const { return (upperLength + lowerLength) * Scale() * 0.99f; }
  Vector3 End() const;  ///< where the bones end now
  /// Goes on from where physics has left the bones.
  void TakePose();
  /// `upright` turns bendAxis: a body that lies on its back must not bend its knees into the
  /// ground.
  void Reach(Vector3 target, Quaternion upright, float dt);

 private:
  Vector3 knee_;  ///< away from that line

  TYPE(TwoBoneRig, Behaviour)
};

/// The hip of a leg, beside its TwoBoneRig, below a body that walks.
class SolverComponent : public Behaviour {
 public:
  float liftHeight = 0.25f, swingDuration = 0.3f, strideScale = 1;  ///< see SteppingLeg

  TYPE(SolverComponent, Behaviour)
};

/// A body that its legs carry. Whoever steers it writes the target and the speed.
class WalkerBodyComponent : public MotionKitBehaviour {
 public:
  float walkSpeed = 2;          ///< metres per second
  float standHeight = 1;        ///< see BipedWalker, as for the next ones
  float acceleration = 6;       ///< of positionController
  float riseAcceleration = 25;  ///< of heightController; below 14 one leg can't hold it
  float groundAlign = 0;
  LayerMask groundLayers = 0;
  bool carries = true;  ///< false: something else moves the body, and its legs only keep up

  /// At least a third of a second ahead, or it slows down.
  Vector3 walkerTargetPosition;
  Quaternion walkerTargetRotation = Quaternion::Identity;
  BipedWalker walker;

  /// Stands up from however it lies, within some `seconds`.
  void Rise(float seconds);
  bool IsRising() const { return walker.effort < 1; }
  void KitUpdate(float dt) override;

 protected:
  void Start() override;

 private:
  void WireLegs();
  void Tune(float length);
  void PoseLegs(float dt);

  Ref<Rigidbody> body_;
  std::vector<Ref<TwoBoneRig>> rigs_;  ///< one for each of the walker's legs
  float riseTime_ = 1;

  TYPE(WalkerBodyComponent, MotionKitBehaviour)
};

/// Holds the bodies of all bones, or leaves them to physics.
class PoseKeeper : public Behaviour {
 public:
  void EnableRagdoll() { SetKinematic(false); }
  void DisableRagdoll() { SetKinematic(true); }

 protected:
  void Start() override;

 private:
  void SetKinematic(bool kinematic);

  std::vector<Ref<Rigidbody>> bones_;  ///< all below this object's own, which is never held

  TYPE(PoseKeeper, Behaviour)
};

/// Lets a walker that has lost its balance fall limp, and get up when it has come to rest.
class WalkerFall : public MotionKitBehaviour {
 public:
  float limpTime = 1.2f;   ///< seconds at least
  float restSpeed = 0.3f;  ///< metres per second; slower than that it lies still
  float riseTime = 1.2f;   ///< seconds

  bool IsLimp() const { return limp_; }
  void GoLimp();
  void GetUp();
  void KitUpdate(float dt) override;

 protected:
  void Start() override;

 private:
  Ref<WalkerBodyComponent> walker_;
  Ref<PoseKeeper> keeper_;
  Ref<Rigidbody> body_;
  bool limp_ = false;
  float since_ = 0;  ///< seconds

  TYPE(WalkerFall, MotionKitBehaviour)
};

}  // namespace halvorn
