#include "halvorn/enemies/great/ball/BallRoll.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/ball/GravityToggleEnemy.h"
#include "halvorn/enemies/hazards/Victims.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(BallRoll,
         FIELDS(ball, landPrefab, dustPrefab, rolls, radius, reach, aimTime, speed, acceleration,
                lead, restTime, dazedTime, damage, push, shake, rollSound, restSound, crashSound))

Routine BallRoll::Attack() {
  body_ = ball->GetComponent<Rigidbody>();
  const Vector3 drift = body_->Velocity();
  Hold(true);
  co_await ComeDown(drift);
  for (int roll = 0; roll < rolls; ++roll) {
    co_await Aim(roll % 2 == 0 ? 0 : lead);
    SoundEventManager::PostEvent(rollSound, gameObject);
    co_await Roll();
    SoundEventManager::PostEvent(restSound, gameObject);
    comes_ = false;
    if (hasCrashed_) co_await Bounce();
    co_await Rest(hasCrashed_ ? dazedTime : restTime);
  }
  co_await GoUp();
}

void BallRoll::Restore() {
  if (mark_) Destroy(mark_->gameObject);
  comes_ = false;
  Hold(false);
  SoundEventManager::PostEvent(restSound, gameObject);
}

/// Nobody else moves it meanwhile, nor does the end of a stun bring them back.
void BallRoll::Hold(bool on) {
  if (std::exchange(holds_, on) == on || !body_) return;
  const auto whole = ball->GetComponent<StunnableBody>();
  whole->SwitchPart(*ball->GetComponent<FlyingAgent>(), !on);
  whole->SwitchPart(*ball->GetComponent<PidRotationDriver>(), !on);
  body_->SetKinematic(on);
}

/// In the air, while its mark warns: it flew there until now.
Routine BallRoll::Brake(Vector3 drift) {
  constexpr float kTime = 0.7f;  // seconds
  for (float left = kTime; left > 0; left -= Time::fixedDeltaTime) {
    co_await FixedStep();
    body_->SetPosition(body_->Position() + drift * (left / kTime * Time::fixedDeltaTime));
    if (mark_) mark_->MoveTo(body_->Position());
  }
}

Routine BallRoll::ComeDown(Vector3 drift) {
  constexpr float kWarning = 1, kFall = 0.5f;  // seconds
  height_ = body_->Position().y;
  mark_ = GroundStrike::Place(landPrefab, body_->Position(), ball->GetComponent<StunnableBody>());
  StartCoroutine(Brake(drift));
  co_await Warn(kWarning);
  const Vector3 from = body_->Position();
  const float floor = FloorBelow(from) + radius;
  for (float passed = 0; passed < kFall; passed += Time::fixedDeltaTime) {
    const float share = std::min(passed / kFall, 1.f);
    body_->SetPosition({from.x, Mathf::Lerp(from.y, floor, share * share), from.z});
    co_await FixedStep();
  }
  body_->SetPosition({from.x, floor, from.z});
  if (mark_) std::exchange(mark_, nullptr)->Strike();
}

/// Less than it rolls: its lids would flicker where it passes right before one's eyes.
void BallRoll::Turn(float metres) {
  constexpr float kGrip = 0.6f;
  const Vector3 axis = Vector3::Cross(Vector3::Up, way_);
  body_->SetRotation(Quaternion::AngleAxis(kGrip * metres / radius * Mathf::kRad2Deg, axis) *
                     body_->Rotation());
}

constexpr float kLock = 0.3f;  // seconds before it sets off: it doesn't follow him any more

/// To where he will be when it gets there, if he runs on as he does.
Vector3 BallRoll::WayToMeet(float lead) const {
  constexpr float kRun = 9;  // metres a second; a dash is over by then
  const Vector3 way = SpatialMath::Flatten(PlayersPlace() - body_->Position());
  const float start = speed / acceleration / 2;  // seconds that it loses until it is fast
  const float seconds = kLock + start + std::max(way.Magnitude() - radius, 0.f) / speed;
  const auto tracker = ball->GetComponent<TargetTracker>();
  return way + Vector3::ClampMagnitude(tracker->TargetVelocity(), kRun) * (lead * seconds);
}

/// It spins on the spot, ever faster, towards whom it is about to meet.
Routine BallRoll::Aim(float lead) {
  co_await Seconds(0.1f);
  SoundEventManager::PostEvent(warnSound, gameObject);
  comes_ = true;
  for (float passed = 0; passed < aimTime; passed += Time::fixedDeltaTime) {
    const Vector3 way = WayToMeet(lead);
    if (passed < aimTime - kLock && way.Magnitude() > 1) way_ = way.Normalized();
    Turn(speed * (passed / aimTime) * Time::fixedDeltaTime);
    co_await FixedStep();
  }
}

