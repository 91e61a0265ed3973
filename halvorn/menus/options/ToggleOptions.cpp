#include "halvorn/menus/options/ToggleOptions.h"

#include "engine/scene/Describe.h"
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
  Reload();
}

void ToggleOption::Toggle() {
  value = !value;
  Store();
  Refresh();
  SoundLibrary::PlayOptionCue();
}

void ToggleOption::ResetToDefault() {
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

void ToggleOption::Refresh() { Show(Key(), Localizer::Translate(value ? "on" : "off")); }

}  // namespace halvorn
