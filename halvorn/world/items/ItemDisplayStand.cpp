/*
 * Offers one weapon or stat item on a stand and wears the stand out when it is taken. The item
 * comes from its fields, from PopulateAll or from RollItem, and ends in Show, which puts up the
 * model and passes icon and name on to map, mark and name switch. ShowPrompt and Use then work on
 * whatever GetShownItem finds. Use keeps the old materials before it covers them, so that
 * ResetVisible can bring the stand back.
 */
#include "halvorn/world/items/ItemDisplayStand.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/core/LayerUtility.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

DESCRIBE(ItemDisplayStand,
         FIELDS(kind, modelParent, placeholder, removeOnTake, colourRenderer, idleColour,
                usedColour, materialRoot, usedMaterial, weapon, statItem),
         MUST_HAVE(modelParent))

void ItemDisplayStand::Awake() {
  // Finds the probe and the animator that the base needs for prompts and for SetUsed.
  AnimatedSwitchable::Awake();
  nameSwitch_ = GetComponent<DormancySwitch>();
  SetColour(idleColour);
}

void ItemDisplayStand::SetColour(Color colour) {
  if (!colourRenderer) return;
  for (const auto& material : colourRenderer->materials()) material->SetColor(colour);
}

void ItemDisplayStand::Start() {
  // Filled already before its first frame: what was put there stays, and isn't built a second
  // time.
  if (model_) return;
  if (weapon) return ShowItem(weapon);
  if (statItem) ShowStatItem(statItem);
}

// ---- What it offers ----------------------------------------------------------------------------

Ref<ContentDefinition> ItemDisplayStand::GetShownItem() const {
  // The weapon goes first, here as in Start and Use.
  if (weapon) return weapon;
  return statItem;
}

// Fills all stands of the level. With fixed content each one draws for itself; otherwise the stand
// takes the offered item with the same index.
void ItemDisplayStand::PopulateAll() {
  const auto level = LevelManager::Instance();
  const auto& stands = level->itemStands;  // and no gift that still stands at the base
  const auto choice = level->levelChoice;
  if (choice->floorDefinition->fixedContent) {
    for (ItemDisplayStand& stand : Alive(stands)) stand.RollItem();
    return;
  }
  const auto& items = choice->offeredItems;
  if (stands.size() != items.size())
    Log::Error(Text(stands.size(), " stands for ", items.size(), " items"));
  // Goes only as far as both lists reach: of 3 stands and 4 items the fourth item is left out,
  // after the error above.
  for (std::size_t i = 0; i < std::min(stands.size(), items.size()); ++i) {
    if (auto* weapon = dynamic_cast<WeaponItem*>(items[i].Get()))
      stands[i]->ShowItem(weapon);
    else
      stands[i]->ShowStatItem(dynamic_cast<StatModifierDefinition*>(items[i].Get()));
  }
}

// Draws by kind, from the lists of the level if its content is fixed, else from the pools. Any
// kind but Gadget and Trait gets a weapon. It also works without a level, and then uses the pools.
void ItemDisplayStand::RollItem() {
  const auto level = LevelManager::Instance();
  const auto choice = level ? level->levelChoice : nullptr;
  const bool isFixed = choice && choice->floorDefinition->fixedContent;
  const auto pools = ItemPoolManager::Instance();
  if (kind == FindKind::Gadget || kind == FindKind::Trait) {
    const bool worksByItself = kind == FindKind::Trait;
    ShowStatItem(isFixed ? SharedHelpers::TakeRandomElement(worksByItself ? choice->fixedItemsB
                                                                          : choice->fixedItemsA)
                         : pools->PickItem(worksByItself, true));
  } else {
    ShowItem(isFixed ? SharedHelpers::TakeRandomElement(choice->fixedWeapons)
                     : pools->PickSecondaryItem(true));
  }
  ItemPoolManager::VerifyOwned(GetShownItem());
}

void ItemDisplayStand::ShowItem(Ref<WeaponItem> item) {
  if (!item) return Log::Error("There is no weapon for this stand", this);
  weapon = item;
  Show(*item, item->viewModelPrefab, "Weapon");
  // Only after Show, which makes the model that is tinted. Without a prefab the item is still
  // offered, with its icon and name but no model.
  if (model_) item->TintRenderers(*model_);
  if (!item->viewModelPrefab) Log::Error(Text(item->Name(), " has no model to be shown"), this);
}

void ItemDisplayStand::ShowStatItem(Ref<StatModifierDefinition> item) {
  if (!item) return Log::Error("There is no gadget for this stand", this);
  statItem = item;
  Show(*item, item->modelPrefab, item->statFlag ? "To carry" : "Gadget");
}

