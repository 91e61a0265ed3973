/*
 * Runs one volley as a fixed sequence: the eye turns out, a volley without sweep waits for sight
 * of the player, then come aim, warning, shots, a while with the eye open and one with it hidden.
 */
#include "halvorn/enemies/great/ball/EyeVolley.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/ball/GravityToggleEnemy.h"

namespace halvorn {

DESCRIBE(EyeVolley, FIELDS(shots, warnTime, interval, sweep, openTime, hiddenTime))

Routine EyeVolley::Attack() {
  ball_ = GetComponentInParent<GravityToggleEnemy>();
  ball_->LookWithEye(-sweep / 2);
  if (sweep == 0) co_await LookForPlayer();
  ball_->TakeAim(true);
  co_await Warn(warnTime);
  co_await Fire();
  ball_->TakeAim(false);
  ball_->LookWithEye();
  co_await Seconds(openTime);
  ball_->HideEye();
  co_await Seconds(hiddenTime);
}

// The muzzle is straightened even on a dead ball, since Fire may have turned it; aim and eye are
// left alone then.
void EyeVolley::Restore() {
  if (ball_ && ball_->muzzle) ball_->muzzle->SetLocalRotation(Quaternion::Identity);
  if (!ball_ || ball_->IsDead()) return;
  ball_->TakeAim(false);
  ball_->HideEye();
}

Routine EyeVolley::LookForPlayer() {
  constexpr float kLongest = 2.5f;  // seconds; who runs round it faster has earned that
  // When the time is up the attack goes on regardless, with its warning and its shots.
  for (float elapsed = 0; elapsed < kLongest && !ball_->SeesPlayer(); elapsed += Time::deltaTime)
    co_await NextFrame();
}

Routine EyeVolley::Fire() {
  part->weapon->firePoint = ball_->muzzle;
  for (int shot = 0; shot < shots; ++shot) {
    // With a sweep of 40 and 4 shots the angles are -20, 0, 20 and 0, beginning where Attack has
    // already turned the eye.
    if (sweep != 0)
      ball_->LookWithEye(sweep * (0.5f - std::abs(2.f * shot / shots - 1)));  // there and back
    else
      ball_->muzzle->SetRotation(
          Quaternion::LookRotation(PlayersPlace() + Vector3::Up - ball_->muzzle->Position()));
    part->weapon->TryFire(true);
    co_await Seconds(interval);
  }
}

}  // namespace halvorn
