/*
 * Keeps a last stand going while `protectionWindowEnd` lies ahead in real time and his health is
 * no more than 1. Update eases the time scale on every unpaused frame, changes the look
 * sensitivity only as the stand begins or ends, and finally sets the window to 0 and tells the
 * music.
 */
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

/// Within a moment: all that moves is seen between two steps, and would leap as these change.
void LastStand::SlowTime(PlayerCharacter& player, bool on) {
  constexpr float kScale = 0.5f, kPace = 3;  // how much it changes in a second
  // Measured in real time, or the slowing would brake itself: from 1 to 0.5 takes about 0.17
  // seconds.
  const float scale =
      Mathf::MoveTowards(timeScale_, on ? kScale : 1, kPace * Time::unscaledDeltaTime);
  if (std::exchange(timeScale_, scale) != scale)
    PauseController::Instance()->SlowTime(&player, scale);
}

void LastStand::Update(PlayerCharacter& player) {
  if (player.IsInputPaused()) {  // it goes on after the pause
    // Real time runs on in a pause, so the end moves along with it. 0 means no window and must
    // stay 0.
    if (player.protectionWindowEnd != 0) player.protectionWindowEnd += Time::unscaledDeltaTime;
    return;
  }
  const auto& health = player.damageHandler;
  const bool isOver = !LevelManager::CanAct() || !health || health->health > 1;
  if (isOver) player.lethalProtectionUsed = false;
  const bool stands = !isOver && player.protectionWindowEnd > Time::unscaledTime;
  // Comes before the return below, or time would stay slow once the window is cleared.
  SlowTime(player, stands);
  if (player.protectionWindowEnd == 0) return;
  if (std::exchange(stands_, stands) != stands) {
    if (stands)
      InputSensitivityScaler::TweenTo(SaveManager::Options().lookSensitivity *
                                      player.lastStandFeedbackScale);
    else
      InputSensitivityScaler::ApplyFromOptions();
  }
  if (stands) {  // his heart can be felt
    const double now = Time::unscaledTime;
    // True once as each whole second passes: from 12.99 to 13.01 the floor goes from 12 to 13.
    if (std::floor(now) != std::floor(now - Time::unscaledDeltaTime))
      PlayerCharacter::Vibrate(0.5f, 0.12f);
    return;
  }
  player.protectionWindowEnd = 0;
  if (const auto music = AudioStateController::Instance()) music->EndLastChance();
}

}  // namespace halvorn
