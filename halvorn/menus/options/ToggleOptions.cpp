/*
 * Keeps a two-state setting, its line of text and an optional switch in step. A press flips value,
 * Store writes it through Flag into the options of the SaveManager, and Refresh shows the result;
 * Reload goes the other way, from the options to value. Start binds the switch before the first
 * Reload.
 */
#include "halvorn/menus/options/ToggleOptions.h"

#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Selectable.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(ToggleOption, CALLS(Toggle))
DESCRIBE(AimAssistToggle)
DESCRIBE(CameraShakeToggle)
DESCRIBE(HoldFreeToggle)
DESCRIBE(MouseSmoothingToggle)
DESCRIBE(VibrationToggle)
DESCRIBE(CrosshairToggle)
DESCRIBE(InvertLookToggle)
DESCRIBE(DeviceIndicatorToggle)
DESCRIBE(CategoryIndicatorToggle)
DESCRIBE(LivingBoxColourToggle)
DESCRIBE(DisplayToggle)
DESCRIBE(FullscreenToggle)
DESCRIBE(VSyncToggle)

void ToggleOption::Start() {
  OptionBase::Start();
  switch_ = GetComponentInChildren<engine::Toggle>(true);
  if (switch_) {
    switch_->gameObject->SetActive(true);
    switch_->onValueChanged.AddListener(Bind<&ToggleOption::Follow>(this));
  }
  Reload();
}

// Toggles just when the switch and value differ, so a call that comes while Refresh sets the
// switch to value changes nothing and can't go round in a circle.
void ToggleOption::Follow() {
  if (switch_->IsOn() != value) Toggle();
}

void ToggleOption::Toggle() {
  value = !value;
  Store();
  Refresh();
  SoundLibrary::PlayOptionCue();
}

void ToggleOption::SetToDefault() {
  // A freshly made GameOptions holds the usual values, so the default needs no second list here.
  GameOptions usual;
  value = Flag(usual);
  Store();
  Refresh();
}

void ToggleOption::Reload() {
  value = Flag(SaveManager::Instance()->options);
  Refresh();
}

void ToggleOption::Store() { Flag(SaveManager::Instance()->options) = value; }

void ToggleOption::Refresh() {
  Show(Key(), Localizer::Translate(value ? "on" : "off"));
  if (switch_) switch_->SetIsOn(value);
}

bool DeviceIndicatorToggle::Counts() const { return HudIndicatorSettings::HasMarks(); }
bool CategoryIndicatorToggle::Counts() const { return HudIndicatorSettings::HasMarks(); }
bool LivingBoxColourToggle::Counts() const { return HudIndicatorSettings::HasBoxes(); }

}  // namespace halvorn
