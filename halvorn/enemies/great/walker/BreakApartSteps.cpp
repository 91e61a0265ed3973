// What the walker does in each physics step, state by state.
#include <algorithm>
#include <cmath>

#include "engine/animation/InverseKinematics.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/walker/BreakApartArena.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"
#include "halvorn/enemies/great/walker/KeyframedLimb.h"
#include "halvorn/enemies/great/walker/PosedLimb.h"
#include "halvorn/enemies/great/walker/WalkerParts.h"
#include "halvorn/enemies/limbs/CubicTrajectory.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

static Vector3 PlayersPlace() { return PlayerCharacter::Instance()->transform->Position(); }
static float Step() { return Time::fixedDeltaTime; }

// ---- Moving ------------------------------------------------------------------------------------

void BreakApartEnemy::PlaceBody(const Transform& at) {
  body->SetPosition(at.Position());
  body->SetRotation(at.Rotation());
}

/// Neither its own pieces nor shots push it away.
void BreakApartEnemy::HoldBody(const Transform& at) {
  body->SetPosition(at.Position());
  body->SetVelocity({});
}

void BreakApartEnemy::SetBodyHeight(float height) {
  const Vector3 place = body->Position();
  body->SetPosition({place.x, height, place.z});
}

void BreakApartEnemy::SetRootHeight(const Transform& reference) {
  const Vector3 place = bodyRoot->Position();
  bodyRoot->SetPosition({place.x, reference.Position().y, place.z});
}

void BreakApartEnemy::PutRootBelowBody() {
  // Only the yaw is taken over, so a tilted body still gives a level root. The body's height lasts
  // only until SetRootHeight replaces it below.
  bodyRoot->SetPositionAndRotation(body->Position(),
                                   Quaternion::Euler(0, body->Rotation().EulerAngles().y, 0));
  SetRootHeight(*restHeightRef);
}

void BreakApartEnemy::FacePlayer(float turnRate) {
  constexpr float kTilt = 0.2f;  // metres of the way's height that count
  Vector3 way = PlayersPlace() - transform->Position();
  // The clamp keeps it from pitching far up or down: at 5 m the 0.2 m make about 2 degrees, at 1 m
  // about 11.
  way.y = Mathf::Clamp(way.y, -kTilt, kTilt);
  bodyRoot->SetRotation(Quaternion::RotateTowards(
      bodyRoot->Rotation(), Quaternion::LookRotation(way), Step() * turnRate));
}

// Eases the root towards a point `distance` short of the player and returns how far from that
// point it still is after the move. WalkStep reads this to decide whether the legs may begin.
float BreakApartEnemy::FollowPlayer(float rate, float turnRate, float distance) {
  FacePlayer(turnRate);
  const Vector3 player = PlayersPlace(), place = bodyRoot->Position();
  const Vector3 way = SpatialMath::Flatten(player - transform->Position()).Normalized();
  // The saved body position is the middle of the rectangle that the goal is held in. With home at
  // x 0, followClampX 3 and a goal at x 4, it heads for x 3.
  const Vector3 goal = player - way * distance, home = savedBodyPosition_;
  const Vector3 followTarget(Mathf::Clamp(goal.x, home.x - followClampX, home.x + followClampX),
                             place.y,
                             Mathf::Clamp(goal.z, home.z - followClampZ, home.z + followClampZ));
  // It covers a share of what is left, so it slows as it comes near: a rate of 2 and a step of
  // 0.02 s make 4 percent a step. The clamp keeps a high rate from overshooting.
  bodyRoot->SetPosition(Vector3::Lerp(place, followTarget, Mathf::Clamp01(Step() * rate)));
  return Vector3::Distance(bodyRoot->Position(), followTarget);
}

/// In a hall without corners it goes from one candidate to the next.
Vector3 BreakApartEnemy::NextWanderPoint() const {
  if (arena_->cornerA || candidatePoints_.empty()) return arena_->RandomPointBetweenCorners();
  return candidatePoints_[Random::Range(0, candidatePoints_.size())]->Position();
}

void BreakApartEnemy::WanderStep(float speed, float arriveDistance) {
  // A function rather than a value, because wanderTarget_ may change on the next line and the move
  // must then already go towards the new point.
  const auto way = [&] { return SpatialMath::Flatten(wanderTarget_ - bodyRoot->Position()); };
  if (arriveDistance > way().Magnitude()) wanderTarget_ = NextWanderPoint();
  bodyRoot->SetPosition(bodyRoot->Position() + way().Normalized() * (speed * Step()));
}

