/*
 * Adds two turns in each frame, first about its own axes, then about the world's; scaled by the
 * frame's length, 90 degrees a second give 1.8 in 0.02 seconds.
 */
#include "halvorn/util/scenery/ConstantRotator.h"

#include "engine/base/Time.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(ConstantRotator, FIELDS(eulerSpeed, worldSpeed))
AT_START(NeedsOneOf("ConstantRotator", {"eulerSpeed", "worldSpeed"}));

void ConstantRotator::Update() {
  transform->Rotate(eulerSpeed * Time::deltaTime);
  transform->Rotate(worldSpeed * Time::deltaTime, true);
}

}  // namespace halvorn
