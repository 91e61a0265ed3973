#include "halvorn/enemies/ground/WanderingCreature.h"

#include <algorithm>
#include <cmath>

#include "engine/animation/Animation.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"
#include "halvorn/bodies/WalkerFall.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/ground/GroundPath.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(WanderingCreature,
         FIELDS(eye, landingProbe, waypointMarker, clips, alertClip, crouchClip, jumpClip, idleClip,
                walkClip, walkSpeed, chaseSpeed, airSpeed, acceleration, deceleration, turnRate,
                pauseTime, arriveDistance, weave, pounceRange, pounceForce, leapLead, crouchTime,
                restTime, crouchSound, leapBehaviours),
         NEEDS(Rigidbody, TargetTracker))

constexpr float kCrouched = 0.1f;  // of its turn rate; who runs past it then is missed
constexpr float kSpare = 1;        // metres that it backs off too far
constexpr float kTurn = 0.8f;      // seconds until another may crouch: one can dodge each

void WanderingCreature::Start() {
  tracker_ = GetComponent<TargetTracker>();
  body_ = GetComponent<Rigidbody>();
  fall_ = GetComponent<WalkerFall>();
  legs_ = GetComponent<WalkerBodyComponent>();
  if (!eye) eye = transform;
  if (!landingProbe) landingProbe = transform;
  ground_ = {transform, eye, tracker_};
  walk_ = {body_, landingProbe, eye, ground_};
  stroll_ = {transform, eye, ground_};
  leap_ = {body_, landingProbe, ground_};
  detour_ = Detour(transform);
  phase_ = Random::value();
  EndLeap();
}

void WanderingCreature::FixedUpdate() {
  if (!body_ || !tracker_ || (fall_ && !fall_->IsUp())) return;
  if (!IsAirborne()) walk_.RideAlong();
  if (!hasHome_) {
    hasHome_ = stroll_.FindHome();
  } else if (walk_.IsPushed()) {
    walk_.speed = 0;  // it slides until it has found its feet again
    GiveUpLeap();
  } else if (IsAirborne()) {
    if (!leap_.GoOn(walk_)) Land();
  } else if (tracker_->HasTarget()) {
    Chase();
  } else {
    Wander();
  }
}

void WanderingCreature::Play(const std::string& clip) const {
  constexpr float kBlend = 0.12f;  // seconds from one pose to the next
  if (clips) clips->CrossFade(clip, kBlend);
}

// ---- Hunting -----------------------------------------------------------------------------------

Vector3 WanderingCreature::TargetWay() const {
  return tracker_->target->transform->Position() - transform->Position();
}

void WanderingCreature::Chase() {
  if (!std::exchange(alerted_, true)) Play(alertClip);
  pauseTimer_ = 0;
  WatchWay();
  if (FollowsDetour()) return;
  const Vector3 way = TargetWay();
  const float distance = SpatialMath::Flatten(way).Magnitude();
  const Vector3 meeting = SpatialMath::Flatten(way) + Foreseen(distance);
  const bool isFar = distance > 2 * pounceRange;
  walk_.TurnTo(isFar ? Quaternion::Euler(0, Weave(), 0) * meeting : meeting,
               IsCrouched() ? kCrouched * turnRate : turnRate);
  if (IsCrouched()) return StayCrouched();
  if (walk_.MakesRoom()) return;
  const bool dropsToHim = way.y < -pounceRange && ground_.IsOpenAboveHim(way);
  const bool isTooNear = !dropsToHim && distance < pounceRange * (backsOff_ ? 1 : 0.5f);
  const Vector3 off = transform->Forward() * (isTooNear ? -1 : 1);
  // Over them, or back from whom it is after; or it hangs at an edge, and leaps from there.
  if (walk_.IsOnOthers() && (!isTooNear || ground_.IsGroundAhead(off))) {
    walk_.speed = std::max(walk_.speed, chaseSpeed / 2);
    backsOff_ = isTooNear;
    return walk_.Advance(GoAlongEdge(off));
  }
  if (KeepsAway(distance) || Climbs(way)) return;
  const bool isNear = distance < pounceRange && !dropsToHim;  // and has rested, or it'd keep away
  if (isNear && way.y > -GroundLeap::kStepDown && !ground_.CanLand(eye->Position(), way) &&
      Circle(way))
    return;
  if (isNear && (LeavesCorner(way) || TriesElsewhere(way))) return;
  Hurry(!isNear && Time::time >= restUntil_);
  walk_.Advance(isNear ? transform->Forward() : GoAlongEdge(walk_.GoRound(transform->Forward())));
  if (isNear && CanLeap(way, meeting)) Crouch(way);
}

