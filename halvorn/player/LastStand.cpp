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
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

/// Something else may slow the time down even more.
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
  constexpr float kScale = 0.5f;
  const float scale = TimeScaleUtility::CurrentTimeScale();
  if (stands && scale > kScale) {
    PauseController::Instance()->SetNormalTimeScale(kScale);
    if (!std::exchange(slowsTime_, true))
      InputSensitivityScaler::TweenTo(SaveManager::Options().lookSensitivity *
                                      player.lastStandFeedbackScale);
  } else if (!stands && std::exchange(slowsTime_, false)) {
    if (scale == kScale) PauseController::Instance()->SetNormalTimeScale(1);
    InputSensitivityScaler::ApplyFromOptions();
  }
  if (stands) {  // his heart can be felt
    const double now = Time::unscaledTime;
    if (std::floor(now) != std::floor(now - Time::unscaledDeltaTime))
      PlayerCharacter::Vibrate(0.5f, 0.12f);
    return;
  }
  player.protectionWindowEnd = 0;
  if (const auto music = AudioStateController::Instance()) music->SetStateA();
}

}  // namespace halvorn
