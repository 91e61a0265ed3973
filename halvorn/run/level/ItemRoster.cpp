#include "halvorn/run/level/ItemRoster.h"

#include <set>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/level/modules/FixedRoomPlacer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ItemRoster, FIELDS(rosterModules, actorListA, actorListB, actorListC, mountActorList,
                            primaryItem, itemListA, itemListB, itemListC, itemListD))

void ItemRoster::Awake() {
  SingletonBehaviour::Awake();
  for (auto* list : {&actorListA, &actorListB, &actorListC, &mountActorList})
    std::erase_if(*list, [](const Ref<ModuleIdentity>& entry) {
      if (!entry->actorBody) Log::Error(Text(entry->Name(), " has no actor"), entry.Get());
      return !entry->actorBody;
    });
  std::set<std::string> names;  // levels ask for things by them
  for (const Ref<WorldItem>& item : AllItems())
    if (item && !names.insert(item->nameKey).second)
      Log::Error(Text("Two things are called ", item->nameKey), item.Get());
  if (!rosterModules.empty()) return;
  for (const Ref<GameObject>& prefab : Resources::LoadAll<GameObject>("modules"))
    if (const auto room = prefab->GetComponent<Room>()) rosterModules.push_back(room);
}

std::vector<Ref<WorldItem>> ItemRoster::AllItems() const {
  if (const auto placer = FixedRoomPlacer::Instance()) return {placer->hostItem};
  std::vector<Ref<WorldItem>> all = {primaryItem};
  for (const auto* list : {&itemListA, &itemListB, &itemListC, &itemListD})
    all.insert(all.end(), list->begin(), list->end());
  return all;
}

}  // namespace halvorn
