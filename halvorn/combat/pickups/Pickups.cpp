#include "halvorn/combat/pickups/Pickups.h"

#include <utility>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/effects/movers/Followers.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/TimedEffectRunner.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(HealPickup, FIELDS(healAmount))
DESCRIBE(TokenPickup, FIELDS(tokenCount))
DESCRIBE(SlowMotionPickup, FIELDS(view))
DESCRIBE(TimedEffectPickup, FIELDS(effect, endSound, icon))

bool HealPickup::TryGive(PlayerCharacter& recipient) {
  PlayerDamageHandler& life = *recipient.damageHandler;
  if (recipient.IsDead() || life.health < 0 || life.IsFull()) return false;
  const float gained = Mathf::Min(healAmount, life.maxHealth - life.health);
  life.Heal(gained);
  HudManager::ShowLocalizedNotice(gained);
  PlayTakenSound();
  return true;
}

int TokenPickup::PayAhead() {
  int sum = 0;
  for (const Ref<TokenPickup>& coin : FindObjectsOfType<TokenPickup>())
    if (!coin->IsTaken() && coin->GetComponent<PlayerMagnet>() &&
        !std::exchange(coin->isPaid_, true))
      sum += coin->tokenCount;
  return sum;
}

bool TokenPickup::TryGive(PlayerCharacter& recipient) {
  if (recipient.IsDead()) return false;
  PlayTakenSound();
  if (isPaid_) return true;
  const auto saves = SaveManager::Instance();
  if (saves && saves->IsRunAside()) return true;  // else he could fetch them again and again
  // What he finds once the level is cleared is his at once.
  if (RunRecord* run = SaveManager::CurrentRun(); run && LevelManager::CanAct())
    run->foundCurrency += tokenCount;
  if (saves) saves->AddCurrency(tokenCount);
  // Once the level is won, its pay is among them, and the board tells of that.
  if (const auto hud = HudManager::Instance(); hud && !LevelManager::IsLevelOver())
    hud->FlashCoins();
  return true;
}

// ---- Slow motion -------------------------------------------------------------------------------

constexpr float kSlowScale = 0.2f;

/// The finale has a pace of its own.
static bool IsFinale() { return LevelManager::IsLevelOver() || LiveActorRegistry::LastHasFallen(); }

/// It has to last through pauses.
void SlowMotionPickup::SetTimeScale(float scale) {
  if (const auto pause = PauseController::Instance())
    pause->SlowTime(this, scale);
  else
    TimeScaleUtility::SetTimeScale(scale);
}

void SlowMotionPickup::StepTowards(float scale, float speed) {
  TimeScaleUtility::StepTowards(scale, speed);
  SetTimeScale(TimeScaleUtility::CurrentTimeScale());
}

bool SlowMotionPickup::TryGive(PlayerCharacter& recipient) {
  if (IsTaken() || TimeScaleUtility::CurrentTimeScale() != 1) return false;
  holder_ = &recipient;
  slowsTime_ = true;
  if (view) shown_ = Instantiate(view);
  PlayTakenSound();
  return true;
}

void SlowMotionPickup::Tick() {
  Animate();
  if (IsFinale()) LetTimeGoOn();
  if (!slowsTime_ || TimeScaleUtility::IsPaused()) return;
  const float scale = TimeScaleUtility::CurrentTimeScale();
  if (!IsTaken()) {
    StepTowards(1, 0.05f);
    slowsTime_ = TimeScaleUtility::CurrentTimeScale() < 1;
  } else if (holder_ && holder_->IsDead() && !IsAway()) {
    Respawn();
  } else if (scale > kSlowScale) {
    StepTowards(kSlowScale, 0.1f);
  } else if (IsDone()) {
    Remove();
  }
}

/// What is away is switched off, and doesn't see by itself that he has died or won.
void SlowMotionPickup::Remove() {
  constexpr float kInterval = 0.02f;  // seconds
  ItemPickup::Remove();
  TimerScheduler::ScheduleRepeating(kInterval, Bind<&SlowMotionPickup::WatchHolder>(this), 0,
                                    &watch_);
}

void SlowMotionPickup::WatchHolder() {
  if ((holder_ && holder_->IsDead()) || IsFinale()) Respawn();
}

void SlowMotionPickup::LetTimeGoOn() {
  Destroy(std::exchange(shown_, {}));
  if (std::exchange(slowsTime_, false)) SetTimeScale(1);
}

/// Its room falls asleep as soon as he has left it, and what he took lasts all the same.
void SlowMotionPickup::OnDisable() {
  if (!slowsTime_ || !gameObject->activeSelf()) return;
  if (IsTaken() && !IsAway())
    Remove();
  else
    LetTimeGoOn();
}

void SlowMotionPickup::Respawn() {
  watch_.Cancel();
  Destroy(std::exchange(shown_, {}));
  ItemPickup::Respawn();
  if (!gameObject->activeInHierarchy()) LetTimeGoOn();  // its Tick would do it gently
}

// ---- Effects on the player ---------------------------------------------------------------------

bool TimedEffectPickup::TryGive(PlayerCharacter& recipient) {
  if (effectTimer_.IsValid()) return false;
  holder_ = &recipient;
  recipient.hub->Share(effect, true);
  TimerScheduler::Schedule(respawnTime, Bind<&TimedEffectPickup::End>(this), &effectTimer_);
  if (const auto hud = HudManager::Instance(); icon && hud && hud->timedEffectHost)
    hud->timedEffectHost->Run(icon, {}, respawnTime);
  PlayTakenSound();
  return true;
}

void TimedEffectPickup::End() {
  const auto holder = std::exchange(holder_, {});
  const bool hasWornOff = holder && holder->hub->Share(effect, false);
  if (hasWornOff && !holder->IsDead() && LevelManager::CanAct())
    SoundEventManager::PostEvent(endSound);
}

void TimedEffectPickup::OnDestroy() { End(); }

void TimedEffectPickup::Tick() {
  Animate();
  if (IsDone()) Remove();
}

}  // namespace halvorn
