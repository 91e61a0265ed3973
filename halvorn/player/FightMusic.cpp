#include "halvorn/player/FightMusic.h"

#include "engine/base/Time.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

/// Somebody is after him and sees him or is near, or has just hurt him. Who sleeps in his room, or
/// looks for him elsewhere, leaves the music calm.
static bool IsFought(const PlayerCharacter& player) {
  constexpr float kFelt = 4, kNear = 12;  // seconds, metres
  const float lastAttack = player.damageHandler ? player.damageHandler->lastAttackTime : 0;
  if (lastAttack > 0 && Time::time - lastAttack < kFelt) return true;
  const auto level = LevelManager::Instance();
  if (!level || !LevelManager::CanAct()) return false;
  const Vector3 place = player.transform->Position();
  for (const StunnableBody& other : Alive(level->allBodies)) {
    const auto& eyes = other.tracker;  // asleep they may still hold on to whom they saw last
    if (eyes && eyes->HasTarget() && other.IsAlive() && !other.isStunned && !other.isAsleep &&
        eyes->CurrentTarget() == player.gameObject &&
        (eyes->hasSight || Vector3::Distance(other.transform->Position(), place) < kNear))
      return true;
  }
  return false;
}

void FightMusic::Update(const PlayerCharacter& player) {
  const auto music = AudioStateController::Instance();
  if (!music) return;
  if (player.outOfPlay) return music->EndFight();
  if (player.cameraDetached) return;
  const auto alert = LevelAlertManager::Instance();
  if (alert && alert->alertEndTime > Time::time)  // not one just called off
    return music->BeginFight();
  if (Time::unscaledTime < nextLook_) return;
  nextLook_ = Time::unscaledTime + 1;
  IsFought(player) ? music->BeginFight() : music->EndFight();
}

}  // namespace halvorn
