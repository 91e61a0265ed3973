#pragma once

#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Chance for what is only seen and heard. It leaves the game's own sequence alone: a seed builds
/// the same level however many effects have run.
struct Looks {
  static RandomStream& Chance() { return *chance_; }

 private:
  static inline Static<RandomStream> chance_;
};

}  // namespace halvorn
