/*
 * Lets a dying enemy burn up over a set time and then go to pieces. Begin does everything that
 * happens once: Stop halts and disarms it, Die is called, TakeApart swaps or removes pieces, and
 * TakeMaterials gives the renderers burning copies of their materials. FixedUpdate then brightens
 * those copies through materials_ until Finish hands over to the wreck. DissolveOnDeath and
 * EnemyDissolveSequence have their own Stop, and their own Burns to say which renderers are
 * spared.
 */
#include "halvorn/enemies/great/DissolveOnDeath.h"

#include <algorithm>
#include <map>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/bodies/PoseKeeper.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/great/kettle/Hatches.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/util/objects/ColorUtil.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(RendererDissolveOnDeath, FIELDS(enemy, poseSource, wreckPrefab, dissolveTexture, duration),
         CALLS(Begin))
DESCRIBE(DissolveOnDeath, FIELDS(poseKeeper, prefabForA, prefabForB, replacedA, replacedB,
                                 destroyedObjects, keptObjects, hatchCycler))
DESCRIBE(EnemyDissolveSequence,
         FIELDS(poseKeeper, shownObjects, disabledBehaviours, destroyedObject))

// ---- Burning -----------------------------------------------------------------------------------

void RendererDissolveOnDeath::Begin() {
  if (!enemy) enemy = GetComponentInParent<EnemyBase>();
  // The order counts: without an enemy begun_ stays false and a later call may still succeed,
  // while a second call after a good one does nothing.
  if (!enemy || std::exchange(begun_, true)) return;
  Stop();
  // Set before Die, which thus already finds the length of the fire there.
  enemy->fallTime = duration;
  enemy->Die();
  for (const auto& body : enemy->GetComponentsInChildren<DamageableBody>())
    body->indestructible = true;
  // Before the materials, so that these are sought on what is left of the enemy.
  TakeApart();
  TakeMaterials();
}

// Uses enemy unchecked, so it may only run after Begin has found one.
void RendererDissolveOnDeath::Disarm() {
  for (const auto& body : enemy->GetComponentsInChildren<DamageableBody>()) body->SetEnabled(false);
  for (const auto& gun : enemy->GetComponentsInChildren<WeaponController>()) gun->SetEnabled(false);
  for (const auto& gunner : enemy->GetComponentsInChildren<EnemyGunner>())
    gunner->SetEnabled(false);
}

bool RendererDissolveOnDeath::Burns(const Renderer& renderer) const {
  // The cast gives null for every other kind of renderer, and those keep their materials.
  return dynamic_cast<const MeshRenderer*>(&renderer);
}

/// One burning copy of each material, for all that have it: they stay as few draws as they were.
void RendererDissolveOnDeath::TakeMaterials() {
  // Where the last blow hit it shines for a moment more.
  for (const auto& group : enemy->GetComponentsInChildren<TintGroup>()) group->RestoreAll();
  ObjectPool::GiveUpChildren(*enemy->gameObject);
  // By the original material: ten renderers that share two materials get two copies, and
  // FixedUpdate has only two colours to set.
  std::map<const Material*, Ref<Material>> copies;
  for (const auto& renderer : enemy->GetComponentsInChildren<Renderer>()) {
    if (!Burns(*renderer)) continue;
    auto materials = renderer->sharedMaterials();
    for (Ref<Material>& material : materials) {
      // Empty slots and materials without that property stay in the list as they are, so the
      // others keep their places.
      if (!material || !material->HasProperty("color")) continue;
      // A reference into the map: the first renderer with this material finds it empty and fills
      // it for all later ones.
      Ref<Material>& copy = copies[material.Get()];
      if (!copy) {
        copy = new Material;
        copy->CopyPropertiesFromMaterial(*material);  // its lights shine on
        copy->SetShader(Shader::Find("dissolve"));
        // Where the fire starts from, as FixedUpdate goes from grey 0 towards 1.
        copy->SetColor(kColourProperty, Color::Black);
        if (dissolveTexture) copy->SetTexture(kTextureProperty, dissolveTexture);
        materials_.push_back(copy);
      }
      material = copy;
    }
    // The list is a copy, so the exchange shows only once it is handed back.
    renderer->SetMaterials(std::move(materials));
  }
}

void RendererDissolveOnDeath::FixedUpdate() {
  if (!begun_ || done_) return;
  timer_ += Time::fixedDeltaTime;
  // Comes before the division: with a duration of 0 it finishes in the first step and never
  // divides by it.
  if (timer_ >= duration) return Finish();
  // With a duration of 2 the grey is 0.25 after half a second.
  for (Material& material : Alive(materials_))
    material.SetColor(kColourProperty, ColorUtil::Grey(timer_ / duration));
}

void RendererDissolveOnDeath::Finish() {
  // Keeps FixedUpdate from coming here again, so it goes to pieces only once.
  done_ = true;
  enemy->GoToPieces(wreckPrefab, poseSource);
}

// ---- What goes before --------------------------------------------------------------------------

static bool LiesBelow(const Renderer& renderer, const std::vector<Ref<GameObject>>& objects) {
  // An empty list gives false, so nothing is spared and every renderer burns. Empty entries are
  // passed over.
  return std::any_of(objects.begin(), objects.end(), [&](const Ref<GameObject>& object) {
    return object && renderer.transform->IsChildOf(*object->transform);
  });
}

void DissolveOnDeath::Stop() {
  if (poseKeeper) poseKeeper->FreezeBody();
  Disarm();
}

void DissolveOnDeath::TakeApart() {
  const auto replace = [](const std::vector<Ref<Transform>>& pieces, Ref<GameObject> prefab) {
    for (Transform& piece : Alive(pieces)) {
      Instantiate(prefab, piece.Position(), piece.Rotation());
      // Put out of sight at once, as its replacement already stands in the same place.
      piece.gameObject->SetActive(false);
      Destroy(piece.gameObject);
    }
  };
  replace(replacedA, prefabForA);
  replace(replacedB, prefabForB);
  for (const Ref<Object>& object : destroyedObjects) Destroy(object);
  if (hatchCycler) hatchCycler->SwitchOff();
}

bool DissolveOnDeath::Burns(const Renderer& renderer) const {
  // Goes by place alone and not by kind: what isn't a mesh burns too, unless it lies below a kept
  // object.
  return !LiesBelow(renderer, keptObjects);
}

void EnemyDissolveSequence::Stop() {
  if (poseKeeper) poseKeeper->FreezeBody();
  Disarm();
  // Shown before TakeMaterials looks for renderers; Burns then spares them, so they appear in
  // their own colours amid the fire.
  for (GameObject& object : Alive(shownObjects)) object.SetActive(true);
  for (Behaviour& behaviour : Alive(disabledBehaviours)) behaviour.SetEnabled(false);
  Destroy(destroyedObject);
}

bool EnemyDissolveSequence::Burns(const Renderer& renderer) const {
  return !LiesBelow(renderer, shownObjects);
}

}  // namespace halvorn
