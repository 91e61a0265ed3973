/*
 * Runs the equipment page: the places of what he carries, the list of what can go into one of
 * them, and the figure of the player beside them. view_ says whether the page is closed, shows the
 * places or shows a list, and decides what a step back or a turn of the wheel does. Open fills the
 * places and selects the first weapon; a press on a place goes through OpenSlotList into the list,
 * and Leave goes back one stage at a time. Update moves the figure with the page's alpha and
 * passes input to the current panel.
 */
#include "halvorn/menus/kit/ScrollMenuScreen.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/input/Controller.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/kit/EquipmentSlotPanel.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/shop/EntryDetailPanel.h"
#include "halvorn/menus/shop/SortedEntryScreen.h"
#include "halvorn/menus/station/WeaponSlotsView.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(ScrollMenuScreen,
         FIELDS(dimAlpha, overGameplay, gameplayOnlyObject, modelObject, modelCamera, hiddenLayer,
                shownLayer, loadoutIcon, loadoutTitle, health, detailsGroup, detailsName,
                detailsDescription, detailsSubtitle, weaponSlots, gadgetSlots, itemPanels, slotHint,
                slotsGroup, listGroup, entryScreen, normalOutlineColour, highlightOutlineColour,
                promptAction, promptText),
         CALLS(OpenSlots, HidePage, ShowPage, SelectPanel, OpenSlotList, ShowDetails, NextGroup,
               PreviousGroup))

constexpr float kBetweenBacks = 0.1f;  // seconds, at least

void ScrollMenuScreen::Start() {
  PanelPage::Start();
  if (!CurrentPanel()) SetCurrentPanel(weaponSlots.at(0));
  // SlideModel works out each position from this one, so it is read before the figure is first
  // moved.
  modelHome_ = modelObject->LocalPosition();
  ShowModel(false);
  if (overGameplay && gameplayOnlyObject) gameplayOnlyObject->SetActive(false);
}

// ---- Coming and going --------------------------------------------------------------------------

void ScrollMenuScreen::Open() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !player->runMode) return Log::Error("There is nothing to carry at the base", this);
  PanelPage::Open();
  // A page that is already open keeps its view, be it the places or a list.
  if (view_ == View::Closed) OpenSlots();
  RefreshDevice();
  FirstEncounterTracker::MarkSeen("Equipment");
  FirstEncounterTracker::SetSilence(this, true);
  ShowModel(true);
  SlideModel();
}

void ScrollMenuScreen::OpenSlots() {
  view_ = View::Slots;
  // Comes before the selection below: it fills the places whose details are then shown, and it
  // ends by hiding the hint, which Select brings back.
  RefreshLoadout();
  slotsGroup->SetAlpha(1);
  listGroup->SetAlpha(0);
  listGroup->blocksRaycasts = false;
  if (const auto panel = CurrentPanel()) panel->Deselect();
  weaponSlots.at(0)->Select();
}

void ScrollMenuScreen::Leave() {
  // A second step back within 0.1 seconds is ignored, so that one press can't leave both the list
  // and the page.
  if (lastBackTime_ > Time::unscaledTime - kBetweenBacks) return;
  lastBackTime_ = Time::unscaledTime;
  if (view_ != View::Slots) SoundLibrary::PlayMenuBack();
  if (view_ == View::Slots) {
    // Close sets leadsToMenu to false, so its value is kept before the page is left.
    const bool goesToMenu = leadsToMenu;
    PanelPage::Leave();
    if (overGameplay) {
      PlayerCharacter::Instance()->EnableWeapons();
      PlayerCharacter::Instance()->ReleaseCameraZoom();
    }
    entryScreen->Clear();
    if (goesToMenu) MenuScreenSet::Instance()->ComeBackFromEquipment();
  } else if (entryScreen->detailPanel->IsSelected()) {
    // From the details the way leads back into the list first; the next step back leaves the list,
    // and the one after that the page.
    entryScreen->detailPanel->SelectCurrent();
  } else {
    LeaveList();
  }
  if (PresentationSequencer::IsSpecialLevelKind()) FirstEncounterTracker::MarkSeen("EquipmentLeft");
}

void ScrollMenuScreen::LeaveList() {
  listGroup->SetAlpha(0);
  listGroup->blocksRaycasts = false;
  slotsGroup->SetAlpha(1);
  slotsGroup->blocksRaycasts = true;
  view_ = View::Slots;
  // listSlot_ was set by OpenSlotList when the list opened, so he comes back to the place he was
  // changing.
  if (!listSlot_->IsSelected()) listSlot_->Select();
}

void ScrollMenuScreen::Close() {
  // Closing twice does the rest only once. It takes back the silence that Open asked for.
  if (std::exchange(view_, View::Closed) == View::Closed) return;
  leadsToMenu = false;
  FirstEncounterTracker::SetSilence(this, false);
  PanelPage::Close();
}

