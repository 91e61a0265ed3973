#include "halvorn/enemies/flying/FlyingAgent.h"

#include <cmath>
#include <utility>

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Gizmos.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/spots/NodePath.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

ENUM(FlyingMode, Idle, ReturnHome, Pursue, Engage)
DESCRIBE(FlyingAgent,
         FIELDS(maxSpeed, acceleration, engagedDrag, engagedAngularDrag, freeDrag, freeAngularDrag,
                probeDistance, farDistance, nearDistance, holdMaxHeightAbove, holdMinHeightAbove,
                approachMaxHeightAbove, approachMinHeightAbove, altitudeLimited, altitudeRange,
                faceVelocityWhenEngaged, facingBlend, strafeEnabled, strafeLift, strafeSpeedCap,
                strafeDuration, strafeInterval, chargesEnabled, chargeSpeedCap, chargeAcceleration,
                chargeAfterWait, chargeWait, chargeDuration, chargeCooldown, chargeCancellable,
                chargeLocksDirection, chargeLead, chargeAnimatorBool, chargeIndicators,
                wanderRadius, wanderHeight, wanderInterval, wanderIntervalJitter, ignoreObstacles),
         CALLS(CancelCharge, ForceRetarget))

constexpr float kReached = 2;         // metres from a node
constexpr float kArrived = 0.7f;      // and from the last, from where it has to see its target
constexpr float kNodeRadius = 50;     // metres in which it looks for one
constexpr float kSearchInterval = 1;  // seconds
constexpr float kStagger = 0.5f;      // seconds in which nobody steers it
constexpr float kWarning = 0.5f;      // seconds in which one sees it before it charges, at least
constexpr float kPatience = 1.5f;     // seconds that it gives whoever looks elsewhere
constexpr float kGlimpse = 2;         // seconds; whom it sees no longer at a time, it hardly sees
constexpr float kTurn = 1;            // seconds until another may charge: they met where he was

void FlyingAgent::Awake() {
  tracker_ = GetComponent<TargetTracker>();
  body_ = GetComponent<Rigidbody>();
  rotationDriver_ = GetComponent<PidRotationDriver>();
  animator_ = GetComponentInChildren<Animator>();
}

/// All that is part of it comes back as it wakes, those too.
void FlyingAgent::OnEnable() {
  ClearRetargetRequest();
  HideSigns();
}

/// Whoever is stunned has to wait anew, and falls limp.
void FlyingAgent::FallStill() {
  if (rotationDriver_) rotationDriver_->SetEnabled(false);
  chargeUntil_ = chargeWaitUntil_ = 0;
  HideSigns();
}

void FlyingAgent::Start() {
  home_ = hoverPoint_ = transform->Position();
  if (!body_ || !rotationDriver_)
    Log::Error("It flies only with a Rigidbody and a PidRotationDriver", this);
  if (const auto health = GetComponent<DamageableBody>())
    health->AddDamagedCallback(Bind<&FlyingAgent::OnHurt>(this));
}

/// A hit throws it off its way, and most of them out of their charge. Then it goes aside.
void FlyingAgent::OnHurt(float) {
  if (IsCharging() && !chargeCancellable) return;  // it comes on all the same
  freeUntil = Time::time + kStagger;
  nextStrafePickAt_ = 0;
  CancelCharge();
}

bool FlyingAgent::IsWaiting() const {
  return mode_ == FlyingMode::Engage && chargeWaitUntil_ != 0 && chargeUntil_ == 0;
}
bool FlyingAgent::IsCharging() const { return Time::time < chargeUntil_; }

void FlyingAgent::CancelCharge() {
  constexpr float kTumble = 14;  // radians a second
  if (!chargeCancellable || !IsCharging()) return;
  chargeUntil_ = chargeWaitUntil_ = 0;  // it has to wait anew
  HideSigns();                          // or they whirl about
  body_->SetAngularVelocity(Random::onUnitSphere() * kTumble);
}

/// Stays where it is, to fly straight on from there. Once it could charge it comes nearer first.
bool FlyingAgent::IsHeld() const { return chargeLocksDirection && Time::time < chargeWaitUntil_; }

void FlyingAgent::HideSigns() {
  for (GameObject& sign : Alive(chargeIndicators)) sign.SetActive(false);
}

