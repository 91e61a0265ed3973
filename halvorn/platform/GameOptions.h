#pragma once

#include <string>
#include <string_view>

#include "engine/base/Delegate.h"
#include "halvorn/core/events/GameEvent.h"
#include "halvorn/util/KeyedIntRecord.h"

namespace halvorn {

/// What the player has set; `options.json`.
struct GameOptions : KeyedIntRecord {
  static constexpr int kUsualAimAssist = 50;

  int saveSlot = 0;  ///< the profile in use
  bool invertLookY = false;
  bool optionToggleB = true;           ///< aim assist, which works with a controller only
  int optionValueA = kUsualAimAssist;  ///< strength of the aim assist
  bool vibration = true;               ///< of the controller, for shots and hits
  bool optionToggleC = true;           ///< looking around is smoothed
  bool interactHoldAfterUse = false;   ///< a released button still counts as held after a use
  float fieldOfView = 80;              ///< degrees, 60 to 110
  int qualityLevel = -1;               ///< of QualitySettings; -1 leaves it as it is
  bool fullScreen = true;
  bool windowed = false;  ///< what the settings show; fullScreen decides
  bool vSync = true;
  int screenWidth = 0;  ///< pixels; 0 until he has chosen, which leaves screen and window alone
  int screenHeight = 0;
  float interfaceScale = 1;  ///< 0.5 to 1.5
  std::string language;      ///< empty for the one that the game starts with
  int frameRateCap = 0;      ///< 0 none, 1 for 30, 2 for 60 frames a second
  // Marks on the HUD, see HudIndicatorSettings.
  int markerOverride = 0;     ///< 0 to 3, how thick their lines are; above 0 boxes have all details
  int optionValueC = 1;       ///< none, at the edge, on a compass
  int optionValueD = 1;       ///< 0 to 4, how large they are
  bool optionToggleD = true;  ///< for what there is to take
  bool optionToggleE = true;  ///< for machines
  bool optionToggleF = true;  ///< boxes of what lives have its colour
  float lookSensitivity = 1;
  int volume1 = 100;  ///< percent; effects
  int volume2 = 100;  ///< percent; everything
  int volume3 = 80;   ///< percent; music
  int volume4 = 100;  ///< percent; voices
  bool showCrosshair = true;
  bool cameraShake = true;  ///< the view is kicked by shots and hits

  /// Of two texts about a button, the one that holds for the player.
  std::string_view HoldOrPress(std::string_view hold, std::string_view press) const {
    return interactHoldAfterUse ? press : hold;
  }

  // What options without a telling name stand for. Those of marks are read by HudIndicatorSettings.
  bool HasAimAssist() const { return optionToggleB; }
  float AimAssist() const { return static_cast<float>(optionValueA) / 60; }  ///< 1 pulls fully
  bool SmoothsLook() const { return optionToggleC; }
  int EffectsVolume() const { return volume1; }
  int MasterVolume() const { return volume2; }
  int MusicVolume() const { return volume3; }
  int VoiceVolume() const { return volume4; }

  static inline GameEvent OptionsApplied;
  static inline GameEvent OptionsLoaded;  ///< a record from disk is in use

  void Apply() const;         ///< the display settings
  void ApplyQuality() const;  ///< only those that cost time
  void ApplyVolumes(float masterFactor = 1) const;
  void ApplyLoaded() const;  ///< all, and the language

  /// Takes back into its range what was edited by hand.
  void Clamp();

  /// Applies the stored options and calls back with them, or with null when there are none that can
  /// be read.
  static void Load(const Delegate<void(const GameOptions*)>& callback);
  void Save() const;

 private:
  void ApplyScreen() const;
};

}  // namespace halvorn
