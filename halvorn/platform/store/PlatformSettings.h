#pragma once

#include <cstdint>
#include <string>

#include "engine/base/Static.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Where the game is sold and told about.
class PlatformSettings : public Asset {
 public:
  std::uint32_t steamAppId = 1234567;
  std::string storePageUrl = "https://halvorn.example/store";
  std::string infoPageUrl;

  /// Whether the shop's client is looked after.
  static constexpr bool SteamEnabled = true;

  /// The settings in use.
  static Ref<PlatformSettings> Active() { return *active_; }
  void SetActive() { active_ = this; }

 private:
  static inline Static<Ref<PlatformSettings>> active_;

  TYPE(PlatformSettings, Asset)
};

}  // namespace halvorn