/// Who runs into something as he flies straight on whirls about, too.
void FlyingAgent::OnCollisionEnter(const Collision& strike) {
  constexpr float kHard = 6;  // metres a second
  if (!chargeLocksDirection || !IsCharging() || strike.contacts.empty()) return;
  hasCrashed_ |= std::abs(Vector3::Dot(strike.relativeVelocity, strike.contacts[0].normal)) > kHard;
}

/// Once all who heard of it have hurt whom it met.
void FlyingAgent::Update() {
  if (hasCrashed_) HideSigns();
}

Ref<GameObject> FlyingAgent::TrackerTarget() const {
  return tracker_ ? tracker_->CurrentTarget() : Ref<GameObject>();
}

void FlyingAgent::FixedUpdate() {
  if (!body_ || !rotationDriver_ || !LevelManager::CanAct()) return;
  UpdateMode();
  const bool charging = IsCharging();
  for (GameObject& sign : Alive(chargeIndicators)) sign.SetActive(charging && !hasCrashed_);
  if (animator_ && !chargeAnimatorBool.empty()) animator_->SetBool(chargeAnimatorBool, charging);
  if (LetGo()) return;
  switch (mode_) {
    case FlyingMode::Idle:
      return Hover();
    case FlyingMode::ReturnHome:
    case FlyingMode::Pursue:
      return FollowPath();
    case FlyingMode::Engage:
      return Fight();
  }
}

/// Whether nobody steers it now.
bool FlyingAgent::LetGo() {
  const bool isFree = Time::time < freeUntil;
  rotationDriver_->SetEnabled(!isFree && !(chargeLocksDirection && IsCharging()));
  body_->drag = isFree ? freeDrag : engagedDrag;
  body_->angularDrag = isFree ? freeAngularDrag : engagedAngularDrag;
  return isFree;
}

void FlyingAgent::OnDrawGizmos() {
  Gizmos::color = {0, 0, 0.8f, 0.8f};
  Vector3 from = transform->Position();
  for (const NavNode& node : Alive(path))
    Gizmos::DrawLine(std::exchange(from, node.transform->Position()), node.transform->Position());
}

// ---- Finding its way ---------------------------------------------------------------------------

void FlyingAgent::UpdateMode() {
  const auto target = TrackerTarget();
  if (target)
    mode_ = !GoesRound() && tracker_->hasSight ? FlyingMode::Engage : FlyingMode::Pursue;
  else if (Vector3::Distance(transform->Position(), home_) > 2 * wanderRadius)
    mode_ = FlyingMode::ReturnHome;
  else
    mode_ = FlyingMode::Idle;
  if (const auto before = std::exchange(previousMode_, mode_); before != mode_) {
    if (!target) chargeWaitUntil_ = 0;
    if (before == FlyingMode::Engage)
      glimpses_ = Time::time < modeSince_ + kGlimpse ? glimpses_ + 1 : 0;
    path.clear();
    modeSince_ = Time::time;
    const auto tuning = ActorTuning::Instance();
    if (mode_ == FlyingMode::Engage && tuning && tuning->showMarkers)
      Instantiate(tuning->markerPrefab, transform);
  }
  if (!path.empty()) return;
  if (mode_ == FlyingMode::Pursue) FindPath(tracker_->TargetPoint());
  if (mode_ != FlyingMode::ReturnHome) return;
  FindPath(home_);
  if (!path.empty() || !IsLost()) return;
  const auto whole = GetComponent<StunnableBody>();
  if (whole && !whole->GoUnseen(home_) && !RoomArea::FindContaining(transform)) whole->ComeBack();
}

/// Whom it loses twice on its straight way to him, it would see again as it turns back, and so on
/// for ever. So it flies all the way round first.
bool FlyingAgent::GoesRound() {
  constexpr int kOften = 2;
  constexpr float kLongest = 15, kSearch = 1.5f;  // seconds
  const bool isNear =
      Vector3::Distance(tracker_->TargetPoint(), transform->Position()) < farDistance;
  if (isNear) timesLost_ = 0;
  if (!isNear && mode_ == FlyingMode::Engage && !tracker_->hasSight && ++timesLost_ == kOften) {
    timesLost_ = 0;
    goesRoundUntil_ = Time::time + kLongest;
  }
  const bool isThere = path.empty() && Time::time > goesRoundUntil_ - kLongest + kSearch;
  if (isNear || isThere) goesRoundUntil_ = 0;
  return Time::time < goesRoundUntil_;
}

