/*
 * Fills one place of the player's equipment, moves the hint that stands beside the selected place,
 * and draws his health as discs. Show stores the holder in shown and derives icon, name, plate and
 * colours from it; the questions about the place read the same holder later. Selecting a place
 * runs through ScrollMenuScreen::ShowDetails to SlotHint::AttachTo, which measures the plate that
 * Show has filled, so Show has to come first. A press goes to the screen too, which decides
 * whether a list opens. The discs depend on none of this and read the player afresh at each
 * Refresh.
 */
#include "halvorn/menus/kit/EquipmentSlotPanel.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Language.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/results/TextStyleSettings.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/objects/ColorUtil.h"

namespace halvorn {

DESCRIBE(EquipmentSlotPanel, FIELDS(iconGroup, nameText, infoText, infoPlate, frame),
         CALLS(SelectThis, ShowNormalColours, ShowHighlightColours, RefreshOnChange))
DESCRIBE(SlotHint, FIELDS(group, text, key), CALLS(LocalizeText, Hide))
DESCRIBE(HealthPipsPanel, FIELDS(captionText, pips, fullColour, emptyColour), CALLS(Refresh))

// ---- What it holds -----------------------------------------------------------------------------

void EquipmentSlotPanel::Awake() {
  PanelLookupHelper::Awake();
  // SetOutlines walks this list, so a change of colours reaches no outline before Awake has filled
  // it.
  outlines_ = GetComponentsInChildren<Outline>(true);
}

Ref<ContentDefinition> EquipmentSlotPanel::ShownItem() const {
  return shown ? shown->heldItem : nullptr;
}

// False for a place without a holder or without a gadget, as well as for a gadget whose statFlag
// isn't set. The screen asks this to choose between the hint and the details, and to refuse a
// list.
bool EquipmentSlotPanel::IsFixedGadget(const EquipmentSlotPanel& panel) {
  const auto gadget = panel.shown ? panel.shown->HeldGadget() : nullptr;
  return gadget && gadget->statFlag;
}

bool EquipmentSlotPanel::IsSpent() const {
  // The order matters: the holder, then that it holds something, and only then is heldItem
  // followed.
  return shown && shown->IsWeaponMode() && !shown->IsHoldingNothing() &&
         shown->heldItem->IsConsumable() && shown->AmmoState() == WeaponController::Supply::Empty;
}

/// How many of a gadget that works by itself he carries; empty for a single one.
static std::string CarriedText(const Ref<ContentDefinition>& gadget) {
  // Holders are compared by the item they hold, so three holders of one gadget give "× 3". Empty
  // entries in the list are skipped.
  const auto count = std::ranges::count_if(
      PlayerCharacter::Instance()->carriedItems,
      [&](const auto& holder) { return holder && holder->heldItem == gadget; });
  return count > 1 ? Text("× ", count) : "";
}

void EquipmentSlotPanel::Show(Ref<WeaponController> holder) {
  shown = holder;
  if (shown) shown->ReportHeldItem();
  const auto item = ShownItem();
  const bool isEmpty = !shown || shown->IsHoldingNothing();
  const std::string empty = Localizer::Translate("Empty", kHudTexts);
  iconGroup->SetIcon(item);
  nameText->text = isEmpty ? "" : item->DisplayName();
  // The first case that fits wins. A spent weapon that also shows ammunition therefore says
  // "Empty" and not its count, and a fixed gadget shows how many he carries even if it has
  // ammunition.
  infoText->text = isEmpty || IsSpent()   ? empty
                   : IsFixedGadget(*this) ? CarriedText(item)
                   : item->ShowsAmmo()    ? shown->GetAmmoText()
                                          : "";
  infoPlate->gameObject->SetActive(!infoText->text.empty());
  // The screen can refresh a place while it is selected, so the name follows the selection instead
  // of being hidden each time.
  nameText->gameObject->SetActive(selected_);
  if (isEmpty) return;
  IsSpent() ? ShowHighlightColours() : ShowNormalColours();
}

void EquipmentSlotPanel::SetOutlines(Color colour) {
  for (Outline& outline : Alive(outlines_))
    outline.effectColor = ColorUtil::WithAlphaOf(outline.effectColor, colour);
}
void EquipmentSlotPanel::ShowNormalColours() {
  SetOutlines(ScrollMenuScreen::Instance()->normalOutlineColour);
  if (iconGroup->label) TextStyleHelper::ShowAsReached(*iconGroup->label);
}
void EquipmentSlotPanel::ShowHighlightColours() {
  SetOutlines(ScrollMenuScreen::Instance()->highlightOutlineColour);
  if (iconGroup->label) TextStyleHelper::ShowAsChosen(*iconGroup->label);
}

void EquipmentSlotPanel::RefreshOnChange() {
  // The refresh goes through the screen, which shows every place anew and not just this one. The
  // sound is played whether or not a weapon is held.
  if (shown && shown->HeldWeapon()) ScrollMenuScreen::Instance()->RefreshSlots();
  SoundLibrary::PlayOptionCue();
}

// ---- Selecting it ------------------------------------------------------------------------------

void EquipmentSlotPanel::SetFrameAlpha(float alpha) {
  if (frame) frame->color.a = alpha;
}

void EquipmentSlotPanel::RefreshDim() {
  PanelLookupHelper::RefreshDim();
  SetFrameAlpha(DimAlpha());
}

void EquipmentSlotPanel::Select() {
  PanelLookupHelper::Select();
  // This also turns the name on, by way of SlotHint::AttachTo; Deselect turns it off again.
  ScrollMenuScreen::Instance()->ShowDetails(this);
  SetFrameAlpha(1);
}

void EquipmentSlotPanel::Deselect() {
  PanelLookupHelper::Deselect();
  SetFrameAlpha(DimAlpha());
  nameText->gameObject->SetActive(false);
}

void EquipmentSlotPanel::OnSubmit(const PointerEventData&) {
  ScrollMenuScreen::Instance()->OpenSlotList(this);
}
void EquipmentSlotPanel::SelectThis() { ScrollMenuScreen::Instance()->SelectPanel(this); }

// ---- The hint beside it ------------------------------------------------------------------------

void SlotHint::AttachTo(Ref<EquipmentSlotPanel> panel) {
  // The old name goes off before the new one comes on. OnDeviceChanged attaches the hint to the
  // place it already has, and in the other order that place would lose its name.
  if (attached_) attached_->nameText->gameObject->SetActive(false);
  if (!panel) return Hide();
  attached_ = panel;
  panel->nameText->gameObject->SetActive(true);
  const bool canChange = !EquipmentSlotPanel::IsFixedGadget(*panel);
  const auto place = RectTransform::Of(*this);
  const bool wasShown = group->Alpha() > 0;
  // Read before anything moves. If an earlier slide is still under way, this is the point it has
  // reached, and the next one goes on from there.
  const Vector3 before = place->WorldCorners()[0];
  StopCoroutine(slide_);
  group->SetAlpha(canChange);
  if (!canChange) return;
  constexpr float kGap = 25;  // canvas units
  const auto info = panel->infoPlate;
  // The text on the plate may have just changed, and the width read below would still be that of
  // the old text.
  LayoutRebuilder::ForceRebuildLayoutImmediate(*info);
  // A plate 80 wide puts the hint 105 to the side; without text the hint takes the plate's own
  // place.
  const float width = panel->infoText->text.empty() ? 0 : info->Width() + kGap;
  transform->SetParent(info->Parent(), false);
  place->SetAnchorMin(info->AnchorMin());
  place->SetAnchorMax(info->AnchorMax());
  place->SetAnchoredPosition(info->AnchoredPosition() + Vector2(width, 0));
  const auto corners = place->WorldCorners();
  const Vector3 way = before - corners[0];
  // Corners are in pixels but positions in canvas units. A hint 40 units high that covers 60
  // pixels gives 1.5, so a way of 30 pixels becomes 20 units. The check for more than 0 keeps a
  // flat one from being divided by.
  const float unit = (corners[1].y - corners[0].y) / place->Height();  // pixels
  if (wasShown && unit > 0) slide_ = StartCoroutine(SlideFrom(Vector2(way) / unit));
}

void SlotHint::LocalizeText() { text->text = Localizer::Translate(key); }
void SlotHint::Hide() { group->SetAlpha(0); }

Routine SlotHint::SlideFrom(Vector2 way) {
  constexpr float kTime = 0.12f;  // seconds
  const auto place = RectTransform::Of(*this);
  const Vector2 goal = place->AnchoredPosition();
  for (float time = 0; time < kTime; time += Time::unscaledDeltaTime) {
    // After 0.03 of the 0.12 seconds, three quarters of the way are still left. Unscaled time lets
    // it move while the game stands still.
    place->SetAnchoredPosition(goal + way * (1 - time / kTime));
    co_await NextFrame();
  }
  // The loop ends before the rest of the way is exactly 0, so the goal is set once more.
  place->SetAnchoredPosition(goal);
}

// ---- Health ------------------------------------------------------------------------------------

void HealthPipsPanel::Refresh() {
  const auto player = PlayerCharacter::Instance();
  const auto body = player ? player->damageHandler : nullptr;
  if (!body) return;
  // Who has half a point left lives, and sees that.
  const float health = body->SeenHealth();
  const int current = static_cast<int>(std::ceil(health));
  const int maximum = static_cast<int>(std::nearbyint(body->maxHealth));
  captionText->text =
      Format(Localizer::Translate("{0} hit points"), TextFormat::ShownHealth(health));
  // From last to first, because each disc also switches its row and the last to do so decides. If
  // discs 5 to 9 share a row and he has 7 points, disc 9 turns the row off and disc 5 turns it on
  // again; forwards it would end up off.
  for (int i = static_cast<int>(pips.size()) - 1; i >= 0; --i) {
    // With 2.5 of 4 points, three discs are full, the fourth is empty and the others are gone.
    // Health above the maximum still gets its discs, as far as there are any in the list.
    const bool isThere = i < std::max(maximum, current);
    pips[i]->gameObject->SetActive(isThere);
    pips[i]->transform->Parent()->gameObject->SetActive(isThere);  // as the first of its row is
    pips[i]->color = i < current ? fullColour : emptyColour;
  }
}

}  // namespace halvorn
