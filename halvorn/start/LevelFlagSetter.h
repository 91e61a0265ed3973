#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/level/layout/LayoutParameters.h"

namespace halvorn {

class ModuleIdentity;
class Room;
class WorldItem;

/// Placed in a scene that wants something else from its level than the run would.
class LevelFlagSetter : public SingletonBehaviour<LevelFlagSetter> {
 public:
  std::vector<Ref<Room>> modules;     ///< the only rooms it may use; empty for those of the roster
  std::vector<Ref<WorldItem>> items;  ///< the only world items in it; empty for those it would have
  bool overridesActors = false;       ///< it takes its actors from here
  std::vector<Ref<ModuleIdentity>> actorListA, actorListB, actorListC;
  bool overridesLayout = false;  ///< it has this layout
  LayoutKind layoutKind = LayoutKind::Standard;

  static bool Exists() { return bool(Instance()); }

  /// The player waits at the start until the level stands.
  void SetHoldPlayerFlag();

  TYPE(LevelFlagSetter, SingletonBehaviour<LevelFlagSetter>)
};

}  // namespace halvorn
