#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
class Label;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class DamageableBody;

/// A companion that floats after what it was attached to. It is never killed, only knocked out for
/// a while, and it rests while the player sits in the dock.
class RigidbodyFollower : public Behaviour {
 public:
  Ref<Animator> animator;  ///< may be none
  Ref<DamageableBody> body;
  float wakeDelay = 2, recoverDelay = 2;      ///< seconds
  float leashDistance = 3;                    ///< metres
  float awakeTurnRate = 1, idleTurnRate = 4;  ///< part of the way a second
  float maxSpeed = 1, acceleration = 1;       ///< metres a second, per second
  float colliderGraceTime = 10;               ///< seconds
  std::string soundEvent;
  Ref<Label> healthText;  ///< may be none

  void Release();  ///< it leaves its place and wakes up
  void Recall();   ///< it comes back and rests
  /// What has been far away for long passes through walls until it is back.
  void StartColliderGrace();
  bool IsAwake() const { return awake_; }

 protected:
  void Start() override;
  void Update() override;
  void FixedUpdate() override;

 private:
  void KnockDown();
  void ShowHealth();
  void Trail();
  Routine PassThroughWalls();

  Ref<Rigidbody> rigidbody_;
  Ref<Transform> anchor_;
  std::vector<Ref<Collider>> colliders_;
  RoutineHandle colliderRoutine_;
  bool awake_ = false, waitingToWake_ = false, attached_ = false;
  float timer_ = -1;  ///< game time; -1 for none
  float speed_ = 0;
  float shownHealth_ = -1;

  TYPE(RigidbodyFollower, Behaviour)
};

}  // namespace halvorn
