/*
 * Steers an EnemyGunner through its holdFire and turnSpeed, while the gunner itself still turns
 * and shoots. FixedUpdate steps from aiming to firing to resting and back, with a detour through
 * watching when the line of fire is blocked, and Stop returns to idle from anywhere. The weapon
 * reports its shots to CountShot, which tells when a volley is full. Start must read the gunner's
 * turn speed before a state changes it.
 */
#include "halvorn/enemies/turrets/BeamFiringCycle.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(BeamFiringCycle,
         FIELDS(beam, aimTime, shotsPerVolley, cooldownTime, firingTurnSpeed, aimSound, restSound),
         NEEDS(EnemyGunner), MUST_HAVE(beam))

void BeamFiringCycle::Start() {
  turret_ = GetComponent<EnemyGunner>();
  if (!turret_) return;
  aimTurnSpeed_ = turret_->turnSpeed;
  if (beam) beamWidth_ = beam->baseWidth;
  turret_->holdFire = true;
  // The gunner may not have looked up its weapon yet, so the same component is sought here.
  const auto weapon = turret_->weapon ? turret_->weapon : GetComponent<WeaponController>();
  if (weapon) weapon->AddFiredListener(Bind<&BeamFiringCycle::CountShot>(this));
}

void BeamFiringCycle::SetStunned(bool stunned) {
  stunned_ = stunned;
  if (stunned) Stop();
}

/// One sees by its beam when it is going to fire.
void BeamFiringCycle::Enter(State state) {
  // In the order of State, so a new state needs its width at the same place.
  constexpr float kWidths[] = {1, 1, 1, 3.5f, 0.4f};  // by state; times as wide as usual
  state_ = state;
  timer_ = 0;
  if (beam) beam->baseWidth = beamWidth_ * kWidths[static_cast<int>(state)];
}

void BeamFiringCycle::BeginAiming() {
  Enter(State::Aiming);
  turret_->turnSpeed = aimTurnSpeed_;
  turret_->holdFire = true;
  if (beam) beam->SwitchOn();
  SoundEventManager::PostEvent(aimSound, gameObject);
}

void BeamFiringCycle::Stop() {
  // FixedUpdate comes here in each step without a target, and the sound must not be posted again.
  if (state_ == State::Idle) return;
  Enter(State::Idle);
  if (turret_) {
    turret_->holdFire = true;
    turret_->turnSpeed = aimTurnSpeed_;  // or what folds it up would crawl
  }
  if (beam) beam->SwitchOff();
  SoundEventManager::PostEvent(restSound, gameObject);
}

void BeamFiringCycle::FixedUpdate() {
  if (!turret_ || stunned_) return;
  const auto tracker = turret_->Tracker();
  if (!tracker || !tracker->HasTarget()) return Stop();
  // Its sound counts the aiming in.
  timer_ += Time::fixedDeltaTime * (state_ == State::Resting ? ActorTuning::Haste() : 1);
  switch (state_) {
    case State::Idle:
      return BeginAiming();
    case State::Watching:  // he has hidden, and is counted in anew wherever he comes out
      if (tracker->lineClear) BeginAiming();
      return;
    case State::Aiming:
      if (timer_ < aimTime || !turret_->IsAligned()) return;
      if (!tracker->lineClear) return Enter(State::Watching);
      Enter(State::Firing);
      shotsFired_ = 0;
      turret_->holdFire = false;
      turret_->turnSpeed = firingTurnSpeed;
      return;
    case State::Firing:
      if (shotsFired_ < shotsPerVolley) {
        constexpr float kPatience = 1.5f;  // seconds
        // Soon after a shot it waits for the next, even if the line is lost. Otherwise it gives up
        // when he hides or after 1.5 seconds, and goes to watching, not resting, so he is aimed at
        // anew.
        if (turret_->IsInVolley() || (tracker->lineClear && timer_ < kPatience)) return;
        Enter(State::Watching);
        turret_->holdFire = true;
        turret_->turnSpeed = aimTurnSpeed_;
        return;
      }
      Enter(State::Resting);
      turret_->holdFire = true;
      // Stands still while it rests; BeginAiming gives the gunner its own speed back.
      turret_->turnSpeed = 0;
      return;
    case State::Resting:
      if (timer_ >= cooldownTime) BeginAiming();
  }
}

}  // namespace halvorn
