// How the serpent moves in each of its states.
#include <algorithm>
#include <cmath>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/Layers.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/serpent/TetherArena.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

// One metre above the player's position. Without a player it gives the world's origin, so the
// steps that aim at it need no null check of their own.
static Vector3 PlayersEye() {
  const auto player = PlayerCharacter::Instance();
  return player ? player->transform->Position() + Vector3::Up : Vector3::Zero;
}

// The order matters. The state's time is counted before its step reads it; the step sets
// isPushed_, which FreeItself then reads and clears; the chain comes last, when the head's way is
// settled. While it isn't active the time stands still too.
void TetherEnemy::FixedUpdate() {
  BaseFixedStep();
  if (!active_) return HoldStill();
  stateTimer_ += Time::fixedDeltaTime;
  if (contactDamage) contactDamage->SetEnabled(Hurts(*rootSegment));
  StepState();
  constexpr float kHall = 60;  // metres from its middle; the doors are as wide as its head
  if (target) Leash(*body_, target->transform->Position(), kHall);
  FreeItself();
  rootSegment->StepChain();
}

void TetherEnemy::HoldStill() {
  rootSegment->ForChain([](TetherSegment& segment) { segment.body->SetVelocity({}); });
}

// Only level speed counts: rising at 20 with 5 along the ground does no harm at the default
// contactSpeed of 12. Exactly 12 doesn't either.
bool TetherEnemy::Hurts(const TetherSegment& segment) const {
  return awake_ && !dead_ && !segment.IsHidden() && segment.IsOnThread() &&
         SpatialMath::Flatten(segment.body->Velocity()).Magnitude() > contactSpeed;
}

// The value of the state is the index into the table, so whoever adds or moves a TetherState has
// to change the table with it, or the wrong step runs.
void TetherEnemy::StepState() {
  // In the order of the states; none for Idle.
  static constexpr void (TetherEnemy::*kSteps[])() = {nullptr,
                                                      &TetherEnemy::StepApproach,
                                                      &TetherEnemy::StepHunt,
                                                      &TetherEnemy::StepDash,
                                                      &TetherEnemy::StepCruise,
                                                      &TetherEnemy::StepShake,
                                                      &TetherEnemy::StepOrbit,
                                                      &TetherEnemy::StepLaunch,
                                                      &TetherEnemy::StepPhaseSwitch,
                                                      &TetherEnemy::StepRebuild};
  if (const auto step = kSteps[static_cast<int>(state_)]) (this->*step)();
}

void TetherEnemy::FreeItself() {
  constexpr float kSlow = 2, kLongest = 1.5f;  // metres a second, seconds
  const Vector3 place = transform->Position();
  const float moved = Vector3::Distance(std::exchange(lastPlace_, place), place);
  // The exchange has to stand first: behind the || it would be skipped during a launch, and an old
  // push would still count in a later step.
  const bool wantsToMove =
      std::exchange(isPushed_, false) || (state_ == TetherState::Launch && aimUntilRootHidden_);
  const bool isHeld =
      wantsToMove && !rootSegment->IsHidden() && moved < kSlow * Time::fixedDeltaTime;
  heldTime_ = isHeld ? heldTime_ + Time::fixedDeltaTime : 0;
  if (heldTime_ < kLongest) return;
  heldTime_ = 0;
  if (phase == 2) return SelectPoint();
  DiveAt(*transform);
}

// ---- Steering ----------------------------------------------------------------------------------

void TetherEnemy::SelectPoint() {
  currentPoint_ = target ? target->SelectPoint(*transform, phase) : nullptr;
}

// Gives the way itself when nothing stands there, with its full length, but otherwise only a
// direction about 1.1 long; so don't take the result for a distance. Ahead (0, 0, 1) against a
// wall with normal (0.6, 0, -0.8) slides along (0.8, 0, 0.6), and half the normal makes that (1.1,
// 0, 0.2).
Vector3 TetherEnemy::Around(Vector3 way) const {
  constexpr float kAhead = 14, kWidth = 2.6f, kAside = 0.5f, kSteepest = 0.5f;
  // Not beyond the goal, or a wall behind it would turn it away from a point that it can reach.
  const float distance = std::min(way.Magnitude(), kAhead);
  const Vector3 ahead = way.Normalized();
  const auto hit =
      Physics::SphereCast(transform->Position(), kWidth, ahead, distance, 1 << Layer::Solid);
  if (!hit || hit.normal.y > kSteepest) return way;
  return Vector3::ProjectOnPlane(ahead, hit.normal).Normalized() + hit.normal * kAside;
}

