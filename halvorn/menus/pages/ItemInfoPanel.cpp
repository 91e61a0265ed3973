/*
 * Shows an item to the player and sees to it that he gets it, whichever way he leaves. ShowItem
 * keeps the item and the callback, fills the page and opens it. From there he chooses a slot,
 * which runs the callback, or presses the key for his equipment, which takes the item and opens
 * that page, or simply goes back, and then Leave takes it for him. isSlotChosen_ tells Leave that
 * the first or second has happened, so it has to be set before Back.
 */
#include "halvorn/menus/pages/ItemInfoPanel.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/options/EquipSlotButton.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

DESCRIBE(ItemInfoPanel,
         FIELDS(kindLabel, nameText, descriptionText, iconGroup, slotButtonsRoot, slotButtons,
                keepButton, skipSeenMark),
         MUST_HAVE(keepButton))

void ItemInfoPanel::ShowItem(Ref<ContentDefinition> item, int value, Delegate<void()> slotChosen) {
  // Set before RefreshButtons, which reads it. The item must not be null: it is used unchecked
  // from here on.
  Current = item;
  requestValue_ = value;
  slotChosen_ = slotChosen;
  isSlotChosen_ = false;
  ShowCaptionOf(*item);
  // Listed as soon as it is shown, before he has chosen anything.
  if (const auto map = RunMapManager::Instance()) map->runEndItems.push_back(item);
  SharedHelpers::LogWithPrefix(Text("Item ", item->Id()));

  iconGroup->SetIcon(item);
  nameText->text = item->DisplayName();
  const std::string subtitle = item->Subtitle();
  descriptionText->text = Text(item->Description(), subtitle.empty() ? "" : "\n\n", subtitle);
  kindLabel->text = Localizer::Translate(KindOfItem(*item), kHudTexts);
  // Before the page opens, as MenuPage::Open takes the element to choose first from opensWith.
  RefreshButtons();
  OpenPage();
}

void ItemInfoPanel::ShowCaptionOf(const ContentDefinition& item) {
  const auto captions = FirstEncounterTracker::Instance();
  const auto panel = OverlayCaptionPanel::Instance();
  // Null if there is no caption or one of another type; then nothing is shown.
  const Ref<CaptionSequence> caption = dynamic_cast<CaptionSequence*>(item.caption.Get());
  if (caption && captions && !(panel && panel->IsOverlayActive())) captions->ShowOnce(caption);
}

// The words are keys, which ShowItem translates. Whatever is neither a weapon nor a gadget with a
// statFlag counts as "Gadget".
std::string_view ItemInfoPanel::KindOfItem(const ContentDefinition& item) {
  if (dynamic_cast<const WeaponItem*>(&item)) return "Weapon";
  const auto gadget = dynamic_cast<const StatModifierDefinition*>(&item);
  return gadget && gadget->statFlag ? "To carry" : "Gadget";
}

/// With its row, or the page would keep a gap for it.
static void Show(EquipSlotButton& button, bool isOffered) {
  button.gameObject->SetActive(isOffered);
  button.transform->Parent()->gameObject->SetActive(isOffered);
}

void ItemInfoPanel::RefreshButtons() {
  opensWith = keepButton;  // a hasty press replaces nothing
  slotButtonsRoot->SetActive(false);
  for (EquipSlotButton& button : Alive(slotButtons)) {
    Show(button, false);
    button.onChosen = Bind<&ItemInfoPanel::OnSlotChosen>(this);
  }
  const auto player = PlayerCharacter::Instance();
  // All slots are hidden by now, so only keepButton is offered here.
  if (PresentationSequencer::IsSpecialLevelKind() || !player) return;

  const auto offer = [this](int index, Ref<WeaponController> slot) {
    // A slot the player doesn't have gets no button.
    if (!slot) return;
    slotButtons.at(index)->SetSlot(slot);
    Show(*slotButtons[index], true);
    slotButtonsRoot->SetActive(true);
    // The first empty slot wins, as opensWith differs from keepButton afterwards. With slots 0 and
    // 1 full and 2 and 3 empty it is 2; if all are full, keepButton stays.
    if (opensWith == keepButton && slot->IsHoldingNothing())
      opensWith = slotButtons[index]->GetComponent<SelectableElement>();
  };
  const auto gadget = dynamic_cast<const StatModifierDefinition*>(Current->Get());
  // A weapon may go into any of four slots, a plain gadget only into slotContainer, by way of the
  // first button. One with a statFlag has no slot to choose.
  if (dynamic_cast<const WeaponItem*>(Current->Get()))
    for (int i = 0; i < 4; ++i) offer(i, player->GetEquipSlot(i));
  else if (gadget && !gadget->statFlag)
    offer(0, player->slotContainer);
}

