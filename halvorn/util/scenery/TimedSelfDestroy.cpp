#include "halvorn/util/scenery/TimedSelfDestroy.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TimedSelfDestroy, FIELDS(delay))

}  // namespace halvorn
