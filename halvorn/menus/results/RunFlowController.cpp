#include "halvorn/menus/results/RunFlowController.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(RunFlowController)

void RunFlowController::StartSequence() {}

}  // namespace halvorn
