#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/Listeners.h"
#include "engine/base/Static.h"

namespace engine {

/// The shop's client on this machine. This build talks to none: starting it fails, it is never
/// valid, and achievements are kept in a file of the user's folder.
struct SteamClient {
  static void Init(std::uint32_t appId);  ///< throws std::runtime_error
  static bool IsValid() { return false; }
  static void RunCallbacks() {}
  static void Shutdown() {}

  /// What friends call the player: the name of the account on this machine.
  static std::string Name();

  static bool IsAchieved(std::string_view achievement);
  static void Achieve(std::string_view achievement);

  // Only while it is valid.
  static void OpenStoreOverlay(std::uint32_t /*appId*/) {}
  static void OpenWebOverlay(std::string_view /*address*/) {}
  static inline Static<Listeners<bool>> OverlayActivated;
};

}  // namespace engine
