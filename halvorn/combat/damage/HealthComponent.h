#pragma once

#include <unordered_map>
#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/core/DamageInfo.h"

namespace halvorn {

/// Hit points: of the player, of enemies, of whatever breaks. Every blow ends in ApplyDamage:
///
///   if (auto health = HealthComponent::FindFor(hit.collider))
///     health->ApplyDamage({.amount = 2, .instigator = machine, .source = shot, .cause = weapon});
///
/// Who knows only names sends MessageNames::kDamage with the same record. When its points run out
/// it sends itself MessageNames::kDeath, which ends in Die. Nobody is hurt while nobody may act.
class HealthComponent : public Behaviour {
 public:
  float maxHealth = 1;
  float overhealFactor = 1;                    ///< of maxHealth; healing goes no further
  std::vector<Ref<GameObject>> deathSpawns;    ///< prefabs that take its place
  float deathDelayMin = 0, deathDelayMax = 0;  ///< seconds from the last hit to the death
  bool dieImmediately = false;                 ///< without that delay, and before the hit returns
  /// It isn't hurt when a hit meets something else below the same root.
  bool excludeFromRootSearch = false;

  float health = 0;  ///< what is left; below 0 after a hard blow

  /// The one that a collider belongs to: on its object, above it, or else anywhere below its root.
  /// Remembers the answers.
  static Ref<HealthComponent> FindFor(Ref<Collider> collider);

  /// Whose hit points a hit costs: those of an arm's links are one machine's.
  virtual HealthComponent& Victim() { return *this; }

  virtual float HealthCap() const { return maxHealth * overhealFactor; }
  bool IsDead() const { return health <= 0; }
  /// Whether a blow ends it. What rounding would leave isn't life: five of 1.6 end 8.
  bool IsDeadly(float amount) const { return health - amount < kRounding; }
  /// Nor is it a wound: who loses 1.1, 1.1 and 0.8 is well with 3 more.
  bool IsFull() const { return health > maxHealth - kRounding; }
  bool IsAboveMaximum() const { return health > maxHealth; }
  float HealthFraction() const { return health / maxHealth; }  ///< above 1 if healed beyond it

  virtual void Heal(float amount);
  void HealToFull() { Heal(maxHealth - health); }
  /// True when the blow counts: nothing protected who was hit.
  virtual bool ApplyDamage(const DamageInfo& damage);
  /// The same by nobody in particular.
  virtual bool TakeDamage(float amount) { return ApplyDamage({.amount = amount}); }

  virtual void Kill(Ref<Transform> killer);
  /// The same with two: who did it, and with what.
  virtual void KillWithArguments(const std::vector<Ref<Transform>>& killers);
  virtual void Die();
  virtual void ResetHealth();

  // Of the last hit that named one; itself when there was none.
  Ref<Transform> LastInstigator() const { return lastInstigator_ ? lastInstigator_ : transform; }
  Ref<Transform> LastSource() const { return lastSource_ ? lastSource_ : transform; }
  void SetLastInstigator(Ref<Transform> who) { lastInstigator_ = who; }
  void SetLastSource(Ref<Transform> what) { lastSource_ = what; }

 protected:
  void Awake() override { health = maxHealth; }
  void Lose(float amount);

 private:
  static constexpr float kRounding = 1e-4f;  ///< hit points

  using Cache = std::unordered_map<Ref<Collider>, Ref<HealthComponent>>;
  static Ref<HealthComponent> Search(const Collider& collider);
  void Broadcast(const DamageInfo& damage) const;
  void SendDeath();

  static inline Static<Cache> lookupCache_;
  Ref<Transform> lastInstigator_, lastSource_;

  TYPE(HealthComponent, Behaviour)
};

}  // namespace halvorn
