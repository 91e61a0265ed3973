/*
 * Spawns a logged notice on the HUD beside those already there, and hands its condition to the
 * fading widget above the label.
 */
#include "halvorn/hud/Notices.h"

#include <utility>

#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/SmallWidgets.h"

namespace halvorn {

void ShowNotice(std::string_view text, float seconds, std::function<bool()> isTrue) {
  const auto hud = HudManager::Instance();
  if (!hud) return;
  const auto notice = hud->SpawnUiElement(text, false, seconds, true);
  notice->GetComponentInParent<FadingNotice>(true)->isTrue = std::move(isTrue);
}

}  // namespace halvorn
