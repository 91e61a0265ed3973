// How the serpent moves in each of its states.
#include <algorithm>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/Layers.h"
#include "halvorn/enemies/great/EnemyAttack.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/serpent/TetherArena.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {
namespace {

Vector3 PlayersEye() {
  const auto player = PlayerCharacter::Instance();
  return player ? player->transform->Position() + Vector3::Up : Vector3::Zero;
}

}  // namespace

void TetherEnemy::FixedUpdate() {
  BaseFixedStep();
  if (!active_ || dead_) return;
  stateTime_ += Time::fixedDeltaTime;
  if (contactDamage) contactDamage->SetEnabled(Hurts(*rootSegment));
  StepState();
  FreeItself();
  rootSegment->StepChain();
}

void TetherEnemy::FreeItself() {
  constexpr float kSlow = 2, kLongest = 1.5f;  // metres a second, seconds
  const bool wantsToMove = state_ == TetherState::Approach || state_ == TetherState::Hunt ||
                           state_ == TetherState::Cruise ||
                           (state_ == TetherState::Launch && diving_);
  const Vector3 place = transform->Position();
  const float moved = Vector3::Distance(std::exchange(lastPlace_, place), place);
  const bool isHeld =
      wantsToMove && !rootSegment->IsHidden() && moved < kSlow * Time::fixedDeltaTime;
  heldTime_ = isHeld ? heldTime_ + Time::fixedDeltaTime : 0;
  if (heldTime_ < kLongest) return;
  heldTime_ = 0;
  activationPending_ = false;
  diving_ = true;
  Enter(TetherState::Launch);
  SetOpen(false);
  OpenPortal({}, true);
}

bool TetherEnemy::Hurts(const TetherSegment& segment) const {
  return awake_ && !changing_ && !dead_ && !segment.IsHidden() &&
         SpatialMath::Flatten(segment.body->Velocity()).Magnitude() > contactSpeed;
}

void TetherEnemy::StepState() {
  switch (state_) {
    case TetherState::Idle:
      return;
    case TetherState::Approach:
      return StepApproach();
    case TetherState::Hunt:
      return StepHunt();
    case TetherState::Dash:
      return StepDash();
    case TetherState::Cruise:
      return StepCruise();
    case TetherState::Shake:
      return StepShake();
    case TetherState::Orbit:
      return StepOrbit();
    case TetherState::Launch:
      return StepLaunch();
    case TetherState::PhaseSwitch:
      return StepPhaseSwitch();
    case TetherState::Rebuild:
      if (stateTime_ > phaseTwoDelay) EnterPhaseTwo();
      return;
  }
}

// ---- Steering ----------------------------------------------------------------------------------

void TetherEnemy::SelectPoint() {
  currentPoint_ = target ? target->SelectPoint(*transform, phase) : nullptr;
}

Vector3 TetherEnemy::Around(Vector3 way) const {
  constexpr float kAhead = 14, kWidth = 2.6f, kAside = 0.5f, kSteepest = 0.5f;
  const float distance = std::min(way.Magnitude(), kAhead);
  const Vector3 ahead = way.Normalized();
  const auto hit =
      Physics::SphereCast(transform->Position(), kWidth, ahead, distance, 1 << Layer::Solid);
  if (!hit || hit.normal.y > kSteepest) return way;
  return Vector3::ProjectOnPlane(ahead, hit.normal).Normalized() + hit.normal * kAside;
}

void TetherEnemy::Turn(Vector3 way, float degreesPerSecond) {
  if (way.SqrMagnitude() < 0.01f) return;
  body_->SetRotation(Quaternion::RotateTowards(body_->Rotation(), Quaternion::LookRotation(way),
                                               degreesPerSecond * Time::fixedDeltaTime));
}

void TetherEnemy::Bend(Vector3 way, float share) {
  const Vector3 velocity = body_->Velocity();
  const float speed = velocity.Magnitude();
  if (speed < 0.001f) return;
  const Vector3 bent =
      Vector3::Lerp(velocity / speed, way.Normalized(), Mathf::Clamp01(share)).Normalized();
  body_->SetVelocity(bent * speed);
}

