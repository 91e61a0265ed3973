#include "halvorn/combat/weapons/InterfaceTargetBinding.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(InterfaceTargetBinding)

void InterfaceTargetBinding::Fire(Ref<Object>) {}

}  // namespace halvorn
