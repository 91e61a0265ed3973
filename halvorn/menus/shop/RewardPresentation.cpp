/*
 * Runs the shop page: turns input into moves in the list and shows a model of the selected thing.
 * Open() builds the list, HandleButtons() passes steps and Confirm to whichever panel is current,
 * and ShowPreview() puts up the model. PlacePreview() works out the model's size and place each
 * frame from the page's alpha, popped_ and the hold of the detail panel. When that panel raises
 * `purchased`, OnPurchased() starts the pop.
 */
#include "halvorn/menus/shop/RewardPresentation.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/effects/movers/CurveTween.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/menus/shop/EntryDetailPanel.h"
#include "halvorn/menus/shop/SortedEntryScreen.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(RewardPresentation,
         FIELDS(dimAlpha, entryScreen, detailPanel, weaponPedestal, otherPedestal, placeholder,
                placeholderMaterial, closeTween, purchaseEffectPrefab, popDuration, popCurve),
         CALLS(Rebuild))

constexpr float kShrink = 0.25f;    // of its size, at the end of the hold
constexpr float kTremble = 0.025f;  // metres, times how much it has shrunk
constexpr float kCoinsFade = 0.5f;  // seconds

void RewardPresentation::Start() {
  PanelPage::Start();
  detailPanel->purchased.AddListener(Bind<&RewardPresentation::OnPurchased>(this));
}

// ---- Coming and going --------------------------------------------------------------------------

void RewardPresentation::Open() {
  PanelPage::Open();
  isOpen_ = true;
  Rebuild();
  PlayerCharacter::Instance()->UsePresentedView();
  HudManager::Instance()->ShowSidePanel(0.15f);
  HudManager::Instance()->ShowCoins(kCoinsFade);
}

void RewardPresentation::Rebuild() {
  entryScreen->Build();
  entryScreen->OpenCatalogue();
}

void RewardPresentation::Leave() {
  // First of all, so that a hold can't go on to buy while the page is closing.
  detailPanel->CancelHold();
  PanelPage::Leave();
  PlayerCharacter::Instance()->ReleaseCameraZoom();
  isOpen_ = false;
  if (closeTween) closeTween->Play();
  HudManager::Instance()->HideSidePanel(0.15f);
  HudManager::Instance()->HideCoins(kCoinsFade);
  // Not before: it would lie over the price.
  FirstEncounterTracker::Mention(CaptionSettings::Instance()->shop);
}

void RewardPresentation::Update() {
  if (isOpen_ && IsCurrent()) HandleButtons();
  // With a popDuration of 0.5 a frame of 0.02 seconds adds 0.04, so a pop takes 25 frames. This
  // goes on while the page takes no input, since the model follows the page's alpha.
  popped_ = std::min(popped_ + Time::unscaledDeltaTime / popDuration, 1.f);
  PlacePreview();
}

void RewardPresentation::HandleButtons() {
  using enum InputActionId;
  const float wheel = Input::mouseScrollDelta();
  // Before a move that was asked for, ends the hold and the pop, as both belong to the thing that
  // is still selected.
  const auto isMeant = [&](bool isAsked) {
    if (!isAsked) return false;
    detailPanel->CancelHold();
    popped_ = 1;
    return true;
  };
  // At most one move a frame, the first that is asked for: down and up go to the current panel,
  // left and right to the groups.
  if (isMeant(InputManager::GetStep(NavigateDown) || wheel < 0))
    CurrentPanel()->SelectNext();
  else if (isMeant(InputManager::GetStep(NavigateUp) || wheel > 0))
    CurrentPanel()->SelectPrevious();
  else if (isMeant(InputManager::GetWayDown(NavigateLeft)))
    entryScreen->PreviousGroup();
  else if (isMeant(InputManager::GetWayDown(NavigateRight)))
    entryScreen->NextGroup();
  // Outside the chain, so a Confirm in the same frame as a move goes to the panel that is current
  // after it.
  if (InputManager::GetButtonDown(Confirm)) CurrentPanel()->OnSubmit();
}