void TetherEnemy::Turn(Vector3 way, float degreesPerSecond) {
  // Under 10 cm the way says too little about a direction to look in.
  if (way.SqrMagnitude() < 0.01f) return;
  body_->SetRotation(Quaternion::RotateTowards(body_->Rotation(), Quaternion::LookRotation(way),
                                               degreesPerSecond * Time::fixedDeltaTime));
}

// It mixes two directions of length 1 and the mixture is shorter, so a bend costs speed: at a
// right angle with a share of 0.5, 10 m/s become about 7. Whoever wants to keep the speed has to
// put it back.
void TetherEnemy::Bend(Vector3 way, float share) {
  const Vector3 velocity = body_->Velocity();
  const float speed = velocity.Magnitude();
  if (speed < 0.001f) return;
  body_->SetVelocity(Vector3::Lerp(velocity / speed, way.Normalized(), Mathf::Clamp01(share)) *
                     speed);
}

// The drive is added to the speed whatever the mass, and shrinks with the time scale. The way
// should have length 1, as it multiplies the drive. The flag tells FreeItself that it meant to
// move.
void TetherEnemy::Push(Vector3 way, float drive) {
  isPushed_ = true;
  body_->AddForce(way * (drive * Time::timeScale), ForceMode::VelocityChange);
}

// ---- From point to point -----------------------------------------------------------------------

void TetherEnemy::StepApproach() {
  if (!currentPoint_) SelectPoint();
  if (!currentPoint_) return;
  const Vector3 way = currentPoint_->Position() - transform->Position();
  drive_ = drivePerStep_;
  if (way.Magnitude() < nearDistanceNow_) {
    constexpr float kBend = 0.7f;  // at once towards the next one
    const float speed = body_->Velocity().Magnitude();
    SelectPoint();
    if (!currentPoint_) return;
    Bend(currentPoint_->Position() - transform->Position(), kBend);
    // Bend has shortened it, to 0.76 at a right angle with 0.7; without this it would slow down at
    // each point.
    return body_->SetVelocity(body_->Velocity().Normalized() * speed);
  }
  const Vector3 free = Around(way);
  Turn(free, turnSpeed);
  Bend(free, TetherSegment::EachStep(velocityBlendNow_));
  // Without a drive it returns no push, so FreeItself doesn't take its slow drift for being held.
  if (!capSpeed_) return Push(transform->Forward(), drive_);
  body_->SetVelocity(Vector3::ClampMagnitude(body_->Velocity(), launchSpeedCap));
}

void TetherEnemy::StepHunt() {
  DropIfPlayerAbove();
  if (!currentPoint_) SelectPoint();
  if (!currentPoint_) return;
  const float dt = Time::fixedDeltaTime;
  // Two ramps meet at huntMaxDrive. From below the drive climbs by huntDriveRamp a second; a point
  // that it reaches throws it up to 3 * 0.5 = 1.5, and the last line lets that fade by a share of
  // dt each step, back to 0.5 in about 1.1 s.
  if (drive_ < huntMaxDrive) drive_ += dt * huntDriveRamp;
  // Level, so that a point far above or below still counts as reached when it passes over or under
  // it.
  const Vector3 way = SpatialMath::Flatten(currentPoint_->Position() - transform->Position());
  if (way.Magnitude() < nearDistanceNow_) {
    SelectPoint();
    drive_ = huntDriveReset * huntMaxDrive;
    return;
  }
  const Vector3 free = Around(way);
  Turn(free, huntTurnSpeed);
  Bend(free, TetherSegment::EachStep(velocityBlendNow_));
  const Vector3 ahead = transform->Forward();
  if (phase == 2) {                  // it crawls
    constexpr float kCrawl = 1.08f;  // times its drive: the ground holds it back
    Push(SpatialMath::Flatten(ahead).Normalized(), drive_ * kCrawl);  // it may still look up
    FollowGround();
  } else {
    Push(ahead, drive_);
  }
  if (drive_ > huntMaxDrive) drive_ *= 1 - dt;
}