/// Wherever it goes from here, an edge hides him: it stays, and charges from here.
bool FlyingAgent::StaysInSight() const {
  constexpr int kOften = 2;
  return chargesEnabled && !IsCharging() && glimpses_ >= kOften;
}

/// It has followed somebody out of the level, and the way in has closed behind it; or it has got to
/// where nothing leads home from.
bool FlyingAgent::IsLost() const {
  constexpr float kLongEnough = 15;  // seconds
  return LevelManager::Instance()->IsFilled() &&
         (!RoomArea::FindContaining(transform) || Time::time > modeSince_ + kLongEnough);
}

void FlyingAgent::ForceRetarget() {
  retargetRequested = true;
  path.clear();
  nextPathSearchAt_ = 0;  // nobody asks it again
  UpdateMode();
}

void FlyingAgent::FindPath(Vector3 destination) {
  if (Time::time < nextPathSearchAt_) return;
  nextPathSearchAt_ = Time::time + kSearchInterval;
  const auto nearest = [&](Vector3 place) {
    return NodePath::Nearest(place, kNodeRadius, [&](const NavNode& node) {
      return !IsPathBlocked(place, node.transform->Position());
    });
  };
  const Vector3 here = transform->Position();
  auto last = nearest(destination);
  if (!last)  // he hides, but not from near by, and not from where it has looked
    last = NodePath::Nearest(destination, kNodeRadius, [&](const NavNode& node) {
      return IsPathBlocked(here, node.transform->Position());
    });
  path = NodePath::Find(nearest(here), last, true);
}

/// What is loose doesn't count: it may be gone when one gets there.
bool FlyingAgent::IsPathBlocked(Vector3 from, Vector3 to) const {
  if (ignoreObstacles) return false;
  constexpr LayerMask kHeld = kSolidLayers | 1u << Layer::IgnoreRaycast;  // by the open sky, too
  const float distance = Vector3::Distance(from, to);
  for (const RaycastHit& hit : Physics::RaycastAll(from, to - from, distance, kHeld))
    if (!hit.rigidbody || hit.rigidbody->IsKinematic()) return true;
  return false;
}

void FlyingAgent::PruneMembers() {
  if (path.empty()) return;
  const auto next = path.front();
  const float near = path.size() > 1 ? kReached : kArrived;
  if (!next || Vector3::Distance(next->transform->Position(), transform->Position()) < near ||
      IsTaken(next->transform->Position()))
    path.erase(path.begin());
}

/// Another machine hovers there, and it has come as near as it gets.
bool FlyingAgent::IsTaken(Vector3 place) const {
  return Vector3::Distance(place, transform->Position()) < probeDistance + kReached &&
         Physics::CheckSphere(place, kArrived, 1 << Layer::Actor);
}

/// The same way, or one past what stands in it.
Vector3 FlyingAgent::GoRound(Vector3 way, bool onPath) {
  if (ignoreObstacles || way == Vector3::Zero) return way;
  LayerMask seen = ~(1 << Layer::Obstacle | 1 << Layer::ThrownWeapon);
  if (onPath) seen = seen.bits & ~(1 << Layer::SolidDetail);
  const Vector3 position = transform->Position();
  const auto own = transform->Root();
  const auto target = TrackerTarget();
  const auto others = target ? target->transform->Root() : nullptr;
  float reach = probeDistance;
  if (onPath && !path.empty())  // some nodes lie before a wall
    reach = std::min(reach, Vector3::Distance(position, path.front()->transform->Position()));
  for (const RaycastHit& hit : Physics::RaycastAll(position, way, reach, seen)) {
    const auto root = hit.collider->transform->Root();
    if (root == own || root == others) continue;
    Vector3 point = hit.point + hit.normal * probeDistance;
    if (Vector3::Cross(way, hit.normal).Magnitude() < 0.005f)  // straight at it: to a side
      point += Vector3(-hit.normal.y, hit.normal.x, hit.normal.z);
    if (Time::time < strafeUntil_) strafeVector_ = -strafeVector_;
    return (point - position).Normalized();
  }
  return way;
}

// ---- Flying ------------------------------------------------------------------------------------

/// Takes a moment to take up a speed.
void FlyingAgent::Fly(Vector3 velocity) {
  constexpr float kHandiness = 6;  // per second
  const Vector3 now = body_->Velocity();
  body_->SetVelocity(now + (velocity - now) * Mathf::Clamp01(kHandiness * Time::deltaTime));
  FaceVelocity();
}

