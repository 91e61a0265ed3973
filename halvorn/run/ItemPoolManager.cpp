/*
 * Answers questions about the item pools. Finds and picks give an empty reference, so callers have
 * to check what they get; no item counts as locked, and any reference that is set counts as owned.
 */
#include "halvorn/run/ItemPoolManager.h"

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/run/StatModifierDefinition.h"

namespace halvorn {

DESCRIBE(ItemPoolManager)

void ItemPoolManager::Awake() { SingletonBehaviour::Awake(); }
void ItemPoolManager::Start() {}
void ItemPoolManager::RebuildPools() {}
Ref<ContentDefinition> ItemPoolManager::Find(std::string_view) const { return {}; }
bool ItemPoolManager::IsLocked(Ref<ContentDefinition>) { return false; }
Ref<StatModifierDefinition> ItemPoolManager::PickItem(bool, bool) const { return {}; }
Ref<WeaponItem> ItemPoolManager::PickSecondaryItem(bool) const { return {}; }
bool ItemPoolManager::VerifyOwned(Ref<ContentDefinition> item) { return bool(item); }
void ItemPoolManager::BuildOwnedRecords() {}

}  // namespace halvorn
