#include "halvorn/hud/indicators/IndicatorElement.h"

#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"

namespace halvorn {

DESCRIBE(IndicatorElement, FIELDS(icon, disc, aboveArrow, belowArrow, effects, group))

constexpr Color kUnseen{1, 1, 1, 0};
constexpr float kDiscAlpha = 0.86f;  // of the icon's

void IndicatorElement::SetColour(Color colour) {
  for (Graphic* graphic : {static_cast<Graphic*>(icon.Get()), aboveArrow.Get(), belowArrow.Get()})
    if (graphic) graphic->color = colour;
  if (disc) disc->color.a = colour.a > 0 ? kDiscAlpha : 0;
}

void IndicatorElement::SetAlpha(float alpha) {
  SetColour({icon->color.r, icon->color.g, icon->color.b, alpha});
}

void IndicatorElement::Hide() {
  if (std::exchange(hidden_, true)) return;
  SetColour(kUnseen);
  for (Shadow& effect : Alive(effects)) effect.SetEnabled(false);
}

void IndicatorElement::Show(float alpha) {
  if (!std::exchange(hidden_, false)) return;
  Paint();
  SetAlpha(icon->color.a * alpha);
}

void IndicatorElement::SetNormal() { Take(Look::Normal); }
void IndicatorElement::SetEngaged() { Take(Look::Engaged); }
void IndicatorElement::SetIdle() { Take(Look::Idle); }

void IndicatorElement::Take(Look look) {
  if (std::exchange(look_, look) == look) return;
  hidden_ = false;
  Paint();
}

void IndicatorElement::Paint() {
  const auto settings = HudIndicatorSettings::Instance();
  SetColour(look_ == Look::Idle ? settings->idleColour : Color::White);
  for (Shadow& effect : Alive(effects)) {
    effect.SetEnabled(look_ != Look::Idle);
    effect.effectColor =
        look_ == Look::Engaged ? settings->engagedEffectColour : settings->normalEffectColour;
  }
}

void IndicatorElement::ShowArrows(bool above, bool below) {
  if (aboveArrow) aboveArrow->gameObject->SetActive(above);
  if (belowArrow) belowArrow->gameObject->SetActive(below);
}

}  // namespace halvorn
