#pragma once

#include "engine/scene/GameObject.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct LayerUtility {
  /// Puts an object, and if asked everything below it, on a layer from 0 to 31.
  static void SetLayerRecursive(GameObject& object, int layer, bool recursive);

  /// Lets shells and debris pass through players and each other. Done by the first
  /// SetLayerRecursive, or earlier by whoever starts the game.
  static void IgnoreLayerPairs();
};

}  // namespace halvorn