void ItemDisplayStand::Show(const ContentDefinition& item, Ref<GameObject> prefab,
                            std::string_view name) {
  // The new model is made first, then the one it replaces is destroyed, so a stand can be filled
  // more than once.
  HierarchyUtility::DestroyUnseen(std::exchange(model_, Instantiate(prefab, modelParent)));
  if (model_) {
    model_->transform->SetLocalPosition(Vector3::Zero);
    model_->transform->SetLocalRotation(Quaternion::Identity);
    if (const auto view = model_->GetComponent<ItemViewModel>()) {
      view->ShowForPreview();
      view->SetIcon(item);
    }
    LayerUtility::SetLayerRecursive(*model_, gameObject->layer, true);  // not in the hand any more
    // Goes only when there is a model, or the stand would look empty.
    HierarchyUtility::DestroyUnseen(placeholder);
  }
  const Ref<Asset> icon = item.Icon();
  // An icon of another type gives null: the map then keeps its picture, while the mark loses its
  // own.
  auto* sprite = dynamic_cast<Sprite*>(icon.Get());
  if (const auto sign = GetComponent<MapIconView>(); sprite && sign)
    sign->SetIcon(sprite->texture, GameSettings::Instance()->swapColorA);
  if (const auto mark = GetComponent<IndicatorTarget>()) {
    mark->icon = sprite;
    // Cleared even without a new model, as the old renderer belongs to a model that is gone.
    mark->renderers.clear();
    if (model_) mark->renderers = {model_->GetComponentInChildren<Renderer>()};
  }
  if (!nameSwitch_) return;
  // The name is translated here already, so it is marked as text and not as a key.
  nameSwitch_->nameIsLiteral = true;
  nameSwitch_->nameKey = Localizer::Translate(name, kHudTexts);
}

void ItemDisplayStand::ResetVisible() {
  // Clears used and turns the probe and hideOnUse on again.
  Renew();
  gameObject->SetActive(true);
  // The list is emptied as it is read, so the next Use starts a new one. A renderer may have been
  // destroyed since, and is passed over.
  for (const auto& [renderer, materials] : std::exchange(brightMaterials_, {}))
    if (renderer) renderer->SetMaterials(materials);
  // After the materials, as the colour is set on them.
  SetColour(idleColour);
}

// ---- Taking it ---------------------------------------------------------------------------------

std::string ItemDisplayStand::GetPromptText() const {
  const auto item = GetShownItem();
  return item ? Format(Localizer::Translate("Take {0}", kHudTexts), item->DisplayName()) : "";
}

// ShowPrompt and Use both ask here, so Use can tell whether the captions that run now are about
// this kind of stand.
static Ref<CaptionSequence> WhatIsSaidOf(const Ref<WeaponItem>& weapon) {
  const auto captions = CaptionSettings::Instance();
  return weapon ? captions->weaponStand : captions->gadgetStand;
}

/// Told before he uses it: then a page lies over the captions.
void ItemDisplayStand::ShowPrompt() {
  if (!GetShownItem()) return;
  if (!used) FirstEncounterTracker::Mention(WhatIsSaidOf(weapon));
  AnimatedSwitchable::ShowPrompt();
}

void ItemDisplayStand::Use() {
  // The base sets used only in Finish at the end; a second call after that does nothing.
  if (used) return;
  HidePrompt();
  const auto captions = OverlayCaptionPanel::Instance();
  if (captions && captions->sequence && captions->sequence == WhatIsSaidOf(weapon))
    captions->Hush(true);  // he has chosen
  // Without an item there is no page and no count, but the stand is used up all the same.
  if (const auto item = GetShownItem()) {
    SoundLibrary::PlayPickUp(gameObject);
    HudManager::Instance()->itemInfoPanel->ShowItem(item, 1, {});
    if (const auto inventory = RunInventory::Instance())
      inventory->IncrementCounter(weapon               ? FindKind::Weapon
                                  : statItem->statFlag ? FindKind::Trait
                                                       : FindKind::Gadget);
  }
  if (const auto icon = GetComponent<MapIconView>()) icon->DestroyWithIcon();
  if (materialRoot) {
    ObjectPool::GiveUpChildren(*materialRoot);
    for (const auto& renderer : materialRoot->GetComponentsInChildren<Renderer>()) {
      // This part is taken away by Finish, and keeps its own look while it shrinks.
      if (hideOnUse && renderer->transform->IsChildOf(*hideOnUse->transform)) continue;
      // Has to be noted before SetMaterial, or ResetVisible would put the used look back.
      brightMaterials_.emplace_back(renderer, renderer->sharedMaterials());
      renderer->SetMaterial(usedMaterial);
    }
  }
  SetColour(usedColour);  // over that material
  Destroy(removeOnTake);
  // Comes last: it sets used, hides the mark, turns the probe off and takes hideOnUse away.
  Finish();
}

}  // namespace halvorn
