#include "halvorn/combat/damage/DamageableBody.h"

#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

RECORD(ChanceEntry, object, chance)
DESCRIBE(DamageableBody,
         FIELDS(stunnableBody, parentBody, targetPoint, homingExcluded, hitCooldown, invulnerable,
                indestructible, damageKind, flashOnHit, flashMaterial, flashTicks,
                hurtSoundOnDamage, wobbleChains, wobbleScale, wobbleWindow, wobbleInSpeed,
                wobbleOutSpeed, regenerate, regenAmount, regenInterval, breakable, rootTransform,
                destroyRootOnBreak, deactivateOnBreak, breakPrefab, breakSpawnPoint,
                deathEffectPrefab, revealOnBreak, revealChances, spawnChances, hideOnBreak,
                destroyWithBody, destroyComponentsWithBody))

void DamageableBody::Awake() { HealthComponent::Awake(); }
void DamageableBody::Start() {}
void DamageableBody::Update() {}
void DamageableBody::OnDestroy() {}

bool DamageableBody::TakeHit(float amount, Vector3, Vector3, Ref<WeaponItem>) {
  return ApplyDamage(amount);
}
bool DamageableBody::ApplyDamage(float amount) {
  DamageableBody& body = parentBody ? *parentBody : *this;
  body.TakeDamage(amount);
  return body.IsDead();
}
void DamageableBody::ApplyDamage(const DamageInfo& damage) { ApplyDamage(damage.amount); }
void DamageableBody::TakeScaledDamage(float amount) { health -= amount; }
void DamageableBody::Kill() { health = 0; }
bool DamageableBody::IsIntact() const { return !IsBlocked(); }
bool DamageableBody::IsCoolingDown() const { return false; }

}  // namespace halvorn