/// Over the player, but not out of its hall; it may have slid down a slope there.
void BreakApartEnemy::ChaseStep() {
  // The way is flat, so the height stays as it was. The last step is cut to what is left, and it
  // stops above the goal instead of swinging to and fro across it.
  const Vector3 way = SpatialMath::Flatten(arena_->Inside(PlayersPlace()) - body->Position());
  body->SetPosition(body->Position() + Vector3::ClampMagnitude(way, chaseSpeed * Step()));
}

/// From where its pose was saved; a `time` of 1 is there. It gathers speed and brakes.
void BreakApartEnemy::TravelTo(const Transform& goal, float time) {
  // The two powers mirror each other, so half the time is half the way. With an exponent of 2, a
  // time of 0.25 gives 0.0625 / (0.0625 + 0.5625), a tenth of the way.
  const float gone = std::pow(Mathf::Clamp01(time), travelExponent);
  const float left = std::pow(1 - Mathf::Clamp01(time), travelExponent);
  const float share = gone / (gone + left);
  body->SetPosition(Vector3::Lerp(savedBodyPosition_, goal.Position(), share));
  body->SetRotation(Quaternion::Lerp(savedBodyRotation_, goal.Rotation(), share));
}

// Only the place counts, not the rotation.
bool BreakApartEnemy::HasArrivedAt(const Transform& goal) const {
  return Vector3::Distance(body->Position(), goal.Position()) < arriveDistance;
}

// ---- On its legs -------------------------------------------------------------------------------

void BreakApartEnemy::WalkStep() {
  constexpr float kNear = 2;  // metres
  SetPhysicsMode(false);
  switch (state) {
    case BreakApartState::LegAssault:
      // With the player out of reach no new attack is started, and the parts are updated only once
      // no leg is in the middle of one.
      if (IsBeyondLegs()) {
        if (!IsStamping()) UpdatePartActivation();
        break;
      }
      // It comes up to you first: a leg that is down holds it, and all would fall short of you.
      if (!IsHeldByLeg() && FollowPlayer(followRate, followTurnRate, followDistance) > kNear &&
          legsEngaged_ == 0)
        break;
      // Reached when a leg holds the hull, when the hull is within kNear of its goal, or when a
      // leg has been engaged before. While a leg holds it, FollowPlayer isn't even called, so the
      // hull stands still.
      EngageLegsInTurn();
      break;
    case BreakApartState::BeamSweep:
      FollowPlayer(followRate, followTurnRate, sweepFollowDistance);
      if (animatorsOff_) break;
      // Counts only until animatorsOff_ is set; from then on this state does nothing but follow.
      sweepTimer_ += Step();
      if (sweepTimer_ > animatorsOffDelay) StopAnimatedParts();
      break;
    case BreakApartState::Follow:
      FollowPlayer(followRate, followTurnRate, followDistance);
      break;
    case BreakApartState::Wander:
      WanderAndShoot();
      break;
    default:
      break;
  }
  // After the hull has moved, so that the limbs step from where it is now. The breaks above leave
  // only the switch, and this runs in every state.
  for (PosedLimb& limb : Alive(limbs)) limb.Step();
}

/// Its hall has slopes that it doesn't climb.
bool BreakApartEnemy::IsBeyondLegs() const {
  constexpr float kStretch = 2;  // metres that a leg reaches further than it likes to
  const Vector3 way = PlayersPlace() - savedBodyPosition_;
  // Measured from the edge of the rectangle about home, not from the hull. With followClampX 5,
  // followDistance 4 and the player 12 m off along x, 7 m are left over, more than 4 + 2, so he is
  // out of reach.
  return std::hypot(std::max(std::abs(way.x) - followClampX, 0.f),
                    std::max(std::abs(way.z) - followClampZ, 0.f)) > followDistance + kStretch;
}

bool BreakApartEnemy::IsStamping() const {
  return std::any_of(legs.begin(), legs.end(),
                     [](const auto& leg) { return leg && leg->IsAttackRunning(); });
}

