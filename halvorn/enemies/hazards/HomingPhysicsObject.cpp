#include "halvorn/enemies/hazards/HomingPhysicsObject.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(HomingPhysicsObject,
         FIELDS(activationRadius, blinkInterval, blinkOnTime, blinkColour, explosionPrefab,
                animator, wakeSound, blinkSound, calmSound, homing, maxSpeed, accelerationTime,
                detonationDistance, turnBlend, turnRate, armed),
         CALLS(Arm, Disarm, StopEffects, Detonate), NEEDS(Rigidbody))

constexpr float kEase = 0.3f;  // seconds

void HomingPhysicsObject::Start() {
  if (!animator) animator = GetComponentInChildren<Animator>();
  body_ = GetComponent<Rigidbody>();
  tint_ = GetComponentInChildren<TintGroup>();
  if (const auto health = GetComponentInChildren<DamageableBody>())
    health->AddDeathCallback(Bind<&HomingPhysicsObject::BurstWhenShot>(this));
}

void HomingPhysicsObject::Arm() {
  if (std::exchange(armed, true)) return;
  StartCoroutine(EaseTo(1, kEase));
}

void HomingPhysicsObject::Disarm() {
  if (!std::exchange(armed, false)) return;
  active_ = false;
  StopEffects();
  StartCoroutine(EaseTo(0, kEase));
}

void HomingPhysicsObject::StopEffects() {
  StopAllCoroutines();
  ShowBlink(false);
}

/// A stun puts its fuse out, and its spikes are in again, also if they were still on their way.
void HomingPhysicsObject::FallStill() {
  StopEffects();
  active_ = false;
  speed_ = 0;
  if (animator) animator->SetFloat(kCalm, armed);
}

void HomingPhysicsObject::FixedUpdate() {
  const auto player = PlayerCharacter::Instance();
  if (!armed || !player || !player->body || player->outOfPlay || !LevelManager::CanAct()) return;
  if (const auto back = WayBack()) return Chase(*back);
  const Vector3 way = player->body->GetAimTransform()->Position() - transform->Position();
  const float distance = way.Magnitude();
  const bool notices = distance < activationRadius && !IsPlayerHidden() && !HasLost(way) &&
                       (active_ || homing || IsInReach(*player));
  if (active_ && !notices) return CalmDown();
  if (active_) {
    if (!homing) return;
    Chase(way.Normalized());
    if (blindTime_ == 0 && HasReached(*player)) Detonate();
    return;
  }
  if (notices) Wake(way.Normalized());
  if (speed_ == 0) return;
  speed_ = std::max(speed_ - Time::fixedDeltaTime * maxSpeed / accelerationTime, 0.f);
  Push();
}

void HomingPhysicsObject::Wake(Vector3 way) {
  active_ = true;
  heading_ = way;
  StopAllCoroutines();
  SoundEventManager::PostEvent(wakeSound, gameObject);
  StartCoroutine(homing ? Blink() : Fuse());
  StartCoroutine(EaseTo(0, homing ? accelerationTime : 1));
}

void HomingPhysicsObject::CalmDown() {
  active_ = false;
  StopEffects();
  SoundEventManager::PostEvent(calmSound, gameObject);
  StartCoroutine(EaseTo(1, kEase));
}

/// Any part of him: it would carry whoever stands on it to the roof.
bool HomingPhysicsObject::HasReached(const PlayerCharacter& player) const {
  const Vector3 place = transform->Position(), feet = player.transform->Position();
  Vector3 nearest = player.body->GetAimTransform()->Position();
  nearest.y = Mathf::Clamp(place.y, feet.y, nearest.y);
  return Vector3::Distance(place, nearest) < detonationDistance;
}

/// Its blast would be wasted on whoever passes behind a wall or on the floor above.
bool HomingPhysicsObject::IsInReach(const PlayerCharacter& player) const {
  const auto his = player.GetComponentInChildren<Collider>();
  return !his || !Explosion::IsBehindCover(*his, Middle());
}

