#pragma once

#include <unordered_map>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/core/ScheduledCallbackHandle.h"

namespace engine {
class Collider;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class PlayerEventHubBase;

enum class MovingPlatformPathMode {
  PingPong,  ///< back and forth
  Loop,
  Target  ///< only when sent, by GoTo or by a player who steps on
};
enum class MovingPlatformDirection { Forward, Backward, Direct };
enum class MovingPlatformMoveMode {
  EaseCurve,
  Accelerating,
  LinearCurve,
  Approach,
  Slerp,
  ConstantSpeed
};
enum class MovingPlatformRotationMode { FollowPath, CurveAngles, LerpAngles, Spin };

/// Travels from waypoint to waypoint. Players ride on it, start it by stepping on, and are pushed
/// aside when it comes at them. Its object needs a Rigidbody and a collider.
class MovingPlatform : public Behaviour {
 public:
  Ref<GameObject> pathObject;  ///< its active children are the waypoints, in order of their names
  MovingPlatformPathMode pathMode = MovingPlatformPathMode::PingPong;
  MovingPlatformDirection direction = MovingPlatformDirection::Forward;
  MovingPlatformMoveMode moveMode = MovingPlatformMoveMode::EaseCurve;
  float moveSpeed = 0.1f;      ///< metres per step for ConstantSpeed; else how fast curves run
  int autoTargetIndex = 1000;  ///< where a player who steps on is taken; 0 for nowhere
  float returnDelay = 0;       ///< seconds until it returns to the first waypoint; 0 for never
  float startWait = 0;         ///< seconds that it rests there
  AnimationCurve easeCurve = AnimationCurve::EaseInOut(0, 0, 1, 1);
  AnimationCurve linearCurve = AnimationCurve::Linear(0, 0, 1, 1);

  MovingPlatformRotationMode rotationMode = MovingPlatformRotationMode::FollowPath;
  float rotationLerp = 0.1f;  ///< of LerpAngles, per step
  Vector3 spinPerStep;        ///< degrees, of Spin

  bool pushPlayerOut = true;  ///< of a place inside it
  bool liftPlayerOnTop = false;
  float pushFactor = 2;  ///< of the push aside

  int TargetIndex() const { return targetIndex_; }
  /// Sends a platform in Target mode on its way, once it has rested.
  void GoTo(int index);
  void ReturnToStart() { GoTo(0); }
  void GoToAutoTarget();

 protected:
  void Start() override;
  void FixedUpdate() override;
  void OnTriggerEnter(Collider& other) override;
  void OnTriggerStay(Collider& other) override;

 private:
  void TakePath();
  void UpdatePath();
  void UpdateMovement();
  void UpdateRotation();
  void UpdateSpeed();
  void AdvanceWaypoint();
  void TakeTarget();
  void SnapToTarget();
  void ScheduleReturn();
  int WrapIndex(int index) const;
  float DistanceToTarget() const;

  bool IsInReach(const Collider& other) const;
  bool TryGetPlayer(Collider& other);
  /// Whether its shape is in the way of a ball: within the box about a disc is room beside it.
  bool MeetsBall(Vector3 from, float radius, Vector3 way) const;
  bool IsBesidePlayer();
  bool HoldsPlayer();
  void PushPlayerAside();
  /// Metres below it that it will soon have come down; 0 if it doesn't.
  float ReachBelow() const;
  void ClearTheWayDown();
  void PushThingsFromBelow() const;
  void PushPlayerOut();
  void LiftPlayerOnTop();

  std::vector<Ref<Transform>> waypoints_;
  int currentIndex_ = 0;  ///< the waypoint it approaches
  int targetIndex_ = 0;   ///< where it is sent
  Vector3 targetPosition_, targetEuler_;
  Quaternion targetRotation_ = Quaternion::Identity, previousRotation_ = Quaternion::Identity;
  float segmentDistance_ = 0;  ///< of this leg when it began
  float progress_ = 0;         ///< of this leg, for the curves
  bool moving_ = false;
  float nextMoveTime_ = 0;
  ScheduledCallbackHandle return_;

  Vector3 lastPosition_, lastEuler_;
  float lastStepDistance_ = 0, lastStepAngle_ = 0;

  Ref<Rigidbody> body_;
  Ref<Collider> collider_;
  std::vector<Ref<Collider>> ownColliders_;  ///< which it has from the start
  Ref<Collider> playerCollider_;             ///< that touched it last
  Ref<PlayerEventHubBase> playerHub_;
  std::unordered_map<Ref<Collider>, Ref<PlayerEventHubBase>> players_;

  TYPE(MovingPlatform, Behaviour)
};

}  // namespace halvorn
