#pragma once

#include <string>
#include <vector>

#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/core/ScheduledCallbackHandle.h"
#include "halvorn/core/Words.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class AudioClip;
class AudioSource;
class Renderer;
}  // namespace engine

namespace halvorn {

/// A bullet that is there at once: it casts a ray ahead in its first frame, hurts what it meets
/// and becomes the hole in it.
///
/// From a WeaponItem it takes what that says of damage and force.
class HitscanBullet : public Behaviour,
                      public ProjectileSourceSink,
                      public PoolCreationHook,
                      public PoolHooks {
 public:
  bool playerMask = true;   ///< passes through the player; set for what he fires himself
  float range = 100;        ///< metres
  float impactForce = 100;  ///< newtons, for a step of physics
  float damage = 1;         ///< hit points
  std::string damageMessage{MessageNames::kDamage};  ///< sent to what it hits, and upwards
  float chanceEffectProbability = 0.5f;              ///< of chanceEffect
  Ref<GameObject> impactEffectA, impactEffectB, chanceEffect, impactEffectC;
  std::vector<Ref<AudioClip>> impactSounds;  ///< one of them is heard
  float pitchMin = 1, pitchMax = 1.5f;
  std::vector<int> hideOnLayers;  ///< where it leaves no hole
  Ref<GameObject> trailPrefab;    ///< a ShotLine along its way; may be none

  Ref<Component> owner;  ///< who has fired it

  void SetOwner(Ref<Component> shooter);
  void SetSource(Ref<StunnableBody> shooter, Ref<WeaponItem> weapon) override;
  void OnPoolInstanceCreated(PooledObject& marker) override;
  void OnSpawned() override { fired_ = false; }
  void OnDespawned() override { quietCheck_.Cancel(); }
  void SetDirection(Vector3) override {}
  void Fire();

 protected:
  void Awake() override;
  void OnEnable() override;
  void LateUpdate() override;
  void OnDisable() override;

 private:
  void SetOwnerTransform(Ref<Transform> shooter) { SetOwner(shooter); }
  void LieOn(const SeenSurface& place);
  void ShowImpact();
  void Hurt(GameObject& target, const RaycastHit& hit) const;
  void RemoveWhenQuiet();
  void Remove();

  Ref<AudioSource> audioSource_;
  Ref<Renderer> decalRenderer_;  ///< none for one that leaves no hole
  bool fired_ = false;           ///< its hole may sleep and wake with what it is in
  Ref<WeaponItem> weapon_;
  ScheduledCallbackHandle quietCheck_;
  Ref<PooledObject> marker_;  ///< none when no pool has made it

  TYPE(HitscanBullet, Behaviour)
};

}  // namespace halvorn
