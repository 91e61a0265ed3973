#pragma once

#include "engine/base/Color.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct EasedCurveSettings;

/// How warning lamps flash. `w` is the time since a warning began, `x` since a flash began or
/// ended.
class FlashFeedbackSettings : public Asset {
 public:
  // Seconds.
  float fadeOutTime = 0.3f;                                 ///< after a flash
  float warningRiseTime = 0.8f, warningSettleTime = 0.15f;  ///< the two parts of a warning
  float flashDecayTime = 0.4f;                              ///< of the warning's glow, in a flash

  // How wide and how bright the warning is after its first part, and how wide it ends.
  float warningScaleMid = 0.3f, warningScaleEnd = 1.05f;
  float warningFloatMid = 0.4f;
  int decayEaseType = 3;  ///< an Easing

  Color idleColour;  ///< between two flashes
  Color warningColour, flashColour;

  float WarningTotal() const { return warningRiseTime + warningSettleTime; }
  float WarningScale(float w) const;
  float WarningFloat(float w) const;
  Color WarningColour(float w) const;
  float FlashDecay(float x) const;
  Color FadeOutColour(float x) const;

 private:
  EasedCurveSettings Curve() const;

  TYPE(FlashFeedbackSettings, Asset)
};

}  // namespace halvorn
