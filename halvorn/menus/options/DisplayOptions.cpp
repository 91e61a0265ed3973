/*
 * Lets the rows of the settings step through languages and display choices. A language is switched
 * at each step, while quality and resolution only move an index until ApplyDisplayButton writes
 * it, together with the toggles, into the options and applies them. Each display row keeps the
 * index it last read in inUse_, and a difference between the two means a choice not yet applied.
 * After applying, the button reloads these rows, which makes both equal again.
 */
#include "halvorn/menus/options/DisplayOptions.h"

#include <algorithm>
#include <utility>

#include "engine/base/Text.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/options/ToggleOptions.h"
#include "halvorn/platform/FrameRates.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(LanguageOption)
DESCRIBE(DisplayChoice)
DESCRIBE(QualityOption)
DESCRIBE(ResolutionOption)
DESCRIBE(ApplyDisplayButton, FIELDS(waitingText), CALLS(Apply))

// ---- Language ----------------------------------------------------------------------------------

void LanguageOption::Start() {
  OptionBase::Start();
  Refresh();
}

// Writes no label itself: OptionBase::Start has bound Refresh to LanguageChanged.
void LanguageOption::Step(int direction) {
  Localizer::CycleLanguage(direction);
  SoundLibrary::PlayOptionCue();
}

void LanguageOption::Refresh() {
  Show("Language", Localizer::Translate(Localizer::CurrentLanguage()));
}

// ---- Picture -----------------------------------------------------------------------------------

void DisplayChoice::Start() {
  OptionBase::Start();
  Reload();
}

void DisplayChoice::Step(int direction) {
  const int count = Count();
  // From -1, a step back has to start at 0 to reach the last choice: of five, (0 - 1 + 5) % 5 is
  // 4, where -1 would give 3. A step forward from -1 gives 0 as it is.
  const int from = index < 0 && direction < 0 ? 0 : index;
  // Adding count keeps the left side of % from being negative; with no choices at all the index
  // stays as it is.
  if (count > 0) index = (from + direction + count) % count;
  Refresh();
  SoundLibrary::PlayOptionCue();
}

int QualityOption::Count() const { return static_cast<int>(QualitySettings::names().size()); }

void QualityOption::Reload() {
  index = inUse_ = QualitySettings::GetQualityLevel();
  Refresh();
}

void QualityOption::Refresh() {
  Show("Quality", Localizer::Translate(QualitySettings::names().at(index)));
}

int ResolutionOption::Count() const { return static_cast<int>(Screen::Resolutions().size()); }

Vector2Int ResolutionOption::Size() const {
  // None of the listed sizes is chosen, so the row shows the one the picture has now.
  if (index < 0) return {Screen::width(), Screen::height()};
  const auto sizes = Screen::Resolutions();  // fewer once he has changed to a smaller screen
  return sizes[std::min<std::size_t>(index, sizes.size() - 1)];
}

void ResolutionOption::Reload() {
  const GameOptions& options = SaveManager::Options();
  const auto sizes = Screen::Resolutions();
  const auto find = [&](int width, int height) {
    const auto found = std::ranges::find(sizes, Vector2Int(width, height));
    return found == sizes.end() ? -1 : static_cast<int>(found - sizes.begin());
  };
  const bool isWindow = Screen::IsWindow() && !Screen::IsFullScreen();  // its edge may be pulled
  // In a window the stored size may be out of date, so only its real size is looked up. In full
  // screen the stored size goes first and the real one is the fallback. A window pulled to 1000 ×
  // 700 that isn't in the list ends at -1.
  index = isWindow ? -1 : find(options.screenWidth, options.screenHeight);
  if (index < 0) index = find(Screen::width(), Screen::height());
  inUse_ = index;
  Refresh();
}

/// It may take the desktop a while to make a window of a full screen.
void ResolutionOption::Update() {
  DisplayChoice::Update();
  const Vector2Int screen(Screen::width(), Screen::height());
  // The new size is remembered in either case, but the row reloads only while nothing is pending;
  // otherwise a choice not yet applied would be lost when the window changes.
  if (std::exchange(screen_, screen) != screen && !IsChanged()) Reload();
}

void ResolutionOption::Refresh() { Show("Resolution", Text(Size().x, " × ", Size().y)); }

// ---- All at once -------------------------------------------------------------------------------

bool ApplyDisplayButton::IsWaiting() const {
  const auto page = transform->Parent()->Parent();
  const GameOptions& options = SaveManager::Options();
  // The toggles are compared with the stored options, the frame cap the other way round: its
  // stored value with the rate that is in use.
  return page->GetComponentInChildren<FullscreenToggle>()->value != options.fullScreen ||
         page->GetComponentInChildren<VSyncToggle>()->value != options.vSync ||
         QualitySettings::targetFrameRate != kFrameRates[options.frameRateCap] ||
         std::ranges::any_of(page->GetComponentsInChildren<DisplayChoice>(),
                             [](const auto& choice) { return choice->IsChanged(); });
}

void ApplyDisplayButton::Update() {
  if (waitingText) waitingText->text = IsWaiting() ? Localizer::Translate("Not in use yet") : "";
}

void ApplyDisplayButton::Apply() {
  const auto page = transform->Parent()->Parent();
  GameOptions& options = SaveManager::Instance()->options;
  options.fullScreen = page->GetComponentInChildren<FullscreenToggle>()->value;
  options.windowed = !options.fullScreen;
  options.vSync = page->GetComponentInChildren<VSyncToggle>()->value;
  options.qualityLevel = page->GetComponentInChildren<QualityOption>()->index;
  const auto resolution = page->GetComponentInChildren<ResolutionOption>();
  // Going from a window to full screen with the resolution left alone takes the last size in the
  // list. A window of 1280 × 720 would otherwise become a full screen of 1280 × 720.
  const bool isFilled = options.fullScreen && !Screen::IsFullScreen() && !resolution->IsChanged();
  const Vector2Int size = isFilled ? Screen::Resolutions().back()  // not a small window enlarged
                                   : resolution->Size();
  options.screenWidth = size.x;
  options.screenHeight = size.y;
  options.Apply();
  options.screenWidth = Screen::width();  // what has come of it
  options.screenHeight = Screen::height();
  // Comes last, since ResolutionOption looks up the stored size; from here on IsChanged is false
  // for these rows.
  for (const auto& choice : page->GetComponentsInChildren<DisplayChoice>()) choice->Reload();
  SoundLibrary::PlayOptionCue();
}

}  // namespace halvorn
