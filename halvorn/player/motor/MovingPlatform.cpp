/*
 * Moves a kinematic body along a row of waypoints, or spins it, and pushes players and loose
 * bodies out of its way. Each fixed step settles which waypoint is next, moves and turns the body,
 * clears what is below, and last measures how far it came; that measure drives the pushes given on
 * contact. Trigger contacts find the player, push or lift him, and may send a resting platform
 * off. currentIndex_ is the stop it heads for or rests at, targetIndex_ the one asked for in
 * Target mode.
 */
#include "halvorn/player/motor/MovingPlatform.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/weapons/ContactDamageZone.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/maths/VectorMath.h"
#include "halvorn/util/objects/TransformNameComparer.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(MovingPlatform,
         FIELDS(pathObject, pathMode, direction, moveMode, moveSpeed, autoTargetIndex, returnDelay,
                startWait, easeCurve, linearCurve, rotationMode, rotationLerp, spinPerStep,
                pushPlayerOut, liftPlayerOnTop, pushFactor),
         CALLS(GoTo, ReturnToStart, GoToAutoTarget), NEEDS(Rigidbody))
AT_START(NeedsOneOf("MovingPlatform", {"pathObject", "spinPerStep"}));
ENUM(MovingPlatformPathMode, PingPong, Loop, Target)
ENUM(MovingPlatformDirection, Forward, Backward, Direct)
ENUM(MovingPlatformMoveMode, EaseCurve, Accelerating, LinearCurve, Approach, Slerp, ConstantSpeed)
ENUM(MovingPlatformRotationMode, FollowPath, CurveAngles, LerpAngles, Spin)

void MovingPlatform::Start() {
  collider_ = GetComponentInChildren<Collider>();
  // Gathered once, inactive ones included, so entries may have died by the time IsInReach goes
  // through them.
  ownColliders_ = GetComponentsInChildren<Collider>(true);
  body_ = GetComponent<Rigidbody>();
  body_->useGravity = false;
  body_->SetKinematic(true);
  if (pathObject) TakePath();
  // Must follow TakePath, which sets the platform down on a waypoint. Measured from its old place,
  // that jump would count as one huge step and throw off whoever touches it.
  lastPosition_ = transform->Position();  // it hasn't come from anywhere
  lastEuler_ = transform->EulerAngles();
}

// Makes the active children of pathObject the stops and puts the platform on the current one.
// Inactive children are left out of the way, yet renderers and colliders are switched off for all
// of them, so the markers are neither seen nor hit.
void MovingPlatform::TakePath() {
  if (pathObject->transform->IsChildOf(*transform))
    Log::Error("Its stops move along with it, so it never gets there: set them beside it", this);
  gameObject->layer = Layer::Platform;
  for (Transform* child : pathObject->transform->Children()) {
    if (child->gameObject->activeSelf()) {
      child->gameObject->layer = Layer::Platform;
      waypoints_.push_back(child);
    }
    if (auto renderer = child->GetComponent<Renderer>()) renderer->SetEnabled(false);
    if (auto collider = child->GetComponent<Collider>()) collider->SetEnabled(false);
  }
  if (waypoints_.empty()) return;
  // Child order isn't relied on: the names decide, and stops that compare equal keep the order
  // they had.
  std::stable_sort(waypoints_.begin(), waypoints_.end(), TransformNameComparer());
  TakeTarget();
  transform->SetPosition(targetPosition_);
  transform->SetEulerAngles(targetEuler_);
  // Keeps the automatic target within the row: with 3 stops, 5 becomes 2.
  autoTargetIndex = std::min(autoTargetIndex, static_cast<int>(waypoints_.size()) - 1);
}

// The order matters. UpdatePath may change the target that the movement uses, and both clearing
// steps compare the position with lastPosition_, which UpdateSpeed overwrites; after it they would
// see no drop and do nothing.
void MovingPlatform::FixedUpdate() {
  UpdatePath();
  UpdateMovement();
  UpdateRotation();
  ClearTheWayDown();
  PushThingsFromBelow();
  UpdateSpeed();
}

// ---- The way -----------------------------------------------------------------------------------

void MovingPlatform::GoTo(int index) {
  // Ignored in the other modes, and while the wait at the first stop lasts.
  if (pathMode != MovingPlatformPathMode::Target || Time::time < nextMoveTime_) return;
  targetIndex_ = WrapIndex(index);
  // A pending return would call it back from the new target. Asked for the stop it is already at,
  // it keeps that return.
  if (targetIndex_ != currentIndex_) return_.Cancel();
  // Compares with the index as given, not as wrapped, so that one past either end goes round that
  // end. Of 5 stops, GoTo(-1) from stop 2 means stop 4, by way of 1 and 0; GoTo(5) means stop 0,
  // by way of 3 and 4.
  if (direction != MovingPlatformDirection::Direct)
    direction = currentIndex_ >= index ? MovingPlatformDirection::Backward
                                       : MovingPlatformDirection::Forward;
  moving_ = true;
}

