/*
 * Tells what can be done with the thing selected in the list on the same object, and does it.
 * Refresh() reads the state of that thing and words the panel for sale or for the hand, both by
 * way of Show(). Submit() hands over to the screen outside the shop; in the shop it starts
 * HoldRoutine(), which fills the ring frame by frame, buys, refreshes and raises `purchased`.
 * While selected, the panel has the focus in place of the list's row, and gives it back when a
 * hold ends.
 */
#include "halvorn/menus/shop/EntryDetailPanel.h"

#include <utility>

#include "engine/base/Language.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/pages/ChosenLook.h"
#include "halvorn/menus/shop/SortedEntryScreen.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

DESCRIBE(EntryDetailPanel,
         FIELDS(shopMode, panelGroup, statusText, priceText, coin, actionText, extraText,
                extraBehaviour, actionPrompt, progressObject, progressFill, holdDuration,
                purchased),
         CALLS(SelectCurrent, Submit, CancelHold))

void EntryDetailPanel::Awake() {
  PanelLookupHelper::Awake();
  screen_ = GetComponent<SortedEntryScreen>();
}

// ---- What it says ------------------------------------------------------------------------------

void EntryDetailPanel::ReadState() {
  // Without an item notYetInRun_, affordable_ and unlocked_ are false; without a run notYetInRun_
  // is false too, so nothing can be bought then. The flags are as of this call, and NotYetInRun()
  // hands out the last reading.
  const auto item = screen_->CurrentItem();
  const RunRecord* run = SaveManager::CurrentRun();
  canSwap_ = screen_->CanSwapToSelected();
  notYetInRun_ = item && run && !run->HasEntryFor(item);
  affordable_ = item && SaveManager::Instance()->profile.currency >= ItemPoolManager::PriceOf(item);
  unlocked_ = item && ItemPoolManager::IsForSale(item);
}

// Reads the state anew, since the coins or the run may have changed after the last Refresh().
// Submit() relies on this when it looks at notYetInRun_ afterwards.
bool EntryDetailPanel::CanBuy() {
  ReadState();
  return shopMode && notYetInRun_ && affordable_ && unlocked_;
}

// Callers fill priceText first, for price and coin are there just when it isn't empty. The alpha
// goes back to 1 here, so a caller that dims or hides the panel must do so after this call.
void EntryDetailPanel::Show(const std::string& action, bool canAct, bool isTold) {
  actionText->text = action;
  actionText->gameObject->SetActive(!action.empty());
  actionPrompt->SetActive(canAct);
  priceText->gameObject->SetActive(!priceText->text.empty());
  coin->SetActive(!priceText->text.empty());
  statusText->gameObject->SetActive(isTold);
  if (extraText) extraText->text = "";
  if (extraBehaviour) extraBehaviour->SetEnabled(false);
  panelGroup->SetAlpha(1);
}

/// In his hands, or in what he has put away.
static float LeftOf(WeaponItem& weapon) {
  // A holder comes before the record of the run, and a weapon that is in neither is shown with
  // what it starts with.
  for (const auto& holder : PlayerCharacter::Instance()->GetItemSequence())
    if (holder->heldItem.Get() == &weapon) return holder->ammo;
  if (const RunRecord* run = SaveManager::CurrentRun())
    for (const RunItemEntry& entry : run->items)
      if (entry.itemId == weapon.Id()) return entry.amount;
  return weapon.StartingAmmo();
}

static std::string DescribeWhereItIs(const Ref<ContentDefinition>& item) {
  if (Loadout::WillHold(item)) return Localizer::Translate("You have it with you");
  const BindingLabel key = InputManager::Instance()->GetBindingLabel(
      "Equipment", InputManager::LastActiveControllerType());
  return Format(Localizer::Translate("Put away. Press {0} in a level to take it in hand"),
                BindingGlyph::NameOf(key));
}

void EntryDetailPanel::Refresh() {
  const auto item = screen_->CurrentItem();
  // With nothing selected the panel keeps what it said before.
  if (!item) return;
  ReadState();
  shopMode ? ShowForSale(item) : ShowForHand(item);
}

void EntryDetailPanel::ShowForHand(const Ref<ContentDefinition>& item) {
  auto* weapon = dynamic_cast<WeaponItem*>(item.Get());
  statusText->text = weapon ? weapon->InfoText(LeftOf(*weapon)) : item->InfoText();
  // Emptied, or Show() would leave an earlier price standing with its coin.
  priceText->text = "";
  const bool isThere = screen_->IsInTargetSlot(item);
  Show(Localizer::Translate(isThere    ? "Keep it"
                            : canSwap_ ? "Swap them"
                                       : "Take it in hand"),
       true, true);
}

