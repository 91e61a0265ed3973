/*
 * Keeps how fast the view turns as a share of the sensitivity in the options, so that an override
 * scales along when the option changes. Apply sets the share at once, while TweenTo moves it over
 * several frames in a coroutine of the host.
 */
#include "halvorn/platform/input/InputSensitivityScaler.h"

#include "engine/base/Time.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

float InputSensitivityScaler::Multiplier() {
  return SaveManager::Options().lookSensitivity * *share_;
}

void InputSensitivityScaler::Apply(float multiplier) {
  if (*host) (*host)->StopCoroutine(tween_);
  // With an option of 2, a multiplier of 1 is kept as 0.5; if the option then goes to 4,
  // Multiplier gives 2.
  share_ = multiplier / SaveManager::Options().lookSensitivity;
}

void InputSensitivityScaler::ApplyFromOptions() { Apply(SaveManager::Options().lookSensitivity); }

void InputSensitivityScaler::TweenTo(float target) {
  if (!*host) return;
  (*host)->StopCoroutine(tween_);
  tween_ = (*host)->StartCoroutine(Tween(target / SaveManager::Options().lookSensitivity));
}

void InputSensitivityScaler::TweenToOptions() { TweenTo(SaveManager::Options().lookSensitivity); }

Routine InputSensitivityScaler::Tween(float target) {
  const float start = share_;
  for (float elapsed = 0; elapsed < tweenDuration; elapsed += Time::deltaTime) {
    const float part = TweenUtility::Ease01(elapsed / *tweenDuration, Easing::InOutQuad);
    share_ = Mathf::Lerp(start, target, part);
    co_await NextFrame();
  }
  // The last part in the loop is below 1, so this lands on the target itself. With a duration of 0
  // the loop, and its division, is skipped.
  share_ = target;
}

}  // namespace halvorn