void MovingPlatform::GoToAutoTarget() {
  // Index 0 stands for no automatic target. It must be at rest by both measures: no distance
  // covered in the last step, and no journey under way.
  if (autoTargetIndex != 0 && lastStepDistance_ <= 0 && !moving_) GoTo(autoTargetIndex);
}

int MovingPlatform::WrapIndex(int index) const {
  const int last = static_cast<int>(waypoints_.size()) - 1;
  // Goes round by one end only and isn't a modulo: with 4 stops, -3 gives 3 and 7 gives 0.
  return index < 0 ? last : index > last ? 0 : index;
}

float MovingPlatform::DistanceToTarget() const {
  if (waypoints_.size() < 2) return 0;
  return Vector3::Distance(transform->Position(), waypoints_[currentIndex_]->Position());
}

void MovingPlatform::UpdatePath() {
  // Within a centimetre counts as arrived. With fewer than two stops there is nowhere to go.
  if (waypoints_.size() < 2 || DistanceToTarget() >= 0.01f || Time::time < nextMoveTime_) return;
  const int last = static_cast<int>(waypoints_.size()) - 1;
  switch (pathMode) {
    case MovingPlatformPathMode::PingPong:
      // Turned before the index advances, so it doesn't wrap: 3 stops are visited as 0, 1, 2, 1,
      // 0.
      if (direction == MovingPlatformDirection::Forward && currentIndex_ == last)
        direction = MovingPlatformDirection::Backward;
      else if (direction == MovingPlatformDirection::Backward && currentIndex_ == 0)
        direction = MovingPlatformDirection::Forward;
      return AdvanceWaypoint();
    case MovingPlatformPathMode::Loop:
      return AdvanceWaypoint();
    case MovingPlatformPathMode::Target:
      // It goes stop by stop until the index matches. On arrival there it snaps once, which clears
      // moving_; from the next step on it waits for its return, unless it is at stop 0.
      if (currentIndex_ != targetIndex_) return AdvanceWaypoint();
      if (moving_) return SnapToTarget();
      if (currentIndex_ != 0) ScheduleReturn();
  }
}

void MovingPlatform::AdvanceWaypoint() {
  // Must be saved before TakeTarget overwrites it: FollowPath turns from this rotation to the new
  // one.
  previousRotation_ = targetRotation_;
  switch (direction) {
    case MovingPlatformDirection::Forward:
      currentIndex_ = WrapIndex(currentIndex_ + 1);
      break;
    case MovingPlatformDirection::Backward:
      currentIndex_ = WrapIndex(currentIndex_ - 1);
      break;
    case MovingPlatformDirection::Direct:
      currentIndex_ = targetIndex_;
      break;
  }
  TakeTarget();
  progress_ = 0;
  // Measured after the index has changed, so it is the whole length of the new segment, by which
  // UpdateRotation judges how much is done.
  segmentDistance_ = DistanceToTarget();
  moving_ = true;
}

void MovingPlatform::TakeTarget() {
  const Transform& waypoint = *waypoints_[currentIndex_];
  targetPosition_ = waypoint.Position();
  targetEuler_ = waypoint.EulerAngles();
  targetRotation_ = waypoint.Rotation();
}

void MovingPlatform::SnapToTarget() {
  transform->SetPosition(targetPosition_);
  // What spins goes on as it is; turned at once, it would throw off whoever stands on it.
  if (rotationMode != MovingPlatformRotationMode::Spin) transform->SetRotation(targetRotation_);
  moving_ = false;
  if (currentIndex_ == 0) nextMoveTime_ = Time::time + startWait;
}

void MovingPlatform::ScheduleReturn() {
  // Called in every step while it rests away from the start; the valid handle keeps the timer from
  // being set anew each time. A delay of 0 or less means that it stays.
  if (returnDelay <= 0 || return_.IsValid()) return;
  TimerScheduler::Schedule(returnDelay, Bind<&MovingPlatform::ReturnToStart>(this), &return_);
}

