/*
 * Opens and closes the two doors of the base and moves the player between base and level as he
 * passes their triggers. The door methods keep a flag for each door, so repeated calls do nothing,
 * and SetBlocker follows every change. BaseDoorTrigger starts the level or ends the active state
 * behind a door; BaseEntryTrigger makes a returning player active again.
 */
#include "halvorn/menus/station/AnimatorBoolSwitch.h"

#include "engine/animation/Animator.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(AnimatorBoolSwitch,
         FIELDS(entryAnimator, exitAnimator, exitBlocker, exitSound, entrySound),
         CALLS(OpenEntry, OpenExit, OpenBoth, CloseEntry, CloseExit, CloseBoth))
DESCRIBE(BaseDoorTrigger, FIELDS(entering, doors), CALLS(OpenExit))
DESCRIBE(BaseEntryTrigger, FIELDS(doors))

void AnimatorBoolSwitch::Start() {
  PlayerCharacter::ReturnedToBase.AddListener(Bind<&AnimatorBoolSwitch::CloseBoth>(this));
  // Both flags start as true, so these first calls get past the checks and really set the
  // animators and the blocker.
  CloseBoth();
}

void AnimatorBoolSwitch::OpenEntry() {
  if (std::exchange(entryOpen_, true)) return;
  entryAnimator->SetBool("Open", true);
  if (!entrySound.empty()) SoundEventManager::PostEvent(entrySound, entryAnimator->gameObject);
  SetBlocker();
}

void AnimatorBoolSwitch::OpenExit() {
  if (std::exchange(exitOpen_, true)) return;
  if (!exitSound.empty()) SoundEventManager::PostEvent(exitSound, exitAnimator->gameObject);
  exitAnimator->SetBool("Open", true);
  SetBlocker();
}

void AnimatorBoolSwitch::OpenBoth() {
  OpenEntry();
  OpenExit();
}

void AnimatorBoolSwitch::CloseEntry() {
  if (!std::exchange(entryOpen_, false)) return;
  entryAnimator->SetBool("Open", false);
  SetBlocker();
}

void AnimatorBoolSwitch::CloseExit() {
  if (!std::exchange(exitOpen_, false)) return;
  exitAnimator->SetBool("Open", false);
  SetBlocker();
}

void AnimatorBoolSwitch::CloseBoth() {
  CloseExit();
  CloseEntry();
}

// With only one door open, one half is true and the blocker stays on.
void AnimatorBoolSwitch::SetBlocker() { exitBlocker->SetEnabled(!entryOpen_ || !exitOpen_); }

void BaseDoorTrigger::OnTriggerEnter(Collider& other) {
  const auto player = PlayerCharacter::WhoseBody(other);
  if (!player) return;
  if (entering) {
    EnterBase();
    doors->CloseExit();
  } else if (player->runMode) {
    player->SetActiveState(false);
  }
}

void BaseDoorTrigger::EnterBase() {
  // While the level's time runs it has already begun, so coming through again must not raise
  // LevelStarted twice.
  if (LevelManager::Instance()->timeRunning) return;
  PlayerCharacter::Instance()->SetActiveState(true);
  PlayerCharacter::LevelStarted.Raise();
  FirstEncounterTracker::Instance()->MarkSeen("LeftBase");
}

void BaseEntryTrigger::OnTriggerEnter(Collider& other) {
  const auto player = PlayerCharacter::WhoseBody(other);
  if (!player || player->outOfPlay || !player->runMode) return;
  // Kept across SetActiveState and put back afterwards, so that the change does not cost him his
  // movement.
  const Vector3 legs = player->hub->MotorThrottle.Get();
  player->SetActiveState(true);
  player->hub->MotorThrottle.Set(legs);  // he runs on
  ScreenFeedback::Instance()->StartSpeedFeedback();
  doors->CloseEntry();
}

}  // namespace halvorn
