/*
 * Answers what a playable character is called, what belongs to him and whether the player has him,
 * and builds the sorted list of all characters. Name() is the key both for translations and for
 * the names in the profile, so renaming an asset cuts it off from both.
 */
#include "halvorn/platform/content/ContentCatalog.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/choice/StatModifierDefinition.h"

namespace halvorn {

DESCRIBE(ContentCatalog,
         FIELDS(displayNameFallback, displayPrefab, icon, sortOrder, descriptionFallback, valueA,
                unlockKey, containerCount, movementModifier, startingItems, containerItems,
                heldItems, hitPoints, speedMultiplier),
         MUST_HAVE(displayPrefab, icon, descriptionFallback))

std::string ContentCatalog::DisplayName() const {
  return Localizer::Translate(Name(), ContentDefinition::kCategory, displayNameFallback);
}

std::string ContentCatalog::Description() const {
  return Localizer::Translate(Name() + ContentDefinition::kSubtitleSuffix,
                              ContentDefinition::kCategory, descriptionFallback);
}

// Compares by Id, not by content, and an item in any one of the three lists is enough.
bool ContentCatalog::Contains(const Object& item) const {
  const auto has = [&](const auto& list) {
    return std::any_of(list.begin(), list.end(),
                       [&](const auto& held) { return held.Id() == item.Id(); });
  };
  return has(startingItems) || has(containerItems) || has(heldItems);
}

bool ContentCatalog::IsOwned() const {
  const auto& names = SaveManager::Instance()->profile.discoveredNames;
  return std::ranges::find(names, Name()) != names.end();
}

/// Plays where nobody else is left.
static Ref<ContentCatalog> Nobody() {
  static Static<Ref<ContentCatalog>> nobody;
  if (*nobody) return *nobody;
  Log::Error("assets/settings/ItemRegistry.asset has no characters");
  return *nobody = Ref<ContentCatalog>(new ContentCatalog);
}

std::vector<Ref<ContentCatalog>> ContentCatalog::GetAll() {
  const auto registry = ItemRegistry::Instance();
  // A copy, so that adding and sorting leave the registry's own list alone.
  std::vector<Ref<ContentCatalog>> all = registry->characters;
  if (CheatCommands::allContentPooled)
    all.insert(all.end(), registry->extraCharacters.begin(), registry->extraCharacters.end());
  // Callers thus get at least one character, even from an empty registry.
  if (all.empty()) all.push_back(Nobody());
  // Stable, so characters that compare equal keep the registry's order, with the extra ones after
  // the regular ones.
  std::stable_sort(all.begin(), all.end(), &CompareOrder);
  return all;
}

}  // namespace halvorn