void FlyingAgent::FaceVelocity() {
  const Vector3 velocity = body_->Velocity();
  if (velocity.Magnitude() > 0.1f) Face(Quaternion::LookRotation(velocity));
}

void FlyingAgent::Face(Quaternion target) { rotationDriver_->targetRotation = target; }

void FlyingAgent::Hover() {
  const Vector3 position = body_->Position();
  if (Time::time > nextHoverPickAt_) {
    const auto draw = [](float most) { return Random::Range(-most, most); };
    const float x = draw(wanderRadius), y = draw(wanderHeight), z = draw(wanderRadius);
    hoverPoint_ = home_ + Vector3(x, y, z);
    if (IsPathBlocked(position, hoverPoint_)) hoverPoint_ = position;
    nextHoverPickAt_ = Time::time + wanderInterval + draw(wanderIntervalJitter);
  }
  const Vector3 way = hoverPoint_ - position;
  Fly(way.Normalized() * std::min(maxSpeed, way.Magnitude()));
}

void FlyingAgent::FollowPath() {
  PruneMembers();
  if (path.empty() && mode_ != FlyingMode::Pursue) return Fly({});
  const Vector3 position = transform->Position();
  Vector3 way = path.empty() ? KeepInside((tracker_->TargetPoint() - position).Normalized())
                             : (path.front()->transform->Position() - position).Normalized();
  if (mode_ == FlyingMode::Pursue) way = LookPast(way);
  Fly(GoRound(way, true) * maxSpeed);
}

/// No wall hides him but something that moves, such as a pendulum. That may hide him from the next
/// node, too, so it goes aside until it sees him.
Vector3 FlyingAgent::LookPast(Vector3 way) {
  const Vector3 position = transform->Position(), point = tracker_->TargetPoint();
  if (tracker_->hasSight || IsPathBlocked(position, point)) return way;
  const Vector3 right = Vector3::Cross(Vector3::Up, point - position).Normalized();
  return KeepInside(Vector3::Dot(body_->Velocity(), right) < 0 ? -right : right);
}

/// It doesn't follow him out of the level.
Vector3 FlyingAgent::KeepInside(Vector3 way) {
  const Vector3 position = transform->Position();
  const bool isInside = bool(RoomArea::FindContaining(transform));
  if (isInside) lastInside_ = position;
  return isInside || !lastInside_ ? way : (*lastInside_ - position).Normalized();
}

// ---- Fighting ----------------------------------------------------------------------------------

void FlyingAgent::Fight() {
  const Vector3 position = body_->Position(), velocity = body_->Velocity();
  const Vector3 way = WayToMeet(tracker_->TargetPoint() - position);
  const Vector3 ahead = way.Normalized();
  const Quaternion facing = Quaternion::LookRotation(way);
  if (IsCharging() || !faceVelocityWhenEngaged)
    Face(facing);
  else if (velocity.Magnitude() > 0.1f)
    Face(Quaternion::Slerp(Quaternion::LookRotation(velocity), facing, facingBlend));

  Vector3 want = KeepDistance(ahead, way.Magnitude(), -way.y);
  const bool isCharging = IsCharging();
  const bool stays = StaysInSight();
  if (strafeEnabled && !isCharging && !stays && way.Magnitude() < farDistance) Strafe(facing, want);
  if (position.y < tracker_->CurrentTarget()->transform->Root()->Position().y) want.y = 1;
  if (altitudeLimited && ((position.y < altitudeRange.min && want.y < 0) ||
                          (position.y > altitudeRange.max && want.y > 0)))
    want.y = 0;
  if (!isCharging && !IsHeld()) want = GoRound(want, false);
  want = KeepInside(want);

  if (isCharging && chargeLocksDirection && !hasCrashed_) FlyStraight();
  const float most = isCharging                  ? chargeSpeedCap
                     : Time::time < strafeUntil_ ? strafeSpeedCap
                                                 : maxSpeed;
  if (Vector3::Dot(velocity, want.Normalized()) >= most) return;
  const float force = isCharging && chargeAcceleration > 0 ? chargeAcceleration : acceleration;
  body_->AddForce(want * (force * TimeScaleUtility::StepShare()), ForceMode::VelocityChange);
}

/// Where its nose points, and not on to where it went aside before: one dodges what one sees.
void FlyingAgent::FlyStraight() {
  constexpr float kGrip = 8;  // per second
  const Vector3 velocity = body_->Velocity();
  const Vector3 aside = velocity - chargeDirection_ * Vector3::Dot(velocity, chargeDirection_);
  body_->SetVelocity(velocity - aside * Mathf::Clamp01(kGrip * Time::fixedDeltaTime));
}

