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

}  // namespace halvorn
