// How the chandelier moves, and where its turret looks.

#include <algorithm>
#include <cmath>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/crown/CrownParts.h"
#include "halvorn/enemies/great/crown/SlerpSteeringEnemy.h"
#include "halvorn/enemies/great/crown/SteeringArena.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

// The share of the remaining way that one physics step covers: a rate of 2 with steps of 0.02 s
// gives 0.04. Since it is a share of what is left, movement slows towards its goal; the clamp
// keeps a high rate from shooting past it.
static float Step(float rate) { return Mathf::Clamp01(rate * Time::fixedDeltaTime); }

void SlerpSteeringEnemy::StepMovement() {
  switch (task_) {
    case Task::None:
      return;
    case Task::Run:
      return StepRun();
    case Task::Hover:
      return StepHover();
    // KeepDistance comes second and also runs when StepChase has returned early, so it has the
    // last word on where body goes.
    case Task::Chase:
      StepChase();
      return KeepDistance();
    case Task::Sway:
      return KeepDistance();
  }
}

// ---- Its turret --------------------------------------------------------------------------------

void SlerpSteeringEnemy::StepTurret() {
  // Aiming goes before swaying, which is why BeginSway has to clear aimAtPlayer_. With neither,
  // both pivots ease back to their rest.
  if (aimAtPlayer_) return Aim();
  if (task_ == Task::Sway) return Sway();
  const auto rest = [](Transform& pivot, float rate) {
    pivot.SetLocalRotation(
        Quaternion::Slerp(pivot.LocalRotation(), Quaternion::Identity, Step(rate)));
  };
  rest(*yawPivot, yawRate);
  rest(*pitchPivot, pitchRate);
}

void SlerpSteeringEnemy::Aim() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const Vector3 way = player->body->GetAimTransform()->Position() - aimOrigin->Position();
  Vector3 angles = Quaternion::LookRotation(way).EulerAngles();
  // Euler angles come as 0 to 360. Ten degrees up reads as 350, and without this the clamp would
  // turn it into maxPitch, fully down, instead of -10.
  if (angles.x > 180) angles.x -= 360;
  yawPivot->SetRotation(
      Quaternion::Slerp(yawPivot->Rotation(), Quaternion::Euler(0, angles.y, 0), Step(yawRate)));
  Pitch(Mathf::Clamp(angles.x, minPitch, maxPitch));
}

void SlerpSteeringEnemy::Pitch(float degrees) {
  pitchPivot->SetLocalRotation(Quaternion::Slerp(
      pitchPivot->LocalRotation(), Quaternion::Euler(degrees, 0, 0), Step(pitchRate)));
}

void SlerpSteeringEnemy::Sway() {
  // swayPeriod must be above zero, as both angles divide by it. With 5 seconds the yaw turns 72
  // degrees a second.
  const float turns = Time::fixedDeltaTime / swayPeriod;
  yawPivot->SetLocalRotation(yawPivot->LocalRotation() * Quaternion::Euler(0, turns * 360, 0));
  // One nod for each whole turn, between swayCentre minus and plus swayAmplitude. Pitch only goes
  // a share of the way each step, so the barrel lags behind this and doesn't quite reach the ends.
  Pitch(std::sin(stepTimer_ / swayPeriod * 2 * Mathf::kPi) * swayAmplitude + swayCentre);
}

void SlerpSteeringEnemy::BeginSway() {
  gunnerGroup->SetGunners(true);
  aimAtPlayer_ = false;
  task_ = Task::Sway;
  stepTimer_ = 0;
  if (sweepDevice) sweepDevice->SetSweeping(true);
}

void SlerpSteeringEnemy::EndSway() {
  RestLamps();
  task_ = Task::None;
  aimAtPlayer_ = true;
  if (sweepDevice) sweepDevice->SetSweeping(false);
}

/// They fire only while it does nothing else that one has to look out for, until they are let
/// loose.
void SlerpSteeringEnemy::RestLamps() {
  if (collapseState_ == CollapseState::None) gunnerGroup->SetGunners(false);
}

// ---- What leads it -----------------------------------------------------------------------------

float SlerpSteeringEnemy::FlightHeight() const {
  // A height in the world, taken from its own object and not from body, so it stays the same while
  // body sinks or is led about.
  return transform->TransformPoint({0, hoverHeight, 0}).y;
}

void SlerpSteeringEnemy::SetBodyHeight(float height) {
  // Local to the parent of body, unlike FlightHeight; only the height changes, so it can follow
  // any move in the level.
  const Vector3 place = body->LocalPosition();
  body->SetLocalPosition({place.x, height, place.z});
}