static void KeepHeight(Vector3& want, float height, float least, float most) {
  if (most != 0 && height > most) want.y = -1;
  if (least != 0 && height < least) want.y = 1;
}

Vector3 FlyingAgent::KeepDistance(Vector3 ahead, float distance, float height) {
  if (StaysInSight()) {
    const Vector3 want = Charge(ahead);
    return IsCharging() ? want : Vector3::MoveTowards({}, -body_->Velocity(), 1);
  }
  const bool isHeld = IsCharging() || IsHeld();
  Vector3 want;
  if (isHeld || (distance >= nearDistance && distance <= farDistance)) {
    if (chargesEnabled) want = Charge(ahead);
    if (!IsCharging()) KeepHeight(want, height, holdMinHeightAbove, holdMaxHeightAbove);
    return want;
  }
  const Vector3 to = distance > farDistance ? ahead : -ahead;
  if (Vector3::Dot(body_->Velocity(), to) < maxSpeed) want = to;
  KeepHeight(want, height, approachMinHeightAbove, approachMaxHeightAbove);
  return want;
}

Vector3 FlyingAgent::Charge(Vector3 ahead) {
  if (!tracker_->hasSight && IsCharging()) chargeUntil_ = chargeWaitUntil_ = chargesArmedAt_ = 0;
  if (chargesArmedAt_ == 0) {
    chargesArmedAt_ = Time::time + ActorTuning::ReactionDelay();
    return {};
  }
  if (IsCharging()) return chargeLocksDirection ? chargeDirection_ : ahead;
  if (Time::time < chargesArmedAt_) return {};
  if (!chargeAfterWait) {
    if (tracker_->hasSight && Time::time > nextChargeAllowedAt_) BeginCharge(ahead);
  } else if (chargeWaitUntil_ == 0 || chargeUntil_ != 0) {
    chargeUntil_ = 0;
    chargeWaitUntil_ = Time::time + chargeWait.Random() / ActorTuning::Haste();
  } else if (!tracker_->hasSight ||
             Time::time < std::max({chargeWaitUntil_, *nextTurnAt_, modeSince_ + kWarning})) {
    patience_ = kPatience;
  } else if (HasWarned()) {
    BeginCharge(ahead);
  }
  return {};
}

/// It waits until its target has seen it spin up, but not for ever.
bool FlyingAgent::HasWarned() {
  if (!IsBeforePlayer(*transform)) {
    unseenAt_ = Time::time;
    patience_ -= Time::fixedDeltaTime;
  }
  return patience_ <= 0 || Time::time >= unseenAt_ + kWarning;
}

/// To where its target will be when it gets there, if that goes on as it does. One sees by its nose
/// where it is going to fly.
Vector3 FlyingAgent::WayToMeet(Vector3 way) const {
  if (chargeLead == 0 || IsCharging()) return way;
  const float force = chargeAcceleration > 0 ? chargeAcceleration : acceleration;
  const float steps = chargeSpeedCap / (force * TimeScaleUtility::StepShare());  // until it is fast
  const float start = steps * Time::fixedDeltaTime / 2;  // seconds that it loses
  return way +
         tracker_->TargetVelocity() * (chargeLead * (way.Magnitude() / chargeSpeedCap + start));
}

void FlyingAgent::BeginCharge(Vector3 ahead) {
  chargeUntil_ = Time::time + chargeDuration.Random();
  *nextTurnAt_ = Time::time + kTurn;
  if (!chargeAfterWait) nextChargeAllowedAt_ = chargeUntil_ + chargeCooldown.Random();
  nextStrafePickAt_ = 0;
  glimpses_ = 0;
  hasCrashed_ = false;
  chargeDirection_ = ahead;
}

void FlyingAgent::Strafe(Quaternion facing, Vector3& want) {
  if (Time::time > nextStrafePickAt_) {
    strafeUntil_ = Time::time + strafeDuration.Random();
    nextStrafePickAt_ = Time::time + strafeInterval.Random();
    const float side = Random::value() > 0.5f ? 1 : -1;
    strafeVector_ = {side, Random::value() * strafeLift, 0};
  }
  if (Time::time < strafeUntil_) want = facing * strafeVector_;
}

}  // namespace halvorn