// Each mode works from the present position, not from the start of the segment. So the curves give
// a share of what is left, and Accelerating takes progress_ as metres per step: at a moveSpeed of
// 0.1 it grows by 0.001 a step, to 0.06 after 60 full steps. Approach then covers 2.5 % of the
// rest in each step, ConstantSpeed 0.1 m.
void MovingPlatform::UpdateMovement() {
  const Vector3 from = transform->Position(), to = targetPosition_;
  const auto next = [&] {
    switch (moveMode) {
      case MovingPlatformMoveMode::EaseCurve:
        return Vector3::LerpUnclamped(from, to, easeCurve.Evaluate(progress_));
      case MovingPlatformMoveMode::Accelerating:
        return Vector3::MoveTowards(from, to, progress_);
      case MovingPlatformMoveMode::LinearCurve:
        return Vector3::LerpUnclamped(from, to, linearCurve.Evaluate(progress_));
      case MovingPlatformMoveMode::Approach:
        return Vector3::LerpUnclamped(from, to, moveSpeed * 0.25f);
      case MovingPlatformMoveMode::Slerp:
        return Vector3::Slerp(from, to, linearCurve.Evaluate(progress_));
      case MovingPlatformMoveMode::ConstantSpeed:
        return Vector3::MoveTowards(from, to, moveSpeed);
    }
    return from;
  };
  if (waypoints_.empty()) return;
  const Vector3 way = VectorMath::ReplaceNaN3(next(), Vector3::Zero) - from;
  // The modes reckon in full steps; the way is cut to the share that this one has.
  body_->MovePosition(from + way * TimeScaleUtility::StepShare());
}

/// By its body, as it moves: what lies on it comes along.
void MovingPlatform::UpdateRotation() {
  const float step = TimeScaleUtility::StepShare();
  // Turns by a share of the angle that is left, the shorter way round on each axis: from 350 to 10
  // degrees with a share of 0.1 it comes to 352.
  const auto turnTowardsTarget = [&](float share) {
    share *= step;
    const Vector3 now = transform->EulerAngles();
    const Vector3 next(Mathf::LerpAngle(now.x, targetEuler_.x, share),
                       Mathf::LerpAngle(now.y, targetEuler_.y, share),
                       Mathf::LerpAngle(now.z, targetEuler_.z, share));
    body_->MoveRotation(Quaternion::Euler(VectorMath::ReplaceNaN3(next, Vector3::Zero)));
  };
  switch (rotationMode) {
    case MovingPlatformRotationMode::FollowPath: {
      // At rest SnapToTarget has already set the final rotation.
      if (!moving_) return;
      // Two waypoints at the same place: turned on the spot.
      const float done = segmentDistance_ > 0 ? 1 - DistanceToTarget() / segmentDistance_ : 1;
      return body_->MoveRotation(Quaternion::Lerp(previousRotation_, targetRotation_, done));
    }
    case MovingPlatformRotationMode::CurveAngles:
      return turnTowardsTarget(linearCurve.Evaluate(progress_));
    case MovingPlatformRotationMode::LerpAngles:
      return turnTowardsTarget(rotationLerp);
    case MovingPlatformRotationMode::Spin:
      // Multiplied on the right, the spin is about the platform's own axes, however it is tilted.
      return body_->MoveRotation(transform->Rotation() * Quaternion::Euler(spinPerStep * step));
  }
}

void MovingPlatform::UpdateSpeed() {
  // Raised after the movement, so the first step of a segment works with 0.
  progress_ += TimeScaleUtility::StepShare() * moveSpeed * 0.01f;
  const Vector3 position = transform->Position(), euler = transform->EulerAngles();
  lastStepDistance_ = Vector3::Distance(position, lastPosition_);
  const Vector3 turned = euler - lastEuler_;  // by nearly 360 where a full turn ends
  // From 359 to 1 degree the difference is -358, which DeltaAngle brings back to 2. Otherwise a
  // spinning platform would push as if it had whirled round once a turn.
  lastStepAngle_ = Vector3(Mathf::DeltaAngle(0, turned.x), Mathf::DeltaAngle(0, turned.y),
                           Mathf::DeltaAngle(0, turned.z))
                       .Magnitude();
  lastPosition_ = position;
  lastEuler_ = euler;
}

// ---- Players -----------------------------------------------------------------------------------

/// Its body also feels the triggers of what strikes or lies on it by now.
bool MovingPlatform::IsInReach(const Collider& other) const {
  return std::ranges::any_of(ownColliders_, [&](const Ref<Collider>& own) {
    return own && own->WorldBounds().Intersects(other.WorldBounds());
  });
}

