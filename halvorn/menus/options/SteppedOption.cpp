/*
 * Moves a whole number along a scale with a lowest value, a highest value and a step, for settings
 * kept in GameOptions. The classes below turn the stored setting into that number with Read and
 * back with Write, put it into words with Describe and carry it out with Apply. Keys and clicks
 * come through Step and the slider through Follow; both end in Set, which writes, applies and
 * shows. No row keeps the number itself: it is read from the options each time.
 */
#include "halvorn/menus/options/SteppedOption.h"

#include <cmath>

#include "engine/base/Text.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Selectable.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/platform/CameraQualityApplier.h"
#include "halvorn/platform/FrameRates.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(SteppedOption)
DESCRIBE(NumericOption)
DESCRIBE(AimAssistStrengthOption)
DESCRIBE(SensitivityOption)
DESCRIBE(InterfaceScaleOption)
DESCRIBE(FrameCapOption)
DESCRIBE(RenderScaleOption)
DESCRIBE(FilmOption)
DESCRIBE(IndicatorModeOption)
DESCRIBE(IndicatorScaleOption)
DESCRIBE(LineWidthOption)

void SteppedOption::Start() {
  OptionBase::Start();
  const Scale scale = GetScale();
  bar_ = scale.isAmount ? GetComponentInChildren<Slider>(true) : nullptr;
  if (bar_) {
    // Active before Initialise runs, whose search for graphics doesn't ask for inactive ones.
    bar_->gameObject->SetActive(true);
    if (element_) {
      element_->Initialise();                  // the bar looks as the row does
      element_->onClick.RemoveAllListeners();  // a click beside it would make the loudest silent
    }
    bar_->minValue = static_cast<float>(scale.lowest);
    bar_->maxValue = static_cast<float>(scale.highest);
    // Bound after the range is set, since a new range may move the value and Follow would take
    // that for a move by hand.
    bar_->onValueChanged.AddListener(Bind<&SteppedOption::Follow>(this));
  }
  Reload();
}

void SteppedOption::Reload() {
  Apply();
  Refresh();
}

void SteppedOption::Refresh() {
  const int value = Read(SaveManager::Options());
  Show(GetScale().key, Describe(value));
  // Setting the bar can call Follow, which rounds to whole steps. Without the flag, merely showing
  // a stored 73 on a scale from 0 in tens would write 70.
  isShowing_ = true;
  if (bar_) bar_->SetValue(static_cast<float>(value));
  isShowing_ = false;
}

void SteppedOption::Follow() {
  if (isShowing_) return;  // nobody has moved it
  const Scale scale = GetScale();
  // Counted from the lowest value: on a scale from 60 in fives, a bar at 73 gives 2.6 steps,
  // rounded to 3, and so 75.
  const float steps = (bar_->Value() - bar_->minValue) / static_cast<float>(scale.step);
  const int value = scale.lowest + static_cast<int>(std::lround(steps)) * scale.step;
  // While the bar is dragged within one step, nothing is written or heard.
  if (value != Read(SaveManager::Options())) {
    Set(value);
    SoundLibrary::PlayOptionCue();
  }
}

// A fresh GameOptions holds the defaults, so they needn't be repeated here.
void SteppedOption::SetToDefault() { Set(Read(GameOptions())); }

bool SteppedOption::GoesOn(int direction) const {
  const Scale scale = GetScale();
  const int next = Read(SaveManager::Options()) + direction * scale.step;
  // A held key stops at either end of an amount, whereas a single press goes through Step and
  // wraps round. Anything that isn't an amount never repeats.
  return scale.isAmount && next >= scale.lowest && next <= scale.highest;
}

void SteppedOption::Step(int direction) {
  const Scale scale = GetScale();
  const int value = Read(SaveManager::Options()) + direction * scale.step;
  // Past one end it goes on at the other: on a scale from 5 to 20 in fives, 20 + 5 gives 5 and 5 -
  // 5 gives 20.
  Set(value > scale.highest ? scale.lowest : value < scale.lowest ? scale.highest : value);
  SoundLibrary::PlayOptionCue();
}

void SteppedOption::Set(int value) {
  Write(SaveManager::Instance()->options, value);
  Reload();
}

// Rounded because most tenths have no exact float; cutting off would turn a value just below 7
// into 6.
static int Tenths(float value) { return static_cast<int>(std::lround(value * 10)); }

static std::string Percent(int value) { return Text(value, " %"); }

