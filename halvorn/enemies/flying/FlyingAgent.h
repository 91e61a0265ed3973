#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/util/FloatRange.h"

namespace engine {
class Animator;
}

namespace halvorn {

class PidRotationDriver;

enum class FlyingMode {
  Idle,        ///< hovers about its home
  ReturnHome,  ///< flies there
  Pursue,      ///< flies to where its target is, out of its sight
  Engage       ///< fights
};

/// Steers a flying machine by force: from node to node, and around whom its tracker sees.
///
/// In a fight it stays between two distances from its target, goes aside now and then, and charges
/// if it may, after a wait in which one can see it coming.
class FlyingAgent : public StunPart {
 public:
  float maxSpeed = 3;                             ///< metres a second
  float acceleration = 0.2f;                      ///< metres a second, in each step of the physics
  float engagedDrag = 1, engagedAngularDrag = 1;  ///< of its body in a fight
  float freeDrag = 0.01f, freeAngularDrag = 4;    ///< and while nobody steers it
  float probeDistance = 2;                        ///< metres; so near it goes round things

  // Where it stays in a fight. Heights are over its target; 0 is none.
  float farDistance = 1, nearDistance = 0.5f;  ///< metres
  float holdMaxHeightAbove = 0, holdMinHeightAbove = 0;
  float approachMaxHeightAbove = 0, approachMinHeightAbove = 0;  ///< when it is too far or too near
  bool altitudeLimited = false;
  FloatRange altitudeRange;  ///< in the world

  // Where it looks in a fight.
  bool faceVelocityWhenEngaged = false;  ///< otherwise at its target
  float facingBlend = 0;                 ///< 0 its way, 1 its target

  // Going aside; seconds.
  bool strafeEnabled = false;
  float strafeLift = 0.5f;  ///< how much of it goes up
  float strafeSpeedCap = 3;
  FloatRange strafeDuration{1, 3}, strafeInterval{5, 8};

  // Charging; seconds.
  bool chargesEnabled = false;
  float chargeSpeedCap = 3;
  float chargeAcceleration = 0;  ///< 0 for the usual one
  bool chargeAfterWait = false;  ///< waits before each charge; otherwise rests after it
  FloatRange chargeWait{1, 3}, chargeDuration{1, 3}, chargeCooldown{1, 3};
  bool chargeCancellable = false;                 ///< a hit throws it out of its charge
  bool chargeLocksDirection = false;              ///< who steps aside is missed
  float chargeLead = 0;                           ///< 0 to 1; of its target's way that it foresees
  std::string chargeAnimatorBool;                 ///< set while it charges; may be empty
  std::vector<Ref<GameObject>> chargeIndicators;  ///< shown while it charges

  // About its home.
  float wanderRadius = 5, wanderHeight = 2;             ///< metres, to each side
  float wanderInterval = 10, wanderIntervalJitter = 8;  ///< seconds from one place to the next

  std::vector<Ref<NavNode>> path;  ///< where it is going, the next node first
  bool ignoreObstacles = false;
  bool retargetRequested = false;
  float freeUntil = 0;  ///< game time; nobody steers it before

  FlyingMode Mode() const { return mode_; }
  bool IsWaiting() const;  ///< to charge at whom it sees, until it does
  bool IsCharging() const;
  void CancelCharge();

  /// Looks for its way anew.
  void ForceRetarget();
  void ClearRetargetRequest() { retargetRequested = false; }
  Ref<NavNode> FirstTarget() const { return path.empty() ? nullptr : path.front(); }
  /// Once it has reached its next node, it goes on to the one after it.
  void PruneMembers();
  Ref<GameObject> TrackerTarget() const;
  void FallStill() override;

 protected:
  void Awake() override;
  void OnEnable() override;
  void Start() override;
  void FixedUpdate() override;
  void Update() override;
  void OnCollisionEnter(const Collision& strike) override;
  void OnDrawGizmos() override;

 private:
  void OnHurt(float amount);
  bool IsHeld() const;
  void HideSigns();
  bool LetGo();
  void UpdateMode();
  bool GoesRound();
  bool StaysInSight() const;
  bool IsLost() const;
  void FindPath(Vector3 destination);
  bool IsPathBlocked(Vector3 from, Vector3 to) const;
  bool IsTaken(Vector3 place) const;
  Vector3 GoRound(Vector3 way, bool onPath);

  void Hover();
  void FollowPath();
  Vector3 LookPast(Vector3 way);
  Vector3 KeepInside(Vector3 way);
  void Fly(Vector3 velocity);
  void FaceVelocity();

  void Fight();
  void Face(Quaternion target);
  Vector3 KeepDistance(Vector3 ahead, float distance, float height);
  Vector3 Charge(Vector3 ahead);
  bool HasWarned();
  Vector3 WayToMeet(Vector3 way) const;
  void BeginCharge(Vector3 ahead);
  void FlyStraight();
  void Strafe(Quaternion facing, Vector3& want);

  FlyingMode mode_{}, previousMode_{};
  float modeSince_ = 0;  ///< game time
  Vector3 home_;
  std::optional<Vector3> lastInside_;  ///< where it last was in a room, without a path
  int timesLost_ = 0;                  ///< on its straight way to its target
  float goesRoundUntil_ = 0;           ///< game time
  int glimpses_ = 0;                   ///< of its target, one after the other
  float nextPathSearchAt_ = 0;         ///< this and all below in game time
  Vector3 hoverPoint_;
  float nextHoverPickAt_ = 0;

  static inline Static<float> nextTurnAt_;  ///< they charge one after the other
  float chargesArmedAt_ = 0;                ///< 0 while it hasn't thought of it
  float chargeWaitUntil_ = 0, chargeUntil_ = 0, nextChargeAllowedAt_ = 0;
  float unseenAt_ = 0;  ///< when it was last out of the player's view, once it could charge
  float patience_ = 0;  ///< seconds that it still waits for him to turn
  Vector3 chargeDirection_;
  bool hasCrashed_ = false;  ///< in its last charge
  float nextStrafePickAt_ = 0, strafeUntil_ = 0;
  Vector3 strafeVector_;  ///< as its target sees it

  Ref<TargetTracker> tracker_;
  Ref<Rigidbody> body_;
  Ref<PidRotationDriver> rotationDriver_;
  Ref<Animator> animator_;

  TYPE(FlyingAgent, StunPart)
};

}  // namespace halvorn