/// Towards its full speed; or to a halt, which takes it less time.
void WanderingCreature::Hurry(bool on) {
  walk_.Change(on ? acceleration : -4 * deceleration, chaseSpeed);
}

Vector3 WanderingCreature::GoAlongEdge(Vector3 way) {
  return walk_.GoAlongEdge(way, TargetWay(), chaseSpeed / 2);
}

/// Out of his face, while it rests or another one is about to leap. False when it needn't.
bool WanderingCreature::KeepsAway(float distance) {
  const bool rests = Time::time < restUntil_, waits = Time::time < *nextTurnAt_;
  const float room = rests ? pounceRange : waits ? pounceRange / 2 : 0;
  const bool wantsBack = room > 0 && distance < room + (backsOff_ ? kSpare : 0);
  if (!wantsBack && !backsOff_) return false;
  const Vector3 on = transform->Forward() * (backsOff_ ? -1 : 1);
  if (wantsBack == backsOff_) {
    walk_.Change(acceleration, chaseSpeed / 2);
  } else {  // it has to stop before it can go the other way
    Hurry(false);
    if (walk_.speed < GroundWalk::kStill) backsOff_ = wantsBack;
  }
  if (backsOff_ && ground_.IsStepDown(on)) walk_.speed = 0;  // or it would have to climb up again
  walk_.Advance(on);
  return true;
}

/// Onto what stands between it and whoever is up there. False when it can't, or needn't.
bool WanderingCreature::Climbs(Vector3 way) {
  const auto ledge = ground_.FindLedge(way, pounceRange);
  if (ledge.height == 0) return false;
  const bool isThere = ledge.distance < GroundSense::kRunUp;
  Hurry(!isThere);
  walk_.Advance(isThere ? transform->Forward() : GoAlongEdge(transform->Forward()));
  if (isThere && IsReady(SpatialMath::Flatten(way))) Crouch(way);
  return true;
}

/// It stands, looks where it will leap, and it is its turn.
bool WanderingCreature::IsReady(Vector3 leap) const {
  constexpr float kLooksRight = 10;  // degrees; it leaps at nobody further aside
  return walk_.speed <= GroundWalk::kStill && Time::time >= *nextTurnAt_ &&
         Vector3::Angle(leap, transform->Forward()) <= kLooksRight;
}

bool WanderingCreature::CanLeap(Vector3 way, Vector3 meeting) const {
  return IsReady(meeting) && way.y >= -pounceRange && way.y <= GroundSense::kHighestLedge &&
         ground_.IsGroundBelowHim(way);
}

/// Round whoever has his back to an abyss, to where there is ground behind him. False when there is
/// no such place, or no way to it.
bool WanderingCreature::Circle(Vector3 way) {
  constexpr float kTry = 10, kFurthest = 160;  // degrees
  const Vector3 level = SpatialMath::Flatten(way), his = eye->Position() + level;
  const auto turnOn = [&](float side) {  // degrees round him; more than the furthest for none
    const Vector3 aside = transform->Right() * side;
    float turn = ground_.IsGroundAhead(aside) && ground_.IsClear(aside, 1) ? kTry : 2 * kFurthest;
    for (; turn <= kFurthest; turn += kTry) {
      const Vector3 leap = Quaternion::Euler(0, -side * turn, 0) * level;
      if (ground_.IsGround(his - leap) && ground_.CanLand(his - leap, leap)) break;
    }
    return turn;
  };
  const float left = turnOn(-1), right = turnOn(1);
  if (walk_.side == 0) walk_.side = left < right ? -1 : 1;
  if ((walk_.side < 0 ? left : right) > kFurthest) return false;  // or it'd swing to and fro
  return Sidle(walk_.side);
}

