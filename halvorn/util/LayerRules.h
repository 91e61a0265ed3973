#pragma once

#include "halvorn/Layers.h"

namespace halvorn {

/// What one can stand on, and what stops a shot: moving things, too.
inline constexpr LayerMask kFirmLayers = kSolidLayers | 1 << Layer::Platform;

/// What the player's shots can hurt.
inline constexpr LayerMask kVictimLayers =
    1 << Layer::Breakable | 1 << Layer::Actor | 1 << Layer::Fringe;

/// What whoever aims looks at: past the player's own fan.
inline constexpr LayerMask kAimedLayers = kFirmLayers | 1 << Layer::Obstacle | kVictimLayers;

struct LayerMaskUtility {
  static constexpr bool ContainsLayer(LayerMask mask, int layer) { return mask.Contains(layer); }
  static constexpr bool ExcludesLayer(int layer, LayerMask mask) { return !mask.Contains(layer); }
};

struct LayerRules {
  /// Walls, and what turns shots back.
  static constexpr bool IsReservedLayer(int layer) {
    return layer == Layer::Solid || layer == Layer::SolidDetail || layer == Layer::Deflector;
  }
};

}  // namespace halvorn