/// A little further each step; it leans into its flight.
void SlerpSteeringEnemy::Face(Vector3 place, float rate) {
  constexpr float kLean = 0.8f, kMost = 12;  // degrees for each metre a second, and at all
  const Vector3 way = SpatialMath::Flatten(place - body->Position());
  // Nearer than a metre the direction would swing round with every small shift, so it keeps the
  // one it has.
  if (way.SqrMagnitude() < 1) return;
  const Vector3 velocity = SpatialMath::Flatten(rigidbody->Velocity());
  // The axis lies level and across the flight, so it tips towards where it is going: 8 degrees at
  // 10 m a second, and 12 from 15 on. The lean is applied after the turn, in world space, and so
  // follows the flight even when it faces elsewhere.
  const Quaternion lean = Quaternion::AngleAxis(std::min(velocity.Magnitude() * kLean, kMost),
                                                Vector3::Cross(Vector3::Up, velocity).Normalized());
  body->SetRotation(
      Quaternion::Slerp(body->Rotation(), lean * Quaternion::LookRotation(way), Step(rate)));
}

/// It trembles.
void SlerpSteeringEnemy::JitterCore() {
  trembles_ = true;
  driftTimer_ += Time::fixedDeltaTime;
  if (driftTimer_ > driftInterval) {
    // The rest is carried over, so the changes keep their rhythm whatever the length of a step.
    driftTimer_ -= driftInterval;
    driftDirection_ = SpatialMath::Flatten(Looks::Chance().onUnitSphere());
  }
  // Flattening may leave the direction shorter than 1, so driftSpeed is the most it moves at, not
  // its steady speed.
  core->SetPosition(core->Position() + driftDirection_ * (Time::fixedDeltaTime * driftSpeed));
  constexpr float kFarthest = 0.2f;  // metres
  // Measured from the rest position outwards: a core within 0.2 m of it stays where it is, one
  // farther off is drawn back to that distance.
  core->SetLocalPosition(Vector3::MoveTowards(coreRest_, core->LocalPosition(), kFarthest));
}

void SlerpSteeringEnemy::CalmCore() {
  // Back at the speed it trembled with: from the full 0.2 m at 1 m a second it takes 0.2 seconds.
  core->SetLocalPosition(
      Vector3::MoveTowards(core->LocalPosition(), coreRest_, Time::fixedDeltaTime * driftSpeed));
}

// ---- Attack runs -------------------------------------------------------------------------------

void SlerpSteeringEnemy::BeginAttackRun() {
  task_ = Task::Run;
  aimAtPlayer_ = true;
  Enter(AttackStep::Choose);
}

void SlerpSteeringEnemy::EndAttackRun() {
  // StepRun calls this itself when the run is done. A further call finds task_ changed and leaves
  // the height, which may belong to another task by then, alone.
  if (task_ != Task::Run) return;
  task_ = Task::None;
  SetBodyHeight(hoverHeight);
  // A run that is broken off during its drops has the petals lifted still; Rise would have armed
  // them.
  for (WeakPoint& point : Alive(weakPoints)) point.Arm();
  TakeBackDrops();
}

/// What hasn't come down yet never does.
void SlerpSteeringEnemy::TakeBackDrops() {
  // The list is emptied in the same stroke. Strikes that have come down are left where they are
  // and merely forgotten.
  for (const Ref<GroundStrike>& drop : std::exchange(drops_, {}))
    if (drop && !drop->HasStruck()) Destroy(drop->gameObject);
}

void SlerpSteeringEnemy::Enter(AttackStep step) {
  // Every step counts its time from zero, so a step must be changed here and not by setting
  // attackStep_ alone.
  attackStep_ = step;
  stepTimer_ = 0;
}

void SlerpSteeringEnemy::StepRun() {
  const bool drops = attackStep_ == AttackStep::Drop || attackStep_ == AttackStep::Rise;
  const bool flies = attackStep_ == AttackStep::Fly;
  // By now destination_ is the next point, so it already turns that way while it hangs, slowly at
  // first and faster once things fall. On its way home it keeps its heading.
  if (attackStep_ != AttackStep::Return)
    Face(destination_, faceTurnRate * (flies ? 1 : drops ? attackTurnFactor : slowTurnFactor));

  switch (attackStep_) {
    case AttackStep::Choose:
      ChooseDestination();
      return SetOut(AttackStep::Fly);
    case AttackStep::Fly:
      if (Fly()) Arrive();
      return;
    case AttackStep::Hang:
      // With the defaults it hangs high for 2 seconds, then sinks to lowHeight and leaves this
      // step after 4 in all.
      if (stepTimer_ > descendDelay) SetBodyHeight(lowHeight);
      if (stepTimer_ < descendDelay + descendTime) return;
      if (!chargeSound.empty()) SoundEventManager::PostEvent(chargeSound, core->gameObject);
      return Enter(AttackStep::Sink);
    case AttackStep::Sink:
      // Lower or higher than before by the difference to lowHeight; it has dropDelay to get there
      // before the petals lift.
      SetBodyHeight(dropHeight);
      if (stepTimer_ > dropDelay) BeginDrops();
      return;
    case AttackStep::Drop:
      JitterCore();
      if (stepTimer_ > dropInterval) DropOne();
      return;
    case AttackStep::Rise:
      return Rise();
    case AttackStep::Return:
      if (Fly()) Enter(AttackStep::Done);
      return;
    case AttackStep::Done:
      EndAttackRun();
      return UpdatePartActivation();
  }
}

