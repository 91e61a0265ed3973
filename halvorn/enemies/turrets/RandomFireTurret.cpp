#include "halvorn/enemies/turrets/RandomFireTurret.h"

#include "engine/scene/Describe.h"
#include "halvorn/enemies/TargetTracker.h"

namespace halvorn {

DESCRIBE(RandomFireTurret)

}  // namespace halvorn
