/*
 * Draws the panel of one item, either as a wide plate with texts or folded to a disc. Values go
 * through Write, which fits the plate or fills the disc when the text is a new one, and through
 * SetFill for the ring. Colours go through Switch, and Update then blends from the old look to the
 * new. A fold asked for in sight waits as wantsFold_ until Update has faded the group out;
 * isFolded_ tells what is really laid out. Awake has to gather the shadows before a colour is set,
 * or they would be left out.
 */
#include "halvorn/hud/panels/WeaponHudPanel.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/objects/ColorUtil.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(WeaponHudPanel, FIELDS(icon, valueText, nameText, discText, group, fill, frame, slideGroup,
                                slideRect, slideWay, marker, keepShadowColours))

constexpr Color kEndless{0.71f, 1, 0.71f};  ///< for what never runs out

void WeaponHudPanel::Awake() { shadows_ = GetComponentsInChildren<Shadow>(); }

void WeaponHudPanel::Start() {
  if (!keepShadowColours) ColourShadows();
}

// ---- Colours -----------------------------------------------------------------------------------

void WeaponHudPanel::ShowReady() {
  const HudPalette& colours = HudManager::Instance()->palette;
  Switch(1, colours.text, colours.shadow, colours.frame);
}
void WeaponHudPanel::ShowRunningOut() {
  const HudPalette& colours = HudManager::Instance()->palette;
  Switch(2, colours.lowText, colours.lowShadow, colours.lowFrame);
}
void WeaponHudPanel::ShowEmpty() {
  const HudPalette& colours = HudManager::Instance()->palette;
  Switch(3, colours.emptyText, colours.emptyShadow, colours.emptyFrame);
}
void WeaponHudPanel::ShowEndless() {
  const HudPalette& colours = HudManager::Instance()->palette;
  Switch(4, kEndless, colours.shadow, colours.frame);
}

void WeaponHudPanel::Switch(int layout, Color content, Color shadow, Color frameColour) {
  // Callers may ask for the same look each frame; without this the blend would start again each
  // time.
  if (layout_ == layout) return;
  // The first look of all, and one set out of sight, is painted at once: there is nothing to blend
  // from that anybody saw.
  const bool isSeen = std::exchange(layout_, layout) != 0 && gameObject->activeInHierarchy() &&
                      (!group || group->Alpha() > 0);
  // Taken from what was painted last, so a change in the midst of a blend goes on from the mixed
  // colour.
  before_ = shown_;
  wanted_ = {content, frameColour};
  changed_ = isSeen ? 0 : 1;
  ColorUtil::SetColorOnAll(shadow, shadows_);
  if (!isSeen) Paint(wanted_);
}

/// What is ready for one frame, and fired in it, doesn't flash.
void WeaponHudPanel::Update() {
  constexpr float kTime = 0.12f;  // seconds
  // A group at 0 is left alone, so what HideGroup has hidden stays hidden until Show.
  if (group && group->Alpha() > 0) Fade(Time::unscaledDeltaTime / kTime);
  if (swells_ > 0) {
    constexpr float kSwell = 0.5f, kMost = 0.35f;  // seconds; of its size
    swells_ = Mathf::Max(swells_ - Time::unscaledDeltaTime / kSwell, 0.f);
    // The sine is 0 at both ends and 1 halfway, so it grows to 1.35 of its size after a quarter of
    // a second and ends at exactly 1.
    transform->SetLocalScale(Vector3::One * (1 + kMost * std::sin(swells_ * Mathf::kPi)));
  }
  if (changed_ == 1) return;
  changed_ = Mathf::Min(changed_ + Time::unscaledDeltaTime / kTime, 1.f);
  Paint({Color::Lerp(before_.content, wanted_.content, changed_),
         Color::Lerp(before_.frame, wanted_.frame, changed_)});
}

/// It folds unseen.
void WeaponHudPanel::Fade(float step) {
  // If the fold is taken back before alpha reaches 0, this turns false and the panel just rises to
  // alpha_ again.
  const bool folds = wantsFold_ != isFolded_;
  float alpha = Mathf::MoveTowards(group->Alpha(), folds ? 0 : alpha_, step);
  if (folds && alpha == 0) {
    Fold(wantsFold_);
    alpha = 0.01f;  // 0 would be hidden
  }
  if (alpha != group->Alpha()) group->SetAlpha(alpha);
}