void SlerpSteeringEnemy::ChooseDestination() {
  const auto point = arena_ ? arena_->PickPoint(body->Position(), minHopDistance) : nullptr;
  // Without a point it makes for its own object. The height is that of body, which keeps the way
  // level.
  destination_ = point ? point->Position() : transform->Position();
  destination_.y = body->Position().y;
}

void SlerpSteeringEnemy::SetOut(AttackStep step) {
  Enter(step);
  travelStart_ = body->Position();
  travelDistance_ = Vector3::Distance(travelStart_, destination_);
}

bool SlerpSteeringEnemy::Fly() {
  constexpr float kPatience = 3;  // seconds, where something is in its way
  const float flown = travelSpeed * stepTimer_;
  // A way of no length counts as flown, which also avoids dividing by zero.
  const float share = flown < travelDistance_ ? flown / travelDistance_ : 1;
  body->SetPosition(Vector3::Lerp(travelStart_, destination_, share));
  SetBodyHeight(hoverHeight);
  // For 20 m at 5 m a second body is there after 4 seconds; if the core still hasn't come near
  // after 7, the flight counts as done, so that an obstacle can't hold up the run.
  const bool isHeld = flown > travelDistance_ + travelSpeed * kPatience;
  return isHeld ||
         SpatialMath::Flatten(core->Position() - destination_).Magnitude() < arriveDistance;
}

/// Over a point. It looks for the next one already.
void SlerpSteeringEnemy::Arrive() {
  // Takes out the lean of the flight but keeps the heading.
  body->SetLocalEulerAngles({0, body->LocalEulerAngles().y, 0});
  ChooseDestination();
  // The height was held during the flight; unless it is let go here, it can't follow body down.
  rigidbody->SetConstraints(Rigidbody::kFreezeNone);
  Enter(AttackStep::Hang);
}

/// Its petals lift, and out it comes.
void SlerpSteeringEnemy::BeginDrops() {
  Enter(AttackStep::Drop);
  dropsThisRun_ = Random::Range(minDrops, maxDrops);
  dropsMade_ = 0;
  // The tremble starts a fresh interval with the drops, and the spots used over the last point are
  // free again.
  driftTimer_ = 0;
  usedDropSpots_.clear();
  for (WeakPoint& point : Alive(weakPoints)) point.Show();
}

void SlerpSteeringEnemy::DropOne() {
  constexpr float kSpread = 5, kApart = 2;  // metres
  constexpr int kTries = 51;
  const auto isTaken = [&](Vector2 spot) {
    return std::any_of(usedDropSpots_.begin(), usedDropSpots_.end(),
                       [&](Vector2 used) { return Vector2::Distance(spot, used) < kApart; });
  };
  Vector2 spot;
  // A spot is drawn only while the present one is taken. After 51 draws the last is kept even if
  // it is closer than 2 m to another, since a crowded circle might have no room left.
  for (int i = 0; i < kTries && isTaken(spot); ++i) spot = Random::insideUnitCircle() * kSpread;
  usedDropSpots_.push_back(spot);

  const Vector3 place = belly->Position();
  const float height = arena_ ? arena_->dropLevel->Position().y : place.y;
  drops_.push_back(GroundStrike::Place(dropPrefab, {place.x + spot.x, height, place.z + spot.y},
                                       stunnableBody_));
  // Makes the next one wait a whole dropInterval, as the first did after the petals lifted.
  stepTimer_ = 0;
  if (++dropsMade_ < dropsThisRun_) return;
  Enter(AttackStep::Rise);
  SetBodyHeight(hoverHeight);
}

