/*
 * Whenever the weapon is ready and the tracker has a target, turns the whole transform at once to
 * a new direction and fires. A random draw against aimedShare decides between a lob from
 * WayOverTarget and a way anywhere upwards. The pause that the shot sets is then rescaled by pace.
 */
#include "halvorn/enemies/turrets/RandomFireTurret.h"

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(RandomFireTurret, FIELDS(weapon, aimedShare), NEEDS(TargetTracker), MUST_HAVE(weapon))

void RandomFireTurret::Start() { tracker_ = GetComponent<TargetTracker>(); }

void RandomFireTurret::Update() {
  if (!tracker_ || !tracker_->HasTarget() || Time::time <= weapon->nextFireTime) return;
  if (!weapon->HeldWeapon()) return;
  if (!PlayerCharacter::Instance()->IsInCurrentArea(gameObject)) return;
  Vector3 direction = Random::insideUnitSphere();
  // Folds the lower half of the ball up, so no random shot points down in its parent's space.
  direction.y = std::abs(direction.y);
  if (Random::value() < aimedShare)
    transform->SetRotation(Quaternion::LookRotation(WayOverTarget()));
  else
    transform->SetLocalRotation(Quaternion::LookRotation(direction, Vector3::Forward));
  weapon->TryFire();
  const float pause = weapon->nextFireTime - Time::time;
  // A pause of 2 s at a pace of 1.25 becomes 1.6 s.
  weapon->nextFireTime = Time::time + pause / ActorTuning::Pace();
}

/// The steeper the nearer he is.
Vector3 RandomFireTurret::WayOverTarget() const {
  constexpr float kFlattest = 0.75f;  // a slope of some 40 degrees
  const WeaponItem& shot = *weapon->HeldWeapon();
  const float flight = (shot.projectileLifetimeMin + shot.projectileLifetimeMax) / 2;
  const Vector3 way = tracker_->TargetPoint() - transform->Position(), flat(way.x, 0, way.z);
  // The level share of the speed that brings a shot over him as its mean life ends. At speed 10
  // and lifetimes of 1 and 3, it gets 20 m far; for 10 m, along is 0.5 and the upward part 0.87.
  const float along =
      Mathf::Clamp(flat.Magnitude() / (shot.projectileSpeed * flight), 0.05f, kFlattest);
  return flat.Normalized() * along + Vector3::Up * std::sqrt(1 - along * along);
}

}  // namespace halvorn