bool BreakApartEnemy::IsHeldByLeg() const {
  return std::any_of(legs.begin(), legs.end(),
                     [](const auto& leg) { return leg && leg->HoldsHull(); });
}

/// One more joins in from time to time, and those that have come home strike again.
void BreakApartEnemy::EngageLegsInTurn() {
  // At most one leg joins in a step, and the next has to wait for legInterval.
  if (legsEngaged_ < legs.size() && nextLegTime_ < Time::time) {
    ++legsEngaged_;
    nextLegTime_ = Time::time + legInterval;
  }
  // A leg may refuse when the player is too far to its side; it is then simply asked again in the
  // next step. Empty places in the list are passed over.
  for (std::size_t i = 0; i < legsEngaged_; ++i)
    if (legs[i] && !legs[i]->IsAttackRunning()) legs[i]->StartAttack();
}

void BreakApartEnemy::WanderAndShoot() {
  WanderStep(wanderSpeed, wanderArriveDistance);
  const Ref<Transform> target = gunner_->aimRig.empty() ? nullptr : gunner_->aimRig[0]->target;
  // Each new target is handled once. It is remembered before its component is looked up, so one
  // without a PullToTarget isn't searched again in every step.
  if (!target || target == lastPullTarget_) return;
  lastPullTarget_ = target;
  const auto pull = target->GetComponent<PullToTarget>();
  if (!pull) return;
  pull->useFixedPoint = true;
  pull->fixedPoint = arena_->RandomPointInBox();
}

// ---- It hangs at home and burns ----------------------------------------------------------------

void BreakApartEnemy::GrabStep() {
  switch (state) {
    case BreakApartState::GrabApproach:
      return GrabApproachStep();
    case BreakApartState::GrabHold:
      return GrabHoldStep();
    case BreakApartState::GrabReturn:
      return GrabReturnStep();
    default:
      return SettleStep();
  }
}

void BreakApartEnemy::GrabApproachStep() {
  // Here the timer is a share of the way, not seconds: with a travelTime of 4 s, a step of 0.02 s
  // adds 0.005. GrabHoldStep counts seconds in the same field, which is why SnapToGrabPoint zeroes
  // it.
  stateTimer_ += Step() / travelTime;
  SetPhysicsMode(true);
  TravelTo(*arena_->homePoint, stateTimer_);
  if (HasArrivedAt(*arena_->homePoint)) SnapToGrabPoint();
}

void BreakApartEnemy::SnapToGrabPoint() {
  PlaceBody(*arena_->homePoint);
  if (reparentedPart) reparentedPart->SetParent(reparentTarget, true);
  state = BreakApartState::GrabHold;
  head->SetPositionAndRotation(grabAnchor->Position(), grabAnchor->Rotation());
  stateTimer_ = 0;
}

void BreakApartEnemy::GrabHoldStep() {
  // All the times below count from the arrival. With grabWait 1, grabOpenTime 2, flapTime 0.5 and
  // grabDuration 8, it turns from 1 s, opens from 2 s, burns after 2.5 s and leaves after 8 s. The
  // beam's start must come before grabDuration.
  stateTimer_ += Step();
  HoldBody(*arena_->homePoint);
  if (stateTimer_ < grabWait) return;
  head->SetPosition(grabAnchor->Position());
  const Vector3 way = PlayersPlace() - head->Position();
  const Quaternion look = Quaternion::Lerp(head->Rotation(), Quaternion::LookRotation(way),
                                           Mathf::Clamp01(Step() * headTurnRate));
  body->SetRotation(Quaternion::Slerp(body->Rotation(), grabBodyRotation->Rotation(),
                                      TimeScaleUtility::StepShare()));
  head->SetRotation(look);  // or it would be turned on with the body, and burn beside him
  if (stateTimer_ < grabOpenTime) return;
  SwingFlapsOpen();
  if (stateTimer_ > flapTime + grabOpenTime) stunnableBody_->SwitchPart(*beam, true);
  if (stateTimer_ <= grabDuration) return;
  state = BreakApartState::GrabReturn;
  stunnableBody_->SwitchPart(*beam, false);
  StartCoroutine(TurnHeadBack());
  BeginTravel(travelTime);
}

