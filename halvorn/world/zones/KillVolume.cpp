#include "halvorn/world/zones/KillVolume.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(KillVolume)

constexpr std::string_view kSpared = "Deathless";

/// Whoever is about to come down there sees the red ring, while he can still turn aside.
void KillVolume::Update() {
  constexpr float kNear = 20, kSteps = 60;  // metres; of his motor
  constexpr float kRim = 0.8f;              // metres about it from which he slips in
  const auto player = PlayerCharacter::Instance();
  const auto throat = GetComponent<Collider>();
  if (!player || !throat || player->motor->Grounded()) return;
  const Bounds bounds = throat->WorldBounds();
  if (Vector3::Distance(player->transform->Position(), bounds.center) > kNear) return;
  const RaycastHit place = player->motor->Landing(kSteps);
  if (place && std::abs(place.point.y - bounds.center.y) <= bounds.extents.y &&
      SpatialMath::Flatten(place.point - bounds.center).Magnitude() < bounds.extents.x + kRim)
    CrosshairOverlay::Warn();
}

/// Its last chance saves nobody who stays. All that lie there are bitten in the same step.
void KillVolume::OnTriggerStay(Collider& other) {
  constexpr float kPause = 0.25f;  // seconds
  if (Time::time > biteTime_ + kPause) biteTime_ = Time::time;
  if (Time::time == biteTime_) Bite(other);
}

void KillVolume::Bite(Collider& other) {
  if (other.gameObject->layer == Layer::Shell) return;
  if (other.IsTrigger()) return;  // a blade or a beam that reaches in
  if (other.transform->Root()->Name().find(kSpared) != std::string::npos) return;
  const Ref<HealthComponent> victim = HealthComponent::FindFor(&other);
  if (!victim || victim->IsDead()) return;
  const Ref<Transform> place = victim->transform;
  const bool counts = victim->ApplyDamage(
      {.amount = victim->health, .instigator = place, .source = place, .isMerciless = true});
  // Difficulty and protection may leave a machine some of its points.
  const Ref<DamageableBody> body = dynamic_cast<DamageableBody*>(victim.Get());
  if (counts && body && !body->IsDead()) body->Kill();
}

}  // namespace halvorn
