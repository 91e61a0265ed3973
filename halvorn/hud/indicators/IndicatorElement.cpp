/*
 * Turns a look into the colours of one mark. The setters hand their look to Take, which starts a
 * blend if the mark is seen and otherwise paints it at once. Update carries the blend on, and
 * Paint puts the colours on the graphics and keeps them as the start of the next blend. Hiding
 * leaves the look as it is, so Show can rebuild the colours from it.
 */
#include "halvorn/hud/indicators/IndicatorElement.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"

namespace halvorn {

DESCRIBE(IndicatorElement, FIELDS(icon, disc, aboveArrow, belowArrow, beak, effects, group))

constexpr Color kUnseen{1, 1, 1, 0};
constexpr float kDiscAlpha = 0.86f;  // of the icon's

void IndicatorElement::SetColour(Color colour) {
  for (Graphic* graphic : {static_cast<Graphic*>(icon.Get()), aboveArrow.Get(), belowArrow.Get()})
    if (graphic) graphic->color = colour;
  // The plates don't follow the icon's opacity in steps: at 0.15 they still have 0.86, and only at
  // 0 do they vanish.
  for (Graphic* plate : {disc.Get(), beak.Get()})
    if (plate) plate->color.a = colour.a > 0 ? kDiscAlpha : 0;
}

void IndicatorElement::SetAlpha(float alpha) {
  SetColour({icon->color.r, icon->color.g, icon->color.b, alpha});
}

void IndicatorElement::Hide() {
  if (std::exchange(hidden_, true)) return;
  SetColour(kUnseen);
  for (Shadow& effect : Alive(effects)) effect.SetEnabled(false);
}

// Ends a blend that hiding cut short, so Update doesn't paint over the lowered opacity.
void IndicatorElement::Show(float alpha) {
  if (!std::exchange(hidden_, false)) return;
  changed_ = 1;
  Paint(PaintsOf(look_));
  SetAlpha(icon->color.a * alpha);
}

void IndicatorElement::SetNormal() { Take(Look::Normal); }
void IndicatorElement::SetEngaged() { Take(Look::Engaged); }
void IndicatorElement::SetIdle() { Take(Look::Idle); }
void IndicatorElement::SetWarning() { Take(Look::Warning); }

void IndicatorElement::Take(Look look) {
  const Look before = std::exchange(look_, look);
  if (before == look) return;
  // A hidden mark that changes its look counts as shown from here on, so a Show that follows does
  // nothing and it appears at full strength.
  const bool isSeen = before != Look::None && !std::exchange(hidden_, false);
  from_ = shown_;
  changed_ = isSeen ? 0 : 1;
  if (!isSeen) Paint(PaintsOf(look));
}

void IndicatorElement::Leave() {
  leaves_ = true;
  // Update does the fading, and it needs a group and an active object.
  if (!group || !gameObject->activeInHierarchy()) Destroy(gameObject);
}

void IndicatorElement::Awake() {
  // Taken before Paint first overwrites the disc's colour.
  if (disc) plate_ = disc->color;
}

void IndicatorElement::Update() {
  constexpr float kTime = 0.15f;  // seconds
  if (leaves_) {
    // Unscaled, so it fades even while the game's time stands still; at 60 frames a second, nine
    // frames from full.
    group->SetAlpha(group->Alpha() - Time::unscaledDeltaTime / kTime);
    if (group->Alpha() == 0) Destroy(gameObject);
  }
  if (changed_ == 1 || hidden_) return;
  changed_ = std::min(changed_ + Time::deltaTime / kTime, 1.f);
  const Paints to = PaintsOf(look_);
  Paint({Color::Lerp(from_.icon, to.icon, changed_), Color::Lerp(from_.rim, to.rim, changed_),
         Color::Lerp(from_.plate, to.plate, changed_)});
}

IndicatorElement::Paints IndicatorElement::PaintsOf(Look look) const {
  const auto settings = HudIndicatorSettings::Instance();
  const Color normal = settings->normalEffectColour, engaged = settings->engagedEffectColour;
  // The rim keeps its hue at no opacity, so a blend only fades it.
  if (look == Look::Idle) return {settings->idleColour, normal.WithAlpha(0), plate_};
  if (look == Look::Warning) return {plate_.WithAlpha(1), engaged, engaged};
  return {Color::White, look == Look::Engaged ? engaged : normal, plate_};
}

void IndicatorElement::Paint(const Paints& paints) {
  shown_ = paints;
  for (Graphic* graphic : {disc.Get(), beak.Get()})
    if (graphic) graphic->color = paints.plate;
  // Must follow the plates, whose opacity it replaces: a warning's 0.128 becomes 0.86.
  SetColour(paints.icon);
  for (Shadow& effect : Alive(effects)) {
    effect.SetEnabled(paints.rim.a > 0);
    effect.effectColor = paints.rim;
  }
}

void IndicatorElement::ShowArrows(bool above, bool below) {
  if (aboveArrow) aboveArrow->gameObject->SetActive(above);
  if (belowArrow) belowArrow->gameObject->SetActive(below);
}

void IndicatorElement::Point(bool out, float degrees) {
  if (!beak) return;
  constexpr float kTime = 0.15f;  // seconds
  const float size = beak->transform->LocalScale().x;
  beak->transform->SetLocalScale(
      Vector3::One * Mathf::MoveTowards(size, out ? 1 : 0, Time::unscaledDeltaTime / kTime));
  // While it shrinks it keeps its last direction.
  if (out) beak->transform->SetLocalRotation(Quaternion::Euler({0, 0, degrees}));
}

}  // namespace halvorn
