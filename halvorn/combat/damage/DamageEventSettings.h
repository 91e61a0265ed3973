#pragma once

#include "engine/base/Static.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Whether those who are hurt tell of it, and die of it.
struct DamageEventSettings {
  static inline Static<bool> broadcastOverride;  ///< broadcastEnabled counts
  static inline Static<bool> broadcastEnabled{true};

  static bool IsBroadcastEnabled() { return !*broadcastOverride || *broadcastEnabled; }
  static void SetBroadcastEnabled(bool enabled) {
    if (*broadcastOverride) broadcastEnabled = enabled;
  }
};

}  // namespace halvorn
