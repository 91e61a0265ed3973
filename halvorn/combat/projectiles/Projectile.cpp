#include "halvorn/combat/projectiles/Projectile.h"

#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"

namespace halvorn {

DESCRIBE(Projectile,
         FIELDS(ignoresPlayer, noPooling, expireOnStick, ownCollider, trailPrefab, stuckObjects,
                primaryRenderers, secondaryRenderers, namedRenderers, namedParticles, light))

void Projectile::Setup(Ref<WeaponItem> weapon, Ref<WeaponController>) { weapon_ = weapon; }
void Projectile::Launch() {}
void Projectile::ApplyColours(const ProjectileColourScheme&) {}
void Projectile::HandleHit(GameObject&, Collider&, Vector3, Vector3) {}
void Projectile::Explode() {}
void Projectile::Expire() {}
void Projectile::ClearTrail() {}
float Projectile::Damage() const { return weapon_ ? weapon_->damage : 0; }
float Projectile::LaunchSpeed() const {
  return speedOverride_ != -1 ? speedOverride_ : weapon_ ? weapon_->projectileSpeed : 0;
}

}  // namespace halvorn