void WeaponHudPanel::Paint(const Paints& paints) {
  shown_ = paints;
  Colour(paints.content);
  if (frame) frame->color = paints.frame;
}

void WeaponHudPanel::Colour(Color content) {
  // Replaces alpha as well as colour, which Clear uses to make the parts vanish.
  for (const Ref<Graphic>& part : {Ref<Graphic>(icon), Ref<Graphic>(fill), Ref<Graphic>(valueText),
                                   Ref<Graphic>(nameText), Ref<Graphic>(discText)})
    if (part) part->color = content;
}

void WeaponHudPanel::ColourShadows() {
  if (const auto hud = HudManager::Instance())
    ColorUtil::SetColorOnAll(hud->palette.shadow, shadows_);
}
void WeaponHudPanel::ApplyPaletteB() { ColourShadows(); }

// ---- Seen or not -------------------------------------------------------------------------------

void WeaponHudPanel::ShowFull() { Show(1); }
/// One still reads how far it is, also over pale floors.
void WeaponHudPanel::ShowDimmed() { Show(0.65f); }
// The goal has to be 0 too, or Fade would have something to bring it back to.
void WeaponHudPanel::HideGroup() { group->SetAlpha(alpha_ = 0); }

void WeaponHudPanel::Show(float alpha) {
  gameObject->SetActive(true);
  icon->SetEnabled(true);
  valueText->SetEnabled(true);
  alpha_ = alpha;
  // From hidden it is there at once; between full and dimmed, Update moves it.
  if (group->Alpha() == 0) group->SetAlpha(alpha);
}

void WeaponHudPanel::Clear() {
  HideSlideAndClearValue();
  icon->SetEnabled(false);
  valueText->SetEnabled(false);
  if (group) {
    HideGroup();
    return gameObject->SetActive(false);  // others close the gap
  }
  // Without a group the object stays active and keeps its place, so its parts and shadows turn
  // transparent instead.
  const Color nothing = Color::White.WithAlpha(0);
  Colour(nothing);
  ColorUtil::SetColorOnAll(nothing, shadows_);
}

void WeaponHudPanel::SlideIn() {
  Write({});
  // Anything above 0 is there already or on its way, so this may be called each frame.
  if (!slideGroup || slideGroup->Alpha() > 0) return;
  // Slide sets its first alpha a frame later; until then this marks it as begun.
  slideGroup->SetAlpha(0.01f);
  StopCoroutine(slide_);
  slide_ = StartCoroutine(Slide());
}

Routine WeaponHudPanel::Slide() {
  constexpr float kTime = 0.25f;  // seconds
  for (float time = 0; time < kTime;) {
    co_await NextFrame();
    time += Time::unscaledDeltaTime;
    const float part = TweenUtility::EaseOutCubic(Mathf::Min(time / kTime, 1.f), 0, 1, 1);
    slideGroup->SetAlpha(part);
    if (!slideRect) continue;
    // Runs from slideWay beside its place to 0: with 24 and half the way done it stands at -12, or
    // at 12 when mirrored.
    const float way = (part - 1) * slideWay * (isMirrored_ ? -1 : 1);
    slideRect->SetAnchoredPosition({way, slideRect->AnchoredPosition().y});
  }
}

void WeaponHudPanel::HideSlide() {
  if (!slideGroup || slideGroup->Alpha() == 0) return;
  // Must stop first, or the routine would raise the alpha again in the next frame.
  StopCoroutine(slide_);
  slideGroup->SetAlpha(0);
  if (slideRect) slideRect->SetAnchoredPosition({0, slideRect->AnchoredPosition().y});
}
void WeaponHudPanel::HideSlideAndClearValue() {
  HideSlide();
  Write({});
}

void WeaponHudPanel::SetMarkerActive(bool active) {
  if (marker) marker->SetActive(active);
}

// ---- What is left ------------------------------------------------------------------------------