/// Whether its body would strike nothing on its way to him from so far aside.
bool WanderingCreature::IsFree(Vector3 way, Vector3 aside) const {
  constexpr float kBody = 0.6f, kWhole = 0.7f;  // metres; of its eye's height
  const Vector3 from = eye->Position() + aside;
  const Vector3 leap = Vector3::MoveTowards(SpatialMath::Flatten(way) - aside, Vector3::Zero,
                                            leap_.HasBounced() ? 1 : 2);
  if (!leap_.HasBounced()) return !ground_.FindWall(from, leap, kBody);
  // What it has struck was no stairs, and may be a pillar's foot, or a slanting roof.
  const float whole = kWhole * (eye->Position().y - landingProbe->Position().y);
  return !Physics::SphereCast(from, whole, leap.Normalized(), leap.Magnitude(), kSolidLayers);
}

/// Beside what its body would strike on its way to whoever takes cover there. False when it can't,
/// or needn't.
bool WanderingCreature::LeavesCorner(Vector3 way) {
  constexpr float kAside[] = {2, 3.5f};  // metres
  if (IsFree(way, {})) return false;
  const float first = WantsElsewhere() ? roundSide_ : walk_.side == 0 ? 1 : walk_.side;
  for (const float side : {first, -first}) {
    const Vector3 aside = transform->Right() * side;
    if (!ground_.IsGroundAhead(aside) || std::ranges::none_of(kAside, [&](float far) {
          return ground_.IsClear(aside, far) && IsFree(way, aside * far);
        }))
      continue;
    return Sidle(side);
  }
  return false;
}

/// Round him, away from where it has leapt at him in vain, though he stood still: something there
/// has stopped it. False when it can't, or needn't.
bool WanderingCreature::TriesElsewhere(Vector3 way) {
  constexpr float kElsewhere = 35, kRoom = 1.5f;  // degrees; metres
  if (!WantsElsewhere() || Vector3::Angle(SpatialMath::Flatten(way), leaptAlong_) > kElsewhere)
    return false;
  for (const float side : {roundSide_, -roundSide_}) {
    const Vector3 aside = transform->Right() * side;
    if (!ground_.IsGroundAhead(aside) || !ground_.IsClear(aside, kRoom)) continue;
    return Sidle(side);
  }
  return false;
}

/// A little inwards, too, or he would soon be out of its reach; but not along an edge. False when
/// another one stands there, which may want to pass it.
bool WanderingCreature::Sidle(float side) {
  constexpr float kInwards = 0.2f;
  walk_.side = roundSide_ = side;
  walk_.Change(acceleration, chaseSpeed / 2);
  const Vector3 aside = transform->Right() * side;
  const Vector3 inwards = aside + transform->Forward() * kInwards;
  walk_.Advance(ground_.IsGroundAhead(inwards) ? inwards : aside);
  return walk_.speed > 0;
}

/// Where nothing leads round him, it leaps no farther than he stands.
void WanderingCreature::Crouch(Vector3 way) {
  const float wait = crouchTime + TimeToTurnTo(*transform);
  leap_.endsAtHim = !ground_.CanLand(eye->Position(), way);
  *nextTurnAt_ = Time::time + std::max(wait, kTurn);
  leapAt_ = Time::time + wait;
  Play(crouchClip);
  WindUp();
}

