#include "halvorn/enemies/great/DissolveOnDeath.h"

#include <algorithm>
#include <map>

#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(DissolveOnDeath, FIELDS(enemy, duration, keptObjects), CALLS(Begin))

void DissolveOnDeath::Begin() {
  if (!enemy) enemy = GetComponentInParent<EnemyBase>();
  if (!enemy || std::exchange(begun_, true)) return;
  enemy->fallTime = std::max(enemy->fallTime, duration);
  enemy->Die();
  for (const auto& body : enemy->GetComponentsInChildren<DamageableBody>())
    body->indestructible = true;
  TakeMaterials();
  StartCoroutine(Dissolve());
}

/// One burning copy of each material, for all that have it: they stay as few draws as they were.
void DissolveOnDeath::TakeMaterials() {
  std::map<const Material*, Ref<Material>> copies;
  for (const auto& renderer : enemy->GetComponentsInChildren<Renderer>()) {
    const bool isKept =
        std::any_of(keptObjects.begin(), keptObjects.end(), [&](const Ref<GameObject>& kept) {
          return kept && renderer->transform->IsChildOf(*kept->transform);
        });
    if (isKept) continue;
    auto materials = renderer->sharedMaterials();
    for (Ref<Material>& material : materials) {
      if (!material || !material->HasProperty("color")) continue;
      Ref<Material>& copy = copies[material.Get()];
      if (!copy) {
        copy = new Material("dissolve");
        copy->SetColor(material->color());
        materials_.push_back(copy);
      }
      material = copy;
    }
    renderer->SetMaterials(std::move(materials));
  }
}

Routine DissolveOnDeath::Dissolve() {
  for (TweenClock clock(duration, false, Easing::Linear); clock.IsRunning(); clock.Advance()) {
    for (Material& material : Alive(materials_)) material.SetFloat("dissolve", clock.Progress());
    co_await NextFrame();
  }
}

}  // namespace halvorn