/// Over a crest it would fly on, and sink slowly: its way is level, and it bends to that.
void TetherEnemy::FollowGround() {
  constexpr float kFurthest = 30, kOff = 0.7f, kSteepest = 0.5f;  // metres; it lies on its jaws
  constexpr float kClose = 6, kFall = 14;  // metres a second for each metre that is missing; most
  constexpr float kShare = 0.3f;           // of what it rises too fast, each step
  // The ball is a little smaller than the head, so that it has room to start above the ground. It
  // stops a tenth of the radius later than the head would, which the gap takes off again: radius 2
  // and distance 1.9 give 1.9 - 0.2 - 0.7 = 1 m.
  const float radius = rootSegment->WorldRadius();
  const auto ground = Physics::SphereCast(transform->Position(), radius * 0.9f, Vector3::Down,
                                          kFurthest, 1 << Layer::Solid);
  const float gap = ground.distance - radius * 0.1f - kOff;
  if (!ground || gap < 0) return;
  Vector3 velocity = body_->Velocity();
  const Vector3 normal = ground.normal.y > kSteepest ? ground.normal : Vector3::Up;
  // The rise that keeps its level speed parallel to the slope: with normal (0.6, 0.8, 0) and 4 m/s
  // along x it is -2.4 / 0.8 = -3. Steep faces count as level ground, which also keeps the divisor
  // from getting small.
  const float along = -(normal.x * velocity.x + normal.z * velocity.z) / normal.y;
  // A gap of 1 m asks for 6 m/s less than that, here -9; from about 2.3 m on it stays at 14 less.
  const float wanted = along - std::min(gap * kClose, kFall);
  // It only pulls down. Whatever already sinks fast enough is left to the physics.
  if (velocity.y <= wanted) return;
  velocity.y = Mathf::Lerp(velocity.y, wanted, TetherSegment::EachStep(kShare));
  body_->SetVelocity(velocity);
}

/// In its own hall: whoever has left that would be struck behind a wall, by what he can't see.
void TetherEnemy::DropIfPlayerAbove() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !target || !target->heightReference) return;
  if (Time::time - lastDropTime_ <= dropCooldown ||
      player->transform->Position().y <= target->heightReference->Position().y)
    return;
  // The cooldown starts with the attempt, whether or not a strike comes of it.
  lastDropTime_ = Time::time;
  const auto hall = target->GetComponentInParent<Room>();
  const bool isHere = !hall || hall->ContainsTransform(player->transform);
  const auto below = isHere || !target->dropParent ? player->transform : target->dropParent;
  const auto strike = GroundStrike::Place(dropPrefab, below->Position(), stunnableBody_);
  if (strike && target->dropParent) strike->transform->SetParent(target->dropParent, true);
}

// ---- Straight at you ---------------------------------------------------------------------------

void TetherEnemy::StepDash() {
  const float dt = Time::fixedDeltaTime;
  constexpr float kOverGround = 1.6f;  // metres above his eye, or it would scrape along
  constexpr float kLock = 0.25f;  // seconds before it runs in which it doesn't follow him any more
  const Vector3 way = PlayersEye() + Vector3::Up * kOverGround - transform->Position();
  // With the default windup of 1 s it turns after him for 0.75 s and then holds its aim, which
  // gives him the last quarter to step aside.
  if (stateTimer_ < dashWindup) {  // like a cobra: up, jaws open, its eye on you
    body_->AddForce(Vector3::Up * liftForce);
    body_->SetAngularVelocity({});
    if (stateTimer_ < dashWindup - kLock) Turn(way, turnSpeedNow_);
    return;
  }
  drive_ = Mathf::MoveTowards(drive_, dashMaxDrive, dt * dashDriveRamp);
  turnSpeedNow_ = dashTurnSpeed;
  // He is behind its head. Turning on would swing it round in the middle of its run.
  const bool isPast = Vector3::Dot(transform->Forward(), way) < 0;
  if (!isPast) {  // later it only runs on
    Turn(way, turnSpeedNow_);
    Bend(way, dt * dashSteer);
  }
  Push(transform->Forward(), drive_);
  // While this holds, neither a wall nor a miss ends the dash. After that the wall is asked first,
  // so a run that misses him and hits stone still counts as a hit.
  if (target && target->IsInArea(*transform)) return;
  if (HasRunIntoSomething()) return HitWall();
  if (isPast) UpdatePartActivation();  // it has missed him, and comes round
}

