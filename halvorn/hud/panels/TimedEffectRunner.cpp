#include "halvorn/hud/panels/TimedEffectRunner.h"

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"

namespace halvorn {

DESCRIBE(TimedEffectRunner)

void TimedEffectRunner::Run(TimedEffectRunner&, Ref<WeaponItem>) {}
void TimedEffectRunner::ClearAll() {}

}  // namespace halvorn
