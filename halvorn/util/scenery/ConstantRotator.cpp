#include "halvorn/util/scenery/ConstantRotator.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(ConstantRotator, FIELDS(eulerSpeed))

void ConstantRotator::Update() { transform->Rotate(eulerSpeed * Time::deltaTime); }

}  // namespace halvorn
