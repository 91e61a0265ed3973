/*
 * Settings with two states, each made of a name and a reference to one bool in GameOptions. The
 * base class flips value, writes it through Flag and shows it, so a plain kind needs just Key and
 * Flag. Some marks on the HUD add Counts, and the display kinds replace Store so that a press
 * changes value but leaves the options alone.
 */
#pragma once

#include <string_view>

#include "halvorn/menus/options/OptionBase.h"
#include "halvorn/platform/GameOptions.h"

namespace engine {
class Toggle;
}

namespace halvorn {

/// A setting that is on or off.
class ToggleOption : public OptionBase {
 public:
  // The state on show. With the base Store it equals the flag in the options after a Toggle; in a
  // DisplayToggle the two may differ until the flag is written elsewhere or Reload fetches it.
  bool value = false;

  void Toggle();
  // With two states a step down and a step up are the same flip: from on, either one leads to off.
  void Decrease() override { Toggle(); }
  void Increase() override { Toggle(); }
  void Reload() override;
  void Refresh() override;

 protected:
  void Start() override;
  virtual std::string_view Key() const = 0;  ///< its name, in the base language
  // Gives a reference, so that one method serves both reading and writing. The options are a
  // parameter because SetToDefault asks a fresh GameOptions instead of the saved one.
  virtual bool& Flag(GameOptions& options) const = 0;
  // Runs after value has changed and before Refresh, from Toggle and from SetToDefault.
  virtual void Store();  ///< writes the setting
  void SetToDefault();

 private:
  void Follow();  ///< the switch

  Ref<engine::Toggle> switch_;  ///< may be none

  TYPE(ToggleOption, OptionBase)
};

class AimAssistToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Aim assist"; }
  bool& Flag(GameOptions& it) const override { return it.optionToggleB; }
  TYPE(AimAssistToggle, ToggleOption)
};

class CameraShakeToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Camera shake"; }
  bool& Flag(GameOptions& it) const override { return it.cameraShake; }
  TYPE(CameraShakeToggle, ToggleOption)
};

/// What must be held goes on after one press.
class HoldFreeToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Press instead of hold"; }
  bool& Flag(GameOptions& it) const override { return it.interactHoldAfterUse; }
  TYPE(HoldFreeToggle, ToggleOption)
};

class MouseSmoothingToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Smooth mouse"; }
  bool& Flag(GameOptions& it) const override { return it.optionToggleC; }
  TYPE(MouseSmoothingToggle, ToggleOption)
};

class VibrationToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Vibration"; }
  bool& Flag(GameOptions& it) const override { return it.vibration; }
  TYPE(VibrationToggle, ToggleOption)
};

class CrosshairToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Crosshair"; }
  bool& Flag(GameOptions& it) const override { return it.showCrosshair; }
  TYPE(CrosshairToggle, ToggleOption)
};

class InvertLookToggle : public ToggleOption {
 public:
  // Among the toggles here this one alone overrides the reset; the others keep what OptionBase
  // does.
  void ResetToDefault() override { SetToDefault(); }

 protected:
  std::string_view Key() const override { return "Invert looking up and down"; }
  bool& Flag(GameOptions& it) const override { return it.invertLookY; }
  TYPE(InvertLookToggle, ToggleOption)
};

// Marks on the HUD, see HudIndicatorSettings.

class DeviceIndicatorToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Mark finds"; }
  // Nothing is remembered here: each call asks HudIndicatorSettings again, so the answer follows
  // its present state.
  bool Counts() const override;
  bool& Flag(GameOptions& it) const override { return it.optionToggleD; }
  TYPE(DeviceIndicatorToggle, ToggleOption)
};

class CategoryIndicatorToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Mark machines"; }
  bool Counts() const override;
  bool& Flag(GameOptions& it) const override { return it.optionToggleE; }
  TYPE(CategoryIndicatorToggle, ToggleOption)
};

class LivingBoxColourToggle : public ToggleOption {
 protected:
  std::string_view Key() const override { return "Coloured frames"; }
  bool Counts() const override;
  bool& Flag(GameOptions& it) const override { return it.optionToggleF; }
  TYPE(LivingBoxColourToggle, ToggleOption)
};

/// Waits for the ApplyDisplayButton.
class DisplayToggle : public ToggleOption {
 protected:
  // Left empty so that Toggle changes value and the text but not GameOptions. Turned from off to
  // on and then reloaded, the toggle shows off again, as the stored flag hasn't changed.
  void Store() override {}
  TYPE(DisplayToggle, ToggleOption)
};

/// Off: the game is in a window, which the player may move.
class FullscreenToggle : public DisplayToggle {
 protected:
  std::string_view Key() const override { return "Full screen"; }
  bool& Flag(GameOptions& it) const override { return it.fullScreen; }
  TYPE(FullscreenToggle, DisplayToggle)
};

class VSyncToggle : public DisplayToggle {
 protected:
  std::string_view Key() const override { return "Vertical sync"; }
  bool& Flag(GameOptions& it) const override { return it.vSync; }
  TYPE(VSyncToggle, DisplayToggle)
};

}  // namespace halvorn
