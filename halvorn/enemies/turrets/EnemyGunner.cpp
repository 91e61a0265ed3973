#include "halvorn/enemies/turrets/EnemyGunner.h"

#include <algorithm>
#include <iterator>

#include "engine/animation/InverseKinematics.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(EnemyGunner,
         FIELDS(muzzle, pivot, turnSpeed, range, aimCone, lead, leadTime, leadsByTurns, muzzles,
                chargeTime, chargesOnce, chargeLight, chargeLightStartRange, chargeLightGrowth,
                holdFire, keepsRhythm, weapon, aimRig),
         CALLS(ForceFire), MUST_HAVE(muzzle))

static constexpr float kAligned = 3;        // degrees
static constexpr float kSteadiness = 0.8f;  // of each step's turn that is taken

void EnemyGunner::Start() {
  if (!tracker_) tracker_ = GetComponent<TargetTracker>();
  if (!tracker_) tracker_ = transform->Root()->GetComponent<TargetTracker>();
  if (!tracker_) Log::Error("A gunner finds nobody without a TargetTracker", this);
  if (pivot) restRotation_ = pivot->transform->LocalRotation();
  aimsAhead_ = !leadsByTurns;
  if (!weapon) weapon = GetComponent<WeaponController>();
  const auto great = GetComponentInParent<EnemyBase>();  // each of its attacks arms it anew
  if (!weapon && range > 0 && !great)
    Log::Error("A gunner fires nothing without a WeaponController", this);
  if (!weapon) return;
  weapon->AddFiredListener(Bind<&EnemyGunner::AdvanceMuzzle>(this));
}

bool EnemyGunner::IsCharging() const { return chargeUntil_ > Time::time; }
bool EnemyGunner::IsArmed() const { return weapon && !weapon->HasNoItem(); }

/// From where the barrel's line passes the pivot: who stands beside a long barrel would be behind
/// its muzzle, and it would tremble before whoever is close to that.
static Vector3 WayFromPivot(const EnemyGunner& gunner, Vector3 wayFromMuzzle) {
  const Vector3 barrel = gunner.muzzle->Position() - gunner.pivot->transform->Position();
  const Vector3 ahead = gunner.muzzle->Forward();
  return wayFromMuzzle + ahead * Vector3::Dot(barrel, ahead);
}

void EnemyGunner::FixedUpdate() {
  aligned_ = false;
  if (!tracker_ || !tracker_->target) {
    active_ = false;
    return EndCharge();
  }
  if (controller && controller->IsBusy()) {
    muzzleIndex_ = 0;  // he knows which comes first
    return EndCharge();
  }
  if (!muzzle) return Destroy(this);
  if (!std::exchange(active_, true)) {
    readyAt_ = Time::time + ActorTuning::ReactionDelay();
    hasFired_ = false;
  }

  const Vector3 way = WayToMeet(PointToHit() - muzzle->Position());
  if (pivot) {
    const Vector3 aim = WayFromPivot(*this, way);
    Aim(aimCone != 0 ? WithinCone(aim) : aim);
  }
  if (weapon) TryToFire(way.Magnitude());
}

// ---- Aiming ------------------------------------------------------------------------------------

/// His chest; or what else of him is free, where an edge would catch the shot. Its eye looks over
/// that from higher up.
Vector3 EnemyGunner::PointToHit() {
  constexpr float kInterval = 0.25f;            // seconds
  constexpr float kShot = 0.16f, kBody = 0.5f;  // metres; how thick they are
  constexpr Vector3 kParts[] = {{}, {0, 0.45f, 0}, {0.3f, 0, 0}, {-0.3f, 0, 0}};  // as it sees him
  const Vector3 chest = tracker_->TargetPoint(), from = muzzle->Position();
  if (!tracker_->target->transform->Root()->GetComponent<PlayerCharacter>()) return chest;
  const Quaternion facing = Quaternion::LookRotation(SpatialMath::Flatten(chest - from));
  if (Time::time >= nextPartAt_) {
    nextPartAt_ = Time::time + kInterval;
    const auto isFree = [&](Vector3 part) {
      const Vector3 way = chest + facing * part - from;
      return !Physics::SphereCast(from, kShot, way, way.Magnitude() - kBody, kSolidLayers);
    };
    const auto* const part = std::ranges::find_if(kParts, isFree);
    part_ = part == std::end(kParts) ? Vector3::Zero : *part;
  }
  return chest + facing * part_;
}

/// To where its target will be when the next shot gets there, if he goes on as he does.
Vector3 EnemyGunner::WayToMeet(Vector3 way) const {
  const auto item = weapon ? weapon->HeldWeapon() : nullptr;
  const float share = Lead();
  if (share == 0 || !aimsAhead_ || !item || item->projectileSpeed <= 0) return way;
  const float seconds = way.Magnitude() / item->projectileSpeed + leadTime;
  return way + tracker_->TargetVelocity() * (share * seconds);
}

/// Deep down those learn it, too, that don't do so by themselves.
float EnemyGunner::Lead() const {
  const auto& body = tracker_->ownBody;
  const bool learns = lead == 0 && body && body->kind == BodyKind::Machine;
  return learns ? ActorTuning::Foresight() : lead;
}

