#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class ModuleIdentity;
class Room;
class WorldItem;

/// Lists what levels can be made of: rooms, actors and world items.
class ItemRoster : public SingletonBehaviour<ItemRoster> {
 public:
  std::vector<Ref<Room>> rosterModules;  ///< none for all that lie below assets/modules

  // Each group of actors has a count of its own in the FloorDefinition.
  std::vector<Ref<ModuleIdentity>> actorListA, actorListB, actorListC;
  std::vector<Ref<ModuleIdentity>> mountActorList;  ///< sit outside on the rooms

  Ref<WorldItem> primaryItem;
  std::vector<Ref<WorldItem>> itemListA, itemListB, itemListC, itemListD;

  /// Those that a level may hold.
  std::vector<Ref<WorldItem>> AllItems() const;
  std::vector<Ref<ModuleIdentity>> AllMachines() const;  ///< but those on the roofs

 protected:
  void Awake() override;

 private:
  TYPE(ItemRoster, SingletonBehaviour<ItemRoster>)
};

}  // namespace halvorn
