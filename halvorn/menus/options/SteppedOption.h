#pragma once

#include <string>
#include <string_view>

#include "halvorn/menus/options/OptionBase.h"
#include "halvorn/platform/GameOptions.h"

namespace engine {
class Slider;
}

namespace halvorn {

/// A number of the options that goes up and down in even steps; past its end it begins anew. An
/// amount can also be dragged along the bar below it.
class SteppedOption : public OptionBase {
 public:
  void Decrease() override { Step(-1); }
  void Increase() override { Step(1); }
  void Reload() override;
  void Refresh() override;

 protected:
  struct Scale {
    std::string_view key;  ///< its name, in the base language
    int lowest, highest, step = 1;
    bool isAmount = true;               ///< and not one of several kinds
    int GameOptions::*field = nullptr;  ///< null for those that read and write it their own way
  };

  void Start() override;
  bool GoesOn(int direction) const override;  ///< amounts do, as far as their end
  virtual Scale GetScale() const = 0;
  virtual int Read(const GameOptions& options) const { return options.*GetScale().field; }
  virtual void Write(GameOptions& options, int value) const { options.*GetScale().field = value; }
  virtual std::string Describe(int value) const = 0;
  virtual void Apply() {}  ///< lets a change be seen or heard
  void SetToDefault();

 private:
  void Step(int direction);
  void Set(int value);
  void Follow();  ///< the bar

  Ref<Slider> bar_;  ///< may be none
  bool isShowing_ = false;

  TYPE(SteppedOption, OptionBase)
};

/// The field of view.
class NumericOption : public SteppedOption {
 protected:
  Scale GetScale() const override { return {"Field of view", 60, 110, 10}; }
  int Read(const GameOptions& options) const override;
  void Write(GameOptions& options, int value) const override;
  std::string Describe(int value) const override;
  TYPE(NumericOption, SteppedOption)
};

class AimAssistStrengthOption : public SteppedOption {
 public:
  void ResetToDefault() override { SetToDefault(); }

 protected:
  Scale GetScale() const override { return {"Strength of the aim assist", 2, 20}; }  // tenths
  bool Counts() const override;
  int Read(const GameOptions& options) const override;
  void Write(GameOptions& options, int value) const override;
  std::string Describe(int value) const override;
  TYPE(AimAssistStrengthOption, SteppedOption)
};

/// How fast the view turns.
class SensitivityOption : public SteppedOption {
 public:
  void ResetToDefault() override { SetToDefault(); }

 protected:
  Scale GetScale() const override { return {"Look sensitivity", 1, 30}; }  // tenths
  int Read(const GameOptions& options) const override;
  void Write(GameOptions& options, int value) const override;
  std::string Describe(int value) const override;
  TYPE(SensitivityOption, SteppedOption)
};

/// How large the HUD and the menus are. A bar would move away under the pointer.
class InterfaceScaleOption : public SteppedOption {
 protected:
  Scale GetScale() const override { return {"Size of the display", 5, 15, 1, false}; }  // tenths
  int Read(const GameOptions& options) const override;
  void Write(GameOptions& options, int value) const override;
  std::string Describe(int value) const override;
  void Apply() override;
  TYPE(InterfaceScaleOption, SteppedOption)
};

/// Holds from the moment the ApplyDisplayButton is pressed.
class FrameCapOption : public SteppedOption {
 protected:
  Scale GetScale() const override {
    return {"Frames a second", 0, 2, 1, false, &GameOptions::frameRateCap};
  }
  std::string Describe(int value) const override;
  TYPE(FrameCapOption, SteppedOption)
};

/// Of the world; the display over it stays sharp.
class RenderScaleOption : public SteppedOption {
 protected:
  Scale GetScale() const override { return {"Sharpness", 50, 100, 10}; }  // percent
  int Read(const GameOptions& options) const override;
  void Write(GameOptions& options, int value) const override;
  std::string Describe(int value) const override;
  void Apply() override;
  TYPE(RenderScaleOption, SteppedOption)
};

/// The film that the player sees the game on: MultiModeFilterEffect.
class FilmOption : public SteppedOption {
 protected:
  Scale GetScale() const override { return {"Look of the picture", 0, 7, 1, false}; }
  int Read(const GameOptions& options) const override;
  void Write(GameOptions& options, int value) const override;
  std::string Describe(int value) const override;
  void Apply() override;
  TYPE(FilmOption, SteppedOption)
};

// Marks on the HUD, see HudIndicatorSettings.

class IndicatorModeOption : public SteppedOption {
 protected:
  Scale GetScale() const override { return {"Marks", 0, 2, 1, false, &GameOptions::optionValueC}; }
  std::string Describe(int value) const override;
  TYPE(IndicatorModeOption, SteppedOption)
};

class IndicatorScaleOption : public SteppedOption {
 protected:
  Scale GetScale() const override {
    return {"Size of marks", 0, 4, 1, false, &GameOptions::optionValueD};
  }
  bool Counts() const override;
  std::string Describe(int value) const override;
  TYPE(IndicatorScaleOption, SteppedOption)
};

class LineWidthOption : public SteppedOption {
 protected:
  Scale GetScale() const override {
    return {"Lines of marks", 0, 3, 1, false, &GameOptions::markerOverride};
  }
  bool Counts() const override;
  std::string Describe(int value) const override;
  TYPE(LineWidthOption, SteppedOption)
};

}  // namespace halvorn
