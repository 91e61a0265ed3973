#include "halvorn/run/RunMapManager.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(RunMapManager)

}  // namespace halvorn