/// Until it leaps.
void WanderingCreature::StayCrouched() {
  Hurry(false);
  walk_.Advance(transform->Forward());
  if (Time::time > windsAt_) WindUp();
  if (Time::time > leapAt_) Leap();
}

/// Heard as it crouches, and once more where it takes longer: as that ends, it leaps.
void WanderingCreature::WindUp() {
  SoundEventManager::PostEvent(crouchSound, gameObject);
  const float again = leapAt_ - crouchTime;
  windsAt_ = again > Time::time + crouchTime / 2 ? again : Mathf::kInfinity;
}

/// How far its target will have got when it comes down on him, if he goes on as he does.
Vector3 WanderingCreature::Foreseen(float distance) const {
  if (leapLead == 0 || distance >= pounceRange + GroundSense::kOvershoot) return {};
  const float crouch = IsCrouched() ? leapAt_ - Time::time : crouchTime;
  return tracker_->TargetVelocity() * (leapLead * (crouch + distance / airSpeed));
}

float WanderingCreature::Weave() const {
  constexpr float kPeriod = 1.3f;  // seconds
  return weave * std::sin(2 * Mathf::kPi * (Time::exactTime / kPeriod + phase_));
}

void WanderingCreature::Leap() {
  leapAt_ = 0;
  SetAirborne(true);
  backsOff_ = false;
  leap_.Begin(walk_, TargetWay(),
              {.push = pounceForce * TimeScaleUtility::kStep,
               .reach = pounceRange,
               .speed = airSpeed,
               .least = chaseSpeed / 2,
               .acceleration = acceleration});
  leaptAt_ = tracker_->target->transform->Position();
  leaptAlong_ = leap_.Climbs() ? Vector3() : SpatialMath::Flatten(TargetWay());
  Play(jumpClip);
  for (Behaviour& behaviour : Alive(leapBehaviours)) behaviour.SetEnabled(true);
}

void WanderingCreature::Land() {
  constexpr float kLongest = 3;  // seconds that it looks for another place to leap from
  EndLeap();
  restUntil_ = Time::time + restTime / ActorTuning::Haste();
  elsewhereUntil_ = HasFallenShort() ? restUntil_ + kLongest : 0;
  Play(alertClip);
}

/// Of somebody who has stood still.
bool WanderingCreature::HasFallenShort() const {
  constexpr float kStill = 1, kClaws = 1.5f;  // metres
  if (!tracker_->target) return false;
  const Vector3 left = SpatialMath::Flatten(TargetWay());
  return Vector3::Distance(tracker_->target->transform->Position(), leaptAt_) < kStill &&
         Vector3::Dot(left, leaptAlong_) > 0 && left.Magnitude() > kClaws;
}

void WanderingCreature::SetAirborne(bool airborne) {
  walk_.leaps = airborne;
  if (legs_) legs_->walker.leaps = airborne;
}

void WanderingCreature::EndLeap() {
  SetAirborne(false);
  leapAt_ = 0;
  for (Behaviour& behaviour : Alive(leapBehaviours)) behaviour.SetEnabled(false);
}

/// It gets up again if it crouched.
void WanderingCreature::GiveUpLeap() {
  if (!IsCrouched() && !IsAirborne()) return;
  SoundEngine::StopWarnings(gameObject);
  EndLeap();
  Play(alertClip);
}

// ---- Its way round things ----------------------------------------------------------------------

/// It runs straight at whom it sees. As soon as he is hidden, or it doesn't get on, it looks for a
/// way; one of them at a time.
void WanderingCreature::WatchWay() {
  const Vector3 way = TargetWay();
  // It stays on its path until it is well past a corner, or it would turn back there.
  const bool isHidden =
      !ground_.IsClear(way, way.Magnitude()) || (detour_.IsOn() && !IsFree(way, {}));
  if (IsCrouched() || (!isHidden && IsWithinReach(way))) return detour_.GoStraight();
  if (detour_.IsNeeded(way, isHidden) && !*search_) *search_ = StartCoroutine(SeekWay());
}

