#pragma once

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A level that the player may choose on the map of his run.
struct ContentRoller : Tracked {
  int seed = 0;
  Ref<Asset> floorDefinition;
  Ref<Asset> content;  ///< also the name of its scene
};

}  // namespace halvorn