/// No wider than its texts, as it lies over what the hands hold. With each number it only grows, or
/// it would twitch.
static void Fit(const WeaponHudPanel& panel, bool shrinks) {
  if (!panel.frame || !panel.nameText) return;
  constexpr float kLeast = 220, kMost = 340, kEdges = 148;  // canvas units; its ring, and its end
  const float text =
      Mathf::Max(panel.nameText->PreferredSize().x, panel.valueText->PreferredSize().x);
  // A text of 100 gives 248; one of 50 is held at 220, and one of 250 at 340.
  const float width = Mathf::Clamp(kEdges + text, kLeast, kMost);
  RectTransform& plate = *RectTransform::Of(panel);
  if (shrinks || width > plate.Width()) plate.SetSize(Axis::Horizontal, width);
}

/// What of a value has room in the disc: a number. Its ring tells the rest.
static std::string Shortened(const std::string& value) {
  // "30<size=62%> / 90</size>" becomes "30" and "12 s" stays whole. A percentage gives nothing,
  // and so does a word, as it has no digit in front.
  const std::size_t end = std::min(value.find_first_not_of("0123456789."), value.size());
  const std::string_view unit = std::string_view(value).substr(end);
  if (unit == " s") return value;
  return unit.ends_with("%</size>") ? "" : value.substr(0, end);
}

void WeaponHudPanel::Write(std::string text) {
  // Cleared even if the text is the same, as a plain value gives no instruction. SetLabelText
  // therefore sets its flag after this call.
  instructs_ = false;
  if (valueText->text == text) return;
  valueText->text = std::move(text);
  isFolded_ ? FillDisc() : Fit(*this, false);
}

void WeaponHudPanel::Swell() { swells_ = 1; }

void WeaponHudPanel::SetFill(float fraction) {
  if (fill) fill->SetFillAmount(fraction);
}
float WeaponHudPanel::GetLinkedValue() const { return fill ? fill->FillAmount() : 0; }

void WeaponHudPanel::SetCountText(float value, float fraction) {
  // The cast cuts off the fraction: 2.9 reads 2.
  Write(Text(static_cast<int>(value)));
  SetFill(fraction);
}
void WeaponHudPanel::SetValueText(float value, float maximum) {
  // A maximum of 0 leaves the ring empty and avoids a division by it.
  SetCountText(value, maximum > 0 ? value / maximum : 0);
}
void WeaponHudPanel::SetValueTextWithSuffix(float value, float maximum) {
  Write(Text(static_cast<int>(value), "<size=62%> / ", static_cast<int>(maximum), "</size>"));
  SetFill(maximum > 0 ? value / maximum : 0);
}
void WeaponHudPanel::SetPercentText(float fraction) {
  Write(Text(TextFormat::PercentDone(fraction), "<size=62%> %</size>"));
  SetFill(fraction);
}

void WeaponHudPanel::SetLabelText(std::string_view label, bool instructs) {
  Write(label.empty() ? Localizer::Translate("Use", kHudTexts) : std::string(label));
  instructs_ = instructs;
}
void WeaponHudPanel::SetIcon(Ref<Asset> sprite) {
  icon->sprite = dynamic_cast<Sprite*>(sprite.Get());
  icon->SetEnabled(bool(icon->sprite));
}
void WeaponHudPanel::SetNameText(std::string_view name) {
  // The same name again returns before the time is set, so setting it each frame doesn't keep it
  // new.
  if (!nameText || nameText->text == name) return;
  nameText->text = name;
  namedTime_ = Time::time;
  // A folded panel is fitted when it unfolds.
  if (!isFolded_) Fit(*this, true);
}

// namedTime_ starts at -kNewsTime, so a panel that was never named has no news, even at game time
// 0.
bool WeaponHudPanel::HasNews() const { return instructs_ || Time::time < namedTime_ + kNewsTime; }

void WeaponHudPanel::ShowReadiness(float fraction, bool isQuick) {
  // Only exactly 1 counts as full. A quick one reads as ready while its ring still shows the true
  // fraction.
  if (fraction == 1 || isQuick) {
    ShowReady();
    Write(Localizer::Translate("Ready", kHudTexts));
    return SetFill(fraction);
  }
  // The word on the label serves as the mark that charging is already shown; after that only the
  // ring moves.
  if (const std::string charging = Localizer::Translate("Charging", kHudTexts);
      valueText->text != charging) {
    Write(charging);
    ShowRunningOut();
  }
  SetFill(fraction);
}