bool WanderingCreature::IsWithinReach(Vector3 way) const {
  return SpatialMath::Flatten(way).Magnitude() < pounceRange && way.y > -pounceRange &&
         (leap_.ReachesUpTo(way) || ground_.FindLedge(way, pounceRange).height > 0);
}

Routine WanderingCreature::SeekWay() {
  constexpr int kEach = 160;      // places in a step
  constexpr float kDeepest = 40;  // metres
  const Vector3 end = tracker_->target->transform->Position();
  detour_.Seek(end);
  const auto floor = Physics::SphereCast(end + Vector3::Up, GroundSense::kHisFoot, Vector3::Down,
                                         kDeepest, kFirmLayers);
  GroundPath path(transform->Position(), floor ? floor.point : end);
  while (path.Search(kEach)) {
    co_await FixedStep();
    if (!tracker_->target || !enabled()) co_return;
  }
  detour_.Take(path.Places());
}

void WanderingCreature::FallStill() {
  EndLeap();
  detour_.Drop();  // it may be carried elsewhere
}

/// False when it has none, or has come to its end.
bool WanderingCreature::FollowsDetour() {
  constexpr float kThere = 0.7f;  // metres
  constexpr float kFalls = 1;     // metres a second
  constexpr float kEase = 8;  // a second, of the way that is left; or it would swing as it falls
  detour_.Pass();
  if (!detour_.IsOn()) return false;
  const Vector3 way = detour_.Way();
  const bool hangs = way.y < -Detour::kBelow && SpatialMath::Flatten(way).Magnitude() < kThere &&
                     body_->Velocity().y > -kFalls;  // on the edge that it should drop from
  const Vector3 on = hangs ? transform->Forward() : SpatialMath::Flatten(way);
  if (!ground_.IsGroundAhead(on) && !detour_.LeadsOn()) {
    detour_.Drop();
    return false;
  }
  const bool isBelow = on.Magnitude() <= kThere;  // it would whirl round as it falls there
  if (!isBelow) walk_.TurnTo(on, turnRate);
  Hurry(true);
  if (body_->Velocity().y < -kFalls) walk_.speed = std::min(walk_.speed, on.Magnitude() * kEase);
  if (!walk_.MakesRoom()) walk_.Advance(on, true);
  return true;
}

// ---- Strolling ---------------------------------------------------------------------------------

void WanderingCreature::Wander() {
  GiveUpLeap();
  backsOff_ = false;
  if (std::exchange(alerted_, false)) CalmDown();
  if (stroll_.GoOn(arriveDistance)) Pause();
  pauseTimer_ += Time::fixedDeltaTime;
  if (pauseTimer_ < pauseTime || !stroll_.IsGoing()) {
    walk_.Change(-deceleration, walkSpeed);
  } else if (std::exchange(stands_, false)) {
    Play(walkClip);
  } else {
    const Vector3 ahead = walk_.GoRound(stroll_.Way().Normalized());
    walk_.TurnTo(ahead, turnRate);
    walk_.Change(acceleration, walkSpeed);
    const bool isHeldUp = walk_.IsHeldUp();
    if (isHeldUp && stroll_.IsNearHome(2 * arriveDistance))
      stroll_.SettleHere();  // another one stands there now
    else if (isHeldUp || !ground_.IsGroundAhead(ahead))
      stroll_.TurnBack();
  }
  walk_.Advance(transform->Forward());
}

/// The hunt may have led it anywhere.
void WanderingCreature::CalmDown() {
  detour_.Drop();
  stroll_.FindHome();
  stands_ = true;
  Play(idleClip);
}

/// Before it sets out.
void WanderingCreature::Pause() {
  if (waypointMarker) waypointMarker->SetPosition(stroll_.Goal());
  pauseTimer_ = 0;
  if (!std::exchange(stands_, true)) Play(idleClip);
}

}  // namespace halvorn