void TetherEnemy::Push(float drive) {
  body_->AddForce(transform->Forward() * drive, ForceMode::VelocityChange);
}

// ---- From point to point -----------------------------------------------------------------------

void TetherEnemy::StepApproach() {
  if (!currentPoint_) SelectPoint();
  if (!currentPoint_) return;
  Vector3 way = currentPoint_->Position() - transform->Position();
  if (way.Magnitude() < nearDistance) {
    constexpr float kBend = 0.7f;  // at once towards the next one
    SelectPoint();
    if (currentPoint_) Bend(currentPoint_->Position() - transform->Position(), kBend);
    return;
  }
  way = Around(way);
  Turn(way, turnSpeed);
  Bend(way, velocityBlend);
  Push(drivePerStep_);
}

void TetherEnemy::StepHunt() {
  DropIfPlayerAbove();
  if (!currentPoint_) SelectPoint();
  if (!currentPoint_) return;
  const float dt = Time::fixedDeltaTime;
  if (drive_ < huntMaxDrive) drive_ += dt * huntDriveRamp;
  Vector3 way = currentPoint_->Position() - transform->Position();
  if (phase == 2) way.y = 0;  // the ground holds it
  if (SpatialMath::Flatten(way).Magnitude() < nearDistance) {
    SelectPoint();
    drive_ = huntDriveReset * huntMaxDrive;
    return;
  }
  way = Around(way);
  Turn(way, huntTurnSpeed);
  Bend(way, velocityBlend);
  Push(drive_);
  if (drive_ > huntMaxDrive) drive_ *= 1 - dt;
}

void TetherEnemy::DropIfPlayerAbove() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !target || !target->heightReference || !dropPrefab) return;
  if (Time::time - lastDropTime_ <= dropCooldown ||
      player->transform->Position().y <= target->heightReference->Position().y)
    return;
  lastDropTime_ = Time::time;
  GroundStrike::Place(dropPrefab, player->transform->Position(), stunnableBody_);
}

// ---- Straight at you ---------------------------------------------------------------------------

void TetherEnemy::StepDash() {
  const float dt = Time::fixedDeltaTime;
  const Vector3 way = PlayersEye() - transform->Position();
  if (stateTime_ < dashWindup) {  // like a cobra: up, jaws open, its eye on you
    stateTime_ < dashWindup / 2 ? JawToSecondAngle() : JawToThirdAngle();
    body_->SetVelocity(
        Vector3::Lerp(body_->Velocity(),
                      Vector3::Up * (phase == 1 ? liftForce : 0) - way.Normalized() * 4, dt * 6));
    return Turn(way, turnSpeed);
  }
  if (!std::exchange(charging_, true)) body_->SetVelocity(transform->Forward() * 10);
  if (drive_ < dashMaxDrive) drive_ += dt * dashDriveRamp;
  // Once it is past you it only runs on.
  if (Vector3::Dot(transform->Forward(), way) > 0) {
    Bend(way, dt * dashSteer);
    Turn(body_->Velocity(), dashTurnSpeed);
  }
  Push(drive_);
  if (HasRunIntoSomething()) return HitWall();
  if (target && !target->IsInArea(*transform) && Vector3::Dot(body_->Velocity(), way) < 0) {
    body_->SetVelocity(body_->Velocity() * 0.4f);  // it has missed him, and comes round
    UpdatePartActivation();
  }
}

bool TetherEnemy::HasRunIntoSomething() const {
  constexpr float kSteepest = 0.5f;  // floors don't count
  const Vector3 way = SpatialMath::Flatten(body_->Velocity()).Normalized();
  const auto hit =
      Physics::SphereCast(transform->Position(), 2, way,
                          rootSegment->WorldRadius() * wallProbeFactor, 1 << Layer::Solid);
  return hit && hit.normal.y < kSteepest;
}

void TetherEnemy::HitWall() {
  body_->SetVelocity(SpatialMath::Flatten(body_->Velocity()) * -0.2f);
  JawToFirstAngle();
  if (const auto player = PlayerCharacter::Instance(); player && player->hub)
    player->hub->SmallShake.Send(wallFeedback);
  EnterIdle();
  queuedPart = wallHitPart;
  Lose(wallSelfDamage);
  UpdatePartActivation();
}