bool TetherEnemy::HasRunIntoSomething() const {
  constexpr float kWidth = 3, kSteepest = 0.5f;  // floors don't count,
  constexpr float kAbove = 1;                    // and it slides over their edges
  constexpr float kRuns = 6;                     // metres a second
  const Vector3 way = SpatialMath::Flatten(body_->Velocity());
  if (way.Magnitude() < kRuns) return false;
  // It looks ahead, 6 m for a radius of 2: at the wall itself the physics would already have taken
  // the speed that kRuns asks for.
  const auto hit =
      Physics::SphereCast(transform->Position() + Vector3::Up * kAbove, kWidth, way,
                          rootSegment->WorldRadius() * wallProbeFactor, 1 << Layer::Solid);
  return hit && hit.normal.y < kSteepest;
}

void TetherEnemy::HitWall() {
  body_->SetVelocity(SpatialMath::Flatten(body_->Velocity()) * -0.2f);
  if (const auto player = PlayerCharacter::Instance(); player && player->hub)
    player->hub->SmallShake.Send(wallFeedback);
  // Queued before the call below, so that it is there when the next part is chosen.
  queuedPart = wallHitPart;
  // Never the last of it: else whoever only stands there would win.
  if (CurrentHealth() > wallSelfDamage) Lose(wallSelfDamage);
  UpdatePartActivation();
}

// ---- Along its path, and near you --------------------------------------------------------------

constexpr float kPatience = 0.1f;  // seconds that it lets something hold it on its loop

// First it gathers speed to within 1 m/s of cruiseSpeed, then it flies the points in turn, then it
// stays near him. onPath_ keeps it from falling back to the first stage when a corner slows it.
// Something that holds it also starts the loop, as it might never get fast enough there.
void TetherEnemy::StepCruise() {
  constexpr float kNearly = 1, kShare = 0.01f;  // metres a second; of what is missing, each step
  if (!target || !target->path || target->path->points.empty()) return StepOrbit();
  TetherPath& path = *target->path;
  const Vector3 velocity = body_->Velocity();
  const float speed = velocity.Magnitude();
  body_->SetAngularVelocity({});
  const bool isLooping = onPath_ && waypointIndex_ < path.points.size();
  Turn(isLooping ? velocity : PlayersEye() - transform->Position(), cruiseTurnSpeed);
  if (onPath_ || std::abs(speed - cruiseSpeed) <= kNearly || heldTime_ > kPatience) {
    // The exchange lets the path be laid out once, on entering; later it would move along with the
    // serpent and never be finished.
    if (!std::exchange(onPath_, true)) LayOutPath(path);
    waypointIndex_ < path.points.size() ? FollowPath(path) : StayNear(path);
  } else if (speed < cruiseSpeed) {
    Push(SpatialMath::Flatten(transform->Forward()).Normalized(), cruiseDrive);
  } else {
    // A hundredth of the excess goes each step: 40 m/s become 39.9 when 30 are wanted.
    body_->SetVelocity(velocity * (1 + (cruiseSpeed / speed - 1) * kShare));
  }
}

// The loop begins where its head is and the way it faces, but keeps its own height, and stays
// upright however the head is tilted.
void TetherEnemy::LayOutPath(TetherPath& path) const {
  const Vector3 here = transform->Position();
  path.transform->SetPosition({here.x, path.transform->Position().y, here.z});
  path.transform->SetEulerAngles({0, transform->EulerAngles().y, 0});
}

// waypointIndex_ has to be a valid index here; StepCruise checks it. Past the last point that
// check leads to StayNear in the next step.
void TetherEnemy::FollowPath(const TetherPath& path) {
  constexpr float kCorner = 2, kRound = 0.2f;  // metres; of its turn to the next point, each step
  const Vector3 way = path.points[waypointIndex_]->Position() - transform->Position();
  const Vector3 free = Around(way);
  // It mustn't jump over a point, nor tremble before one that something stands in front of.
  const bool turnsBack = free != way && Vector3::Dot(free, body_->Velocity()) < 0;
  const bool isHeld = heldTime_ > kPatience;
  if (turnsBack || isHeld || way.Magnitude() < kCorner) ++waypointIndex_;
  // Each point gets its own patience, and the count never grows to the 1.5 s after which
  // FreeItself would break off the loop.
  if (isHeld) heldTime_ = 0;
  // The speed is set below without Push, so the flag is set by hand; otherwise heldTime_ wouldn't
  // grow and a blocked point would never be given up.
  isPushed_ = true;
  if (turnsBack) return;
  const Vector3 ahead = Vector3::Lerp(body_->Velocity().Normalized(), free.Normalized(),
                                      TetherSegment::EachStep(kRound));
  body_->SetVelocity(ahead.Normalized() * cruiseSpeed);
}

