/*
 * Shows the texts of the chosen entry in a panel level with it and moves the choice by keys. A
 * change goes through SetTarget, which takes the chosen look from the old entry, lets Refresh fill
 * the box and then marks the new one. Refresh takes the texts from an icon or, for a row, from the
 * GridScreenBuilder that Awake has to find first.
 */
#include "halvorn/menus/pages/DescriptionBox.h"

#include "engine/base/Language.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/menus/pages/GridScreenBuilder.h"
#include "halvorn/menus/pages/OverviewEntries.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"

namespace halvorn {

DESCRIBE(DescriptionBox, FIELDS(canvasGroup, panel, icon, title, body, padding))

void DescriptionBox::Awake() { screen_ = GetComponentInParent<GridScreenBuilder>(true); }

void DescriptionBox::Hide() { canvasGroup->SetAlpha(0); }

void DescriptionBox::SetTarget(Ref<NavigableEntry> entry) {
  if (!entry) entry = {};  // one that is gone is none
  // The same entry again costs nothing, but its texts aren't renewed either.
  if (target == entry) return;
  if (target) target->SetChosen(false);
  target = entry;
  Refresh();
  if (target) target->SetChosen(true);
}

void DescriptionBox::Refresh() {
  if (!target) {
    screen_->RestoreAll();
    return Hide();
  }
  if (auto* picture = dynamic_cast<GridIcon*>(target.Get())) {
    const TextDescription subject = picture->Describe();
    icon->gameObject->SetActive(true);
    icon->SetSource(subject);
    ShowText(subject.Name(), subject.Description());
    screen_->HighlightEntry(*picture);
  } else {
    // An entry that isn't a GridIcon has to be an InfoRow; the cast to a reference throws for
    // another kind.
    const auto& row = dynamic_cast<const InfoRow&>(*target);
    icon->gameObject->SetActive(false);
    ShowText(screen_->GetRowTitle(row), screen_->GetRowDescription(row));
    screen_->RestoreAll();
  }
}

void DescriptionBox::ShowText(const std::string& name, const std::string& text) {
  canvasGroup->SetAlpha(1);
  title->text = ToUpper(name);
  body->text = text;
  // Without a picture there is more room.
  const float left = icon->gameObject->activeSelf() ? 104 : 28, right = 24;
  for (Label* label : {title.Get(), body.Get()}) {
    const auto place = RectTransform::Of(*label);
    place->SetAnchoredPosition({left, place->AnchoredPosition().y});
    place->SetSizeDelta({-left - right, place->SizeDelta().y});
  }
  // Kept once, before SetSize first changes the panel, so that after a long title a short one
  // brings the old width back.
  if (width_ == 0) width_ = panel->Width();
  panel->SetSize(Axis::Horizontal, Mathf::Max(width_, title->PreferredSize().x + left + right));
  // Comes last, because Place measures the body and asks whether the icon is there.
  Place();
}

/// As high as its texts, level with the middle of the entry, but never beyond the page.
void DescriptionBox::Place() const {
  const auto text = RectTransform::Of(*body);
  // Below the top edge the body's y is negative, so subtracting it adds the room above: a text 80
  // high at -50 with a padding of 20 needs 150.
  const float height = body->PreferredSize().y - text->AnchoredPosition().y + padding;
  panel->SetSize(Axis::Vertical, Mathf::Max(height, icon->gameObject->activeSelf() ? 104 : 0.f));

  const auto corners = RectTransform::Of(*target)->WorldCorners();
  const auto& page = dynamic_cast<const RectTransform&>(*panel->Parent());
  const float middle = page.InverseTransformPoint((corners[0] + corners[2]) / 2).y;
  const float room = panel->Height() / 2 + padding;
  const Rect rect = page.GetRect();
  // Clamps the middle, then counts it from the page's upper edge. On a page from -400 to 400 a
  // panel 200 high with a padding of 20 needs a room of 120, so an entry at 350 gives 280, and y
  // becomes -120.
  const float y = Mathf::Clamp(middle, rect.y + room, rect.Max().y - room) - rect.Max().y;
  panel->SetAnchoredPosition({panel->AnchoredPosition().x, y});
}

// ---- From one to the next ----------------------------------------------------------------------

void DescriptionBox::Update() {
  const auto hud = HudManager::Instance();
  if (!target || !hud || !hud->pausePage.IsCurrent()) return;  // in play the same keys walk
  const struct {
    InputActionId action;
    Ref<NavigableEntry> next;
  } kWays[] = {{InputActionId::ListUp, target->up},
               {InputActionId::ListDown, target->down},
               {InputActionId::ListLeft, target->Left()},
               {InputActionId::ListRight, target->Right()}};
  // The first way with a step wins, so up goes before left when both come in one frame.
  for (const auto& way : kWays) {
    if (!InputManager::GetStep(way.action)) continue;
    SetTarget(way.next);
    return SoundLibrary::PlayMenuStep();
  }
}

}  // namespace halvorn
