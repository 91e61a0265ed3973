#include "halvorn/hud/Notices.h"

#include "halvorn/hud/HudManager.h"

namespace halvorn {

void ShowNotice(std::string_view text, float seconds) {
  if (const auto hud = HudManager::Instance()) hud->SpawnUiElement(text, false, seconds, true);
}

}  // namespace halvorn