// ---- Sides -------------------------------------------------------------------------------------

void WeaponHudPanel::ArrangeLeft() { Arrange(true); }
void WeaponHudPanel::ArrangeRight() { Arrange(false); }

void WeaponHudPanel::Arrange(bool mirrored) {
  // Each pass flips the parts, so a second one for the same side would turn them back.
  if (std::exchange(isMirrored_, mirrored) == mirrored) return;
  for (Transform* child : transform->Children()) {
    RectTransform* part = RectTransform::Of(child);
    // Both are read before either is set, as the new least comes from the old most: 0.1 to 0.4
    // becomes 0.6 to 0.9.
    const Vector2 min = part->AnchorMin(), max = part->AnchorMax();
    part->SetAnchorMin({1 - max.x, min.y});
    part->SetAnchorMax({1 - min.x, max.y});
    part->SetPivot({1 - part->Pivot().x, part->Pivot().y});
    part->SetAnchoredPosition({-part->AnchoredPosition().x, part->AnchoredPosition().y});
  }
  Align();
}

void WeaponHudPanel::Align() {
  for (const Ref<Label>& text : {valueText, nameText})
    if (text) text->alignment = isMirrored_ ? TextAnchor::MiddleRight : TextAnchor::MiddleLeft;
}

// ---- Folded ------------------------------------------------------------------------------------

void WeaponHudPanel::Home::Keep(const RectTransform& part) {
  *this = {part.AnchorMin(), part.AnchorMax(), part.Pivot(), part.AnchoredPosition(),
           part.SizeDelta()};
}
void WeaponHudPanel::Home::Restore(RectTransform& part) const {
  part.SetAnchorMin(anchorMin);
  part.SetAnchorMax(anchorMax);
  part.SetPivot(pivot);
  part.SetAnchoredPosition(position);
  part.SetSizeDelta(size);
}

void WeaponHudPanel::SetFolded(bool folded) {
  wantsFold_ = folded;
  // Folds at once where nobody can see it; else Fade does it at alpha 0.
  if (!group || group->Alpha() == 0 || !gameObject->activeInHierarchy()) Fold(folded);
}

void WeaponHudPanel::Fold(bool folded) {
  // Folding twice would keep the disc's own width and picture as the ones to go back to.
  if (std::exchange(isFolded_, folded) == folded) return;
  RectTransform &panel = *RectTransform::Of(*this), &picture = *RectTransform::Of(*icon);
  if (folded) {
    width_ = panel.Width();
    // Has to come before FillDisc, which moves the picture and takes its size from here.
    iconHome_.Keep(picture);
    panel.SetSize(Axis::Horizontal, panel.Height());
    FillDisc();
  } else {
    panel.SetSize(Axis::Horizontal, width_);
    iconHome_.Restore(picture);
    // Texts may have changed while it was folded, so the old width is only a start.
    Fit(*this, true);
  }
  valueText->gameObject->SetActive(!folded);
  if (discText) discText->gameObject->SetActive(folded);
  if (nameText) nameText->gameObject->SetActive(!folded);
  if (slideRect) slideRect->gameObject->SetActive(!folded);
}

/// A number stands below the picture, which else has the disc for itself.
void WeaponHudPanel::FillDisc() {
  if (!discText) return;
  discText->text = Shortened(valueText->text);
  const std::size_t letters = discText->text.size();
  // Two digits have room at 34; "12 s" counts four letters and gets 26.
  discText->fontSize = letters > 2 ? 26 : 34;
  constexpr Vector2 kMiddle(0.5f, 0.5f);
  constexpr float kAbove = 17, kSmall = 0.62f;  // canvas units; of its size
  // Reckoned from the unfolded size each time, so writing number after number doesn't shrink the
  // picture further.
  const Home picture{kMiddle,
                     kMiddle,
                     kMiddle,
                     {0, letters > 0 ? kAbove : 0},
                     iconHome_.size * (letters > 0 ? kSmall : 1)};
  picture.Restore(*RectTransform::Of(*icon));
}

}  // namespace halvorn
