/*
 * Fills two labels when they start: one with the translated word for the build and its text from
 * FeatureSettings, the other with the version number.
 */
#include "halvorn/menus/BuildLabels.h"

#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(LocalizedBuildLabel, NEEDS(Label))
DESCRIBE(VersionLabel, NEEDS(Label))

constexpr float kVersion = 1.21f;

void LocalizedBuildLabel::Start() {
  Refresh();
  // The label holds finished text, so it has to be put together again when the language changes.
  Localizer::LanguageChanged.AddListener(Bind<&LocalizedBuildLabel::Refresh>(this),
                                         {.alwaysActive = true, .priority = 1});
}

void LocalizedBuildLabel::Refresh() {
  if (const auto label = GetComponent<Label>())
    label->text = Text(Localizer::Translate("Build"), ": ", FeatureSettings::Instance()->buildText);
}

/// Builds that ask what players think are not the final ones.
void VersionLabel::Start() {
  // Only the word before the number depends on this; the number is the same for both.
  const bool isPreview = FeatureSettings::Instance()->asksForFeedback;
  if (const auto label = GetComponent<Label>())
    label->text = Text(isPreview ? "Preview " : "Version ", kVersion);
}

}  // namespace halvorn
