#pragma once

#include "halvorn/Layers.h"

namespace halvorn {

/// What one can stand on, and what stops a shot: moving things, too.
inline constexpr LayerMask kFirmLayers = kSolidLayers | 1 << Layer::Platform;

struct LayerMaskUtility {
  static constexpr bool ContainsLayer(LayerMask mask, int layer) { return mask.Contains(layer); }
  static constexpr bool ExcludesLayer(int layer, LayerMask mask) { return !mask.Contains(layer); }
};

struct LayerRules {
  /// Layers whose hits projectiles pass over.
  static constexpr bool IsReservedLayer(int layer) {
    return layer == Layer::Solid || layer == Layer::SolidDetail || layer == Layer::Deflector;
  }
};

}  // namespace halvorn
