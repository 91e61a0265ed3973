#include "halvorn/hud/captions/PresentationSequencer.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PresentationSequencer)

}  // namespace halvorn
