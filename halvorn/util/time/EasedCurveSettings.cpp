/*
 * Lists the fields of the settings record; the curve arithmetic itself is inline in the header.
 */
#include "halvorn/util/time/EasedCurveSettings.h"

#include "engine/scene/Describe.h"

namespace halvorn {

RECORD(EasedCurveSettings, fadeInTime, firstPhaseTime, secondPhaseTime, fadeOutTime, midScale,
       endScale, midProgress, fadeOutEasing, startColor, endColor, baseColor)

}  // namespace halvorn
