#pragma once

#include <cstdint>

#include "engine/base/Static.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Where the game is sold.
class PlatformSettings : public Asset {
 public:
  std::uint32_t steamAppId = 1234567;

  /// The settings in use.
  static Ref<PlatformSettings> Active() { return *active_; }
  void SetActive() { active_ = this; }

 private:
  static inline Static<Ref<PlatformSettings>> active_;

  TYPE(PlatformSettings, Asset)
};

}  // namespace halvorn