// ---- Each of them ------------------------------------------------------------------------------

int NumericOption::Read(const GameOptions& options) const {
  return static_cast<int>(std::lround(options.fieldOfView));
}
void NumericOption::Write(GameOptions& options, int value) const {
  options.fieldOfView = static_cast<float>(value);
}
std::string NumericOption::Describe(int value) const { return Text(value, "°"); }

int AimAssistStrengthOption::Read(const GameOptions& options) const {
  return Tenths(static_cast<float>(options.optionValueA) / GameOptions::kUsualAimAssist);
}
void AimAssistStrengthOption::Write(GameOptions& options, int value) const {
  // Counts in tenths of the usual strength, so 10 stores exactly that and reads as 100 %.
  // Multiplied first, because value / 10 alone would be 0 for anything below 10.
  options.optionValueA = value * GameOptions::kUsualAimAssist / 10;
}
std::string AimAssistStrengthOption::Describe(int value) const { return Percent(value * 10); }
bool AimAssistStrengthOption::Counts() const { return SaveManager::Options().HasAimAssist(); }

int SensitivityOption::Read(const GameOptions& options) const {
  return Tenths(options.lookSensitivity);
}
void SensitivityOption::Write(GameOptions& options, int value) const {
  options.lookSensitivity = static_cast<float>(value) / 10;
}
std::string SensitivityOption::Describe(int value) const { return Percent(value * 10); }

int InterfaceScaleOption::Read(const GameOptions& options) const {
  return Tenths(options.interfaceScale);
}
void InterfaceScaleOption::Write(GameOptions& options, int value) const {
  options.interfaceScale = static_cast<float>(value) / 10;
}
std::string InterfaceScaleOption::Describe(int value) const { return Percent(value * 10); }
// Raised at every Reload, including the one in Start, not only when the scale has changed.
void InterfaceScaleOption::Apply() { SaveManager::InterfaceScaleChanged.Raise(); }

std::string FrameCapOption::Describe(int value) const {
  // The value is a place in kFrameRates, not a rate; 0 stands for no limit.
  return value == 0 ? Localizer::Translate("no limit") : Text(kFrameRates[value]);
}

int RenderScaleOption::Read(const GameOptions& options) const {
  // Options that don't have the entry yet count as 100, which Apply turns into a factor of 1.
  return options.Has("renderScale") ? options.Get("renderScale") : 100;
}
void RenderScaleOption::Write(GameOptions& options, int value) const {
  options.Set("renderScale", value);
}
std::string RenderScaleOption::Describe(int value) const { return Percent(value); }
void RenderScaleOption::Apply() {
  QualitySettings::renderScale = static_cast<float>(Read(SaveManager::Options())) / 100;
}

int FilmOption::Read(const GameOptions& options) const {
  return options.Has("film") ? options.Get("film") : 0;
}
void FilmOption::Write(GameOptions& options, int value) const { options.Set("film", value); }
std::string FilmOption::Describe(int value) const {
  constexpr const char* kFilms[] = {"off",    "Print", "Paper", "Brush",
                                    "Silver", "Dots",  "Soft",  "Pencil"};
  // The scale has to stay within 0 to 7, the places in this table; a new film needs an entry here
  // as well.
  return Localizer::Translate(kFilms[value]);
}
void FilmOption::Apply() {
  // The cameras are handed no value, so the option has to be written before this; Set keeps that
  // order.
  for (const auto& camera : FindObjectsOfType<CameraQualityApplier>()) camera->Apply();
}

std::string IndicatorModeOption::Describe(int value) const {
  constexpr std::string_view kModes[] = {"off", "at the edge", "on a compass"};
  return Localizer::Translate(kModes[value]);
}

std::string IndicatorScaleOption::Describe(int) const {
  // Shows the factor in force and not the number passed in, which also relies on Set writing
  // first.
  return Percent(static_cast<int>(HudIndicatorSettings::ScaleFactor() * 100));
}
bool IndicatorScaleOption::Counts() const { return HudIndicatorSettings::HasMarks(); }

std::string LineWidthOption::Describe(int value) const {
  constexpr std::string_view kWidths[] = {"fine", "normal", "thick", "very thick"};
  return Localizer::Translate(kWidths[value]);
}
// While there are no boxes, OptionBase::Update dims the row and makes it unavailable.
bool LineWidthOption::Counts() const { return HudIndicatorSettings::HasBoxes(); }

}  // namespace halvorn