void SlerpSteeringEnemy::Rise() {
  // Read before the height is frozen, so the step that freezes it still returns below. It goes on
  // only when it has both risen and rested for recoverTime, whichever takes longer.
  const bool isFrozen = rigidbody->Constraints() == Rigidbody::kFreezePositionY;
  if (!isFrozen && FlightHeight() - rigidbody->Position().y < groundTolerance)
    rigidbody->SetConstraints(Rigidbody::kFreezePositionY);
  if (!isFrozen || stepTimer_ < recoverTime) return;
  for (WeakPoint& point : Alive(weakPoints)) point.Arm();
  // Counted down first: with 2 runs it flies on once, to the point that Arrive has chosen, and
  // then goes home. On the last run that choice is overwritten below.
  if (--attackRunsLeft_ > 0) return SetOut(AttackStep::Fly);

  // Home, or nearly.
  const Vector3 floor = arena_ ? arena_->floor->Position() : transform->Position();
  destination_ = Vector3::Lerp(transform->Position(), floor, Random::Range(0.6f, 0.8f));
  destination_.y = body->Position().y;
  SetOut(AttackStep::Return);
}

// ---- Chasing -----------------------------------------------------------------------------------

void SlerpSteeringEnemy::BeginChase() {
  task_ = Task::Chase;
  aimAtPlayer_ = true;
}

void SlerpSteeringEnemy::EndChase() {
  if (task_ != Task::Chase) return;
  task_ = Task::None;
  // StepChase leaves the height free while it climbs or sinks; from here on it is held.
  rigidbody->SetConstraints(Rigidbody::kFreezePositionY);
}

/// Its turret hangs so low that the edge of a higher floor would take its shots: it looks over it.
float SlerpSteeringEnemy::ChaseHeight(Vector3 prey) const {
  constexpr float kHigh = 6, kMost = 2;  // metres
  // Six metres above the drop level change nothing, 7 raise it by 1 m, and from 8 on it stays at
  // 2. Without an arena nothing is added.
  const float above = arena_ ? prey.y - arena_->dropLevel->Position().y : 0;
  return FlightHeight() + Mathf::Clamp(above - kHigh, 0.f, kMost);
}

void SlerpSteeringEnemy::StepChase() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const Vector3 prey = player->transform->Position();
  // The timer runs while it turns, and once it passes chaseTurnTime a pause begins that sets it
  // back to zero. With a chasePauseTime of 0 the pause is over at once and it turns without a
  // break. Only the turning pauses, not the following.
  if (chasePauseEnd_ > Time::time) {
    chaseTimer_ = 0;
  } else {
    chaseTimer_ += Time::fixedDeltaTime;
    if (chaseTimer_ > chaseTurnTime) chasePauseEnd_ = Time::time + chasePauseTime;
    Face(prey, chaseTurnRate);
  }
  const float height = ChaseHeight(prey);
  // Held at its height once it is close to it, and let go as soon as the wanted height moves away,
  // as when the player climbs.
  const bool isThere = std::abs(rigidbody->Position().y - height) < groundTolerance;
  rigidbody->SetConstraints(isThere ? Rigidbody::kFreezePositionY : Rigidbody::kFreezeNone);
  // Measured from the core, which lags behind body, so body may come somewhat nearer than this
  // before it stops.
  if (SpatialMath::Flatten(prey - core->Position()).Magnitude() <= chaseMinDistance) return;
  body->SetPosition(
      Vector3::Lerp(body->Position(), {prey.x, height, prey.z}, Step(chaseFollowRate)));
  if (arena_) arena_->ClampInside(*body);
}

/// Whoever stands right below it wouldn't see what it does.
void SlerpSteeringEnemy::KeepDistance() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const Vector3 prey = player->transform->Position();
  const Vector3 way = SpatialMath::Flatten(core->Position() - prey);
  if (way.Magnitude() >= keepDistance) return;
  // The nearest place on a circle round the player, on the side where it already is, so it backs
  // off and doesn't cross over him.
  Vector3 place = prey + way.Normalized() * keepDistance;
  place.y = FlightHeight();
  body->SetPosition(Vector3::Lerp(body->Position(), place, Step(keepDistanceRate)));
  // The hall comes last and wins: with the player at the edge it may stay nearer than
  // keepDistance.
  if (arena_) arena_->ClampInside(*body);
}

// ---- Hovering ----------------------------------------------------------------------------------

void SlerpSteeringEnemy::BeginHover() {
  gunnerGroup->SetGunners(true);
  // From here on body no longer leads; velocity and forces on the rigidbody move it until StandUp.
  StandDown();
  task_ = Task::Hover;
  // A hover that was broken off while settling leaves settling_ set, and the next would then skip
  // its slowing down and count from the old settleStart_.
  aimAtPlayer_ = settling_ = false;
  stepTimer_ = 0;
  // No push yet: that tells StepHover to choose a direction.
  push_ = {};
}

