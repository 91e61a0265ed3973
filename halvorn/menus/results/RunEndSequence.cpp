#include "halvorn/menus/results/RunEndSequence.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(RunEndSequence)

void RunEndSequence::Begin() {}
void RunEndSequence::ShowPendingPopups() {}

}  // namespace halvorn
