/*
 * Brings the player's options into force and keeps them on disk. Load reads the record, Clamp puts
 * bad values right, ApplyLoaded hands display, sound and language to the engine, and only then
 * does the caller get its callback. Apply covers the display alone and goes through ApplyQuality,
 * which raises OptionsApplied.
 */
#include "halvorn/platform/GameOptions.h"

#include <algorithm>
#include <iterator>

#include "engine/audio/SoundEngine.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Preferences.h"
#include "engine/services/Localization.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/platform/FrameRates.h"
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

void GameOptions::Apply() const {
  // An index outside the table leaves the frame rate as it is, since a record needn't have been
  // through Clamp here. Index 0 gives -1, index 2 gives 60.
  if (frameRateCap >= 0 && frameRateCap < std::ssize(kFrameRates))
    QualitySettings::targetFrameRate = kFrameRates[frameRateCap];
  ApplyQuality();
  if (screenWidth > 0 && screenHeight > 0) ApplyScreen();
}

/// A size that the screen doesn't have, such as that of a window whose edge was pulled, is no
/// reason to stay a window.
void GameOptions::ApplyScreen() const {
  const auto sizes = Screen::Resolutions();
  Vector2Int size(screenWidth, screenHeight);
  // With 1000 x 700 stored and not in the list, full screen takes the last size listed, while a
  // window keeps the size it has now.
  if (std::find(sizes.begin(), sizes.end(), size) == sizes.end())
    size = fullScreen ? sizes.back() : Vector2Int(Screen::width(), Screen::height());
  Screen::SetResolution(size.x, size.y,
                        fullScreen ? FullScreenMode::FullScreenWindow : FullScreenMode::Windowed);
}

void GameOptions::ApplyQuality() const {
  if (qualityLevel != -1) QualitySettings::SetQualityLevel(qualityLevel);
  // Level -1 leaves the engine's quality alone but still allows 100 marks; only level 0 cuts them
  // to 40.
  FadingObjectRegistry::SetMaxObjects(qualityLevel == 0 ? 40 : 100);
  QualitySettings::vSyncCount = vSync;
  QualitySettings::renderScale = Has("renderScale") ? Get("renderScale") / 100.f : 1;
  // Within Apply this comes before ApplyScreen, so listeners can't count on the new screen size
  // yet.
  OptionsApplied.Raise();
}

// The one effects volume drives three mixer parameters. The factor scales the master alone and
// isn't stored: 80 with a factor of 0.5 sends 40.
void GameOptions::ApplyVolumes(float masterFactor) const {
  const auto send = [](std::string_view parameter, int volume, float factor = 1) {
    SoundEngine::SetParameter(parameter, static_cast<float>(volume) * factor);
  };
  send("EffectsVolume", EffectsVolume());
  send("MenuVolume", EffectsVolume());
  send("AmbienceVolume", EffectsVolume());
  send("MasterVolume", MasterVolume(), masterFactor);
  send("MusicVolume", MusicVolume());
  send("VoiceVolume", VoiceVolume());
}

void GameOptions::ApplyLoaded() const {
  GameOptions display = *this;
  // Width 0 makes Apply skip ApplyScreen. It is set in a copy, so the stored size survives.
  if (!fullScreen) display.screenWidth = 0;  // a window has opened as he left it
  display.Apply();
  ApplyVolumes();
  if (!TextFormat::IsBlank(language))
    Localizer::SetLanguage(Preferences::GetString(Localization::kPreference, language));
  OptionsLoaded.Raise();
}

void GameOptions::Clamp() {
  const GameOptions usual;
  const auto keep = [&](auto GameOptions::*option, auto low, auto high) {
    // What is out of range goes back to its default, not to the nearest limit: a fieldOfView of
    // 200 becomes 80, not 110. The test is negated so that NaN, which fails every comparison, is
    // replaced too.
    if (!(this->*option >= low && this->*option <= high)) this->*option = usual.*option;
  };
  keep(&GameOptions::saveSlot, 0, SaveFiles::kSlots - 1);
  keep(&GameOptions::optionValueA, 0, 100);
  keep(&GameOptions::fieldOfView, 60, 110);
  keep(&GameOptions::qualityLevel, -1, static_cast<int>(QualitySettings::names().size()) - 1);
  keep(&GameOptions::interfaceScale, 0.5f, 1.5f);
  keep(&GameOptions::frameRateCap, 0, static_cast<int>(std::ssize(kFrameRates)) - 1);
  keep(&GameOptions::markerOverride, 0, 3);
  keep(&GameOptions::optionValueC, 0, 2);
  keep(&GameOptions::optionValueD, 0, 4);
  keep(&GameOptions::lookSensitivity, 0.01f, 100);
  for (const auto volume :
       {&GameOptions::volume1, &GameOptions::volume2, &GameOptions::volume3, &GameOptions::volume4})
    keep(volume, 0, 100);
  const auto keepValue = [&](const char* key, int low, int high) {
    // Keyed options have no default member to copy, so a bad one is erased: a renderScale of 30
    // then counts as absent, and ApplyQuality uses 1.
    if (Has(key) && (Get(key) < low || Get(key) > high)) values.erase(key);
  };
  keepValue("renderScale", 50, 100);
  keepValue("film", 0, 7);
}

void GameOptions::Load(const Delegate<void(const GameOptions*)>& callback) {
  SaveFiles::ReadAsync<GameOptions>(kName, [callback](const GameOptions* stored) {
    GameOptions options;
    if (stored) options = *stored;
    options.Clamp();
    Log::Guard("Not all options could be applied", nullptr, [&] {
      if (stored) options.ApplyLoaded();
    });
    // The receiver may be gone by the time the file is read; the options are applied all the same.
    // The pointer leads to a local, so whoever wants to keep the options must copy them.
    if (callback.IsAlive()) callback(stored ? &options : nullptr);
  });
}

// Nothing is checked on the way out; Clamp does that at the next Load.
void GameOptions::Save() const { SaveFiles::WriteAsync(kName, *this); }

}  // namespace halvorn