/// Home from where it is now.
void BreakApartEnemy::BeginTravel(float time) {
  // Later steps divide by this, so it must not be zero. Both timers are cleared because the way
  // home from the grab counts in stateTimer_ and the one after a slam in phaseTimer_.
  currentTravelTime_ = time;
  stateTimer_ = phaseTimer_ = 0;
  // TravelTo blends from this pose; without it the body would jump to wherever it was saved last.
  SaveBodyPose();
  for (CubicTrajectory& mover : Alive(movers)) mover.StartFromFourPoints(time);
}

void BreakApartEnemy::GrabReturnStep() {
  SwingFlapsClosed();
  stateTimer_ += Step() / currentTravelTime_;
  TravelTo(*arena_->returnPoint, stateTimer_);
  if (HasArrivedAt(*arena_->returnPoint)) BeginSettle();
}

/// It watched the player; now it looks ahead again. In steps, as it flies: in frames it would
/// tremble.
Routine BreakApartEnemy::TurnHeadBack() {
  constexpr float kTime = 1.5f;  // seconds
  // Both are local, so the head comes round in relation to the body while the body itself is still
  // turning.
  const Quaternion start = head->LocalRotation(), ahead = grabAnchor->LocalRotation();
  for (TweenClock clock(kTime, false, Easing::InOutQuad); clock.IsRunning(); clock.Advance()) {
    head->SetLocalRotation(Quaternion::Slerp(start, ahead, clock.Progress()));
    co_await FixedStep();
  }
  head->SetLocalRotation(ahead);
}

void BreakApartEnemy::BeginSettle() {
  // Both ways home end here, from GrabReturnStep and from HoverStep.
  stateTimer_ = phaseTimer_ = 0;
  state = BreakApartState::Settle;
  HoldBody(*arena_->returnPoint);
  Destroy(puller_);
  // After HoldBody, since the root is placed from the body's position.
  PutRootBelowBody();
}

void BreakApartEnemy::SettleStep() {
  stateTimer_ += Step();
  HoldBody(*arena_->returnPoint);
  if (stateTimer_ <= settleTime) return;
  RestoreLimbPoses();
  EnterIdle();
  SetPhysicsMode(false);
  // This place becomes the new home: FollowPlayer keeps within the clamps about it, and
  // IsBeyondLegs measures from it.
  SaveBodyPose();
  UpdatePartActivation();
}

// ---- It hangs over the player and falls --------------------------------------------------------

void BreakApartEnemy::HoverStep() {
  // This one runs through all the hover states and decides when the fight turns final. phaseTimer_
  // starts anew with each phase, in seconds, except on the way home, where it is a share as
  // TravelTo wants it.
  fightTimer_ += Step();
  phaseTimer_ += state == BreakApartState::ReturnHome ? Step() / currentTravelTime_ : Step();
  if (fightTimer_ > finalPhaseTime) finalPhase_ = true;
  switch (state) {
    case BreakApartState::Lift:
      return LiftStep();
    case BreakApartState::Rise:
      return RiseStep();
    case BreakApartState::Chase:
      return HuntStep();
    case BreakApartState::Slam:
      return SlamStep();
    case BreakApartState::Descend:
      return DescendStep();
    case BreakApartState::ReturnHome:
      TravelTo(*arena_->returnPoint, phaseTimer_);
      if (!HasArrivedAt(*arena_->returnPoint)) return;
      SetSpringMode(false);
      return BeginSettle();
    default:
      return;
  }
}

/// It rises on its legs, and crouches with a tremor.
void BreakApartEnemy::LiftStep() {
  // The facing is kept apart from the root's rotation. The roll is laid over it afresh at the end
  // of each step, so the tremor never adds up or disturbs the turn.
  faceRotation_ = Quaternion::RotateTowards(
      faceRotation_,
      Quaternion::LookRotation(SpatialMath::Flatten(PlayersPlace() - transform->Position())),
      Step() * liftTurnRate);
  Quaternion rollRotation = Quaternion::Identity;
  // Negative while it still stands high. With liftHoldTime 2, liftShakeTime 1 and liftWaitTime
  // 0.5, it crouches at 2 s, is pushed down until 3 s, only trembles until 3.5 s and then rises.
  const float shaken = phaseTimer_ - liftHoldTime;
  if (shaken < 0) {
    SetRootHeight(*liftHeightRefEarly);
  } else {
    // The sine starts at zero, so the tremor sets in without a jump. A new random factor in each
    // step makes it uneven.
    const float roll = std::sin(shaken * 2 * Mathf::kPi / rollWobblePeriod) * rollWobbleAmplitude;
    rollRotation =
        Quaternion::Euler(0, 0, roll * Looks::Chance().Range(rollRandomRange.x, rollRandomRange.y));
    if (shaken < liftShakeTime) {
      SetRootHeight(*liftHeightRefLate);
      // The push ends as soon as the body is down at the root's height, or it would be driven on
      // below it.
      if (body->Position().y > bodyRoot->Position().y)
        bodyFollower->velocity += Vector3::Down * (liftPush * Step());
    } else if (shaken > liftShakeTime + liftWaitTime) {
      BeginRise();
    }
  }
  bodyRoot->SetRotation(faceRotation_ * rollRotation);
}