void ScrollMenuScreen::OnDisable() {
  // A page that is switched off gets no more updates, so the figure is put away and his hands are
  // raised here.
  if (modelObject && modelCamera && modelCamera->enabled()) ShowModel(false);
}

// Only the alpha changes. The view and the selection stay as they are, and the figure moves with
// the alpha.
void ScrollMenuScreen::HidePage() { group->SetAlpha(0); }
void ScrollMenuScreen::ShowPage() { group->SetAlpha(1); }

// ---- What it shows -----------------------------------------------------------------------------

/// Only its own camera sees the layer of what is shown.
void ScrollMenuScreen::ShowModel(bool shown) {
  SceneObjectUtility::SetLayerRecursive(modelObject->gameObject, shown ? shownLayer : hiddenLayer);
  modelCamera->SetEnabled(shown);
  // Only the way up is done here; while the figure is shown, SlideModel lowers the hands bit by
  // bit.
  if (!shown) LowerHands(0);
}

void ScrollMenuScreen::LowerHands(float part) {
  const auto player = PlayerCharacter::Instance();
  if (!player || !player->overlayCamera) return;
  player->handsLowered = part;
  // The camera stays on while the hands are partly lowered, and goes off only at 1.
  player->overlayCamera->SetEnabled(part < 1);
}

/// He comes and goes with the page, from the other side; faster as he goes, for one plays again.
/// What he holds makes room for him.
void ScrollMenuScreen::SlideModel() {
  constexpr float kAway = 4.5f;  // metres: out of any picture
  const float alpha = group->Alpha();
  // On the way out at half alpha, way is 0.125, so the figure is already 3.9 of its 4.5 metres
  // off.
  const float way =
      view_ != View::Closed ? TweenUtility::EaseOutBack(alpha, 0, 1, 1) : alpha * alpha * alpha;
  // A window may be narrow, such as half a screen.
  constexpr float kWidth = 1;  // metres from his middle to his elbow, and some air
  // The middle of the picture's right edge, at the figure's depth. If his home is at 2 and the
  // edge at 2.5, he stands at 1.5; in a wide picture he stays at home.
  const Vector3 edge = modelCamera->ViewportToWorldPoint({1, 0.5f, modelHome_.z});
  Vector3 place = modelHome_;
  place.x = std::min(place.x, modelCamera->transform->InverseTransformPoint(edge).x - kWidth);
  modelObject->SetLocalPosition(place + Vector3::Right * (kAway * (1 - way)));
  // Update calls this on a closed page too. Without the check it would go on setting his hands
  // while no figure is shown.
  if (modelCamera->enabled()) LowerHands(alpha * alpha);
}

void ScrollMenuScreen::RefreshSlots() {
  const auto player = PlayerCharacter::Instance();
  for (int i = 0; i < 4; ++i) weaponSlots.at(i)->Show(player->GetEquipSlot(i));
  gadgetSlots.at(0)->Show(player->slotContainer);
  // One place for each kind: deep in a run he carries several of some.
  std::vector<Ref<WeaponController>> kinds;
  // The first holder of an item stands for the others. Two of one gadget and one of another take
  // two places, and the first of these can say "× 2" by CarriedText.
  for (WeaponController& holder : Alive(player->carriedItems))
    if (std::ranges::find(kinds, holder.heldItem, &WeaponController::heldItem) == kinds.end())
      kinds.push_back(&holder);
  // Places beyond the last kind are switched off; kinds beyond the last place aren't shown.
  for (std::size_t i = 0; i < itemPanels.size(); ++i) {
    itemPanels[i]->gameObject->SetActive(i < kinds.size());
    if (i < kinds.size()) itemPanels[i]->Show(kinds[i]);
  }
}

void ScrollMenuScreen::RefreshLoadout() {
  const auto character = PlayerCharacter::Instance()->characterDefinition;
  if (character) {
    loadoutIcon->sprite = character->icon;
    loadoutTitle->text = character->DisplayName();
    // The new figure is made first, then the old one is handed over to be destroyed, so model_
    // holds the new one by then.
    HierarchyUtility::DestroyUnseen(
        std::exchange(model_, Instantiate(character->displayPrefab, modelObject)));
  }
  health->Refresh();
  RefreshSlots();
  entryScreen->Build();
  slotHint->LocalizeText();
  slotHint->Hide();
}

void ScrollMenuScreen::ShowDetails(Ref<EquipmentSlotPanel> panel) {
  slotHint->AttachTo(panel);
  const bool isFixed = EquipmentSlotPanel::IsFixedGadget(*panel);
  // Either the hint or the details show: a fixed gadget has no list to open, so it is described
  // right here.
  detailsGroup->SetAlpha(isFixed);
  const auto item = panel->ShownItem();
  if (isFixed) {
    detailsName->text = item->DisplayName();
    detailsDescription->text = item->Description();
    detailsSubtitle->text = item->Subtitle();
  }
  if (const auto hand = modelObject->GetComponentInChildren<WeaponSlotsView>())
    hand->Show(0, panel->shown ? panel->shown->HeldWeapon() : nullptr);
  // The layer is set only on what is there at the time. Called after the hand has got its weapon,
  // this also takes in a figure that RefreshLoadout has just made.
  ShowModel(true);
}

