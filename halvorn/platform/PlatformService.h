#pragma once

#include "halvorn/Engine.h"

namespace halvorn {

/// What differs from one store to another.
class PlatformService {
 public:
  virtual ~PlatformService() = default;

  /// Before the options are loaded; false when there is nothing to start.
  virtual bool Initialize() { return false; }
  /// When the options are being loaded.
  virtual void PostInitialize() {}
};

}  // namespace halvorn
