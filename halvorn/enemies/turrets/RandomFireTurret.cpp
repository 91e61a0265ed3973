#include "halvorn/enemies/turrets/RandomFireTurret.h"

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(RandomFireTurret, FIELDS(weapon))

void RandomFireTurret::Start() { tracker_ = GetComponent<TargetTracker>(); }

void RandomFireTurret::Update() {
  if (!tracker_ || !tracker_->HasTarget() || Time::time <= weapon->nextFireTime) return;
  if (!PlayerCharacter::Instance()->IsInCurrentArea(gameObject)) return;
  Vector3 direction = Random::insideUnitSphere();
  direction.y = std::abs(direction.y);
  transform->SetLocalRotation(Quaternion::LookRotation(direction, Vector3::Forward));
  weapon->TryFire();
}

}  // namespace halvorn
