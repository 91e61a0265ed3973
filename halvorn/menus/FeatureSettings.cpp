/*
 * Describes the fields of FeatureSettings by name; their defaults stand in the class.
 */
#include "halvorn/menus/FeatureSettings.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(FeatureSettings, FIELDS(asksForFeedback, hidesGreatLevels, skipsIntroduction, skipsFilm,
                                 feedbackEntry, buildText))

}  // namespace halvorn