/// It has pushed against a wall or a floor for a while; he may be quite safe behind that. It waits
/// until he comes out.
bool HomingPhysicsObject::HasLost(Vector3 way) {
  constexpr float kPatience = 4;  // seconds
  if (!homing) return false;
  if (!Physics::Raycast(transform->Position(), way, way.Magnitude(), kSolidLayers))
    blindTime_ = 0;
  else if (active_)
    blindTime_ += Time::fixedDeltaTime;
  return blindTime_ > kPatience;
}

// ---- Its flight --------------------------------------------------------------------------------

/// It has followed somebody out of the level.
std::optional<Vector3> HomingPhysicsObject::WayBack() {
  if (!homing) return {};
  const Vector3 place = transform->Position();
  if (RoomArea::FindContaining(transform)) lastInside_ = place;
  if (!lastInside_ || *lastInside_ == place) return {};
  return (*lastInside_ - place).Normalized();
}

void HomingPhysicsObject::Chase(Vector3 way) {
  const float turn = turnRate * TimeScaleUtility::StepShare();  // as wide in slow motion
  heading_ = Vector3::RotateTowards(heading_, way, turn * Mathf::kDeg2Rad, turn);
  heading_.Normalize();
  const float gain = accelerationTime > 0 ? Time::fixedDeltaTime / accelerationTime : 1;
  // Once it has missed him only its drag acts until it faces him again; else it would fly round
  // whoever stands still for ever.
  constexpr float kAside = 0.6f, kTowards = 0.9f;  // cosines
  const float along = Mathf::InverseLerp(kAside, kTowards, Vector3::Dot(heading_, way));
  speed_ = std::min(speed_ + gain * maxSpeed, maxSpeed * along);
  Push();
  if (!body_ || heading_ == Vector3::Zero) return;
  body_->MoveRotation(Quaternion::Slerp(transform->Rotation(), Quaternion::LookRotation(heading_),
                                        Mathf::Clamp01(turnBlend)));
}

/// Only its drag holds against that.
void HomingPhysicsObject::Push() {
  if (body_) body_->AddForce(heading_ * (speed_ * Time::timeScale), ForceMode::VelocityChange);
}

// ---- Its end -----------------------------------------------------------------------------------

void HomingPhysicsObject::BurstWhenShot() {
  if (LevelManager::CanAct()) Detonate();  // otherwise the level is over, and all machines fall
}

/// It may lie a hair below the floor.
Vector3 HomingPhysicsObject::Middle() const {
  const auto body = GetComponentInChildren<StunnableBody>();
  return (body ? body->GetAimTransform() : transform)->Position();
}

void HomingPhysicsObject::Detonate() {
  if (!gameObject->activeInHierarchy()) return;
  const auto blast =
      ObjectPool::SpawnComponentAt<Explosion>(explosionPrefab, Middle(), transform->Rotation());
  if (blast) blast->SetSource(GetComponentInChildren<StunnableBody>(), {});
  Destroy(gameObject);
  gameObject->SetActive(false);
}

// ---- What one sees and hears of it -------------------------------------------------------------

void HomingPhysicsObject::ShowBlink(bool lit) {
  if (lit) SoundEventManager::PostEvent(blinkSound, gameObject);
  if (tint_) lit ? tint_->SetColorRecursive(blinkColour) : tint_->ResetColorsRecursive();
}

Routine HomingPhysicsObject::Fuse() {
  constexpr int kBlinks = 7;
  constexpr float kFaster = 0.55f;  // each time
  float dark = blinkInterval;
  for (int i = 0; i < kBlinks; ++i, dark *= kFaster) {
    co_await Seconds(dark);
    ShowBlink(true);
    co_await Seconds(blinkOnTime);
    ShowBlink(false);
  }
  Detonate();
}

Routine HomingPhysicsObject::Blink() {
  while (true) {
    ShowBlink(true);
    co_await Seconds(blinkOnTime);
    ShowBlink(false);
    co_await Seconds(blinkInterval);
  }
}

Routine HomingPhysicsObject::EaseTo(float calm, float seconds) {
  if (!animator) co_return;
  const float before = animator->GetFloat(kCalm);
  for (float t = 0; t < seconds; t += Time::deltaTime) {
    animator->SetFloat(kCalm, TweenUtility::EaseInOutCubic(t, before, calm - before, seconds));
    co_await NextFrame();
  }
  animator->SetFloat(kCalm, calm);
}

}  // namespace halvorn
