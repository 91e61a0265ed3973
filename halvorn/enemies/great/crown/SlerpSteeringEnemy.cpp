#include "halvorn/enemies/great/crown/SlerpSteeringEnemy.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/great/EnemyArena.h"
#include "halvorn/enemies/great/EnemyAttack.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/crown/CrownParts.h"
#include "halvorn/enemies/great/crown/SteeringArena.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(SlerpSteeringEnemy,
         FIELDS(core, yawPivot, pitchPivot, armourBodies, flaps, coreBody, blinkLights,
                blinkInterval, thread, gunnerGroup, collapseStages, phaseTwoPart, revealDelay,
                revealTurnTime, revealHoldTime, revealAwakenTime, revealImpulse, hoverHeight,
                travelSpeed, chaseFollowRate, chaseMinDistance, chaseTurnRate, driftSpeed, yawRate,
                pitchRate, minPitch, maxPitch, fallSeconds, downedTime, riseSeconds, lowHeight,
                landingPrefab))

// ---- Its life ----------------------------------------------------------------------------------

void SlerpSteeringEnemy::Start() {
  home_ = goal_ = transform->Position();
  hanging_ = transform->Rotation();
  coreRest_ = core->LocalPosition();
  const auto floor = Physics::Raycast(home_, Vector3::Down, 100, 1 << Layer::Solid);
  floor_ = floor ? floor.point.y : home_.y - hoverHeight;
  arena_ = SteeringArena::Around(home_);
  maxHealth_ = 0;
  for (const auto& disc : armourBodies) {
    maxHealth_ += disc->maxHealth;
    disc->AddDestroyedCallback(Bind<&SlerpSteeringEnemy::OnDiscLost>(this));
  }
  coreBody->AddDeathCallback(Bind<&SlerpSteeringEnemy::Die>(this));
  Initialise();
}

float SlerpSteeringEnemy::CurrentHealth() const {
  if (phase_ == 2) return coreBody ? coreBody->health : 0;
  float sum = 0;
  for (const DamageableBody& disc : Alive(armourBodies)) sum += std::max(disc.health, 0.f);
  return sum;
}

/// Its lamps light one by one, it turns over, falls out of its thread and claps its flaps.
Routine SlerpSteeringEnemy::Wake() {
  transform->SetPosition(home_);
  transform->SetRotation(hanging_);
  for (GameObject& light : Alive(blinkLights)) light.SetActive(false);
  for (GameObject& light : Alive(blinkLights)) {
    light.SetActive(true);
    co_await Seconds(revealDelay / static_cast<float>(blinkLights.size()));
  }
  for (TweenClock clock(revealTurnTime, false, Easing::InOutCubic); clock.IsRunning();
       clock.Advance()) {
    transform->SetRotation(Quaternion::Slerp(
        hanging_, Quaternion::Euler(0, hanging_.EulerAngles().y, 0), clock.Progress()));
    co_await NextFrame();
  }
  if (thread) thread->SetActive(false);
  if (const auto player = PlayerCharacter::Instance(); player && player->hub)
    player->hub->SmallShake.Send(revealImpulse);
  co_await FallTo(home_.y - 3, revealHoldTime);
  OpenFlaps(0.2f);
  co_await Seconds(revealAwakenTime / 2);
  CloseFlaps(0.2f);
  co_await Seconds(revealAwakenTime / 2);
}

void SlerpSteeringEnemy::Awaken() {
  EnemyBase::Awaken();
  Chase();
  CloseFlaps(0);
  coreBody->invulnerable = true;
  if (gunner_) gunner_->ForceFire();  // cover takes the shots, it doesn't end the attack
}

void SlerpSteeringEnemy::OnDiscLost() {
  if (phase_ != 1 || collapsing_ || dead_) return;
  if (arena_) arena_->TriggerAlarm();
  const bool isLeft = std::any_of(armourBodies.begin(), armourBodies.end(),
                                  [](const auto& disc) { return disc && !disc->IsBroken(); });
  if (isLeft) return;
  collapsing_ = partsStopped_ = true;
  if (const auto part = CurrentPart()) part->End();
  if (gunner_) gunner_->weapon = nullptr;
  if (stunnableBody_) stunnableBody_->dormancyDisabled = true;  // it doesn't sleep in mid-fall
  StartCoroutine(Collapse());
}

Routine SlerpSteeringEnemy::Collapse() {
  constexpr float kLies = 3.2f;  // metres above the floor that its middle is then
  for (HingedFlap& flap : Alive(flaps)) flap.BreakOff();
  for (GameObject& light : Alive(blinkLights)) light.SetActive(false);
  aims_ = false;
  const auto strike = GroundStrike::Place(landingPrefab, transform->Position(), stunnableBody_);
  co_await FallTo(floor_ + kLies + 4, fallSeconds);
  if (strike) strike->Strike();
  phase_ = 2;
  maxHealth_ = coreBody->maxHealth;
  coreBody->ResetHealth();
  coreBody->invulnerable = false;
  co_await Seconds(downedTime);

  for (GameObject& light : Alive(blinkLights)) light.SetActive(true);
  co_await FallTo(floor_ + lowHeight, riseSeconds);
  if (dead_) co_return;
  if (stunnableBody_) stunnableBody_->dormancyDisabled = false;
  collapsing_ = partsStopped_ = false;
  aims_ = true;
  Chase();
  if (gunnerGroup) gunnerGroup->Unleash();
  activeStages_ = collapseStages;
  queuedPart = phaseTwoPart;
  UpdatePartActivation();
}

