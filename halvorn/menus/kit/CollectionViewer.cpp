/*
 * Shows the kits one at a time, each as a model with its data, and lets the player step between
 * them, buy one by holding a button, or go with one. Load sorts them and builds their icons; after
 * that, stepping, buying and a broken hold go through ShowKit, which draws everything for index_.
 * Confirm takes an owned kit, starts HoldToBuy for one he can pay, and refuses otherwise. During
 * the hold the darkened model gets its own materials back part by part, and CompletePurchase books
 * it at the end. Open locks the view, and Leave frees it again.
 */
#include "halvorn/menus/kit/CollectionViewer.h"

#include <algorithm>
#include <cmath>

#include "engine/animation/Animator.h"
#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Selectable.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/menus/kit/KitReturn.h"
#include "halvorn/menus/pages/ChosenLook.h"
#include "halvorn/menus/pages/SunArc.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/menus/station/WeaponSlotsView.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/world/items/ItemDisplayStand.h"

namespace halvorn {

// StepTo has to stand under CALLS, as BuildIcons wires it to the buttons by its name.
DESCRIBE(CollectionViewer,
         FIELDS(iconParent, iconPrefab, currencyText, showWholeSecondRow, nameText, numberText,
                traitsText, descriptionText, statusText, lockedOverlay, priceText, nextArrow,
                previousArrow, firstRowIcons, secondRowIcons, thirdRowIcons, featuredIcon,
                itemsGroup, holdProgressObject, holdFill, holdDuration, lockedMaterial,
                unlockEffectPrefab, lockedIcon, buyPrompt, previewHolder, partPopDuration,
                partPopStartScale),
         CALLS(StepTo))

constexpr float kPurseFade = 0.5f;  // seconds

// ---- The parts of a model ----------------------------------------------------------------------

MaterialSwapSet::MaterialSwapSet(std::vector<Ref<Renderer>> parts) : renderers(std::move(parts)) {
  // Lowest first: RevealNextPart goes through them in this order, so the model lights up from the
  // bottom. Parts at the same height keep the order they came in.
  std::ranges::stable_sort(renderers, {},
                           [](const auto& part) { return part->transform->Position().y; });
  // Read here, before SetAll overwrites what the renderers hold; Restore has no other source.
  for (const auto& part : renderers) savedMaterials_[part] = part->sharedMaterials();
}

void MaterialSwapSet::SetAll(Ref<Material> material) const {
  for (Renderer& part : Alive(renderers))
    part.SetMaterials(std::vector(part.sharedMaterials().size(), material));
}

void MaterialSwapSet::Restore(const Ref<Renderer>& part) const {
  if (const auto saved = savedMaterials_.find(part); part && saved != savedMaterials_.end())
    part->SetMaterials(saved->second);
}

// ---- Coming and going --------------------------------------------------------------------------

void CollectionViewer::Start() {
  SingletonPage::Start();
  // The shake goes by this x and not by where it finds the text, as a second shake may begin while
  // the first still has it aside.
  priceHome_ = RectTransform::Of(*priceText)->AnchoredPosition().x;
}

void CollectionViewer::Open() {
  SingletonPage::Open();
  Load();
  RefreshCurrency();
  HudManager::Instance()->ShowCoins(kPurseFade);
  if (const auto eye = MainCameraHolder::Instance()) eye->ApplySecond();
  PlayerCharacter::Instance()->ApplyViewLock(true);
}

void CollectionViewer::Leave() {
  StopHold();
  // The kit that Load found as his last, not the one on show. Once SelectKit has taken one,
  // definitionId is filled and his choice stays.
  if (SaveManager::Run().definitionId.empty()) TakeKit(kits_[last_]);  // somebody has to go
  SingletonPage::Leave();
  ClearPreview();  // others walk there
  if (const auto eye = MainCameraHolder::Instance()) eye->ApplyFirst();
  PlayerCharacter::Instance()->ApplyViewLock(false);
  PlayerCharacter::Instance()->ReleaseCameraZoom();
  PlayerDockStation::Instance()->Exit();
  HudManager::Instance()->HideCoins(kPurseFade);
}

void CollectionViewer::Load() {
  const auto inventory = RunInventory::Instance();
  kits_ = ContentCatalog::GetAll();
  std::stable_partition(kits_.begin(), kits_.end(),
                        [&](const auto& kit) { return inventory->ContainsId(kit->unlockKey); });
  // Looked up after the partition, as last_ is an index into the new order. If there is no such
  // kit among them, it is the first.
  const auto last = std::ranges::find(kits_, SaveManager::Instance()->FindLastCharacter());
  last_ = last == kits_.end() ? 0 : static_cast<int>(last - kits_.begin());
  BuildIcons();
  ShowKit(last_);
}

void CollectionViewer::RefreshCurrency() {
  if (currencyText)
    currencyText->text = TextFormat::FormatNonZero(SaveManager::Instance()->profile.currency);
}

// ---- The kit on show ---------------------------------------------------------------------------

Ref<ContentCatalog> CollectionViewer::FindOffer() {
  Ref<ContentCatalog> best;
  // Finds the cheapest kit that is available but not owned, whether he can pay for it or not. At
  // the same price the earlier one stays, and null means that there is nothing to offer.
  for (const Ref<ContentCatalog>& kit : ContentCatalog::GetAll())
    if (!kit->IsOwned() && RunInventory::Instance()->ContainsId(kit->unlockKey) &&
        (!best || kit->valueA < best->valueA))
      best = kit;
  return best;
}

void CollectionViewer::BuildIcons() {
  HierarchyUtility::DestroyChildren(*iconParent);
  icons_.clear();
  WiredEvent::Call choose;
  choose.target = this;
  choose.operation = "StepTo";
  choose.hasConstant = true;
  // The i-th icon belongs to the i-th kit, which ShowKit relies on. Each button gets its own copy
  // of the call with its number, in place of whatever calls the prefab had.
  for (std::size_t i = 0; i < kits_.size(); ++i) {
    const auto icon = Instantiate(iconPrefab, iconParent);
    choose.number = static_cast<double>(i);
    icon->GetComponent<Button>()->onClick.calls = {choose};
    icons_.push_back(icon);
  }
}

static std::string TraitsOf(const ContentCatalog& kit) {
  const std::string health =
      Format(Localizer::Translate("{0} hit points"), TextFormat::ShownHealth(kit.hitPoints));
  return kit.movementModifier ? Text(health, ". ", kit.movementModifier->Description()) : health;
}

void CollectionViewer::ShowKit(int index) {
  StopHold();
  // index_ here and available_ below must be set before CanBuy() is asked, as it reads both.
  index_ = index;
  const Ref<ContentCatalog> kit = kits_.at(index);
  nextArrow->SetActive(index + 1 < static_cast<int>(kits_.size()));
  previousArrow->SetActive(index > 0);
  const auto inventory = RunInventory::Instance();
  available_ = inventory->ContainsId(kit->unlockKey);
  nameText->text = available_ ? kit->DisplayName() : "?";
  numberText->text = available_ ? Text(Localizer::Translate("Kit"), ' ', kit->sortOrder)
                                : inventory->DescribeId(kit->unlockKey);
  descriptionText->text = kit->Description();
  if (traitsText) {
    traitsText->gameObject->SetActive(available_);
    traitsText->text = TraitsOf(*kit);
  }

  for (int i = 0; i < static_cast<int>(icons_.size()); ++i) {
    const bool isOwned = kits_[i]->IsOwned();
    IconTextGroup& icon = *icons_[i];
    icon.icon->sprite = isOwned || !lockedIcon ? kits_[i]->icon : lockedIcon;
    isOwned ? icon.UseUsualShadow() : icon.UseNeutralShadow();
    isOwned || i == index ? icon.FadeOutAll(0.4f) : icon.FadeInAll(0.2f);
    if (const auto look = icon.GetComponent<ChosenLook>()) look->Show(i == index);
  }
  if (const auto arc = iconParent->GetComponent<SunArc>()) arc->chosen = index;
  BuildPreview(kit);

  const bool isOwned = kit->IsOwned();
  // An owned kit has the prompt and no overlay. One for sale has the overlay, and the prompt only
  // if his money is enough. One that isn't available yet has neither.
  lockedOverlay->SetActive(!isOwned && available_);
  buyPrompt->SetActive(isOwned || CanBuy());
  priceText->text = TextFormat::FormatNonZero(kit->valueA);
  // After BuildPreview, which has kept the real materials of the new model. The hold gives them
  // back one part at a time.
  if (!isOwned) previewMaterials_.SetAll(lockedMaterial);
  statusText->text =
      Localizer::Translate(isOwned       ? "Take it"
                           : !available_ ? "Not yet"
                           : CanBuy()    ? SaveManager::Options().HoldOrPress("Hold to buy", "Buy")
                                         : "Too dear");
  ShowKitItems(*kit);
}

/// What a kit brings is told by its name, also while he doesn't own it.
static void ShowThing(IconTextGroup& icon, Ref<ContentDefinition> item) {
  icon.SetIcon(item);
  if (item && icon.label) icon.label->text = item->DisplayName();
}

/// What he has bought just now comes along, before what the kit brings.
static std::vector<Ref<ContentDefinition>> WithBought(const auto& holders, const auto& brought) {
  std::vector<Ref<ContentDefinition>> items;
  for (const WeaponController& holder : Alive(holders))
    if (!holder.IsHoldingNothing()) items.push_back(holder.heldItem);
  items.insert(items.end(), brought.begin(), brought.end());
  return items;
}

void CollectionViewer::ShowKitItems(const ContentCatalog& kit) {
  // Icons beyond the items are put away, items beyond the icons aren't shown, and a kit that isn't
  // available shows none.
  const auto show = [&](const auto& icons, const auto& items) {
    for (std::size_t i = 0; i < icons.size(); ++i) {
      const bool isThere = available_ && i < items.size();
      icons[i]->gameObject->SetActive(isThere);
      if (isThere) ShowThing(*icons[i], items[i]);
    }
  };
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  const auto weapons = WithBought(player.equipSlots, kit.startingItems);
  auto traits = WithBought(player.carriedItems, kit.heldItems);
  const auto& brought = kit.containerItems;
  std::vector<Ref<ContentDefinition>> pockets(brought.begin(), brought.end());
  const auto pocket = player.slotContainer;
  const bool hasBought = pocket && !pocket->IsHoldingNothing();
  const int places = showWholeSecondRow ? static_cast<int>(brought.size()) : kit.containerCount;
  // Adds or cuts places: with two of them and one item brought, an empty pocket stands beside the
  // full one. Something bought is sure of a place and takes the first, instead of what the kit
  // would have there.
  pockets.resize(std::max(places, hasBought ? 1 : 0));
  if (hasBought) pockets.front() = pocket->heldItem;
  // Those that have no place in their own row stand beside the pocket.
  const auto rest = std::max(std::ssize(traits) - std::ssize(thirdRowIcons), std::ptrdiff_t{0});
  // With 5 traits and 3 icons in the third row, rest is 2. The first two go over, and as
  // WithBought puts the bought ones in front, those go before the kit's own.
  pockets.insert(pockets.end(), traits.begin(), traits.begin() + rest);
  traits.erase(traits.begin(), traits.begin() + rest);
  show(firstRowIcons, weapons);
  show(secondRowIcons, pockets);
  show(thirdRowIcons, traits);

  constexpr float kRoom = 7;  // things, his legs among them, between the suns of the other kits
  // The 1 is the featured icon. Ten things in all are drawn at 7 / 10 = 0.7 of their size, seven
  // or fewer at full size.
  const auto count = static_cast<float>(1 + weapons.size() + pockets.size() + traits.size());
  itemsGroup->transform->SetLocalScale(Vector3::One * Mathf::Min(1.0f, kRoom / count));
  itemsGroup->SetAlpha(available_);
  featuredIcon->gameObject->SetActive(available_);
  if (available_) ShowThing(*featuredIcon, kit.movementModifier);
}

void CollectionViewer::ClearPreview() {
  HierarchyUtility::DestroyChildren(*previewHolder);
  previewMaterials_ = {};
}

void CollectionViewer::BuildPreview(Ref<ContentCatalog> kit) {
  ClearPreview();
  const auto model = Instantiate(kit->displayPrefab, previewHolder);
  if (!model) return;
  auto parts = model->GetComponentsInChildren<Renderer>();
  if (const auto slots = model->GetComponentInChildren<WeaponSlotsView>()) {
    // Filling the slots may change which renderers the model has, so they are gathered again.
    // Those missing from the set would be neither darkened nor revealed.
    slots->ShowSet(kit);
    parts = model->GetComponentsInChildren<Renderer>();
  }
  for (const auto& animator : previewHolder->GetComponentsInChildren<Animator>())
    animator->SetEnabled(false);
  previewMaterials_ = MaterialSwapSet(std::move(parts));
}

// ---- What the player does ----------------------------------------------------------------------

void CollectionViewer::Update() {
  if (!IsCurrent()) return;
  const float wheel = Input::mouseScrollDelta();
  if (wheel > 0 || InputManager::GetWayDown(InputActionId::NavigateLeft))
    StepTo(index_ - 1);
  else if (wheel < 0 || InputManager::GetWayDown(InputActionId::NavigateRight))
    StepTo(index_ + 1);
  else if (InputManager::GetButtonDown(InputActionId::Confirm))
    Confirm();
}

void CollectionViewer::StepTo(int index) {
  // The inner max keeps the upper bound at 0 when there are no kits, as clamp mustn't get one
  // below the lower. At either end the index stays the same, so nothing sounds and a hold goes on.
  index = std::clamp(index, 0, std::max(static_cast<int>(kits_.size()) - 1, 0));
  if (index == index_) return;
  SoundLibrary::PlayOptionCue();
  ShowKit(index);
}

bool CollectionViewer::CanBuy() const {
  return available_ && !kits_[index_]->IsOwned() &&
         SaveManager::Instance()->profile.currency >= kits_[index_]->valueA;
}

void CollectionViewer::Confirm() {
  if (hold_.IsOn()) return;
  if (kits_[index_]->IsOwned()) return SelectKit();
  if (CanBuy())
    unlockRoutine_ = StartCoroutine(HoldToBuy());
  else
    Refuse();
}

void CollectionViewer::Refuse() {
  SoundLibrary::PlayDenied();
  // For a kit that isn't available yet the overlay is down, so only the sound is heard.
  if (lockedOverlay->activeInHierarchy()) StartCoroutine(ShakePrice());
}

/// Twice to and fro.
Routine CollectionViewer::ShakePrice() {
  constexpr float kTime = 0.25f, kWidth = 6;  // seconds, canvas units
  const auto place = RectTransform::Of(*priceText);
  const float height = place->AnchoredPosition().y, home = priceHome_;
  for (float time = 0; time < kTime; time += Time::unscaledDeltaTime) {
    // 4 pi makes two full swings: after an eighth of the time it stands 6 units to one side, after
    // a quarter it is back, and then it goes to the other.
    const float swing = std::sin(time / kTime * 4 * Mathf::kPi) * kWidth;
    place->SetAnchoredPosition({home + swing, height});
    co_await NextFrame();
  }
  place->SetAnchoredPosition({home, height});
}

void CollectionViewer::SelectKit() {
  TakeKit(kits_[index_]);
  Back();
}

void CollectionViewer::TakeKit(Ref<ContentCatalog> kit) {
  const auto player = PlayerCharacter::Instance();
  SaveManager& saves = *SaveManager::Instance();
  if (!PresentationSequencer::IsSpecialLevelKind()) {
    const auto anchor = PlayerStartAnchor::Instance();
    if (anchor->itemStand)
      anchor->itemStand->transform->SetLocalPosition(anchor->StandStartPosition());
    player->rerollStandsRequested = true;
  }
  KitReturn::Prepare(*kit);
  player->AssignProfile(kit);
  saves.profile.MarkDiscovered(*kit);
  // WriteProfile has to come after these, or the store would miss them. The run begins with all
  // the hit points of the kit.
  saves.profile.currentRun.definitionId = saves.profile.lastCharacter = kit->Name();
  saves.profile.currentRun.carriedValue = kit->hitPoints;
  saves.WriteProfile();
  SharedHelpers::LogWithPrefix(Text("Goes as ", kit->Name()));
}

// ---- Buying ------------------------------------------------------------------------------------

Routine CollectionViewer::HoldToBuy() {
  hold_.Begin(holdProgressObject, holdFill, holdDuration);
  revealed_ = 0;
  while (hold_.GoesOn()) {
    co_await NextFrame();
    hold_.Advance();
    RevealNextPart();
  }
  const bool isDone = hold_.IsFull();
  // Before CompletePurchase and ShowKit: the latter begins with StopHold, which would stop this
  // very routine and sound the cancel if the hold were still on.
  hold_.End();
  if (isDone) co_return CompletePurchase();
  SoundEventManager::PostEvent("Hold_Cancel");
  ShowKit(index_);  // dark again, and whole
}

void CollectionViewer::RevealNextPart() {
  const auto& parts = previewMaterials_.renderers;
  // With 4 parts the first comes as soon as the hold gets going, the second beyond a quarter, the
  // last beyond three quarters. At most one comes in a frame, so after a long frame they catch up
  // one by one.
  const float shown = hold_.Part() * static_cast<float>(parts.size());
  if (revealed_ >= parts.size() || shown <= static_cast<float>(revealed_)) return;
  const Ref<Renderer> next = parts[revealed_++];
  if (!next) return;
  // So that it can grow alone.
  const Ref<Transform> place = next->transform;
  while (place->ChildCount() > 0) place->GetChild(0)->SetParent(previewHolder, true);
  // The part itself leaves its parent, too. Its scale is read only after this, as it now counts
  // against previewHolder, and that is what PopIn must end on.
  place->SetParent(previewHolder, true);
  previewMaterials_.Restore(next);
  StartCoroutine(PopIn(next, place->LocalScale()));
}

Routine CollectionViewer::PopIn(Ref<Renderer> part, Vector3 scale) {
  // The part may be destroyed while it grows, as when ShowKit builds another preview; then this
  // just ends. The scale is set once more afterwards, as the last step in the loop is still short
  // of 1.
  for (float way = 0; part && way < 1; way += Time::deltaTime / partPopDuration) {
    part->transform->SetLocalScale(scale * Mathf::Lerp(partPopStartScale, 1, way));
    co_await NextFrame();
  }
  if (part) part->transform->SetLocalScale(scale);
}

void CollectionViewer::StopHold() {
  // Leaves the model half revealed, which its two callers see to: ShowKit builds it anew and Leave
  // clears it.
  if (!hold_.IsOn()) return;
  StopCoroutine(unlockRoutine_);
  hold_.End();
  SoundEventManager::PostEvent("Hold_Cancel");
}

void CollectionViewer::CompletePurchase() {
  const Ref<ContentCatalog> kit = kits_[index_];
  // Asked again, as time has passed since Confirm and only now is it paid for.
  if (!CanBuy()) return Refuse();
  SaveManager::Instance()->profile.MarkDiscovered(*kit);
  SaveManager::Run().kitsBought.push_back(kit->Name());
  SaveManager::Instance()->SpendCurrency(kit->valueA);  // stores it all at once
  RefreshCurrency();
  RunInventory::ReportEntryViewed(*kit);
  // After the payment, as it asks again what is owned and affordable. It also builds a whole model
  // in place of the one whose parts were taken out during the hold.
  ShowKit(index_);
  SoundEventManager::PostEvent("Bought", previewHolder->gameObject);
  constexpr float kCoinsFall = 0.45f;  // seconds later, as at the counter
  SoundEventManager::PostEventDelayed("Paid", kCoinsFall);
  constexpr float kMiddle = 1.2f;  // metres above its feet
  Instantiate(unlockEffectPrefab, previewHolder->Position() + Vector3::Up * kMiddle,
              Quaternion::Identity);
}

}  // namespace halvorn
