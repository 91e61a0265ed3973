#pragma once

#include "engine/base/Color.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

/// How something announces itself and then flashes: it grows in two phases, and fades out after the
/// flash. Times are seconds since the phase in question began.
struct EasedCurveSettings {
  float fadeInTime = 0.3f;
  float firstPhaseTime = 0.8f;
  float secondPhaseTime = 0.15f;
  float fadeOutTime = 0.4f;
  float midScale = 0.3f;  ///< at the end of the first phase
  float endScale = 1.05f;
  float midProgress = 0.4f;  ///< at the end of the first phase; it ends at 1
  Easing::Type fadeOutEasing = Easing::InOutCubic;
  engine::Color startColor;
  engine::Color endColor;
  engine::Color baseColor;

  float TotalTime() const { return firstPhaseTime + secondPhaseTime; }

  // Each also for other times than those above.
  float Scale(float t) const { return Scale(t, firstPhaseTime, secondPhaseTime); }
  float Scale(float t, float first, float second) const {
    return TwoPhases(t, first, second, midScale, endScale);
  }
  float Progress(float t) const { return Progress(t, firstPhaseTime, secondPhaseTime); }
  float Progress(float t, float first, float second) const {
    return TwoPhases(t, first, second, midProgress, 1);
  }
  /// From 1 to 0.
  float FadeOut(float t) const { return FadeOut(t, fadeOutTime); }
  float FadeOut(float t, float duration) const {
    return 1 - TweenUtility::Ease01(Mathf::Clamp01(t / duration), fadeOutEasing);
  }
  /// From the start to the end colour.
  engine::Color Color(float t) const { return Color(t, firstPhaseTime); }
  engine::Color Color(float t, float duration) const {
    return engine::Color::Lerp(startColor, endColor, Ease(t / duration));
  }
  /// From the base to the start colour, which holds until the first phase is over.
  engine::Color FlashColor(float t) const { return FlashColor(t, firstPhaseTime, fadeInTime); }
  engine::Color FlashColor(float t, float holdUntil, float fadeIn) const {
    if (t >= holdUntil) return baseColor;
    return engine::Color::Lerp(baseColor, startColor, Ease(t / fadeIn));
  }

 private:
  static float Ease(float x) { return TweenUtility::Ease01(x, Easing::InOutCubic); }
  static float TwoPhases(float t, float first, float second, float middle, float end) {
    if (t < first) return Ease(t / first) * middle;
    return middle + (end - middle) * Ease((t - first) / second);
  }
};

}  // namespace halvorn