Routine SlerpSteeringEnemy::FallTo(float height, float seconds) {
  return EnemyAttack::MoveTo(transform, height, seconds, Easing::InQuad);
}

void SlerpSteeringEnemy::Die() {
  if (dead_) return;
  aims_ = false;
  if (gunnerGroup) gunnerGroup->SwitchOff();
  fallFrom_ = transform->Position().y;
  EnemyBase::Die();
}

void SlerpSteeringEnemy::WhileFalling(float progress) {
  constexpr float kLies = 5, kLean = 20;  // metres, degrees
  const Vector3 place = transform->Position();
  transform->SetPosition(
      {place.x, Mathf::Lerp(fallFrom_, floor_ + kLies, progress * progress), place.z});
  transform->SetEulerAngles({kLean * progress, transform->EulerAngles().y, 0});
}

// ---- Flight ------------------------------------------------------------------------------------

void SlerpSteeringEnemy::FlyTo(Vector3 goal, float speed) {
  chases_ = false;
  goal_ = goal;
  speed_ = speed;
}

void SlerpSteeringEnemy::Chase() {
  chases_ = true;
  speed_ = chaseFollowRate;
}

bool SlerpSteeringEnemy::HasArrived() const {
  constexpr float kNear = 1.5f;  // metres
  return Vector3::Distance(SpatialMath::Flatten(goal_),
                           SpatialMath::Flatten(transform->Position())) < kNear;
}

void SlerpSteeringEnemy::FixedUpdate() {
  BaseFixedStep();
  if (!awake_ || dead_ || collapsing_) return;
  Fly();
  Face();
}

void SlerpSteeringEnemy::Fly() {
  constexpr float kResponse = 3, kClimb = 2.5f, kBreath = 0.3f, kBreathTime = 4;
  const float dt = Time::fixedDeltaTime;
  const auto player = PlayerCharacter::Instance();
  if (chases_ && player) {
    const Vector3 way = SpatialMath::Flatten(player->transform->Position() - transform->Position());
    goal_ = transform->Position() + way - way.Normalized() * chaseMinDistance;
    if (const auto bounds = EnemyArena::Around(home_)) goal_ = bounds->Inside(goal_);
  }
  const Vector3 place = transform->Position();
  const Vector3 wanted =
      Vector3::ClampMagnitude(SpatialMath::Flatten(goal_ - place) * kResponse, speed_);
  velocity_ = Vector3::Lerp(velocity_, wanted, Mathf::Clamp01(kResponse * dt));
  const float height = Height() + kBreath * std::sin(Time::time * 2 * Mathf::kPi / kBreathTime);
  transform->SetPosition({place.x + velocity_.x * dt,
                          Mathf::Lerp(place.y, height, Mathf::Clamp01(kClimb * dt)),
                          place.z + velocity_.z * dt});
}

/// It turns to the player and leans into its way.
void SlerpSteeringEnemy::Face() {
  constexpr float kLean = 0.8f;  // degrees for each metre a second
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const Vector3 way = SpatialMath::Flatten(player->transform->Position() - transform->Position());
  if (way.SqrMagnitude() < 1) return;
  const Vector3 axis = Vector3::Cross(Vector3::Up, velocity_).Normalized();
  const Quaternion lean =
      Quaternion::AngleAxis(std::min(velocity_.Magnitude() * kLean, 12.f), axis);
  transform->SetRotation(Quaternion::Slerp(transform->Rotation(),
                                           lean * Quaternion::LookRotation(way),
                                           Mathf::Clamp01(chaseTurnRate * Time::fixedDeltaTime)));
}

// ---- Its turret and its lamps ------------------------------------------------------------------

void SlerpSteeringEnemy::Update() {
  if (!awake_ || dead_) return;
  if (!collapsing_) Blink();
  if (aims_) AimTurret();
  if (phase_ == 2 && gunner_ && gunner_->IsCharging()) Tremble();
}

void SlerpSteeringEnemy::AimTurret() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !yawPivot || !pitchPivot) return;
  const Vector3 way = player->transform->Position() + Vector3::Up - pitchPivot->Position();
  Vector3 angles = Quaternion::LookRotation(way).EulerAngles();
  if (angles.x > 180) angles.x -= 360;
  yawPivot->SetRotation(Quaternion::Slerp(yawPivot->Rotation(), Quaternion::Euler(0, angles.y, 0),
                                          Mathf::Clamp01(yawRate * Time::deltaTime)));
  pitchPivot->SetLocalRotation(
      Quaternion::Slerp(pitchPivot->LocalRotation(),
                        Quaternion::Euler(Mathf::Clamp(angles.x, minPitch, maxPitch), 0, 0),
                        Mathf::Clamp01(pitchRate * Time::deltaTime)));
}

void SlerpSteeringEnemy::Tremble() {
  constexpr float kWidth = 0.12f;  // metres
  core->SetLocalPosition(coreRest_ + Looks::Chance().onUnitSphere() * (kWidth * driftSpeed));
}

void SlerpSteeringEnemy::Blink() {
  const int beat = static_cast<int>(Time::time / blinkInterval);
  for (std::size_t i = 0; i < blinkLights.size(); ++i)
    if (blinkLights[i]) blinkLights[i]->SetActive((beat + static_cast<int>(i)) % 2 == 0);
}

void SlerpSteeringEnemy::OpenFlaps(float seconds) {
  for (HingedFlap& flap : Alive(flaps)) flap.Open(seconds);
}
void SlerpSteeringEnemy::CloseFlaps(float seconds) {
  for (HingedFlap& flap : Alive(flaps)) flap.Close(seconds);
}

}  // namespace halvorn
