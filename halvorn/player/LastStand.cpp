#include "halvorn/player/LastStand.h"

#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/platform/input/InputSensitivityScaler.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"

namespace halvorn {

void LastStand::Update(PlayerCharacter& player) {
  if (player.IsInputPaused()) {  // it goes on after the pause
    if (player.protectionWindowEnd != 0) player.protectionWindowEnd += Time::unscaledDeltaTime;
    return;
  }
  const auto& health = player.damageHandler;
  const bool isOver = !LevelManager::CanAct() || !health || health->health > 1;
  if (isOver) player.lethalProtectionUsed = false;
  if (player.protectionWindowEnd == 0) return;
  const bool stands = !isOver && player.protectionWindowEnd > Time::unscaledTime;
  if (std::exchange(slowsTime_, stands) != stands) {
    constexpr float kScale = 0.5f;
    PauseController::Instance()->SlowTime(&player, stands ? kScale : 1);
    if (stands)
      InputSensitivityScaler::TweenTo(SaveManager::Options().lookSensitivity *
                                      player.lastStandFeedbackScale);
    else
      InputSensitivityScaler::ApplyFromOptions();
  }
  if (stands) {  // his heart can be felt
    const double now = Time::unscaledTime;
    if (std::floor(now) != std::floor(now - Time::unscaledDeltaTime))
      PlayerCharacter::Vibrate(0.5f, 0.12f);
    return;
  }
  player.protectionWindowEnd = 0;
  if (const auto music = AudioStateController::Instance()) music->EndLastChance();
}

}  // namespace halvorn
