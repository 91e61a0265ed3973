#include "halvorn/world/FlashToggler.h"

#include "engine/scene/Describe.h"

namespace halvorn {

RECORD(RendererFlash, onTime, offTime, phaseOffset)
DESCRIBE(FlashToggler, FIELDS(flash))

}  // namespace halvorn
