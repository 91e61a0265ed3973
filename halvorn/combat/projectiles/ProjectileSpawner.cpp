/*
 * Splits a shot into others. Configure copies the settings of the weapon that splits and must run
 * before Start, which works out the directions, spawns one child shot along each, launches it and
 * removes the spawner. Generation and owner pass from parent to child, which keeps the chain
 * finite and the shots attributed.
 */
#include "halvorn/combat/projectiles/ProjectileSpawner.h"

#include <cmath>
#include <numbers>

#include "engine/base/Random.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(ProjectileSpawner, FIELDS(spreadRadius, count, childWeapon, overrideSpeed, childSpeed,
                                   coneMode, coneStep, coneSpread))

void ProjectileSpawner::Configure(const WeaponItem& weapon, const Projectile& parent) {
  // These two are taken even from a weapon that doesn't split; the other fields then keep the
  // values they were set up with.
  depth_ = parent.generation + 1;
  owner_ = parent.Owner();
  if (!weapon.splits) return;
  spreadRadius = weapon.splitSpawnOffset;
  count = weapon.splitCount;
  childWeapon = weapon.splitWeapon;
  overrideSpeed = weapon.splitOverrideSpeed;
  childSpeed = weapon.splitSpeed;
  coneMode = weapon.splitFan;
  coneStep = weapon.splitFanSpacing;
  coneSpread = weapon.splitFanScale;
  if (weapon.splitEffectPrefab)
    ObjectPool::SpawnAt(weapon.splitEffectPrefab, transform->Position(), transform->Rotation());
}

void ProjectileSpawner::Start() {
  constexpr int kDeepest = 3;  // or they would multiply without end
  // A parent of generation 2 still gets children, of generation 3. One of generation 3 would make
  // this 4, and nothing is sent out.
  if (!childWeapon || !childWeapon->projectilePrefab || depth_ > kDeepest) return;
  const int turn = static_cast<int>(Random::value() * count);
  const Vector3 middle = transform->Position();
  // One that began in the floor would fall through it.
  const auto child = childWeapon->projectilePrefab->GetComponent<Projectile>();
  const float size = child ? child->radius : 0;
  for (const Vector3 way : coneMode ? ConeDirections() : FibonacciDirections(count, turn)) {
    // The cast is as wide as the child shot. Where something firm is in the way, the shot begins
    // in the middle instead of beyond it.
    const bool isFree = !Physics::SphereCast(middle, size, way, spreadRadius, kFirmLayers);
    const auto shot = ObjectPool::SpawnComponentAt<Projectile>(
        childWeapon->PickProjectilePrefab(), isFree ? middle + way * spreadRadius : middle,
        Quaternion::LookRotation(way));
    if (!shot) continue;
    // The child carries its generation along, as a spawner that it leaves behind counts on from
    // there.
    shot->generation = depth_;
    shot->SetOwner(owner_);
    shot->Setup(childWeapon, {});
    if (overrideSpeed) shot->SetSpeedOverride(childSpeed);
    shot->Launch();
  }
  Destroy(gameObject);
}

std::vector<Vector3> ProjectileSpawner::FibonacciDirections(int count, int turn) {
  const float golden = std::numbers::pi_v<float> * (3 - std::sqrt(5.f));
  std::vector<Vector3> directions;
  for (int i = 0; i < count; ++i) {
    const float y = (2 * i + 1.f) / count - 1;
    const float width = std::sqrt(1 - y * y);
    const float angle = (i - turn) % count * golden;
    directions.emplace_back(std::cos(angle) * width, y, std::sin(angle) * width);
  }
  return directions;
}

std::vector<Vector3> ProjectileSpawner::ConeDirections() const {
  const auto side = [] { return Random::value() > 0.5f ? 1 : -1; };
  std::vector<Vector3> directions;
  for (int i = 0; i < count; ++i) {
    // Centred on straight ahead: 5 shots at 10 degrees get -20, -10, 0, 10 and 20, and a single
    // one gets 0. The signs for pitch and yaw are drawn separately, so a shot leaves along one of
    // the diagonals.
    const float angle = (i - (count - 1) * 0.5f) * coneStep * coneSpread;
    const float pitch = angle * side(), yaw = angle * side();
    directions.push_back(Quaternion::Euler(pitch, yaw, 0) * transform->Forward());
  }
  return directions;
}

}  // namespace halvorn
