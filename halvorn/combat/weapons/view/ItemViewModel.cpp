/*
 * Gives a weapon its visible side: the points it fires from, its muzzle effects and animations,
 * and the materials it is drawn with. NextFirePoint moves a shared index on, and MuzzlePoint and
 * PlayMuzzleEffect read it, so they belong after it in a shot. A cloak covers the shapes for a
 * while and keeps their materials for RestoreMaterials, while the display mode changes the model
 * for good.
 */
#include "halvorn/combat/weapons/view/ItemViewModel.h"

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/base/Random.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/gadgets/CloakField.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentDefinition.h"

namespace halvorn {

DESCRIBE(ItemViewModel, FIELDS(defaultFirePoint, defaultMuzzle, firePoints, muzzles, muzzleEffects,
                               randomFirePointOrder, animator, aimBoolParameter, aimStartTrigger,
                               aimEndTrigger, fireTrigger, readyTrigger, iconRenderer,
                               displayHiddenObjects, previewHiddenObjects))

Ref<Transform> ItemViewModel::NextFirePoint() {
  const int count = std::ssize(firePoints);
  if (count == 0) return defaultFirePoint;
  // At random, but never the same one twice.
  const int step = randomFirePointOrder && count > 1 ? Random::Range(1, count) : 1;
  // A random step runs from 1 to count - 1 and so can't lead back to the same point: of four,
  // index 3 and step 2 give 5 % 4 = 1. In fixed order the step is 1.
  index_ = (index_ + step) % count;
  return firePoints[index_];
}

Ref<Transform> ItemViewModel::MuzzlePoint() const {
  // The remainder lets the lists differ in length: with four fire points and two muzzles, index 3
  // uses muzzle 1.
  return muzzles.empty() ? defaultMuzzle : muzzles[index_ % muzzles.size()];
}

void ItemViewModel::PlayMuzzleEffect() {
  if (!muzzleEffects.empty()) muzzleEffects[index_ % muzzleEffects.size()]->Play();
}

void ItemViewModel::SetTrigger(std::string_view name) {
  if (animator && !name.empty()) animator->SetTrigger(name);
}

void ItemViewModel::PlayFire() {
  // A ready trigger still waiting could otherwise play after the shot.
  if (animator && !readyTrigger.empty()) animator->ResetTrigger(readyTrigger);  // of before it
  SetTrigger(fireTrigger);
}

// Trigger and bool are independent, and an empty name leaves either out, so a model can use
// whichever its animator knows.
void ItemViewModel::BeginAim() {
  SetTrigger(aimStartTrigger);
  if (animator && !aimBoolParameter.empty()) animator->SetBool(aimBoolParameter, true);
}

void ItemViewModel::EndAim() {
  SetTrigger(aimEndTrigger);
  if (animator && !aimBoolParameter.empty()) animator->SetBool(aimBoolParameter, false);
}

// ---- Other looks -------------------------------------------------------------------------------

/// All that has a shape; particles and lines keep their own look.
static std::vector<Ref<Renderer>> Shapes(const ItemViewModel& model) {
  std::vector<Ref<Renderer>> shapes;
  for (const auto& each : model.GetComponentsInChildren<MeshRenderer>()) shapes.push_back(each);
  for (const auto& each : model.GetComponentsInChildren<SkinnedMeshRenderer>())
    shapes.push_back(each);
  return shapes;
}

static void Cover(Renderer& renderer, Ref<Material> material) {
  // One entry for each slot the renderer has, so a shape of three parts is covered whole.
  renderer.SetMaterials(std::vector(renderer.sharedMaterials().size(), material));
}

void ItemViewModel::ApplyOverrideMaterial() {
  // Restoring first keeps a second call from saving the cloak as if it were the original material.
  RestoreMaterials();
  const auto renderers = Shapes(*this);
  for (Renderer& renderer : Alive(renderers)) {
    saved_.push_back({&renderer, renderer.sharedMaterials()});
    Cover(renderer, GameSettings::Instance()->cloakMaterial);
  }
  if (iconRenderer) iconRenderer->gameObject->SetActive(false);
}

void ItemViewModel::RestoreMaterials() {
  for (const SavedMaterials& saved : saved_)
    if (saved.renderer) saved.renderer->SetMaterials(saved.materials);
  // The icon comes back only if something had been covered, so a call without a cloak before it
  // doesn't switch on an icon that was off.
  if (!saved_.empty() && iconRenderer) iconRenderer->gameObject->SetActive(true);
  saved_.clear();
}

void ItemViewModel::JoinCloak() {
  const auto cloak = CloakField::Current();
  cloak && cloak->IsHiding() ? ApplyOverrideMaterial() : RestoreMaterials();
}

// There is no way back from this: the icon and the hidden objects are destroyed and the old
// materials aren't saved.
void ItemViewModel::ApplyDisplayMode(Ref<Material> material) {
  if (iconRenderer) Destroy(iconRenderer->gameObject);
  for (GameObject& object : Alive(displayHiddenObjects)) Destroy(&object);
  displayHiddenObjects.clear();
  const auto renderers = Shapes(*this);
  for (Renderer& renderer : Alive(renderers)) Cover(renderer, material);
  ShowForPreview();
}

void ItemViewModel::ShowForPreview() {
  const auto renderers = Shapes(*this);
  for (Renderer& renderer : Alive(renderers)) renderer.gameObject->layer = Layer::Default;
  // Only switched off here, not destroyed as in ApplyDisplayMode.
  for (GameObject& object : Alive(previewHiddenObjects)) object.SetActive(false);
}

// Names and values are paired by index and the shorter list decides: three names with two values
// set the first two. Materials without the property are passed over.
void ItemViewModel::SetFloatOnRenderers(const std::vector<std::string>& names,
                                        const std::vector<float>& values) {
  const auto renderers = Shapes(*this);
  for (Renderer& renderer : Alive(renderers))
    for (std::size_t i = 0; i < std::min(names.size(), values.size()); ++i)
      if (const auto material = renderer.material(); material && material->HasProperty(names[i]))
        material->SetFloat(names[i], values[i]);
}

void ItemViewModel::SetIcon(const ContentDefinition& item) {
  if (!iconRenderer) return;
  // If the item's value isn't a sprite, the cast gives null and the icon is emptied rather than
  // left showing the item before.
  for (const auto& side : iconRenderer->GetComponentsInChildren<SpriteRenderer>())
    side->sprite = dynamic_cast<Sprite*>(item.KindValue().Get());
}

}  // namespace halvorn
