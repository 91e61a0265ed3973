#include "halvorn/world/FlashFeedbackSettings.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(FlashFeedbackSettings, FIELDS(idleColour))

}  // namespace halvorn
