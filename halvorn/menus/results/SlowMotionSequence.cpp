/*
 * Slows game time for a moment, eases it back and then hands over to the transition that ends the
 * run. Restart sets the clock to zero; from then on Update advances it in real time, asks ScaleAt
 * for the game's speed and passes that to PauseController. On the way KnockDown runs once, and
 * Finish stops the sequence.
 */
#include "halvorn/menus/results/SlowMotionSequence.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/start/PauseController.h"

namespace halvorn {

DESCRIBE(SlowMotionSequence, FIELDS(delay, rampIn, hold, rampOut, endHold, knockdownTime, slowScale,
                                    easing, normalScale))

void SlowMotionSequence::Restart() {
  elapsed_ = 0;
  // Time may go slowly already.
  firstScale_ = Time::timeScale > 0 ? std::min(Time::timeScale, normalScale) : normalScale;
  running_ = true;
  knockdownDone_ = false;
  RunInventory::CountTimerRestart();
}

void SlowMotionSequence::Update() {
  // While the game is paused the clock stands still too, although it counts unscaled time;
  // otherwise SlowTime would be called during the pause.
  if (!running_ || Time::timeScale == 0) return;
  elapsed_ += Time::unscaledDeltaTime;
  PauseController::Instance()->SlowTime(this, ScaleAt(elapsed_));
  // With the defaults this is 0.1 + 0.3 + 1.4 + 0.6 + 0.5 = 2.9 seconds after Restart.
  if (elapsed_ >= delay + rampIn + hold + rampOut + endHold) Finish();
  if (elapsed_ > knockdownTime && !std::exchange(knockdownDone_, true)) KnockDown();
}

// Each step takes the length of a phase from the time, so that what is left counts from the start
// of the next. With the defaults, 2.1 seconds leave 0.3 of the 0.6 for the way out, half of it,
// and give 0.2 + 0.8 / 2 = 0.6.
float SlowMotionSequence::ScaleAt(float time) const {
  const float change = slowScale - normalScale;
  if ((time -= delay) < 0) return firstScale_;
  if (time < rampIn)
    return TweenUtility::Ease(time, firstScale_, slowScale - firstScale_, rampIn, easing);
  if ((time -= rampIn) < hold) return slowScale;
  if ((time -= hold) < rampOut)
    return TweenUtility::Ease(time, slowScale, -change, rampOut, easing);
  return normalScale;
}

/// Whatever still stands where the player is falls; what lies already is destroyed.
void SlowMotionSequence::KnockDown() {
  const auto area = PlayerCharacter::Instance()->currentArea;
  if (!area) return;
  const auto bodies = area->bodies;  // they leave it as they fall
  for (StunnableBody& body : Alive(bodies)) body.FallAtLevelEnd();
}

void SlowMotionSequence::Finish() {
  running_ = false;
  PauseController::Instance()->SlowTime(this, 1);
  const auto anchor = PlayerStartAnchor::Instance();
  anchor->SetVisible();
  anchor->TurnBack();
  const auto player = PlayerCharacter::Instance();
  const auto picture = PostProcessFeedbackDriver::Instance();
  picture->BeginTransition(Bind<&PlayerCharacter::TearDownRunEnd>(player), true);
  HudManager::Instance()->HideCaptionGroup(picture->TransitionDuration());
  HudManager::Instance()->HideHud(picture->fadeInDuration);
  player->SetControlSuspended(true);
}

}  // namespace halvorn
