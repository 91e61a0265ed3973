/*
 * Turns the keys of rewards and actor types into texts to show. Titles and names are translated
 * within a category, descriptions under the same key with a suffix. With textIsLiteral set, a
 * reward's title and description are returned as they were written.
 */
#include "halvorn/run/RewardDefinition.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

RECORD(ContentEntry, nameKey, icon)
RECORD(ActorTypeEntry, nameKey, bodyKey)
DESCRIBE(RewardDefinition,
         FIELDS(titleKey, textIsLiteral, descriptionFallback, colour, skipSealing, noAlarm,
                layoutKinds, actorTypes, mainEntry, fixedEntries, requiredEntries, optionalEntries,
                leadPool, leadPoolFloorFive, spawnScale, itemPickScale, weaponPickScale,
                entryBonusScale, deviceRate, timeScale, sealingScale, palette))

constexpr std::string_view kLevels = "Levels", kActors = "Names", kDescription = " description";

static std::string DescriptionOf(const std::string& key, std::string_view category,
                                 const std::string& fallback) {
  // An empty fallback means that there is no description, and no translation is looked up.
  // Otherwise the key "Dock" is asked for as "Dock description".
  return fallback.empty() ? "" : Localizer::Translate(Text(key, kDescription), category, fallback);
}

std::string ActorTypeEntry::Name() const { return Localizer::Translate(nameKey, kActors); }

std::string ActorTypeEntry::Description() const {
  // Starts empty and is returned whatever TryTranslate reports, as there is no fallback to give
  // instead.
  std::string text;
  Localizer::TryTranslate(Text(nameKey, kDescription), kActors, text);
  return text;
}

std::string RewardDefinition::Title() const {
  return textIsLiteral ? titleKey : Localizer::Translate(titleKey, kLevels);
}

std::string RewardDefinition::Description() const {
  return textIsLiteral ? descriptionFallback
                       : DescriptionOf(titleKey, kLevels, descriptionFallback);
}

}  // namespace halvorn
