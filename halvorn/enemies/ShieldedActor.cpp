#include "halvorn/enemies/ShieldedActor.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/TargetTracker.h"

namespace halvorn {

DESCRIBE(ShieldedActor, FIELDS(targetLostEvent, targetFoundEvent, shieldMaterial, normalMaterial,
                               shieldMaterial2, normalMaterial2, shieldsA, shieldsB))
DESCRIBE(ShieldSwitch, FIELDS(owner, secondRenderer), CALLS(SwitchOn, SwitchOff))

}  // namespace halvorn
