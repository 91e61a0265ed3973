#include "halvorn/world/FlashFeedbackSettings.h"

#include "engine/scene/Describe.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(FlashFeedbackSettings,
         FIELDS(fadeOutTime, warningRiseTime, warningSettleTime, flashDecayTime, warningScaleMid,
                warningScaleEnd, warningFloatMid, decayEaseType, idleColour, warningColour,
                flashColour))

/// The way through a time, 0 to 1; one without length is over at once.
static float Part(float elapsed, float length, int easing = Easing::InOutCubic) {
  return length > 0 ? TweenUtility::Ease01(Mathf::Clamp01(elapsed / length), easing) : 1;
}

float FlashFeedbackSettings::InTwoParts(float w, float middle, float end) const {
  if (w < warningRiseTime) return Part(w, warningRiseTime) * middle;
  return Mathf::Lerp(middle, end, Part(w - warningRiseTime, warningSettleTime));
}

Color FlashFeedbackSettings::WarningColour(float w) const {
  return Color::Lerp(idleColour, warningColour, Part(w, warningRiseTime));
}

float FlashFeedbackSettings::FlashDecay(float x) const {
  return 1 - Part(x, flashDecayTime, decayEaseType);
}

Color FlashFeedbackSettings::FadeOutColour(float x) const {
  return Color::Lerp(flashColour, idleColour, Part(x, fadeOutTime));
}

}  // namespace halvorn