Routine BallRoll::Roll() {
  constexpr float kLow = 2.2f, kThick = 1.8f;  // metres
  constexpr float kSteepest = 0.5f;            // floors don't count
  constexpr float kCrushed = 1.2f;             // metres between it and a wall that save nobody
  constexpr float kClimb = 0.5f;               // metres up or down a stair, for each ahead
  const Vector3 middle = SpatialMath::Flatten(ball->target->transform->Position());
  const float nose = std::sqrt(kLow * (2 * radius - kLow));  // how far it reaches ahead so low
  hasMet_ = hasCrashed_ = false;
  Instantiate(dustPrefab, body_->Position() + Vector3::Down * radius, Quaternion::Identity);
  float now = 0;
  while (true) {
    const Vector3 place = body_->Position(), from = SpatialMath::Flatten(place) - middle;
    const float gone = Vector3::Dot(from, way_), beside = from.SqrMagnitude() - gone * gone;
    const float left = std::sqrt(std::max(reach * reach - beside, 0.f)) - gone;  // metres
    if (left <= 0) co_return;
    // It brakes as hard as it sets off.
    const float stoppable = std::sqrt(2 * acceleration * left);
    now = std::min({now + acceleration * Time::fixedDeltaTime, speed, stoppable});
    const float step = now * Time::fixedDeltaTime;
    const Vector3 next = place + way_ * step;
    const Vector3 low = place + Vector3::Down * (radius - kLow);
    const auto wall =
        Physics::SphereCast(low, kThick, way_, nose + step - kThick, 1 << Layer::Solid);
    // A kerb is upright, too, but it passes below.
    const float above = low.y - wall.point.y;
    if (wall && wall.normal.y < kSteepest && above < kSteepest * kThick) {
      MeetPlayer(kCrushed);
      break;
    }
    const float height = Mathf::MoveTowards(next.y, FloorBelow(next) + radius, kClimb * step);
    body_->SetPosition({next.x, height, next.z});
    Turn(step);
    MeetPlayer(0);
    co_await FixedStep();
  }
  hasCrashed_ = true;
  SoundEventManager::PostEvent(crashSound, gameObject);
  Instantiate(dustPrefab, body_->Position() + way_ * nose + Vector3::Down * (radius - kLow),
              Quaternion::Identity);
  if (const auto player = PlayerCharacter::Instance()) player->hub->SmallShake.Send(shake);
}

/// Off what it has run into: whoever was caught there has room again.
Routine BallRoll::Bounce() {
  constexpr float kBack = 3, kHigh = 0.7f, kTime = 0.5f;  // metres, metres, seconds
  const Vector3 from = body_->Position();
  float gone = 0;
  for (float passed = 0; passed < kTime; passed += Time::fixedDeltaTime) {
    const float share = std::min(passed / kTime, 1.f);
    const float now = kBack * TweenUtility::Ease01(share, Easing::OutQuad);
    Turn(std::exchange(gone, now) - now);
    body_->SetPosition(from - way_ * now + Vector3::Up * (kHigh * std::sin(Mathf::kPi * share)));
    co_await FixedStep();
  }
  body_->SetPosition(from - way_ * kBack);
}

/// He is thrown out of its way, to the side on which he stands.
void BallRoll::MeetPlayer(float margin) {
  constexpr float kTall = 1.9f;  // metres
  const auto player = PlayerCharacter::Instance();
  if (hasMet_ || !player) return;
  const Vector3 way = player->transform->Position() - body_->Position();
  const float low = Mathf::Clamp(way.y + kTall + radius, 0.f, radius);
  const Vector3 level = SpatialMath::Flatten(way);
  if (level.Magnitude() > std::sqrt(low * (2 * radius - low)) + margin) return;
  if (Vector3::Dot(level, way_) < 0) return;  // it rolls away from him
  hasMet_ = true;
  const Vector3 side(way_.z, 0, -way_.x);
  const Vector3 aside = side * (Vector3::Dot(level, side) < 0 ? -1 : 1);
  const auto health = player->GetComponent<PlayerDamageHandler>();
  if (health)
    Victims::HurtPlayer(*health, damage, (aside + way_ + Vector3::Up * 0.6f) * push,
                        ball->transform);
}

/// Its open eye comes round to him.
Routine BallRoll::Rest(float seconds) {
  constexpr float kTurn = 200;  // degrees a second
  const auto aim = ball->GetComponent<StunnableBody>()->aimAnchor;
  for (float passed = 0; passed < seconds; passed += Time::fixedDeltaTime) {
    const auto eye = aim ? aim->Parent() : nullptr;
    const Vector3 way = PlayersPlace() + Vector3::Up - body_->Position();
    if (eye && eye != ball->transform)
      body_->SetRotation(Quaternion::RotateTowards(
          body_->Rotation(),
          Quaternion::LookRotation(way) * Quaternion::Inverse(eye->LocalRotation()),
          kTurn * Time::fixedDeltaTime));
    co_await FixedStep();
  }
}

/// To where it flies, however far it has rolled.
Routine BallRoll::GoUp() {
  constexpr float kRise = 1.6f, kNear = 22;  // seconds; metres from the middle of its place
  const Vector3 from = body_->Position(), middle = ball->target->transform->Position();
  const Vector3 way = SpatialMath::Flatten(from - middle);
  const Vector3 back = way.Normalized() * std::min(way.Magnitude(), kNear) - way;
  for (float passed = 0; passed < kRise; passed += Time::fixedDeltaTime) {
    const float share = Mathf::SmoothStep(0, 1, passed / kRise);
    body_->SetPosition(from + back * share + Vector3::Up * ((height_ - from.y) * share));
    co_await FixedStep();
  }
}

}  // namespace halvorn
