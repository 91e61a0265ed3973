#include "halvorn/combat/projectiles/BeamWeaponEffect.h"

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(BeamWeaponEffect, FIELDS(lifetime, oneShot, hurtsPlayerOnly, endEffect))

constexpr LayerMask kHurt = 1 << Layer::Breakable | 1 << Layer::Actor | 1 << Layer::Player;
constexpr LayerMask kStops = kSolidLayers | 1 << Layer::Obstacle | 1 << Layer::Deflector;

void BeamWeaponEffect::Awake() { line_ = GetComponent<LineRenderer>(); }

void BeamWeaponEffect::Begin(Ref<WeaponController> controller) {
  controller_ = controller;
  LateUpdate();  // it is there at once
}

void BeamWeaponEffect::LateUpdate() {
  if (!controller_ || !controller_->HeldWeapon()) return Destroy(gameObject);
  if (Time::timeScale == 0) return;
  const auto [start, rotation] = controller_->Aim();
  transform->SetPositionAndRotation(start, rotation);
  const Vector3 end = start + transform->Forward() * Sweep();
  line_->SetPosition(0, start);
  line_->SetPosition(1, end);
  if (endEffect) endEffect->SetPosition(end);
  age_ += Time::deltaTime;
  if (lifetime > 0 && age_ > lifetime) Destroy(gameObject);
}

float BeamWeaponEffect::Sweep() {
  const float range = controller_->HeldWeapon()->beamRange;
  const auto root = controller_->transform->Root();
  const auto hits =
      Physics::RaycastAll(transform->Position(), transform->Forward(), range, kHurt | kStops);
  for (const RaycastHit& hit : hits) {
    if (!hit.collider || hit.transform->Root() == root) continue;
    if (kStops.Contains(hit.collider->gameObject->layer)) return hit.distance;
    if (!oneShot || age_ == 0) Strike(hit);
  }
  return range;
}

void BeamWeaponEffect::Strike(const RaycastHit& hit) {
  WeaponItem& weapon = *controller_->HeldWeapon();
  const auto& owner = controller_->ownerBody;
  const auto player = PlayerCharacter::Instance();
  const bool isPlayer = player && hit.transform->Root() == player->transform->Root();
  if (isPlayer != hurtsPlayerOnly) return;
  if (hit.rigidbody) hit.rigidbody->AddForceAtPosition(hit.normal * -weapon.hitForce, hit.point);
  const auto health = HealthComponent::FindFor(hit.collider);
  if (!health || nextHitTimes_[health] > Time::time) return;
  nextHitTimes_[health] = Time::time + weapon.beamHitInterval;

  if (const Ref<DamageableBody> body = dynamic_cast<DamageableBody*>(health.Get())) {
    weapon.Strike(*body, (owner ? owner->damageFactor : 1) * weapon.damage, hit.point, hit.normal);
    return;
  }
  health->ApplyDamage({.amount = weapon.damage,
                       .instigator = owner ? owner->transform : transform,
                       .source = transform,
                       .cause = &weapon});
  NamedHandlerRegistry::Call<void(Vector3)>(hit.transform->Root(), PlayerHandler::kPush,
                                            transform->Forward() * weapon.beamPushFactor);
}

}  // namespace halvorn
