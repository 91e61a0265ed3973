#include "halvorn/menus/options/DisplayOptions.h"

#include <algorithm>

#include "engine/base/Text.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "halvorn/menus/options/ToggleOptions.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(LanguageOption)
DESCRIBE(QualityOption)
DESCRIBE(ResolutionOption)
DESCRIBE(ApplyDisplayButton, CALLS(Apply))

// ---- Language ----------------------------------------------------------------------------------

void LanguageOption::Start() {
  OptionBase::Start();
  Refresh();
}

void LanguageOption::Step(int direction) {
  Localizer::CycleLanguage(direction);
  SoundLibrary::PlayOptionCue();
}

void LanguageOption::Refresh() { Show("Language", Localizer::Translate(Localizer::CurrentLanguage())); }

// ---- Quality -----------------------------------------------------------------------------------

void QualityOption::Start() {
  OptionBase::Start();
  Reload();
}

void QualityOption::Reload() {
  level = QualitySettings::GetQualityLevel();
  Refresh();
}

void QualityOption::Step(int direction) {
  const int count = static_cast<int>(QualitySettings::names().size());
  level = (level + direction + count) % count;
  Refresh();
  SoundLibrary::PlayOptionCue();
}

void QualityOption::Refresh() {
  Show("Quality", Localizer::Translate(QualitySettings::names().at(level)));
}

// ---- Size --------------------------------------------------------------------------------------

void ResolutionOption::Start() {
  OptionBase::Start();
  Reload();
}

void ResolutionOption::Reload() {
  GameOptions& options = SaveManager::Instance()->options;
  if (options.screenWidth == 0) options.screenWidth = Screen::width();
  if (options.screenHeight == 0) options.screenHeight = Screen::height();
  size = {options.screenWidth, options.screenHeight};
  Refresh();
}

void ResolutionOption::Step(int direction) {
  const auto sizes = Screen::Resolutions();
  if (!sizes.empty()) {
    const int count = static_cast<int>(sizes.size());
    const auto found = std::ranges::find(sizes, size);
    // From a size that the screen doesn't have, up leads to its first and down to its last.
    const int index = found != sizes.end() ? static_cast<int>(found - sizes.begin())
                                           : (direction > 0 ? -1 : count);
    size = sizes[(index + direction + count) % count];
  }
  Refresh();
  SoundLibrary::PlayOptionCue();
}

void ResolutionOption::Refresh() { Show("Resolution", Text(size.x, " × ", size.y)); }

// ---- All at once -------------------------------------------------------------------------------

void ApplyDisplayButton::Apply() {
  const auto page = transform->Parent()->Parent();
  GameOptions& options = SaveManager::Instance()->options;
  options.fullScreen = page->GetComponentInChildren<FullscreenToggle>()->value;
  options.vSync = page->GetComponentInChildren<VSyncToggle>()->value;
  options.qualityLevel = page->GetComponentInChildren<QualityOption>()->level;
  const Vector2Int size = page->GetComponentInChildren<ResolutionOption>()->size;
  options.screenWidth = size.x;
  options.screenHeight = size.y;
  options.Apply();
  SoundLibrary::PlayOptionCue();
}

}  // namespace halvorn
