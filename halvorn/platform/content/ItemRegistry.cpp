/*
 * Puts the lists for developers behind the regular ones, for weapons and for gadgets. Both methods
 * build a new vector at each call, so a caller may sort or shorten it without touching the
 * registry.
 */
#include "halvorn/platform/content/ItemRegistry.h"

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/objectives/RunModifier.h"

namespace halvorn {

DESCRIBE(ItemRegistry, FIELDS(characters, weapons, statItems, modifierDefinitions, extraCharacters,
                              extraWeapons, extraStatItems, extraModifierDefinitions))

template <class Item>
static std::vector<Ref<Item>> Joined(std::vector<Ref<Item>> items,
                                     const std::vector<Ref<Item>>& more) {
  // The first list came by value, so this grows a copy; what stands in both lists comes twice.
  items.insert(items.end(), more.begin(), more.end());
  return items;
}

std::vector<Ref<WeaponItem>> ItemRegistry::AllWeapons() const {
  return Joined(weapons, extraWeapons);
}
std::vector<Ref<StatModifierDefinition>> ItemRegistry::AllGadgets() const {
  return Joined(statItems, extraStatItems);
}

}  // namespace halvorn
