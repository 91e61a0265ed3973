#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Introduces a new player to the game, step by step, in a level of its own.
class PresentationSequencer : public SingletonBehaviour<PresentationSequencer> {
 public:
  /// Whether the player is being introduced.
  static bool IsSpecialLevelKind() { return false; }

  TYPE(PresentationSequencer, SingletonBehaviour<PresentationSequencer>)
};

}  // namespace halvorn
