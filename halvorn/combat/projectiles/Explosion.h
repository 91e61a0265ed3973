#pragma once

#include <string>
#include <vector>

#include "halvorn/combat/damage/Attacker.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

class HealthComponent;

/// A blast: in its first frame it pushes and hurts whatever is near, then its object is gone. Whose
/// it is must be told before that.
class Explosion : public Behaviour, public ProjectileSourceSink, public PoolCreationHook {
 public:
  float radius = 15;             ///< metres
  float force = 1000;            ///< newtons, for a step of physics
  float upwardsModifier = 10;    ///< metres that it seems to come from below, for what stands
  float damage = 10;             ///< hit points in its middle
  bool distanceFalloff = false;  ///< weaker towards its edge
  bool lineOfSightTest = false;  ///< walls protect
  float blastMessageScale = 1;   ///< on how much the player's head shakes
  bool removeComponentOnly = false;
  std::string soundEvent;
  Ref<GameObject> scorchPrefab;  ///< on the nearest wall or floor
  std::vector<Ref<GameObject>> effectPrefabs;

  void SetSource(Ref<StunnableBody> owner, Ref<WeaponItem> weapon) override;
  void OnPoolInstanceCreated(PooledObject& marker) override;
  void SetDirection(Vector3 velocity) override { direction_ = velocity.Normalized(); }
  void Detonate();
  /// As players call him; he may have burst with it.
  const std::string& OwnerName() const { return ownerName_; }
  const std::string& OwnerAdvice() const { return ownerAdvice_; }  ///< what helps against him
  /// For whoever had fallen before it came to that.
  void SetOwnerWords(const Attacker& words) {
    ownerName_ = words.name;
    ownerAdvice_ = words.advice;
  }

  /// Metres within which such a blast hurts whoever has set it off, too; 0 if it is none.
  static float OwnReach(const Ref<GameObject>& prefab);
  /// Whether such a blast at this place would do so with its owner.
  static bool WouldHurt(const StunnableBody& owner, const Ref<GameObject>& prefab, Vector3 place);
  /// Neither its middle nor its top can be seen from where something blows up. Walls and its own
  /// shields protect it; whoever else stands between does not.
  static bool IsBehindCover(const Collider& collider, Vector3 centre);

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  /// Takes one hit, however many of its colliders are near.
  struct Victim {
    Ref<HealthComponent> health;
    float strength;  ///< 0 to 1
  };

  void SetOwner(Ref<Transform> owner) { responsible_ = owner; }
  bool Spares(const Collider& collider) const;
  bool Strike(Collider& collider, float strength) const;
  static void AddVictim(std::vector<Victim>& victims, Ref<HealthComponent> health, float strength);
  bool IsShieldedInCone(const Collider& collider) const;
  void Shake(const Collider& collider, float strength) const;
  void Push(Collider& collider, float strength) const;
  void HurtAll(const std::vector<Victim>& victims) const;
  bool IsOwn(const HealthComponent& health) const;  ///< of whoever set it off
  bool Hurt(HealthComponent& health, float strength) const;
  void LeaveMark() const;

  Ref<StunnableBody> instigator_;
  std::string ownerName_, ownerAdvice_;
  Ref<WeaponItem> cause_;
  Ref<Transform> responsible_;  ///< what brought it here, if it has said so
  Vector3 direction_;
  bool detonated_ = false;
  Ref<PooledObject> marker_;  ///< none when no pool has made it

  TYPE(Explosion, Behaviour)
};

}  // namespace halvorn
