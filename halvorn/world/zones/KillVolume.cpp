#include "halvorn/world/zones/KillVolume.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/HealthComponent.h"

namespace halvorn {

DESCRIBE(KillVolume)

constexpr std::string_view kSpared = "Deathless";

void KillVolume::OnTriggerEnter(Collider& other) {
  if (other.gameObject->layer == Layer::Shell) return;
  if (other.transform->Root()->Name().find(kSpared) != std::string::npos) return;
  lastVictim_ = HealthComponent::FindFor(&other);
  if (!lastVictim_ || lastVictim_->IsDead()) return;
  const Ref<Transform> victim = lastVictim_->transform;
  lastVictim_->ApplyDamage({.amount = lastVictim_->health, .instigator = victim, .source = victim});
}

}  // namespace halvorn
