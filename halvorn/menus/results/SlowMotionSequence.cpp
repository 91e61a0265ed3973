#include "halvorn/menus/results/SlowMotionSequence.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SlowMotionSequence)

void SlowMotionSequence::Restart() {}

}  // namespace halvorn
