#include "halvorn/enemies/great/walker/BreakApartEnemy.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/great/walker/BreakApartArena.h"
#include "halvorn/enemies/great/walker/KeyframedLimb.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(BreakApartEnemy,
         FIELDS(legs, flaps, openAngle, openDuration, mainBody, weakPoints, weakPointGrowTime,
                weakPointDelay, announceOpenTime, closeTime, awakenDelay, shakeStrength,
                standHeight, followRate, followTurnRate, followDistance, breath, swayPeriod,
                swayAmplitudesA, swayAmplitudesB, deathSequence))
DESCRIBE(BreakApartDeathSequence,
         FIELDS(pieces, effectPrefab, firstDelay, pieceInterval, fadeDuration))

// ---- Its life ----------------------------------------------------------------------------------

void BreakApartEnemy::Start() {
  const auto floor = Physics::Raycast(transform->Position(), Vector3::Down, 100, 1 << Layer::Solid);
  floor_ = floor ? floor.point.y : transform->Position().y - standHeight;
  arena_ = BreakApartArena::Around(transform->Position());
  maxHealth_ = 0;
  for (const auto& point : weakPoints) {
    maxHealth_ += point->maxHealth;
    point->AddDestroyedCallback(Bind<&BreakApartEnemy::OnWeakPointLost>(this));
    point->gameObject->SetActive(false);
  }
  if (mainBody) mainBody->AddDeathCallback(Bind<&BreakApartEnemy::Die>(this));
  Initialise();
}

float BreakApartEnemy::CurrentHealth() const {
  float sum = 0;
  for (std::size_t i = 0; i < weakPoints.size(); ++i) {
    const bool isToCome = i >= shown_;  // it has no health before it was first seen
    if (weakPoints[i])
      sum += isToCome ? weakPoints[i]->maxHealth : std::max(weakPoints[i]->health, 0.f);
  }
  return sum;
}

/// Its plates open like a flower's, tremble, and shut.
Routine BreakApartEnemy::Wake() {
  constexpr float kTremor = 0.12f;  // seconds
  OpenFlaps(true);
  for (float left = announceOpenTime; left > 0; left -= kTremor) {
    if (const auto player = PlayerCharacter::Instance(); player && player->hub)
      player->hub->SmallShake.Send(shakeStrength);
    co_await Seconds(kTremor);
  }
  OpenFlaps(false);
  co_await Seconds(closeTime + awakenDelay);
}

void BreakApartEnemy::Awaken() {
  EnemyBase::Awaken();
  walks_ = true;
  if (gunner_) gunner_->ForceFire();  // cover takes the shots, it doesn't end the attack
  if (shown_ == 0) StartCoroutine(ShowWeakPoint(0));
}

Routine BreakApartEnemy::ShowWeakPoint(float delay) {
  co_await Seconds(delay);
  if (shown_ >= weakPoints.size() || dead_) co_return;
  const Ref<DamageableBody> point = weakPoints[shown_++];
  point->gameObject->SetActive(true);
  point->invulnerable = false;
  for (TweenClock clock(weakPointGrowTime, false, Easing::OutQuad); clock.IsRunning();
       clock.Advance()) {
    constexpr float kTooFar = 0.1f, kFirst = 0.05f;  // it comes a tenth too far
    const float grown = Mathf::Lerp(kFirst, 1, clock.Progress());
    point->transform->SetLocalScale(Vector3::One *
                                    (grown + std::sin(grown * Mathf::kPi) * kTooFar));
    co_await NextFrame();
  }
  point->transform->SetLocalScale(Vector3::One);
}

void BreakApartEnemy::OnWeakPointLost() {
  if (dead_) return;
  if (!flaps.empty()) {  // a plate goes with it
    const auto plate = flaps.back();
    flaps.pop_back();
    if (const auto body = plate ? plate->GetComponentInChildren<DamageableBody>() : nullptr) {
      body->indestructible = false;
      body->Kill();
    }
  }
  if (shown_ < weakPoints.size())
    StartCoroutine(ShowWeakPoint(weakPointDelay));
  else
    Die();
}

void BreakApartEnemy::Die() {
  if (dead_) return;
  walks_ = false;
  for (KeyframedLimb& leg : Alive(legs)) leg.ResetAttack();
  fallFrom_ = transform->Position().y;
  if (deathSequence) fallTime = deathSequence->Duration();
  EnemyBase::Die();
  if (deathSequence) deathSequence->Trigger();
}

void BreakApartEnemy::WhileFalling(float progress) {
  constexpr float kLies = 4, kSinking = 0.4f;  // metres, share of its fall
  const float fallen = Mathf::Clamp01(progress / kSinking);
  const Vector3 place = transform->Position();
  transform->SetPosition(
      {place.x, Mathf::Lerp(fallFrom_, floor_ + kLies, fallen * fallen), place.z});
}

// ---- Walking -----------------------------------------------------------------------------------

void BreakApartEnemy::SetFlying(bool flies) {
  flies_ = flies;
  for (KeyframedLimb& leg : Alive(legs)) flies ? leg.BeginRaiseAndAim() : leg.EndRaiseAndAim();
}

void BreakApartEnemy::FixedUpdate() {
  BaseFixedStep();
  if (!flies_ && !dead_) FollowPlayer();
}

void BreakApartEnemy::FollowPlayer() {
  constexpr float kBreathTime = 4, kRise = 2;  // seconds, a second
  const float dt = Time::fixedDeltaTime;
  const auto player = PlayerCharacter::Instance();
  Vector3 place = transform->Position();
  if (walks_ && player) {
    const Vector3 way = SpatialMath::Flatten(player->transform->Position() - place);
    const float distance = way.Magnitude();
    if (distance > 1)
      transform->SetRotation(Quaternion::RotateTowards(
          transform->Rotation(), Quaternion::LookRotation(way), followTurnRate * dt));
    if (std::abs(distance - followDistance) > 1)
      place += way.Normalized() * (Mathf::Sign(distance - followDistance) * followRate * dt);
    if (arena_) place = arena_->Inside(place);
  }
  const float height =
      floor_ + standHeight + breath * std::sin(Time::time * 2 * Mathf::kPi / kBreathTime);
  transform->SetPosition(
      {place.x, Mathf::Lerp(place.y, height, Mathf::Clamp01(kRise * dt)), place.z});
}

void BreakApartEnemy::Update() { MoveFlaps(); }

void BreakApartEnemy::MoveFlaps() {
  const float goal = opens_ ? 1 : 0;
  if (openness_ == goal) return;
  const float seconds = opens_ ? openDuration : closeTime;
  openness_ = Mathf::MoveTowards(openness_, goal, Time::deltaTime / seconds);
  for (Transform& flap : Alive(flaps)) flap.SetLocalEulerAngles({openAngle * openness_, 0, 0});
}

// ---- Its end -----------------------------------------------------------------------------------

float BreakApartDeathSequence::Duration() const {
  return firstDelay + pieceInterval * static_cast<float>(pieces.size()) + fadeDuration;
}

void BreakApartDeathSequence::Trigger() { StartCoroutine(GoToPieces()); }

Routine BreakApartDeathSequence::GoToPieces() {
  co_await Seconds(firstDelay);
  for (const Ref<GameObject>& piece : pieces) {
    co_await Seconds(pieceInterval);
    if (!piece) continue;
    Instantiate(effectPrefab, piece->transform->Position(), piece->transform->Rotation());
    Destroy(piece);
  }
  const auto tint = GetComponentInChildren<TintGroup>();
  if (tint) co_await TintGroup::PaleRoutine(tint, fadeDuration);
}

}  // namespace halvorn
