#pragma once

#include "halvorn/platform/store/PlatformService.h"

namespace halvorn {

/// The shop whose client may run beside the game. Without it, its pages open in the browser.
class SteamService : public PlatformService {
 public:
  bool Initialize() override;
  void UnlockAchievement(const std::string& name) override;

  static bool IsValid();  ///< whether the client is there
  static void OpenStore();
  static void OpenWebPage(const std::string& address);
};

}  // namespace halvorn
