/*
 * Sheds plates as health falls, and lets the machine stray once enough are gone. The body's damage
 * callback drives it, and lost_ is both the count of plates gone and the index of the next.
 * TakeAfter brings a successor to the same state without debris or effects.
 */
#include "halvorn/enemies/PlateLoss.h"

#include <utility>

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(PlateLoss, FIELDS(plates, firstAt, lossEffect, strayAfter, strayObject, strayWeapon),
         NEEDS(DamageableBody))

void PlateLoss::Awake() {
  body_ = GetComponent<DamageableBody>();
  if (body_) body_->AddDamagedCallback(Bind<&PlateLoss::OnDamaged>(this));
}

void PlateLoss::OnDamaged(float) {
  const auto count = static_cast<float>(plates.size());
  // One heavy blow can cost several plates: with four plates and firstAt 0.75 the marks are 0.75,
  // 0.5625, 0.375 and 0.1875, so a fall to half health takes two at once.
  while (lost_ < plates.size() &&
         body_->HealthFraction() <= firstAt * (1 - static_cast<float>(lost_) / count)) {
    const auto plate = plates[lost_++];
    if (!plate) continue;
    Debris::Scatter(*plate, body_->transform->TransformPoint(body_->lastBlow));
    if (lossEffect)
      ObjectPool::SpawnAt(lossEffect, plate->transform->Position(), plate->transform->Rotation());
    Destroy(plate);
  }
  if (strayAfter > 0 && std::cmp_greater_equal(lost_, strayAfter) && !body_->IsDead()) Stray();
}

void PlateLoss::TakeAfter(const GameObject& last) {
  const auto its = last.GetComponent<PlateLoss>();
  if (!its) return;
  while (lost_ < its->lost_) Destroy(plates[lost_++]);
  // Stray sets strayAfter to 0, so between two that were set up alike a difference shows that the
  // last one had strayed.
  if (its->strayAfter != strayAfter) Stray();
}

/// It makes enemies of those that it hits: they hear its shots.
void PlateLoss::Stray() {
  strayAfter = 0;
  if (const auto tracker = GetComponentInChildren<TargetTracker>()) tracker->roomScan = true;
  if (strayObject) strayObject->SetActive(true);
  const auto weapon = GetComponentInChildren<WeaponController>();
  if (weapon && strayWeapon) weapon->Equip(strayWeapon);
}

}  // namespace halvorn
