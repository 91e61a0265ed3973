#pragma once

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Settings that have something to do when the game starts.
class StartupAsset : public Asset {
 public:
  virtual void Initialise() = 0;

  TYPE(StartupAsset, Asset)
};

/// Has the layers ignore one another that never collide; see Layers.h.
class LayerPairs : public StartupAsset {
 public:
  void Initialise() override;

  TYPE(LayerPairs, StartupAsset)
};

}  // namespace halvorn
