/*
 * Hands the names of the effect's fields to DESCRIBE; they must match the members of the class,
 * and nothing is drawn here.
 */
#include "halvorn/lighting/film/CustomScreenEffect.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(CustomScreenEffectSettings,
         FIELDS(mode, tintColour, strength, inverted, hatching, darkTone, brightTone, keepsColours,
                washed, lineShare, style, byDistance, byBends, byColour, least, wobble, wobbleSize,
                depthSource, lineWidth, fades, fadeStart, fadeEnd, fadeRest, isAlive))

}  // namespace halvorn