void TetherEnemy::StayNear(const TetherPath& path) {
  const Vector3 way = SpatialMath::Flatten(PlayersEye() - transform->Position());
  // Only the level distance counts and drives it; its height is moved by itself below, towards
  // that of the last point.
  if (way.Magnitude() > cruiseRadius) Push(Around(way).Normalized(), cruiseDrive);
  Vector3 place = body_->Position();
  place.y =
      Mathf::Lerp(place.y, path.LastPoint()->Position().y, TetherSegment::EachStep(heightBlend));
  body_->SetPosition(place);
}

void TetherEnemy::StepOrbit() {
  body_->SetAngularVelocity({});
  // The point trails him: in a step of 0.02 s it makes up 0.02 * 20 = 0.4 of what is missing. The
  // clamp keeps long steps from shooting past him.
  orbitPoint_ = Vector3::Lerp(orbitPoint_, PlayersEye(),
                              Mathf::Clamp01(Time::fixedDeltaTime * orbitFollowRate));
  const Vector3 way = orbitPoint_ - transform->Position();
  const Vector3 level = SpatialMath::Flatten(way);
  if (level.Magnitude() > orbitRadius) Push(Around(level).Normalized(), drivePerStep_);
  // Up for the first half of the period and down for the second, so the pushes cancel out over 5
  // s.
  body_->AddForce(Vector3::Up *
                  (std::sin(stateTimer_ * 2 * Mathf::kPi / orbitBobPeriod) * orbitBobForce));
  Turn(way, orbitTurnSpeed);
}

void TetherEnemy::StepShake() {
  if (stateTimer_ <= shakeInterval) return;
  // Taken off rather than set to zero, so the remainder isn't lost and the beat stays even.
  stateTimer_ -= shakeInterval;
  const auto shove = [&](Rigidbody& body) {
    // Its height is replaced by 1, so each shove points at least 45 degrees up, or down when the
    // sign is negative. The head gets one sign and the joints the other, and they swap each time.
    const Vector3 way = Random::onUnitSphere();
    body.AddForce(
        Vector3(way.x, 1, way.z).Normalized() * (shakeForce * shakeSign_ * TimeScaleUtility::kStep),
        ForceMode::VelocityChange);
  };
  shove(*body_);
  shakeSign_ = -shakeSign_;
  for (std::size_t i = 2; i < allSegments.size(); i += 2)
    if (allSegments[i]->IsOnThread()) shove(*allSegments[i]->body);
}

// ---- Through discs -----------------------------------------------------------------------------

void TetherEnemy::StepLaunch() {
  // Into a disc it aims as long as its head can be seen, out of one as long as it is hidden. After
  // that the direction stays, so that it goes straight through instead of turning about the point.
  if (rootSegment->IsHidden() != aimUntilRootHidden_ && currentPoint_)
    launchDirection_ = (currentPoint_->Position() - transform->Position()).Normalized();
  Turn(launchDirection_, turnSpeed);
  const float speed = body_->Velocity().Magnitude() + drivePerStep_;
  body_->SetVelocity(launchDirection_ * std::min(speed, launchSpeedCap));
}

// ---- Between its phases ------------------------------------------------------------------------

void TetherEnemy::StepPhaseSwitch() {
  // The first joint goes after 3 + 0.4 s. Taking off one interval leaves the time just above 3, so
  // the others follow every 0.4 s, and the floor one interval after the last.
  if (stateTimer_ <= phaseSwitchDelay + phaseSwitchInterval) return;
  auto waiting = allSegments;
  std::erase_if(waiting, [&](const auto& segment) {
    return std::count(launchedSegments_.begin(), launchedSegments_.end(), segment) > 0;
  });
  if (waiting.empty()) {
    if (target) target->StartSinking();
    return;
  }
  stateTimer_ -= phaseSwitchInterval;
  launchedSegments_.push_back(SharedHelpers::RandomElement(waiting));
  launchedSegments_.back()->BeginVanish();
}

void TetherEnemy::StepRebuild() {
  if (stateTimer_ <= phaseTwoDelay) return;
  EnterIdle();
  for (const auto& segment : allSegments) segment->Reattach();
  // It was chosen for the first phase; empty, it makes the next approach or hunt select a new one.
  currentPoint_ = nullptr;
  EnterPhaseTwo();
}

}  // namespace halvorn
