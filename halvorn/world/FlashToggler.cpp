/*
 * Runs a lamp through a cycle that the game's clock alone decides: flash, fade, dark, warning, and
 * flash again. Setup must come first, since it gathers the materials that the colours go to. From
 * then on Update calls Tick while the lamp is on, and Tick hands the time within the cycle to
 * Flash or Rest. isLit_ joins the two: Flash sets it, Rest fades by it and clears it once the
 * flash is over.
 */
#include "halvorn/world/FlashToggler.h"

#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/FlashFeedbackSettings.h"
#include "halvorn/world/zones/TagTriggerRelay.h"

namespace halvorn {

RECORD(RendererFlash, root, flashObject, warningObject, light, renderers, linkedRelay,
       settingsOverride, onTime, offTime, phaseOffset)
DESCRIBE(FlashToggler, FIELDS(flash, on), CALLS(TurnOn, TurnOff))

static void SetActive(Ref<GameObject> object, bool active) {
  if (object && object->activeSelf() != active) object->SetActive(active);
}

/// What all share. Without settings a plain lamp.
static const FlashFeedbackSettings& Everybodys() {
  if (const auto settings = GameSettings::Feedback()) return *settings;
  static Ref<FlashFeedbackSettings> plain;  // lives as long as a game
  if (!plain) plain = new FlashFeedbackSettings;
  return *plain;
}

const FlashFeedbackSettings& RendererFlash::Settings() const {
  return settingsOverride ? *settingsOverride : Everybodys();
}

void RendererFlash::Setup() {
  materials_.clear();
  for (Renderer& renderer : Alive(renderers))
    for (const auto& material : renderer.materials()) materials_.push_back(material);
  const auto warning =
      warningObject ? warningObject->GetComponentInChildren<Renderer>(true) : nullptr;
  if (warning && !warning->materials().empty()) warningMaterial_ = warning->materials().front();
  SetActive(warningObject, false);
  SetActive(flashObject, false);
  SetColour(Everybodys().idleColour);
}

void RendererFlash::ResetColour() {
  SetColour(Everybodys().idleColour);
  SetActive(warningObject, false);
  isLit_ = false;
  if (!std::exchange(flashing, false)) return;
  SetActive(flashObject, false);  // also in the middle of it
  EndRelay();
}

void RendererFlash::Show() { SetActive(root, true); }

// Rest won't run while the lamp is off, so the relay is ended here.
void RendererFlash::Hide() {
  SetActive(root, false);
  EndRelay();
}

void RendererFlash::Tick() {
  const float period = onTime + offTime;
  // Written as !(period > 0) so that a NaN is turned away along with zero, by which fmod couldn't
  // divide.
  if (!flashing || !(period > 0)) return;
  const auto level = LevelManager::Instance();
  SetActive(light, level && level->gameplayActive);
  // With onTime 1, offTime 3 and no offset, a clock of 9.5 gives t = 1.5, so Rest gets 0.5.
  const float t = std::fmod(Time::time + phaseOffset, period);
  t < onTime ? Flash(t) : Rest(t - onTime);
}

void RendererFlash::Flash(float t) {
  SetHeight(1);
  // After Trigger a flash already under way stays dark: Rest has to clear waitForOffPhase first,
  // so the lamp lights with the next one.
  isLit_ |= !waitForOffPhase;
  SetActive(flashObject, isLit_);
  const bool isWarned = warningObject && warningObject->activeSelf();
  // The warning lasts into the flash while its glow decays; the flash's colour comes after that.
  if (isWarned && t < Settings().flashDecayTime) return SetGlow(Settings().FlashDecay(t));
  SetActive(warningObject, false);
  if (isLit_) SetColour(Everybodys().flashColour);
}

/// The time between two flashes: it fades, is dark, and warns. It may have slept through any of
/// them.
void RendererFlash::Rest(float d) {
  waitForOffPhase = false;
  const FlashFeedbackSettings& settings = Settings();
  // Seconds into the warning, negative before it. With offTime 3 and a WarningTotal of 1, d = 2.5
  // gives 0.5.
  const float w = d - (offTime - settings.WarningTotal());
  const bool fades = d < settings.fadeOutTime, warns = warningObject && !fades && w >= 0;
  SetActive(warningObject, warns);
  if (isLit_ && fades) {
    SetHeight(1 - TweenUtility::Ease01(d / settings.fadeOutTime, Easing::InOutCubic));
    return SetColour(Everybodys().FadeOutColour(d));
  }
  // Done once per flash, and also when no Tick fell into the fade.
  if (std::exchange(isLit_, false)) {
    SetActive(flashObject, false);
    SetHeight(1);
    EndRelay();
  }
  if (!warns) return SetColour(Everybodys().idleColour);
  const float width = settings.WarningScale(w);
  Transform& warning = *warningObject->transform;
  warning.SetLocalScale({width, warning.LocalScale().y, width});
  SetColour(Everybodys().WarningColour(w));
  SetGlow(settings.WarningFloat(w));
}

void RendererFlash::SetHeight(float part) {
  if (flashObject) flashObject->transform->SetLocalScale({1, part, 1});
}

void RendererFlash::SetColour(Color colour) {
  for (Material& material : Alive(materials_))
    for (const char* name : {"color", "emissionColor"})
      if (material.HasProperty(name)) material.SetColor(name, colour);
}

void RendererFlash::SetGlow(float glow) {
  if (warningMaterial_) warningMaterial_->SetFloat("emission", glow);
}

void RendererFlash::EndRelay() {
  // Another relay may be the active one by now, and its effect isn't this flash's to end.
  if (linkedRelay && TagTriggerRelay::Active() == linkedRelay) linkedRelay->EndEffect();
}

void FlashToggler::TurnOn() {
  if (!std::exchange(on, true)) flash.Show();
}

void FlashToggler::TurnOff() {
  if (std::exchange(on, false)) flash.Hide();
}

void FlashToggler::Update() {
  if (on) flash.Tick();
}

}  // namespace halvorn
