#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Placed in a scene that wants something else from its level than the run would.
class LevelFlagSetter : public SingletonBehaviour<LevelFlagSetter> {
 public:
  static bool Exists() { return bool(Instance()); }

  /// The player waits at the start until the level stands.
  void SetHoldPlayerFlag();

  TYPE(LevelFlagSetter, SingletonBehaviour<LevelFlagSetter>)
};

}  // namespace halvorn