void SlerpSteeringEnemy::EndHover() {
  RestLamps();
  // A hover that ran its full time has stood up already in Settle, and task_ is None by then.
  if (task_ == Task::Hover) StandUp();
}

void SlerpSteeringEnemy::StandDown() {
  SetFollowing(false);
  for (HingedFlap& flap : Alive(flaps_)) flap.Open();
}

void SlerpSteeringEnemy::CloseFlaps() {
  for (HingedFlap& flap : Alive(flaps_)) flap.Close();
}

/// What leads it goes on from where it has drifted to.
void SlerpSteeringEnemy::StandUp() {
  for (HingedFlap& flap : Alive(flaps_)) flap.Return();
  // Before the springs take hold again, or they would pull it back to where body was left when the
  // hover began.
  body->SetPositionAndRotation(core->Position(), core->Rotation());
  SetBodyHeight(hoverHeight);
  SetFollowing(true);
  task_ = Task::None;
}

void SlerpSteeringEnemy::StepHover() {
  constexpr float kHeld = 1.2f;                 // of the time in which its petals open
  constexpr float kBrake = 14, kStands = 0.3f;  // metres a second, each second; metres a second
  // It stands still while the petals open: a lead-in of 1 second holds it for 1.2. First it
  // brakes, 7 m a second in half a second, and below 0.3 the level axes are frozen.
  if (stepTimer_ < hoverLeadIn * kHeld) {
    const Vector3 drift = SpatialMath::Flatten(rigidbody->Velocity());
    if (drift.Magnitude() > kStands)
      return rigidbody->SetVelocity(
          Vector3::MoveTowards(drift, Vector3::Zero, kBrake * Time::fixedDeltaTime));
    return rigidbody->SetConstraints(Rigidbody::kFreezePositionX | Rigidbody::kFreezePositionZ);
  }
  rigidbody->SetConstraints(Rigidbody::kFreezeNone);
  const auto player = PlayerCharacter::Instance();
  const bool isOutside = arena_ && arena_->IsOutside(*core);
  // The direction is chosen once and then kept, so it drifts past the player instead of circling
  // him, until it leaves the rectangle and is sent back in.
  if (player && (isOutside || push_ == Vector3::Zero)) {  // or it would hang still
    const Vector3 prey = player->transform->Position();
    const Vector3 goal = arena_ ? arena_->Inside(prey) : prey;
    push_ = SpatialMath::Flatten(goal - core->Position()).Normalized();
  }
  push_.y = core->Position().y > FlightHeight() ? -hoverDownPush : 0;  // shots lift it
  // hoverTime includes the lead-in. Outside the rectangle the hover goes on beyond it, so that it
  // doesn't begin to settle there.
  if (stepTimer_ > hoverTime && !isOutside) return Settle();
  rigidbody->AddForce(push_ * hoverForce, ForceMode::Acceleration);
}

/// It slows down, and then its petals close while it finds its place.
void SlerpSteeringEnemy::Settle() {
  constexpr float kSlow = 1, kStands = 0.4f;  // metres a second; seconds
  if (!settling_) {
    // Without a push it loses about two thirds of its speed in a second, so 2.7 m a second take
    // about one to fall to 1. Only then does the settling clock start.
    if (rigidbody->Velocity().Magnitude() > kSlow)
      return rigidbody->SetVelocity(rigidbody->Velocity() * (1 - Time::fixedDeltaTime));
    settling_ = true;
    settleStart_ = Time::time;
    savedRotation_ = rigidbody->Rotation();
    CloseFlaps();
  }
  const float elapsed = Time::time - settleStart_;
  // StandUp waits 0.4 seconds longer than the closing; in between nothing here moves it. The next
  // part is asked for only after it is led again.
  if (elapsed > settleDuration + kStands) {
    StandUp();
    return UpdatePartActivation();
  }
  if (elapsed > settleDuration) return;
  // Pushed up while it is too low, and stopped dead once it is high enough, so the lift can't
  // carry it beyond its height.
  if (rigidbody->Position().y < FlightHeight())
    rigidbody->AddForce(Vector3::Up * liftForce, ForceMode::Acceleration);
  else
    rigidbody->SetVelocity({});
  const Quaternion upright = Quaternion::Euler(0, rigidbody->Rotation().EulerAngles().y, 0);
  // Blended from the saved rotation and not from the present one, so it stands upright just as
  // settleDuration ends; the heading is kept.
  rigidbody->SetRotation(Quaternion::Lerp(savedRotation_, upright, elapsed / settleDuration));
}

}  // namespace halvorn