// The cases go in order: what is in the run already says where it is, what isn't for sale hides
// the panel, and the rest gets an offer. A locked thing is bought, another is taken along: at a
// price of 30 and with 20 coins the first reads "Too dear", the second "Too dear to take along",
// both dimmed and without a prompt.
void EntryDetailPanel::ShowForSale(const Ref<ContentDefinition>& item) {
  const auto translate = [](std::string_view text) { return Localizer::Translate(text); };
  statusText->text =
      translate(ItemPoolManager::IsLocked(item) ? "Not in levels yet" : "Found in levels");
  if (notYetInRun_ && ItemPoolManager::WillBring(*item))  // or he pays for what he gets anyway
    statusText->text = Format(translate("{0} brings it"),
                              SaveManager::Instance()->FindLastCharacter()->DisplayName());
  priceText->text =
      unlocked_ && notYetInRun_ ? TextFormat::FormatNonZero(ItemPoolManager::PriceOf(item)) : "";
  if (!notYetInRun_) return Show(DescribeWhereItIs(item), false, false);
  if (!unlocked_) {
    Show("", false, false);
    return panelGroup->SetAlpha(0);
  }
  const bool isNew = ItemPoolManager::IsLocked(item);
  const GameOptions& options = SaveManager::Options();
  std::string_view action = options.HoldOrPress("Hold to buy", "Buy");
  if (!isNew) action = options.HoldOrPress("Hold to take it along", "Take it along");
  if (!affordable_) action = isNew ? "Too dear" : "Too dear to take along";
  Show(translate(action), affordable_, true);
  if (!affordable_) panelGroup->SetAlpha(DimAlpha());
}

void EntryDetailPanel::ShowEmptyHand() {
  statusText->text = priceText->text = "";
  Show(Localizer::Translate("Leave it empty"), !shopMode, true);
}

// ---- The focus of the page ---------------------------------------------------------------------

void EntryDetailPanel::SelectCurrent() {
  // By way of the host this deselects the panel, so Deselect() has run before the texts are filled
  // anew.
  if (const auto row = screen_->CurrentRow()) row->Select();
  Refresh();
}

// Unlike in the base, a second call does nothing. The host deselects the panel before within
// SetCurrentPanel(); if that was the row, its mark goes out, so the row is marked after that.
// selected_ is set later too, or a host that still has this panel as its current one would
// deselect it at once.
void EntryDetailPanel::Select() {
  if (selected_) return;
  screen_->DimBackground();
  if (IPanelHost* host = CurrentHost()) host->SetCurrentPanel(this);
  selected_ = true;
  MarkRow(true);
  SoundLibrary::PlayMenuOpen();
}

/// The one that it speaks of.
void EntryDetailPanel::MarkRow(bool marked) const {
  const auto row = screen_->CurrentRow();
  if (const auto look = row ? row->GetComponent<ChosenLook>() : nullptr) look->Show(marked);
}

void EntryDetailPanel::Deselect() {
  if (!std::exchange(selected_, false)) return;
  screen_->RestoreBackground();
  MarkRow(false);  // or it would be one of two
}

// The panel's own neighbours aren't used: the list moves on from its current row, and the row
// selected next takes the focus from here.
void EntryDetailPanel::SelectNext() {
  if (const auto row = screen_->CurrentRow()) row->SelectNext();
}
void EntryDetailPanel::SelectPrevious() {
  if (const auto row = screen_->CurrentRow()) row->SelectPrevious();
}

// ---- Doing it ----------------------------------------------------------------------------------

void EntryDetailPanel::Submit() {
  if (!shopMode) return screen_->Confirm();
  // A second press during a hold is ignored, or two routines would share hold_.
  if (hold_.IsOn()) return;
  if (CanBuy()) {
    holdRoutine_ = StartCoroutine(HoldRoutine());
    return;
  }
  // What is in the run already is no refusal and gets no cue, but the focus goes back either way.
  if (notYetInRun_) SortedEntryScreen::PlayDeniedCue();
  GiveBackFocus();
}

/// Whoever holds it with the pointer goes on in the list.
void EntryDetailPanel::GiveBackFocus() {
  if (selected_) SelectCurrent();
}

// Adds a frame's time after each NextFrame() until the button is let go or the ring is full. With
// a holdDuration of 1 and frames of 0.02 seconds that takes about 50 frames.
Routine EntryDetailPanel::HoldRoutine() {
  hold_.Begin(progressObject, progressFill, holdDuration);
  while (hold_.GoesOn()) {
    co_await NextFrame();
    hold_.Advance();
  }
  const bool isDone = hold_.IsFull();
  hold_.End();
  GiveBackFocus();
  if (!isDone) co_return SoundEventManager::PostEvent("Hold_Cancel");
  SoundEventManager::PostEvent("Bought");
  screen_->Purchase();
  // After the purchase, so that the panel, and then the listeners of `purchased`, go by the state
  // it has left.
  Refresh();
  purchased.Raise();
}

// Stopping the routine is needed besides End(), which takes the ring away: a routine that went on
// would call Advance() without one. With no hold this does nothing, so it can be called before any
// move.
void EntryDetailPanel::CancelHold() {
  if (!hold_.IsOn()) return;
  SoundEventManager::PostEvent("Hold_Cancel");
  hold_.End();
  StopCoroutine(holdRoutine_);
  GiveBackFocus();
}

}  // namespace halvorn
