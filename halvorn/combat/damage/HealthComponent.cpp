/*
 * Takes hit points off whatever is struck and brings about its end. FindFor turns a collider into
 * the component it belongs to, and keeps the answers in a cache shared by all instances.
 * ApplyDamage subtracts a blow and, with broadcasts on, calls SendDeath when nothing is left, at
 * once or through a timer. That message leads to Die, which spawns what follows and destroys the
 * object. Kill notes who did it and goes to Die directly, without touching the points.
 */
#include "halvorn/combat/damage/HealthComponent.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageEventSettings.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/events/NamedEventRegistry.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

DESCRIBE(HealthComponent,
         FIELDS(maxHealth, overhealFactor, deathSpawns, deathDelayMin, deathDelayMax,
                dieImmediately, excludeFromRootSearch),
         CALLS(Die), ALIAS(Damage, ApplyDamage), ALIAS(Damage, TakeDamage),
         ALIAS(Kill, KillWithArguments))

constexpr std::size_t kRememberedColliders = 1000;

Ref<HealthComponent> HealthComponent::FindFor(Ref<Collider> collider) {
  if (!collider) return {};
  Cache& cache = *lookupCache_;
  if (const auto known = cache.find(collider); known != cache.end()) return known->second;
  // Colliders come and go with each room; those that are gone would pile up.
  if (cache.size() >= kRememberedColliders) cache.clear();
  // An empty answer is remembered too, so a wall that is struck again and again is searched once
  // until the cache is emptied.
  return cache[collider] = Search(*collider);
}

Ref<HealthComponent> HealthComponent::Search(const Collider& collider) {
  if (const auto above = collider.GetComponentInParent<HealthComponent>()) return above;
  // Only the first one found below the root counts. If that one is excluded the answer is none,
  // even if another hangs further down.
  const auto below = collider.transform->Root()->GetComponentInChildren<HealthComponent>();
  return below && !below->excludeFromRootSearch ? below : nullptr;
}

void HealthComponent::Heal(float amount) { health = std::min(health + amount, HealthCap()); }

void HealthComponent::Lose(float amount) {
  // Asked before the subtraction: five blows of 1.6 from 8 may leave a crumb above 0, which IsDead
  // would take for life, so the last blow brings it to 0 or below.
  const bool isLast = IsDeadly(amount);
  health -= amount;
  if (isLast) health = std::min(health, 0.f);
}

bool HealthComponent::ApplyDamage(const DamageInfo& damage) {
  if (!enabled() || !gameObject->activeSelf() || IsDead()) return false;
  if (!LevelManager::CanAct()) return false;
  if (damage.instigator) lastInstigator_ = damage.instigator;
  if (damage.source) lastSource_ = damage.source;
  Lose(damage.amount);
  // A negative amount adds points, and this keeps them under the cap.
  health = std::min(health, HealthCap());

  // This switch covers the death message as well as the broadcast.
  if (!DamageEventSettings::IsBroadcastEnabled()) return true;
  if (DamageEventSettings::broadcastOverride && damage.instigator) Broadcast(damage);
  if (!IsDead()) return true;
  if (dieImmediately)
    SendDeath();
  else
    TimerScheduler::Schedule(Random::Range(deathDelayMin, deathDelayMax),
                             Bind<&HealthComponent::SendDeath>(this));
  return true;
}

/// Somebody should listen, but nobody survives because none does.
void HealthComponent::Broadcast(const DamageInfo& damage) const {
  try {
    NamedEventRegistry::SendRequired<void(Ref<Transform>, Ref<Transform>, float)>(
        EventNames::kDamage, transform->Root(), damage.source ? damage.source : damage.instigator,
        damage.amount);
  } catch (const MissingReceiverException& nobody) {
    Log::Warning(nobody.what(), this);
  }
}

void HealthComponent::SendDeath() {
  gameObject->SendMessage(MessageNames::kDeath, ReceiverNeed::Required);
}

void HealthComponent::Kill(Ref<Transform> killer) { KillWithArguments({killer, killer}); }

void HealthComponent::KillWithArguments(const std::vector<Ref<Transform>>& killers) {
  if (killers.size() != 2) return Log::Warning("Who kills, and with what, are two things", this);
  lastInstigator_ = killers[0];
  lastSource_ = killers[1];
  Die();
}

void HealthComponent::Die() {
  if (!enabled() || !gameObject->activeSelf()) return;
  for (GameObject& prefab : Alive(deathSpawns)) {
    const auto spawned =
        FrameworkUtility::Instantiate(&prefab, transform->Position(), transform->Rotation());
    // LastSource falls back to this object's own transform when no hit has named a source.
    NamedHandlerRegistry::Call<void(Ref<Transform>)>(spawned->transform, MessageNames::kOwner,
                                                     LastSource());
  }
  FrameworkUtility::Destroy(gameObject);
  dieImmediately = false;
}

void HealthComponent::ResetHealth() {
  health = maxHealth;
  lastInstigator_ = lastSource_ = nullptr;
}

}  // namespace halvorn
