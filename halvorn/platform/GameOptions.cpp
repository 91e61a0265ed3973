#include "halvorn/platform/GameOptions.h"

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Preferences.h"
#include "engine/services/File.h"
#include "halvorn/platform/Localizer.h"

namespace halvorn {

RECORD(GameOptions, values, saveSlot, invertLookY, optionToggleB, optionValueA, vibration,
       optionToggleC, interactHoldAfterUse, fieldOfView, qualityLevel, fullScreen, windowed, vSync,
       screenWidth, screenHeight, interfaceScale, language, frameRateCap, markerOverride,
       optionValueC, optionValueD, optionToggleD, optionToggleE, optionToggleF, lookSensitivity,
       volume1, volume2, volume3, volume4, showCrosshair, cameraShake)

constexpr std::string_view kLanguagePreference = "language";

static std::string Path() { return Application::persistentDataPath() + "/options.json"; }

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
  if (language.find_first_not_of(" \t\r\n") != language.npos)
    Localizer::SetLanguage(Preferences::GetString(kLanguagePreference, language));
  OptionsLoaded.Raise();
}

void GameOptions::Load(const Delegate<void(const GameOptions*)>& callback) {
  GameOptions options;
  const GameOptions* loaded = nullptr;
  try {
    if (const auto text = File::Read(Path())) {
      JsonReader().Read(Json::Parse(*text), options);
      loaded = &options;
    }
  } catch (const JsonError& error) {
    Log::Error(Text("The options can't be read: ", error.what(), ". They are kept as ",
                    File::SetAside(Path())));
  } catch (const FileError& error) {
    Log::Error(error.what());
  }
  if (loaded) loaded->ApplyLoaded();
  callback(loaded);
}

void GameOptions::Save() const {
  File::Write(Path(), ToJson(KindOf<GameOptions>(), this).ToText());
}

}  // namespace halvorn
