#include "halvorn/platform/input/InputSensitivityScaler.h"

#include "engine/base/Time.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

float InputSensitivityScaler::Multiplier() {
  return applied_ < 0 ? SaveManager::Options().lookSensitivity : *applied_;
}

void InputSensitivityScaler::Apply(float multiplier) {
  if (*host) (*host)->StopCoroutine(tween_);
  applied_ = multiplier;
}

void InputSensitivityScaler::ApplyFromOptions() { Apply(-1); }

void InputSensitivityScaler::TweenTo(float target) {
  if (!*host) return;
  (*host)->StopCoroutine(tween_);
  tween_ = (*host)->StartCoroutine(Tween(target));
}

void InputSensitivityScaler::TweenToOptions() { TweenTo(SaveManager::Options().lookSensitivity); }

Routine InputSensitivityScaler::Tween(float target) {
  const float start = Multiplier();
  for (float elapsed = 0; elapsed < tweenDuration; elapsed += Time::deltaTime) {
    const float part = TweenUtility::Ease01(elapsed / *tweenDuration, Easing::InOutQuad);
    applied_ = Mathf::Lerp(start, target, part);
    co_await NextFrame();
  }
  applied_ = target;
}

}  // namespace halvorn