void ItemInfoPanel::OnSlotChosen() {
  // Before Back, which runs Leave: that would otherwise acquire the item as well.
  isSlotChosen_ = true;
  if (slotChosen_) slotChosen_();
  Back();
}

/// Whoever wants to see what he carries takes it along. There he sees where it is: told as he comes
/// back, it may be somewhere else by then.
void ItemInfoPanel::Update() {
  GameplayMenuPage::Update();
  if (!IsCurrent() || InputManager::IsConsoleOpen()) return;
  if (!InputManager::GetButtonDown(InputActionId::Equipment)) return;
  if (const auto player = PlayerCharacter::Instance()) player->AcquireItem(*Current);
  isSlotChosen_ = true;
  Back();
  // After Back, so that this page has closed before the next one opens.
  if (const auto equipment = ScrollMenuScreen::Instance()) equipment->OpenPage();
}

void ItemInfoPanel::Open() {
  // Asked before the base opens the page and takes the input, since the answer may be different
  // afterwards.
  if (IsAtRoot()) MenuScreenSet::EffectsOn();
  GameplayMenuPage::Open();
}

/// The display has one sign for all of a kind, so nothing there would change.
static void TellOfAnother(const PlayerCharacter& player, const ContentDefinition& item) {
  const auto* gadget = dynamic_cast<const StatModifierDefinition*>(&item);
  if (!gadget || !gadget->statFlag) return;
  // Counts the places that hold this very definition. Leave calls this after the item has been
  // acquired, so the new one is included and a first one counts 1, which needs no notice.
  const auto count = std::ranges::count(player.GetItemSequence(), &item,
                                        [](const auto& place) { return place->heldItem.Get(); });
  if (count > 1)
    ShowNotice(Format(Localizer::Translate("{0} × {1}. They add up"), item.DisplayName(), count));
}

void ItemInfoPanel::Leave() {
  const auto player = PlayerCharacter::Instance();
  // Stays 0 when a choice was made or there is no player, and neither notice follows. That is why
  // the player can be used unchecked below.
  const int place = !isSlotChosen_ && player ? player->AcquireItem(*Current) : 0;
  if (place > 0) TellOfAnother(*player, **Current);
  if (place < 0) {
    const BindingLabel key = InputManager::Instance()->GetBindingLabel(
        "Equipment", InputManager::LastActiveControllerType());
    // The last argument holds as long as the item isn't in his sequence. It keeps its own copy of
    // the item, as Current may be another one by then.
    ShowNotice(Format(Localizer::Translate("{0} is put away. Press {1} to take it in hand"),
                      (*Current)->DisplayName(), BindingGlyph::NameOf(key)),
               kNewsTime,
               [player, item = *Current] { return player && !player->SequenceContains(item); });
  }
  const auto hud = HudManager::Instance();
  // The counterpart of Open: the effects end only when no other menu page lies beneath.
  if (!previousPage || (hud && previousPage.Get() == &hud->hudPage)) MenuScreenSet::EffectsOff();
  if (PresentationSequencer::IsSpecialLevelKind() && !skipSeenMark)
    FirstEncounterTracker::MarkSeen("Item");
  // Good for one leaving, whether it made a difference or not.
  skipSeenMark = false;
  GameplayMenuPage::Leave();
}

}  // namespace halvorn
