/*
 * Unfolds a turret in timed steps, keeps two such turrets apart, and aims a turret's head while
 * its owner is halted. Step counts waits and releases one group of joints after another until
 * SkipDeploy hangs the pieces on their final parents. KeepApart finds a partner in the shared
 * deployers_ list, which a deployer leaves when it is disabled, and pushes its own turret away
 * from the partner's. Step counts by the fixed time step, so it has to be called once in each.
 */
#include "halvorn/enemies/great/ring/TurretDeployer.h"

#include <iterator>

#include "engine/base/Time.h"
#include "engine/graphics/Gizmos.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/movers/LocalRotationSlerp.h"
#include "halvorn/enemies/great/ring/TurretArmEnemy.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(TurretDeployer,
         FIELDS(turret, separation, step1, step2, step3, firstWait, stepWait, finalWait, slerpValue,
                follower, followed, parentA, parentB, piecesA, piecesB),
         CALLS(SkipDeploy))
DESCRIBE(TurretHeadAim, FIELDS(owner, turnSpeed, coneAngle, coneAxis), MUST_HAVE(owner))

void TurretDeployer::OnDisable() { std::erase(*deployers_, Ref<TurretDeployer>(this)); }

// ---- Unfolding ---------------------------------------------------------------------------------

void TurretDeployer::Step() {
  if (finished_) return;
  if (follower && followed) follower->SetPosition(followed->Position());
  const std::vector<Ref<LocalRotationSlerp>>* const steps[] = {&step1, &step2, &step3};
  const int last = std::size(steps);
  // From step_ -1 the first wait releases nothing, and three step waits then release one group
  // each. With waits of 1, 0.5 and 2 s it is done after about 4.5 s.
  const float wait = step_ < 0 ? firstWait : step_ < last ? stepWait : finalWait;
  timer_ += Time::fixedDeltaTime;
  if (timer_ <= wait) return;
  timer_ = 0;
  // Has to come before the lookup below, as steps has no entry at last.
  if (step_ == last) return SkipDeploy();
  if (step_ >= 0) SetStepTargets(*steps[step_]);
  ++step_;
}

void TurretDeployer::SetStepTargets(const std::vector<Ref<LocalRotationSlerp>>& joints) {
  for (LocalRotationSlerp& joint : Alive(joints)) joint.ReturnToRest(slerpValue);
  SoundEventManager::PostEvent(turret->lidSound, gameObject);
}

void TurretDeployer::SkipDeploy() {
  // Step ends up here after the final wait, but a call may come sooner; finished_ then stops the
  // rest of the steps.
  finished_ = true;
  for (Transform& piece : Alive(piecesA)) piece.SetParent(parentA, true);
  for (Transform& piece : Alive(piecesB)) piece.SetParent(parentB, true);
}

// ---- Two of them -------------------------------------------------------------------------------

void TurretDeployer::ChooseOther() {
  for (TurretDeployer& each : Alive(*deployers_)) {
    if (&each == this) continue;
    other_ = &each;
    paired_ = true;
    return;
  }
}

void TurretDeployer::KeepApart() {
  if (!paired_) ChooseOther();
  // paired_ tells a partner that is gone from one not yet found. Once otherGone_ is set it stays
  // so, and this turret moves freely without looking for another.
  otherGone_ = otherGone_ || (paired_ && (!other_ || !other_->turret || other_->turret->IsDead()));
  if (!paired_ || otherGone_) return;
  const Vector3 there = other_->turret->eye->Position(), here = turret->hoverBody->Position();
  const Vector3 way(there.x - here.x, 0, there.z - here.z);
  if (way.Magnitude() >= separation) return;
  // Measured on the ground from the partner's eye. With a separation of 10, the partner at x 0 and
  // this one at x 6, apart is -10 and the body is set to x 10.
  const Vector3 apart = way.Normalized() * separation;
  turret->hoverBody->SetPosition({there.x - apart.x, turret->HoverHeight(), there.z - apart.z});
}

void TurretDeployer::OnDrawGizmos() {
  Gizmos::color = Color::Red;
  Gizmos::DrawWireSphere(transform->Position(), separation);
}

void TurretHeadAim::Update() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !owner || !owner->IsHalted() || owner->IsDead()) return;
  const Vector3 way = player->transform->Position() + Vector3::Up - transform->Position();
  // The first turn limits the speed, the second below the angle from coneAxis, so the head stops
  // at the edge of its cone while he is outside it. turnSpeed goes in unconverted and so counts in
  // radians a second, while coneAngle is in degrees.
  const Vector3 next = Vector3::RotateTowards(transform->Forward(), way.Normalized(),
                                              turnSpeed * Time::deltaTime, 0);
  transform->SetRotation(Quaternion::LookRotation(
      Vector3::RotateTowards(coneAxis->Forward(), next, coneAngle * Mathf::kDeg2Rad, 0)));
}

}  // namespace halvorn
