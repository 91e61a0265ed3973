#pragma once

#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Chance for what is only seen and heard. It leaves the game's own sequence alone: a seed builds
/// the same level however many effects have run.
struct Looks {
  static RandomStream& Chance() { return *chance_; }

  /// Metres that something there may measure. What is larger and flies past right before the eye
  /// flashes over most of the picture, and many such flashes can bring on a seizure.
  static float MostSizeAt(Vector3 place);

 private:
  static inline Static<RandomStream> chance_;
};

}  // namespace halvorn
