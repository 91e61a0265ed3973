#include "halvorn/enemies/turrets/EnemyGunner.h"

#include "engine/graphics/Light.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/TargetTracker.h"

namespace halvorn {

DESCRIBE(EnemyGunner,
         FIELDS(muzzle, pivot, turnSpeed, range, aimCone, muzzles, chargeTime, chargeLight,
                chargeLightStartRange, chargeLightGrowth, holdFire),
         CALLS(ForceFire))

void EnemyGunner::Fire() {}
bool EnemyGunner::IsCharging() const { return false; }
bool EnemyGunner::IsArmed() const { return false; }

}  // namespace halvorn