// ---- Along its path, and round you -------------------------------------------------------------

void TetherEnemy::StepCruise() {
  const auto path = target ? target->path : nullptr;
  if (!path) return StepOrbit();
  const Vector3 here = transform->Position();
  const auto points = static_cast<std::size_t>(path->ChildCount());
  if (!std::exchange(onPath_, true)) {  // begins at the nearest one
    const auto distance = [&](std::size_t i) {
      return Vector3::Distance(path->GetChild(static_cast<int>(i))->Position(), here);
    };
    for (std::size_t i = 0; i < points; ++i)
      if (distance(i) < distance(waypoint_)) waypoint_ = i;
  }
  const Vector3 way = path->GetChild(static_cast<int>(waypoint_ % points))->Position() - here;
  if (way.Magnitude() < nearDistance) ++waypoint_;
  Turn(Around(way), cruiseTurnSpeed);
  const float speed = Mathf::MoveTowards(body_->Velocity().Magnitude(), cruiseSpeed, cruiseDrive);
  body_->SetVelocity(transform->Forward() * speed);
}

void TetherEnemy::StepOrbit() {
  const float dt = Time::fixedDeltaTime;
  orbitPoint_ = Vector3::Lerp(orbitPoint_, PlayersEye(), Mathf::Clamp01(dt * orbitFollowRate));
  const Vector3 way = orbitPoint_ - transform->Position();
  if (SpatialMath::Flatten(way).Magnitude() > orbitRadius) {
    Push(drivePerStep_);
    body_->AddForce(
        Vector3::Up * (std::sin(stateTime_ * 2 * Mathf::kPi / orbitBobPeriod) * orbitBobForce),
        ForceMode::Acceleration);
  }
  Turn(way, orbitTurnSpeed);
}

void TetherEnemy::StepShake() {
  if (stateTime_ <= shakeInterval) return;
  stateTime_ -= shakeInterval;
  shakeSign_ = -shakeSign_;
  const auto shove = [&](Rigidbody& body) {
    const Vector3 way = Random::onUnitSphere();
    body.AddForce(Vector3(way.x, 1, way.z).Normalized() * (shakeForce * shakeSign_),
                  ForceMode::VelocityChange);
  };
  for (std::size_t i = 0; i < allSegments.size(); i += 2)
    if (allSegments[i]) shove(*allSegments[i]->body);
}

// ---- Through discs -----------------------------------------------------------------------------

void TetherEnemy::StepLaunch() {
  if (rootSegment->IsHidden() || !currentPoint_) return;
  if (!diving_) {
    constexpr float kStraight = 13, kBending = 60;  // metres, degrees a second
    const Vector3 risen = transform->Position() - currentPoint_->Position();
    const bool isOut = risen.Magnitude() > kStraight;
    // Then it leans over and looks down at you while its joints follow.
    Turn(isOut ? PlayersEye() + Vector3::Up * kStraight - transform->Position()
               : currentPoint_->Forward(),
         isOut ? kBending : turnSpeed);
    const Vector3 way = transform->Forward();
    const float speed = std::min(body_->Velocity().Magnitude() + drivePerStep_, launchSpeedCap);
    return body_->SetVelocity(way * speed);
  }
  const Vector3 way = Around(currentPoint_->Position() - transform->Position());
  Turn(way, turnSpeed);
  Bend(way, 0.2f);
  Push(drivePerStep_);
}

// ---- Between its phases ------------------------------------------------------------------------

void TetherEnemy::StepPhaseSwitch() {
  if (stateTime_ <= phaseSwitchDelay + phaseSwitchInterval) return;
  if (!toVanish_.empty()) {
    stateTime_ -= phaseSwitchInterval;
    if (const auto segment = SharedHelpers::TakeRandomElement(toVanish_)) segment->BeginVanish();
    return;
  }
  if (target) target->StartSinking();
  const bool allStand =
      std::all_of(allSegments.begin(), allSegments.end(),
                  [](const auto& segment) { return !segment || segment->IsAnchored(); });
  if (allStand) Enter(TetherState::Rebuild);
}

}  // namespace halvorn
