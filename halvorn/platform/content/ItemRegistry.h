#pragma once

#include <vector>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

class ContentCatalog;
class RunModifierDefinition;
class StatModifierDefinition;
class WeaponItem;

/// Lists what the game has to offer; `assets/settings/ItemRegistry.asset`.
class ItemRegistry : public SingletonAsset<ItemRegistry> {
 public:
  std::vector<Ref<ContentCatalog>> characters;
  std::vector<Ref<WeaponItem>> weapons;
  std::vector<Ref<StatModifierDefinition>> statItems;  ///< gadgets
  std::vector<Ref<RunModifierDefinition>> modifierDefinitions;

  // For developers, with allContentPooled; the last with rollHiddenContent.
  std::vector<Ref<ContentCatalog>> extraCharacters;
  std::vector<Ref<WeaponItem>> extraWeapons;
  std::vector<Ref<StatModifierDefinition>> extraStatItems;
  std::vector<Ref<RunModifierDefinition>> extraModifierDefinitions;

  /// With those for developers.
  std::vector<Ref<WeaponItem>> AllWeapons() const;
  std::vector<Ref<StatModifierDefinition>> AllGadgets() const;

  TYPE(ItemRegistry, SingletonAsset<ItemRegistry>)
};

}  // namespace halvorn
