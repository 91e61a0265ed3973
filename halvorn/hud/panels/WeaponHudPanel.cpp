#include "halvorn/hud/panels/WeaponHudPanel.h"

#include <cmath>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/services/Localization.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/objects/ColorUtil.h"

namespace halvorn {

DESCRIBE(WeaponHudPanel, FIELDS(icon, valueText, nameText, group, fill, frame, slideGroup,
                                slideRect, marker, keepShadowColours))

constexpr std::string_view kTexts = "Hud";
constexpr Color kEndless{0.71f, 1, 0.71f};  ///< for what never runs out

void WeaponHudPanel::Awake() { shadows_ = GetComponentsInChildren<Shadow>(); }

void WeaponHudPanel::Start() {
  if (!keepShadowColours) ApplyPaletteA();
}

// ---- Colours -----------------------------------------------------------------------------------

void WeaponHudPanel::SwitchToLayout1() {
  const HudPalette& colours = HudManager::Instance()->palette;
  Switch(1, colours.text, colours.shadow, colours.frame);
}
void WeaponHudPanel::SwitchToLayout2() {
  const HudPalette& colours = HudManager::Instance()->palette;
  Switch(2, colours.lowText, colours.lowShadow, colours.lowFrame);
}
void WeaponHudPanel::SwitchToLayout3() {
  const HudPalette& colours = HudManager::Instance()->palette;
  Switch(3, colours.emptyText, colours.emptyShadow, colours.emptyFrame);
}
void WeaponHudPanel::SwitchToLayout4() {
  const HudPalette& colours = HudManager::Instance()->palette;
  Switch(4, kEndless, colours.shadow, colours.frame);
}

void WeaponHudPanel::Switch(int layout, Color content, Color shadow, Color frameColour) {
  if (layout_ == layout) return;
  layout_ = layout;
  Colour(content, shadow);
  if (frame) frame->color = frameColour;
}

void WeaponHudPanel::Colour(Color content, Color shadow) {
  for (const Ref<Graphic>& part :
       {Ref<Graphic>(icon), Ref<Graphic>(fill), Ref<Graphic>(valueText), Ref<Graphic>(nameText)})
    if (part) part->color = content;
  ColorUtil::SetColorOnAll(shadow, shadows_);
}

void WeaponHudPanel::ApplyPaletteA() {
  if (const auto hud = HudManager::Instance())
    ColorUtil::SetColorOnAll(hud->palette.shadow, shadows_);
}
void WeaponHudPanel::ApplyPaletteB() { ApplyPaletteA(); }

// ---- Seen or not -------------------------------------------------------------------------------

void WeaponHudPanel::ShowFull() { Show(1); }
void WeaponHudPanel::ShowDimmed() { Show(0.45f); }  // one still reads how far it is
void WeaponHudPanel::HideGroup() { group->SetAlpha(0); }

void WeaponHudPanel::Show(float alpha) {
  gameObject->SetActive(true);
  icon->SetEnabled(true);
  valueText->SetEnabled(true);
  group->SetAlpha(alpha);
}

void WeaponHudPanel::Clear() {
  icon->SetEnabled(false);
  valueText->SetEnabled(false);
  if (group) {
    group->SetAlpha(0);
    return gameObject->SetActive(false);  // others close the gap
  }
  const Color nothing = Color::White.WithAlpha(0);
  Colour(nothing, nothing);
}

void WeaponHudPanel::HideSlide() {
  if (!slideGroup || slideGroup->Alpha() == 0) return;
  slideGroup->SetAlpha(0);
  if (slideRect) slideRect->SetAnchoredPosition({0, slideRect->AnchoredPosition().y});
}
void WeaponHudPanel::HideSlideAndClearValue() {
  HideSlide();
  valueText->text.clear();
}

void WeaponHudPanel::SetMarkerActive(bool active) {
  if (marker) marker->SetActive(active);
}

// ---- What is left ------------------------------------------------------------------------------

void WeaponHudPanel::SetFill(float fraction) {
  if (fill) fill->SetFillAmount(fraction);
}
float WeaponHudPanel::GetLinkedValue() const { return fill ? fill->FillAmount() : 0; }

void WeaponHudPanel::SetCountText(float value, float fraction) {
  valueText->text = Text(static_cast<int>(value));
  SetFill(fraction);
}
void WeaponHudPanel::SetValueText(float value, float maximum) {
  SetCountText(value, maximum > 0 ? value / maximum : 0);
}
void WeaponHudPanel::SetValueTextWithSuffix(float value, float maximum) {
  SetValueText(value, maximum);
  valueText->text += Text("<size=50%> / ", static_cast<int>(maximum), "</size>");
}
void WeaponHudPanel::SetPercentText(float fraction) {
  valueText->text = Text(Mathf::CeilToInt(fraction * 100), "<size=50%> %</size>");
  SetFill(fraction);
}

void WeaponHudPanel::SetLabelText(std::string_view label) {
  valueText->text = label.empty() ? Localizer::Translate("Use", kTexts) : std::string(label);
}
void WeaponHudPanel::SetIcon(Ref<Asset> sprite) {
  icon->sprite = dynamic_cast<Sprite*>(sprite.Get());
  icon->SetEnabled(bool(icon->sprite));
}
void WeaponHudPanel::SetNameText(std::string_view name) {
  if (nameText) nameText->text = name;
}

void WeaponHudPanel::ShowReadiness(float fraction, bool isQuick) {
  if (fraction == 1 || isQuick) {
    SwitchToLayout1();
    valueText->text = Localizer::Translate("Ready", kTexts);
    return SetFill(fraction);
  }
  if (const std::string charging = Localizer::Translate("Charging", kTexts);
      valueText->text != charging) {
    valueText->text = charging;
    SwitchToLayout2();
  }
  SetFill(fraction);
}

// ---- Sides -------------------------------------------------------------------------------------

void WeaponHudPanel::ArrangeLeft() { Arrange(true); }
void WeaponHudPanel::ArrangeRight() { Arrange(false); }

void WeaponHudPanel::Arrange(bool mirrored) {
  if (std::exchange(isMirrored_, mirrored) == mirrored) return;
  for (Transform* child : transform->Children()) {
    RectTransform* part = RectTransform::Of(child);
    const Vector2 min = part->AnchorMin(), max = part->AnchorMax();
    part->SetAnchorMin({1 - max.x, min.y});
    part->SetAnchorMax({1 - min.x, max.y});
    part->SetPivot({1 - part->Pivot().x, part->Pivot().y});
    part->SetAnchoredPosition({-part->AnchoredPosition().x, part->AnchoredPosition().y});
  }
  for (const Ref<Label>& text : {valueText, nameText})
    if (text) text->alignment = mirrored ? TextAnchor::MiddleRight : TextAnchor::MiddleLeft;
}

}  // namespace halvorn
