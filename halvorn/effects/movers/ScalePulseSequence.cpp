/*
 * One coroutine plays the whole life of the object: grow to the peak, settle, wait, report, shrink
 * to nothing, destroy. Start adjusts size and timing before it begins, since Run reads the fields
 * only as it reaches them.
 */
#include "halvorn/effects/movers/ScalePulseSequence.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ContentRollSettings.h"

namespace halvorn {

DESCRIBE(ScalePulseSequence, FIELDS(peakScale, restScale, difficultyScaled, startDelay, growTime,
                                    holdTime, settleTime, waitTime, shrinkTime, finalWait))

void ScalePulseSequence::Start() {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  // Clearing the flag lets the factor count once, even if Start runs again. A factor of 1.5 turns
  // a settleTime of 0.2 into 0.3.
  if (std::exchange(difficultyScaled, false) && difficulty) {
    restScale *= difficulty->arrivalFactor;
    settleTime *= difficulty->arrivalFactor;
  }
  StartCoroutine(Run());
}

Routine ScalePulseSequence::ScaleTo(float from, float to, float seconds,
                                    TweenUtility::EasingFunction ease) {
  for (float elapsed = 0; elapsed < seconds; elapsed += Time::deltaTime) {
    transform->SetLocalScale(Vector3::One * ease(elapsed, from, to - from, seconds));
    co_await NextFrame();
  }
  // The loop stops short of the end, and is skipped for zero seconds, so the exact size is set
  // here.
  transform->SetLocalScale(Vector3::One * to);
}

Routine ScalePulseSequence::Run() {
  co_await Seconds(startDelay);
  co_await ScaleTo(transform->LocalScale().x, peakScale, growTime, TweenUtility::EaseInQuad);
  co_await Seconds(holdTime);
  co_await ScaleTo(peakScale, restScale, settleTime, TweenUtility::EaseInOutQuad);
  co_await Seconds(waitTime);
  while (isHeld) co_await NextFrame();
  if (onSettled.IsAlive()) onSettled();
  co_await ScaleTo(restScale, 0, shrinkTime, TweenUtility::EaseOutCubic);
  co_await Seconds(finalWait);
  Destroy(gameObject);
}

}  // namespace halvorn