std::string ScrollMenuScreen::PromptText() const {
  if (CheatCommands::uiHidden) return "...";
  // Both labels are kept, and lastUsingJoystick_ picks one, so RefreshDevice sets these three
  // before it asks for the text.
  const BindingLabel& binding = lastUsingJoystick_ ? joystickPrompt_ : keyboardPrompt_;
  return Format(Localizer::Translate("Choose a place. Press {0} to change what you have there."),
                BindingGlyph::NameOf(binding));
}

void ScrollMenuScreen::RefreshDevice() {
  const auto input = InputManager::Instance();
  keyboardPrompt_ = input->GetBindingLabel(promptAction, ControllerKind::Keyboard);
  joystickPrompt_ = input->GetBindingLabel(promptAction, ControllerKind::Joystick);
  lastUsingJoystick_ = InputManager::IsUsingJoystick();
  if (promptText) promptText->text = PromptText();
  // Parts that don't listen give a null cast and are passed over. SlotHint is one that listens,
  // and places itself anew.
  for (const Ref<Behaviour>& part : GetComponentsInChildren<Behaviour>(true))
    if (auto* listener = dynamic_cast<IDeviceChangeListener*>(part.Get()))
      listener->OnDeviceChanged();
}

// ---- What the player does ----------------------------------------------------------------------

void ScrollMenuScreen::SelectPanel(Ref<EquipmentSlotPanel> panel) {
  // The list has to go first: leaving it selects the place it was opened for, which would
  // otherwise replace the one chosen here.
  if (view_ == View::List) LeaveList();
  if (!panel->IsSelected()) panel->Select();
  if (const auto current = CurrentPanel()) current->OnSubmit();
}

void ScrollMenuScreen::OpenSlotList(Ref<EquipmentSlotPanel> panel) {
  if (EquipmentSlotPanel::IsFixedGadget(*panel)) return;
  view_ = View::List;
  listSlot_ = panel;
  listGroup->SetAlpha(1);
  // Alpha only hides a group; whether it catches the pointer is switched separately, or the hidden
  // places would still take clicks.
  listGroup->blocksRaycasts = true;
  slotsGroup->SetAlpha(0);
  slotsGroup->blocksRaycasts = false;
  slotHint->Hide();
  entryScreen->Build();
  entryScreen->OpenForSlot(panel);
}

void ScrollMenuScreen::NextGroup() { entryScreen->NextGroup(); }
void ScrollMenuScreen::PreviousGroup() { entryScreen->PreviousGroup(); }

void ScrollMenuScreen::Update() {
  // Before the check below, since the figure still has to slide away after the view is closed.
  SlideModel();
  if (view_ == View::Closed || !IsCurrent()) return;
  if (InputManager::IsUsingJoystick() != lastUsingJoystick_) RefreshDevice();
  HandleButtons();
}

void ScrollMenuScreen::HandleButtons() {
  using enum InputActionId;
  // The wheel counts only in the list and only without a controller; elsewhere it is 0, which
  // leaves the choice to the keys.
  const float wheel = view_ == View::List && !lastUsingJoystick_ ? Input::mouseScrollDelta() : 0;
  const Ref<PanelLookupHelper> panel = CurrentPanel();
  const bool isInList = view_ == View::List;  // a press that opens it isn't meant for it
  if (wheel < 0 || InputManager::GetStep(NavigateDown))
    panel->SelectNext();
  else if (wheel > 0 || InputManager::GetStep(NavigateUp))
    panel->SelectPrevious();
  else if (panel->IsSelected() && InputManager::GetWayDown(NavigateLeft))
    panel->OnLeft();
  else if (panel->IsSelected() && InputManager::GetWayDown(NavigateRight))
    panel->OnRight();

  // Asked for again and not taken from panel, because the step above may have selected another
  // one.
  if (InputManager::GetButtonDown(Confirm))
    CurrentPanel()->OnSubmit();
  else if (InputManager::GetButtonDown(Interact))
    CurrentPanel()->OnCancel();
  // If a press has just opened the list, isInList is still false, and a push to the left in the
  // same frame doesn't change the group. On the detail panel left and right belong to the panel
  // itself.
  if (!isInList || view_ != View::List || CurrentPanel() == entryScreen->detailPanel) return;
  if (InputManager::GetWayDown(NavigateLeft))
    PreviousGroup();
  else if (InputManager::GetWayDown(NavigateRight))
    NextGroup();
}

}  // namespace halvorn
