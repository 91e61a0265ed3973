#include "halvorn/platform/GameOptions.h"

#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Preferences.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

RECORD(GameOptions, values, saveSlot, invertLookY, optionToggleB, optionValueA, vibration,
       optionToggleC, interactHoldAfterUse, fieldOfView, qualityLevel, fullScreen, windowed, vSync,
       screenWidth, screenHeight, interfaceScale, language, frameRateCap, markerOverride,
       optionValueC, optionValueD, optionToggleD, optionToggleE, optionToggleF, lookSensitivity,
       volume1, volume2, volume3, volume4, showCrosshair, cameraShake)

constexpr const char* kName = "options";
constexpr std::string_view kLanguagePreference = "language";

void GameOptions::Apply() const {
  constexpr int kFrameRates[] = {-1, 30, 60};
  if (frameRateCap >= 0 && frameRateCap <= 2)
    QualitySettings::targetFrameRate = kFrameRates[frameRateCap];
  ApplyQuality();
  if (screenWidth && screenHeight)
    Screen::SetResolution(screenWidth, screenHeight,
                          fullScreen ? FullScreenMode::FullScreenWindow : FullScreenMode::Windowed);
}

void GameOptions::ApplyQuality() const {
  if (qualityLevel != -1) QualitySettings::SetQualityLevel(qualityLevel);
  QualitySettings::vSyncCount = vSync;
  OptionsApplied.Raise();
}

void GameOptions::ApplyLoaded() const {
  Apply();
  if (!TextFormat::IsBlank(language))
    Localizer::SetLanguage(Preferences::GetString(kLanguagePreference, language));
  OptionsLoaded.Raise();
}

void GameOptions::Load(const Delegate<void(const GameOptions*)>& callback) {
  SaveFiles::ReadAsync<GameOptions>(kName, [callback](const GameOptions* options) {
    try {
      if (options) options->ApplyLoaded();
    } catch (...) {
      Log::Exception("Not all options could be applied");  // who waits for them gets them anyway
    }
    if (callback.IsAlive()) callback(options);
  });
}

void GameOptions::Save() const { SaveFiles::WriteAsync(kName, *this); }

}  // namespace halvorn
