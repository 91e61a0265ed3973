/*
 * Answers how a warning lamp looks at a given moment, by handing the asset's values to
 * EasedCurveSettings. Curve builds those settings anew on each call, so changed fields take effect
 * at once.
 */
#include "halvorn/world/FlashFeedbackSettings.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/util/time/EasedCurveSettings.h"

namespace halvorn {

DESCRIBE(FlashFeedbackSettings,
         FIELDS(fadeOutTime, warningRiseTime, warningSettleTime, flashDecayTime, warningScaleMid,
                warningScaleEnd, warningFloatMid, decayEaseType, idleColour, warningColour,
                flashColour))

/// A time without length is over at once.
EasedCurveSettings FlashFeedbackSettings::Curve() const {
  // Keeps the phase and fade times above zero, since the curves divide by them.
  constexpr float kLeast = 1e-4f;  // seconds
  return {.firstPhaseTime = std::max(warningRiseTime, kLeast),
          .secondPhaseTime = std::max(warningSettleTime, kLeast),
          .fadeOutTime = std::max(flashDecayTime, kLeast),
          .midScale = warningScaleMid,
          .endScale = warningScaleEnd,
          .midProgress = warningFloatMid,
          .fadeOutEasing = static_cast<Easing::Type>(decayEaseType),
          .startColor = idleColour,
          .endColor = warningColour,
          .baseColor = idleColour};
}

float FlashFeedbackSettings::WarningScale(float w) const {
  const EasedCurveSettings curve = Curve();
  // The easing goes on growing past its end, so the time is cut off: with the defaults, 2 seconds
  // count as 0.95 and the scale stays at 1.05.
  return curve.Scale(std::min(w, curve.TotalTime()));
}
float FlashFeedbackSettings::WarningFloat(float w) const {
  const EasedCurveSettings curve = Curve();
  return curve.Progress(std::min(w, curve.TotalTime()));
}

Color FlashFeedbackSettings::WarningColour(float w) const {
  const EasedCurveSettings curve = Curve();
  return curve.Color(std::min(w, curve.firstPhaseTime));
}
float FlashFeedbackSettings::FlashDecay(float x) const { return Curve().FadeOut(x); }

Color FlashFeedbackSettings::FadeOutColour(float x) const {
  EasedCurveSettings curve = Curve();
  // Borrows the warning's colour blend for the way from flash to idle, on a local copy.
  curve.startColor = flashColour;
  curve.endColor = idleColour;
  // The comparison stops the blend at its end and also keeps a fadeOutTime of 0 from being divided
  // by.
  return x < fadeOutTime ? curve.Color(x, fadeOutTime) : idleColour;
}

}  // namespace halvorn