void BreakApartEnemy::BeginRise() {
  state = BreakApartState::Rise;
  SetPhysicsMode(true);
  phaseTimer_ = 0;
  // RiseStep blends up from this height. EndSlam sets it too, as the later rises don't come
  // through here.
  startHeight_ = body->Position().y;
  LegsRaiseAndAim();
  SpawnPuller();
}

void BreakApartEnemy::SpawnPuller() {
  // The old one goes first, so that there are never two pulling at once.
  Destroy(puller_);
  puller_ = Instantiate(pullerPrefab, pullerSpawnPoint->Position(), Quaternion::Identity);
  const auto pull = puller_ ? puller_->GetComponent<PullToTarget>() : nullptr;
  if (!pull) return;
  pull->useFixedPoint = false;
  pull->target = arena_->returnPoint;
}

constexpr float kTenseFrom = 0.2f;  // share of its way up after which it grows tense

/// In frames: its plates are far out, and would be seen to jerk in steps.
void BreakApartEnemy::Update() {
  if (state != BreakApartState::Rise || dead_) return;
  // phaseTimer_ already stands at the end of the latest step, so the part of it that hasn't been
  // shown yet is taken off: at 1 s, with a step of 0.02 s and a progress of 0.25, the frame shows
  // 0.985 s.
  const float share = (phaseTimer_ - Step() * (1 - Time::stepProgress)) / riseTime;
  // Stretches the rest of the way to a full blend: a share of 0.6 gives 0.4 / 0.8, halfway from
  // rollStart to rollTense.
  if (share >= kTenseFrom)
    SetRollAngle(Mathf::Lerp(rollStart, rollTense, (share - kTenseFrom) / (1 - kTenseFrom)));
}

void BreakApartEnemy::RiseStep() {
  const float share = std::min(phaseTimer_ / riseTime, 1.f);
  ChaseStep();
  // After ChaseStep, which moves it sideways; this keeps that new x and z and replaces only the
  // height.
  SetBodyHeight(Mathf::Lerp(startHeight_, arena_->riseHeightRef->Position().y,
                            TweenUtility::Ease01(share, Easing::InOutCubic)));
  if (share >= kTenseFrom) SetSpringMode(true);
  if (share < 1) return;
  // The last frame may have stopped just short of it, and Update leaves the roll alone once the
  // state has changed.
  SetRollAngle(rollTense);
  state = BreakApartState::Chase;
  chaseZone->SetEnabled(true);
  phaseTimer_ = 0;
}

void BreakApartEnemy::HuntStep() {
  phaseTimer_ = std::min(phaseTimer_, chaseTime);
  body->SetVelocity({});  // what hangs on it would pull it down
  ChaseStep();
  MarkFloor();
  const Quaternion upright = Quaternion::Euler(0, body->Rotation().EulerAngles().y, 0);
  body->SetRotation(Quaternion::Lerp(body->Rotation(), upright, Step() * uprightRate) *
                    Quaternion::Euler(0, Step() * spinRate, 0));
  // Who has left its hall's floor sees it fall once, as near as it comes, and go home.
  const Vector3 prey = arena_->Inside(PlayersPlace());
  const bool isClose = SpatialMath::Flatten(prey - body->Position()).Magnitude() < closeDistance;
  // With closeDistance 3, a player more than 6 m from the nearest place in the hall makes this
  // fall the last. It is only ever set here, never cleared.
  finalPhase_ |= isClose && Vector3::Distance(prey, PlayersPlace()) > closeDistance * 2;
  // In the final phase it doesn't wait until it is above him, but falls where it is.
  if (isClose || finalPhase_) BeginSlam();
}