// Players are remembered by collider, so the checks of layer, weapon and hub run only until one
// has passed. On success it sets playerCollider_ and playerHub_, which the methods below use; on
// failure they still hold whoever was last found, so callers have to stop.
bool MovingPlatform::TryGetPlayer(Collider& other) {
  auto known = players_.find(&other);
  if (known == players_.end()) {
    if (other.gameObject->layer != Layer::Player) return false;
    if (other.GetComponent<ContactDamageZone>()) return false;  // only his weapon reaches it
    const auto hub = other.transform->Root()->GetComponent<PlayerEventHubBase>();
    if (!hub) return false;
    known = players_.emplace(&other, hub).first;
  }
  if (!IsInReach(other)) return false;
  playerCollider_ = known->first;
  playerHub_ = known->second;
  return true;
}

void MovingPlatform::OnTriggerEnter(Collider& other) {
  if (!TryGetPlayer(other)) return;
  PushPlayerAside();
  GoToAutoTarget();
}

void MovingPlatform::OnTriggerStay(Collider& other) {
  if (!TryGetPlayer(other)) return;
  // Pushing out goes before lifting if both are set.
  if (pushPlayerOut)
    PushPlayerOut();
  else if (liftPlayerOnTop)
    LiftPlayerOnTop();
  if (currentIndex_ == 0) GoToAutoTarget();  // he was on it when it came to rest
}

bool MovingPlatform::MeetsBall(Vector3 from, float radius, Vector3 way) const {
  // Takes all hits and looks for its own collider among them, as something else on the same layer
  // may be met first.
  const std::vector met =
      Physics::SphereCastAll(from, radius, way, way.Magnitude(), 1 << gameObject->layer);
  return std::ranges::any_of(met, [this](auto& hit) { return hit.collider == collider_; });
}

/// Neither above it nor standing on it. In a basket he may be above its floor, yet below its rim.
bool MovingPlatform::IsBesidePlayer() {
  if (!playerHub_ || playerHub_->Platform.Get() == Ref<Transform>(transform)) return false;
  const Vector3 feet = playerHub_->Position.Get();
  if (feet.y > collider_->WorldBounds().Max().y) return false;
  constexpr float kAbove = 0.5f, kDeep = 3;              // metres
  const float radius = playerHub_->Radius.Get() * 0.9f;  // over its rim, too, but not at its side
  // Drops a ball past his feet to see whether any part of the platform is under him. With a radius
  // of 0.5 m the ball has 0.45 m; its lowest point starts 0.5 m above his feet and ends 2.5 m
  // below them.
  return !MeetsBall(feet + Vector3::Up * (kAbove + radius), radius, Vector3::Down * kDeep);
}

// The level direction from the middle to the place. Closer than a centimetre there is none worth
// having, so a fixed one is taken, lest he get no push at all.
static Vector3 WayOut(Vector3 place, Vector3 middle) {
  const Vector3 way = SpatialMath::Flatten(place - middle);
  return way.SqrMagnitude() > 1e-4f ? way.Normalized() : Vector3::Right;
}

void MovingPlatform::PushPlayerAside() {
  if (!IsBesidePlayer()) return;
  // A platform that only turns has covered no distance, so its angle stands in: 2 degrees count as
  // 0.2 m.
  const float step = lastStepDistance_ != 0 ? lastStepDistance_ : lastStepAngle_ * 0.1f;
  const float speed = step / TimeScaleUtility::StepShare();
  if (speed <= 0) return;
  const Vector3 away = WayOut(playerCollider_->WorldBounds().center, transform->Position());
  // However long it pushes, he gets no faster than this. Whoever comes at it keeps his own speed,
  // and meets its side: thrown back by that, too, he would fly away.
  const float already = std::max(0.f, Vector3::Dot(playerHub_->Velocity.Get(), away) / 60);
  // Only what he lacks: at 0.05 m a step and a factor of 2 he is due 0.1, and if he already moves
  // away at 3 m/s, which is 0.05 a step, he gets the other 0.05.
  const float push = speed * pushFactor - already;
  if (push > 0) playerHub_->ForceImpact.Send(away * push);
}

// How far it will sink in the time ahead, at the pace of the last step, but no further than its
// target. A drop of 0.02 m in a step of 0.02 s is 1 m/s, so 0.8 m, or 0.3 if that is all that is
// left. Just after it turns to go up the result can be negative, which is why callers test for 0
// or less.
float MovingPlatform::ReachBelow() const {
  constexpr float kAhead = 0.8f;  // seconds
  const float drop = lastPosition_.y - transform->Position().y;
  if (!collider_ || drop <= 0 || waypoints_.empty()) return 0;
  const float further = transform->Position().y - targetPosition_.y;
  return std::min(further, drop / Time::fixedDeltaTime * kAhead);
}

