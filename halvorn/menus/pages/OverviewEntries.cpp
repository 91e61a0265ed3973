/*
 * Fills, paints and describes the entries of the overview: lines of text, the level's extra tasks,
 * and pictures of things, machines and stands. An entry under the pointer makes itself the target
 * of the DescriptionBox, which is reached through the HUD; SetChosen gives it other colours and
 * later brings back the old ones. The setters write into the widgets at once, while a GridIcon
 * also remembers its source, from which Describe makes the words when asked.
 */
#include "halvorn/menus/pages/OverviewEntries.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/menus/pages/DescriptionBox.h"
#include "halvorn/menus/pages/GridScreenBuilder.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(NavigableEntry, FIELDS(ground, chosenColour, chosenContentsColour))
DESCRIBE(InfoRow, FIELDS(label, valueText))
DESCRIBE(ModifierRow, FIELDS(disc, sign))
DESCRIBE(GridIcon, FIELDS(icon, altIcon))

// ---- Choosing ----------------------------------------------------------------------------------

static Ref<DescriptionBox> Box() {
  // Looked up at each use; none while the HUD or its grid is missing, which callers have to check.
  const auto hud = HudManager::Instance();
  return hud && hud->pauseInfoGrid ? hud->pauseInfoGrid->descriptionBox : Ref<DescriptionBox>();
}

void NavigableEntry::OnPointerEnter(const PointerEventData&) {
  if (const auto box = Box()) box->SetTarget(this);
}
void NavigableEntry::OnPointerExit(const PointerEventData&) {
  // Another entry may have become the target by now, and leaving this one must not clear that.
  if (const auto box = Box(); box && box->target == this) box->SetTarget({});
}

void NavigableEntry::SetChosen(bool chosen) {
  // A filled list means chosen. Without this check a second choosing would record the chosen
  // colours as the ones to go back to.
  if (chosen == !painted_.empty()) return;
  if (!chosen) {
    // The list is emptied here, ready for the next choosing, and graphics that are gone by now are
    // passed over. Colours set while it was chosen are overwritten.
    for (const Painted& before : std::exchange(painted_, {}))
      if (before.graphic) before.graphic->color = before.colour.Now();
    return;
  }
  // Inactive graphics are painted too, so a part that appears while the entry is chosen matches
  // the rest.
  for (const auto& graphic : GetComponentsInChildren<Graphic>(true)) {
    painted_.push_back({graphic, graphic->color});
    graphic->color = graphic == ground ? chosenColour : chosenContentsColour;
  }
}

// ---- Lines -------------------------------------------------------------------------------------

void InfoRow::SetLabel(const std::string& text) {
  if (label) label->text = text;
}
void InfoRow::SetValueText(const std::string& text) {
  if (valueText) valueText->text = text;
}

void ModifierRow::SetModifier(const RunModifier& modifier) {
  constexpr float kLost = 0.45f;
  title = modifier.title;
  description = modifier.description;
  reward = static_cast<int>(modifier.reward);
  isMet = modifier.IsAchieved();
  isLost = modifier.failed;
  SetLabel(description);
  SetValueText(modifier.ProgressText());
  sign->sprite = modifier.Sign();
  sign->gameObject->SetActive(bool(sign->sprite));
  // The texts and the sign must be set before this, as their widths are measured. With a sign 30
  // wide and a value 42 wide, the value moves 30 to the left and the words get 30 + 42 + 8 = 80
  // less than the value's width. The words' own size is never the starting point, so calling this
  // again doesn't shrink them further.
  if (label && valueText) {  // which ends the row, or stands before the sign
    constexpr float kGap = 8;
    const auto words = RectTransform::Of(*label), count = RectTransform::Of(*valueText);
    const float ofSign = sign->sprite ? RectTransform::Of(*sign)->Width() : 0;
    const float taken = valueText->text.empty() ? 0 : valueText->PreferredSize().x + kGap;
    count->SetAnchoredPosition(words->AnchoredPosition() - Vector2(ofSign, 0));
    words->SetSizeDelta(count->SizeDelta() - Vector2(taken + ofSign, 0));
  }
  if (disc) disc->gameObject->SetActive(isMet);
  // The full opacity is written as well, so a row that is used again for another task doesn't stay
  // faint.
  for (Graphic* part : std::initializer_list<Graphic*>{label.Get(), valueText.Get(), sign.Get()})
    if (part) part->color.a = modifier.failed ? kLost : 1;
}

// ---- Pictures ----------------------------------------------------------------------------------

void GridIcon::ShowPicture(const Ref<Sprite>& picture) {
  icon->sprite = picture;
  if (altIcon) altIcon->sprite = picture;
}

void GridIcon::SetItem(const WorldItem& thing) {
  item = &thing;
  ShowPicture(thing.icon);
}

void GridIcon::SetActor(const StunnableBody& actor) {
  actorBody = &actor;
  ShowPicture(actor.icon);
}

void GridIcon::SetStand(const ItemDisplayStand& offer) {
  stand = &offer;
  const auto thing = offer.GetShownItem();
  // An empty stand gets the general icon from the settings. An asset that isn't a sprite comes out
  // of the cast as null, and no picture is set.
  const Ref<Asset> picture = thing ? thing->Icon() : GameSettings::Instance()->iconAsset;
  ShowPicture(dynamic_cast<Sprite*>(picture.Get()));
}

void GridIcon::MarkTaken() {
  isTaken_ = true;
  if (altIcon) altIcon->gameObject->SetActive(true);
  // Only the drawing stops: the sprite stays in place, and Describe still reads it.
  icon->SetEnabled(false);
}

void GridIcon::SetAlpha(float alpha) {
  constexpr float kTaken = 0.35f;  // times the others
  icon->color.a = alpha;
  // With an alpha of 0.8 the picture of a taken thing gets 0.28.
  if (altIcon) altIcon->color.a = alpha * kTaken;
}

// The first source that is set wins, in the order item, stand, actor; a stand that shows nothing
// is passed over. Only an item has other words once it is taken.
TextDescription GridIcon::Describe() const {
  if (item) {
    std::string text = item->GetLocalizedDescription();
    if (isTaken_)
      text = Localizer::Translate(item->IsGreatMachine() ? "Beaten." : "Broken.", kHudTexts);
    return {item->GetLocalizedName(), text, icon->sprite};
  }
  if (stand && stand->GetShownItem())
    return {stand->GetShownItem()->DisplayName(), stand->GetShownItem()->Description(),
            icon->sprite};
  if (actorBody)
    return {actorBody->GetLocalizedName(), actorBody->GetLocalizedDescription(), icon->sprite};
  return {Localizer::Translate("Unknown", kHudTexts), "", icon->sprite};
}

}  // namespace halvorn
