#include "halvorn/hud/prompts/ButtonHint.h"

#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/input/InputPlayer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"

namespace halvorn {

DESCRIBE(ButtonHint, FIELDS(group, key))

void ButtonHint::SetAction(std::string_view action) {
  gameObject->SetActive(true);
  key->SetAction(std::string(action));
}

void ButtonHint::Update() {
  const auto saves = SaveManager::Instance();
  if (!saves) return;
  const std::string known = Text("Used ", key->actionName);  // among what he has been told
  isShown_ = !saves->profile.HasSeen(known);
  constexpr float kPace = 5;  // a second
  group->SetAlpha(
      Mathf::MoveTowards(group->Alpha(), isShown_ ? 1 : 0, kPace * Time::unscaledDeltaTime));
  // Whoever clicks in a menu, or closes it by that, hasn't fired.
  const bool isPaused = PauseController::IsPlayerPaused();
  const bool isFree = !std::exchange(wasPaused_, isPaused) && !isPaused;
  // Nor has he on the way into a level, with his hands down.
  const auto player = PlayerCharacter::Instance();
  const bool isArmed = player && !player->weaponsDisabled;
  if (isShown_ && isFree && isArmed && LevelManager::CanAct() && !HudManager::IsInputBlocked() &&
      InputManager::Player()->GetButtonDown(key->actionName))
    saves->profile.MarkSeen(known);
}

}  // namespace halvorn