/// Whoever stands where it comes down glides out from under it before it is there.
void MovingPlatform::ClearTheWayDown() {
  // Asks for the player directly, since he has touched no trigger yet.
  const auto player = PlayerCharacter::Instance();
  const float reach = ReachBelow();
  if (!player || !pushPlayerOut || reach <= 0) return;
  const auto& hub = player->hub;
  const Vector3 feet = hub->Position.Get();
  const Bounds own = collider_->WorldBounds();
  // From the crown of his head to its underside: with that at 2.5 m and a height of 1.8 m, 0.7 m.
  // Well below 0, it is beside or under him.
  const float room = own.Min().y - feet.y - hub->Height.Get();
  constexpr float kHead = 0.5f;  // metres that it may have sunk in
  if (room < -kHead || room > reach) return;

  constexpr float kBeside = 0.35f;  // metres at which it still pushes him aside
  const float radius = hub->Radius.Get() + kBeside;
  const Vector3 high = Vector3::Up * (hub->Height.Get() + std::max(room, 0.f));
  // The bounds alone would also take in gaps in its shape, so a ball as wide as he is, and a
  // little wider, is sent up to meet the platform itself.
  if (!MeetsBall(feet + Vector3::Up * radius, radius, high)) return;
  const Vector3 away = WayOut(feet, own.center);
  constexpr float kDash = 10;  // metres a second
  // He is through before it is there; it would throw him back.
  if (Vector3::Dot(hub->Velocity.Get(), away) < -kDash) return;
  player->motor->Usher(away);  // also if he walks into its pole
}

/// Loose things and machines, too, or it would press them through the ground.
void MovingPlatform::PushThingsFromBelow() const {
  constexpr float kSpeed = 5;  // metres a second
  const float reach = ReachBelow();
  if (reach <= 0) return;
  const Bounds own = collider_->WorldBounds();
  // A slab as wide as the platform, from its underside down to where it will be. Unlike the
  // player, these things are pushed whatever pushPlayerOut says.
  const Vector3 middle(own.center.x, own.Min().y - reach / 2, own.center.z);
  const auto below = Physics::OverlapBox(middle, {own.extents.x, reach / 2, own.extents.z});
  for (Collider& thing : Alive(below)) {
    const auto body = thing.AttachedRigidbody();
    if (!body || body->IsKinematic() || thing.IsTrigger()) continue;
    const Bounds its = thing.WorldBounds();
    // The ball encloses the thing's whole box, so it errs towards pushing.
    if (!MeetsBall(its.center, its.extents.Magnitude(), Vector3::Up * reach)) continue;
    const Vector3 away = WayOut(body->transform->Position(), own.center);
    const float lacking = kSpeed - Vector3::Dot(body->Velocity(), away);
    // A change of velocity takes no account of mass, so heavy things reach the same speed as light
    // ones.
    if (lacking > 0) body->AddForce(away * lacking, ForceMode::VelocityChange);
  }
}

/// Whether a level platform has the player inside its outline.
bool MovingPlatform::HoldsPlayer() {
  if (!IsBesidePlayer()) return false;
  // Once tilted, its box is larger than its outline, and being inside the one says nothing of the
  // other.
  if (spinPerStep.x != 0 || spinPerStep.z != 0 || targetEuler_.x != 0 || targetEuler_.z != 0)
    return false;
  const Bounds own = collider_->WorldBounds(), player = playerCollider_->WorldBounds();
  return own.Max().x >= player.Max().x && own.Max().z >= player.Max().z &&
         own.Min().x <= player.Min().x && own.Min().z <= player.Min().z;
}

void MovingPlatform::PushPlayerOut() {
  if (!HoldsPlayer()) return;
  const auto body = playerHub_->GetComponentInChildren<CharacterController>();
  const Penetration in = Physics::ComputePenetration(
      *collider_, collider_->transform->Position(), collider_->transform->Rotation(), *body,
      body->transform->Position(), body->transform->Rotation());
  PushPlayerAside();
  // The penetration tells how to move the platform out of him; he is the one to move, hence the
  // minus. The push before it gives him speed, this takes him out of the overlap at once.
  playerHub_->Move.Send(in.direction * -in.distance);  // never through the ground
}

void MovingPlatform::LiftPlayerOnTop() {
  if (!HoldsPlayer()) return;
  Vector3 position = playerHub_->Position.Get();
  // Only the height changes; HoldsPlayer has made sure that he is within the outline.
  position.y = collider_->WorldBounds().Max().y - 0.1f;
  playerHub_->Position.Set(position);
  playerHub_->Velocity.Set(Vector3::Zero);  // it has pushed him, too, and he would slide off again
}

}  // namespace halvorn