/// The way that lies nearest to it within the cone around the pivot's rest.
Vector3 EnemyGunner::WithinCone(Vector3 way) const {
  const auto parent = pivot->transform->Parent();
  const Quaternion rest = parent ? parent->Rotation() * restRotation_ : restRotation_;
  return Vector3::RotateTowards(rest * Vector3::Forward, way.Normalized(),
                                std::abs(aimCone) * Mathf::kDeg2Rad, 0);
}

void EnemyGunner::Aim(Vector3 way) {
  Transform& turned = *pivot->transform;
  const Quaternion barrel = Quaternion::Inverse(turned.Rotation()) * muzzle->Rotation();
  const Quaternion desired = Quaternion::LookRotation(way) * Quaternion::Inverse(barrel);
  const Quaternion next =
      Quaternion::RotateTowards(turned.Rotation(), desired, Time::deltaTime * turnSpeed);
  turned.SetRotation(Quaternion::Slerp(turned.Rotation(), next, kSteadiness));
  aside_ = Quaternion::Angle(desired, turned.Rotation());
  aligned_ = aside_ < kAligned;
}

/// Its first shot isn't wasted on where it happened to look: as it leaves, it has turned to him.
bool EnemyGunner::LooksElsewhere() const {
  constexpr float kNear = 10, kPatience = 3;  // degrees; seconds
  const float turn = kSteadiness * turnSpeed * ChargeTime();
  return !hasFired_ && aside_ > kNear + turn && Time::time < readyAt_ + kPatience;
}

// ---- Firing ------------------------------------------------------------------------------------

void EnemyGunner::TryToFire(float distance) {
  weapon->UpdateSpread();
  const bool isReady = Time::time >= weapon->nextFireTime && !weapon->IsResting() &&
                       distance < range && Time::time >= readyAt_ && !LooksElsewhere();
  if (!isReady || holdFire || !weapon->enabled() || !(tracker_->lineClear || forceFire_))
    return EndCharge();
  if (!Charge()) return;
  Fire();
  const auto item = weapon->HeldWeapon();
  if (tracker_->roomScan && item)
    StunnableBody::AlertActorsWithin(tracker_->ownBody, item->alertRadius);
}

bool EnemyGunner::IsInVolley() const {
  constexpr float kLate = 0.1f;  // seconds
  const auto item = weapon ? weapon->HeldWeapon() : nullptr;
  return item && Time::time < weapon->lastFireTime + item->fireInterval + kLate;
}

float EnemyGunner::ChargeTime() const {
  return static_cast<float>(chargeTime) / ActorTuning::Haste();
}

bool EnemyGunner::Charge() {
  if (chargeTime <= 0 || (chargesOnce && IsInVolley())) return true;
  if (chargeUntil_ == 0) {
    chargeUntil_ = Time::time + ChargeTime();
    if (chargeLight) {
      const auto sound = chargeLight->GetComponent<AudioSource>();
      if (sound && sound->clip) sound->pitch = sound->clip->OwnLength() / ChargeTime();
      chargeLight->gameObject->SetActive(true);
      chargeLight->range = chargeLightStartRange;
      chargeLight->transform->SetParent(muzzle);
      chargeLight->transform->SetPosition(muzzle->Position());
    }
  }
  if (Time::time > chargeUntil_) return true;
  if (!chargeLight) return false;
  chargeLight->range += Time::deltaTime * chargeLightGrowth;
  // Of several it shines where the shot will leave. It stays a part of the gunner: they break.
  if (const auto next = weapon->NextMuzzle()) chargeLight->transform->SetPosition(next->Position());
  return false;
}

void EnemyGunner::EndCharge() {
  chargeUntil_ = 0;
  if (chargeLight) chargeLight->gameObject->SetActive(false);
}

void EnemyGunner::Fire() {
  EndCharge();
  weapon->firePoint = muzzles.empty() ? muzzle : muzzles[muzzleIndex_ % muzzles.size()];
  weapon->TryFire();
  const auto item = weapon->HeldWeapon();
  for (int shot = 1; item && shot < item->salvoCount; ++shot) weapon->TryFire(true);
  const float pause = weapon->nextFireTime - Time::time;
  // Whoever has just been hit can't be hurt for a moment: with its shots closer together a volley
  // would do less on a harder difficulty. That brings only the next one sooner.
  const float haste = chargesOnce ? ActorTuning::FloorPace() : ActorTuning::Haste();
  if (!keepsRhythm) weapon->nextFireTime = Time::time + pause / haste;
  const bool ends = !chargesOnce || weapon->IsResting() || (item && item->volleySize <= 1);
  if (ends && (leadsByTurns || lead == 0)) aimsAhead_ = !aimsAhead_;
  hasFired_ = true;
}

void EnemyGunner::AdvanceMuzzle() {
  if (muzzles.size() > 1) muzzleIndex_ = (muzzleIndex_ + 1) % static_cast<int>(muzzles.size());
}

}  // namespace halvorn
