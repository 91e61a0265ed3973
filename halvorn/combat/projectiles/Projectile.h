#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
class ParticleSystem;
class Renderer;
class Rigidbody;
class TrailRenderer;
}  // namespace engine

namespace halvorn {

class PidRotationDriver;
class StunnableBody;
class TemplateCopySpawner;
class WeaponController;
class WeaponItem;
struct ProjectileColourScheme;

/// For components on a projectile that do something when its flight ends.
struct ProjectileExpiryListener {
  virtual ~ProjectileExpiryListener() = default;
  virtual void OnProjectileExpired() = 0;
};

/// For components of hit effects and blasts that want to know whose they are.
struct ProjectileSourceSink {
  virtual ~ProjectileSourceSink() = default;
  virtual void SetSource(Ref<StunnableBody> owner, Ref<WeaponItem> weapon) = 0;
  virtual void SetDirection(Vector3 velocity) = 0;
};

/// A shot in flight: a body that flies as its weapon says, hits what it meets and ends. Whoever
/// fires takes it from the pool, places it and calls SetOwner, Setup and Launch.
class Projectile : public Behaviour {
 public:
  bool ignoresPlayer = false;  ///< passes through him
  bool noPooling = false;      ///< is made anew for each shot
  bool expireOnStick = false;  ///< ends in the moment in which it sticks
  Ref<Collider> ownCollider;   ///< for single pairs; found by itself
  Ref<GameObject> trailPrefab;
  std::vector<Ref<GameObject>> stuckObjects;  ///< seen while it sticks

  // What a weapon dyes in its colours; the last two by name.
  std::vector<Ref<Renderer>> primaryRenderers, secondaryRenderers, namedRenderers;
  std::vector<Ref<ParticleSystem>> namedParticles;
  Ref<Light> light;

  /// How many shots it has come out of, one out of the other. From 3 on it has no lifetime.
  int generation = 0;

  void SetOwner(Ref<StunnableBody> owner) { owner_ = owner; }
  void Setup(Ref<WeaponItem> weapon, Ref<WeaponController> controller);
  void Launch();
  void SetSpeedOverride(float speed) { speedOverride_ = speed; }  ///< -1 for none
  void ApplyColours(const ProjectileColourScheme& scheme);

  /// Something touches it. The player calls it too, when he walks into one.
  void HandleHit(GameObject& object, Collider& collider, Vector3 normal, Vector3 point);
  void Explode();  ///< and flies on
  void Expire();   ///< ends its flight, with all that belongs to it
  void ClearTrail();

  Ref<WeaponItem> Weapon() const { return weapon_; }
  Ref<StunnableBody> Owner() const { return owner_; }
  float Damage() const;       ///< hit points of one hit
  float LaunchSpeed() const;  ///< metres a second
  Vector3 LaunchVelocity() const { return launchVelocity_; }
  Vector3 LastVelocity() const { return lastVelocity_; }  ///< before its last contact

 private:
  Ref<WeaponItem> weapon_;
  Ref<StunnableBody> owner_;
  Vector3 launchVelocity_, lastVelocity_;
  float speedOverride_ = -1;

  TYPE(Projectile, Behaviour)
};

}  // namespace halvorn
