#include "halvorn/animation/springs/SpringBoneChain.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SpringBoneChain)

}  // namespace halvorn