// ---- The thing on its pedestal -----------------------------------------------------------------

static Ref<GameObject> ModelOf(Ref<ContentDefinition> item) {
  if (const auto* weapon = dynamic_cast<WeaponItem*>(item.Get())) return weapon->viewModelPrefab;
  const auto* gadget = dynamic_cast<StatModifierDefinition*>(item.Get());
  return gadget ? gadget->modelPrefab : nullptr;
}

Ref<Transform> RewardPresentation::PedestalFor(Ref<ContentDefinition> item) const {
  return dynamic_cast<WeaponItem*>(item.Get()) ? weaponPedestal : otherPedestal;
}

void RewardPresentation::ShowPreview(Ref<ContentDefinition> item) {
  // Comes before the check for a model, so that the old one doesn't stay when the new thing has
  // none.
  ClearPreview();
  const auto prefab = ModelOf(item);
  if (!prefab) return;
  const bool isHidden = !ItemPoolManager::IsKnown(item);
  placeholder->SetActive(isHidden);
  for (const auto& pedestal : {weaponPedestal, otherPedestal})
    pedestal->gameObject->SetActive(!isHidden);
  preview_ = Instantiate(prefab, isHidden ? Ref(placeholder->transform) : PedestalFor(item));
  preview_->transform->SetLocalRotation(Quaternion::Identity);
  // At once, or the model would stand at its prefab's size until the next Update().
  PlacePreview();
  SceneObjectUtility::SetLayerRecursive(preview_, 0);
  if (const auto view = preview_->GetComponent<ItemViewModel>()) {
    if (isHidden) {
      view->ApplyDisplayMode(placeholderMaterial);
      view->SetFloatOnRenderers({"beat", "beatTime"}, {1, 3});  // it seems to sleep
    } else {
      view->ShowForPreview();
      view->SetIcon(*item);
    }
  } else if (isHidden) {
    for (const auto& renderer : preview_->GetComponentsInChildren<Renderer>())
      renderer->SetMaterial(placeholderMaterial);
  }
  const auto* weapon = dynamic_cast<WeaponItem*>(item.Get());
  if (weapon && !isHidden) weapon->TintRenderers(*preview_);
}

void RewardPresentation::ClearPreview() {
  // A pop that is still running would otherwise go on with the next thing. preview_ is emptied
  // too, so PlacePreview() and OnPurchased() do nothing until there is a model again.
  popped_ = 1;
  HierarchyUtility::DestroyUnseen(std::exchange(preview_, {}));
  if (placeholder) placeholder->SetActive(false);
}

/// It comes and goes with the page, as the coin in its place goes and comes.
void RewardPresentation::PlacePreview() {
  if (!preview_) return;
  float size = TweenUtility::EaseOutBack(group->Alpha(), 0, 1, 1);
  float shrunk = 0;
  if (popped_ < 1)
    size *= popCurve.Evaluate(popped_);
  else if (detailPanel->NotYetInRun())
    shrunk = kShrink * detailPanel->HoldProgress();
  // Half way through a hold shrunk is 0.25 * 0.5 = 0.125, so the model has 0.875 of its size and
  // trembles by up to 0.125 * 0.025 = 0.003125. During a pop shrunk stays 0, and the model is
  // still.
  preview_->transform->SetLocalScale(Vector3::One * (size * (1 - shrunk)));
  preview_->transform->SetLocalPosition(tremble_.insideUnitSphere() * shrunk * kTremble);
}

// The model is placed before the effect is made: a pop has no tremble, so the effect starts from
// the resting place. HoldRoutine() raises the event after its purchase, so a ShowPreview() during
// that can't end the pop.
void RewardPresentation::OnPurchased() {
  if (!preview_) return;
  popped_ = 0;
  PlacePreview();
  Instantiate(purchaseEffectPrefab, preview_->transform->Position(), Quaternion::Identity);
}

}  // namespace halvorn
