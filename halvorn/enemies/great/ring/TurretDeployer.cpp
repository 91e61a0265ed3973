#include "halvorn/enemies/great/ring/TurretDeployer.h"

#include "engine/base/Time.h"
#include "engine/graphics/Gizmos.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/movers/LocalRotationSlerp.h"
#include "halvorn/enemies/great/ring/TurretArmEnemy.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(TurretDeployer, FIELDS(turret, step1, step2, step3, folded1, folded2, folded3, firstWait,
                                stepWait, finalWait, turnTime, separation))
DESCRIBE(TurretHeadAim, FIELDS(owner, turnSpeed, coneAngle, coneAxis))

void TurretDeployer::OnDisable() { std::erase(*deployers_, Ref<TurretDeployer>(this)); }

void TurretDeployer::Fold() {
  const auto fold = [](const auto& joints, const auto& poses) {
    for (std::size_t i = 0; i < joints.size(); ++i)
      joints[i]->transform->SetLocalRotation(poses[i]->LocalRotation());
  };
  fold(step1, folded1);
  fold(step2, folded2);
  fold(step3, folded3);
}

Routine TurretDeployer::Deploy() {
  co_await Seconds(firstWait);
  const std::vector<Ref<LocalRotationSlerp>>* const steps[] = {&step1, &step2, &step3};
  for (const auto* step : steps) {
    co_await Seconds(stepWait);
    for (LocalRotationSlerp& joint : Alive(*step)) joint.ReturnToRest(turnTime);
  }
  co_await Seconds(finalWait);
  finished_ = true;
}

Vector3 TurretDeployer::KeepApart(Vector3 place) const {
  for (const TurretDeployer& other : Alive(*deployers_)) {
    if (&other == this || !other.turret || other.turret->IsDead()) continue;
    const Vector3 there = other.turret->transform->Position();
    const Vector3 away(place.x - there.x, 0, place.z - there.z);
    if (away.Magnitude() >= separation) continue;
    const Vector3 way = away.Normalized() * separation;
    return {there.x + way.x, place.y, there.z + way.z};
  }
  return place;
}

void TurretDeployer::OnDrawGizmos() {
  Gizmos::color = Color::Red;
  Gizmos::DrawWireSphere(transform->Position(), separation);
}

void TurretHeadAim::Update() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !owner || !owner->IsHalted() || owner->IsDead()) return;
  const Vector3 way = player->transform->Position() + Vector3::Up - transform->Position();
  const Vector3 next = Vector3::RotateTowards(transform->Forward(), way.Normalized(),
                                              turnSpeed * Time::deltaTime, 0);
  transform->SetRotation(Quaternion::LookRotation(
      Vector3::RotateTowards(coneAxis->Forward(), next, coneAngle * Mathf::kDeg2Rad, 0)));
}

}  // namespace halvorn