void BreakApartEnemy::MarkFloor() {
  // mark_ is empty again after each landing or removal, so each hunt places one mark and then only
  // moves it.
  if (!mark_) mark_ = GroundStrike::Place(slamMarkPrefab, body->Position(), stunnableBody_);
  if (mark_) mark_->MoveTo(body->Position());
}

void BreakApartEnemy::RemoveMark() {
  // A mark that has struck is left to itself; only the reference to it is dropped.
  if (mark_ && !mark_->HasStruck()) Destroy(Ref<Object>(mark_->gameObject));
  mark_ = nullptr;
}

void BreakApartEnemy::BeginSlam() {
  state = BreakApartState::Slam;
  phaseTimer_ = 0;
  slamShakeDone_ = false;
  if (!slamSound.empty()) SoundEventManager::PostEvent(slamSound, gameObject);
  // A fall that begins shortly before the end counts as the last, so that it doesn't rise again
  // just to run out of time. With finalPhaseTime 60 and a lead of 5, that is any after 55 s.
  if (!finalPhase_ && fightTimer_ <= finalPhaseTime - finalPhaseLead) return;
  finalPhase_ = true;
  LegsLower();
  chaseZone->SetEnabled(false);
}

void BreakApartEnemy::SlamStep() {
  if (phaseTimer_ < slamWait) return;
  // Before the push, so the step that ends the slam adds no more speed.
  if (phaseTimer_ >= slamWait + slamTime) return EndSlam();
  body->AddForce(Vector3::Down * (slamPush * Step()), ForceMode::VelocityChange);
  slamZone->SetEnabled(true);
  // It starts from rest, so slowness means nothing at first. Only after kFalls seconds does
  // sinking at less than kSlow show that something holds it up.
  constexpr float kNear = 0.3f, kFalls = 0.4f, kSlow = 1;  // metres; seconds; metres a second
  // On whom it fell, or on a wall.
  const bool lies = phaseTimer_ > slamWait + kFalls && body->Velocity().y > -kSlow;
  // Landing happens once in each slam, but the push and the zone above go on until slamTime is
  // over.
  if (slamShakeDone_) return;
  if (lies || Physics::CheckSphere(slamProbe->Position(), kNear, kSolidLayers)) Land();
}

void BreakApartEnemy::Land() {
  slamShakeDone_ = true;
  if (mark_) mark_->Strike();
  // Let go here, so that RemoveMark has nothing left to take away when the slam ends.
  mark_ = nullptr;
  if (SaveManager::Options().cameraShake)
    PlayerCharacter::Instance()->hub->SmallShake.Send(slamShakeStrength);
}

void BreakApartEnemy::EndSlam() {
  slamZone->SetEnabled(false);
  RemoveMark();
  body->SetVelocity({});
  phaseTimer_ = 0;
  startHeight_ = body->Position().y;
  state = finalPhase_ ? BreakApartState::ReturnHome : BreakApartState::Rise;
  // Sets the pose that the way home starts from, and takes half the usual time.
  if (finalPhase_) BeginTravel(travelTime / 2);
}

void BreakApartEnemy::DescendStep() {
  constexpr float kEarlier = 1.1f;  // times as fast as it might
  // With a descendTime of 2.2 s it is down after 2 s, and then waits there until descendSettle has
  // passed as well.
  SetBodyHeight(Mathf::Lerp(startHeight_, restHeightRef->Position().y,
                            Mathf::Clamp01(phaseTimer_ / descendTime * kEarlier)));
  const bool isOver = phaseTimer_ > descendSettle + descendTime;
  // In the second half of the way the movers go over to target set B, and when it is over they are
  // released from both.
  if (phaseTimer_ > descendTime / 2)
    for (CubicTrajectory& mover : Alive(movers)) {
      mover.useTargetSetA = false;
      mover.useTargetSetB = !isOver;
    }
  if (!isOver) return;
  for (CubicTrajectory& mover : Alive(movers)) mover.snapToTargets = false;
  bodyRoot->SetPositionAndRotation(body->Position(), body->Rotation());
  SetSpringMode(false);
  SetPhysicsMode(false);
  EnterIdle();
  UpdatePartActivation();
}

}  // namespace halvorn
