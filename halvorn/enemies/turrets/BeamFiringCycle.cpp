#include "halvorn/enemies/turrets/BeamFiringCycle.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(BeamFiringCycle,
         FIELDS(beam, aimTime, shotsPerVolley, cooldownTime, firingTurnSpeed, aimSound, restSound))

void BeamFiringCycle::Start() {
  turret_ = GetComponent<EnemyGunner>();
  if (!turret_) return;
  aimTurnSpeed_ = turret_->turnSpeed;
  turret_->holdFire = true;
  const auto weapon = turret_->weapon ? turret_->weapon : GetComponent<WeaponController>();
  if (weapon) weapon->AddFiredListener(Bind<&BeamFiringCycle::CountShot>(this));
}

void BeamFiringCycle::SetStunned(bool stunned) {
  stunned_ = stunned;
  if (stunned) Stop();
}

void BeamFiringCycle::BeginAiming() {
  state_ = State::Aiming;
  timer_ = 0;
  turret_->turnSpeed = aimTurnSpeed_;
  turret_->holdFire = true;
  if (beam) beam->SwitchOn();
  SoundEventManager::PostEvent(aimSound, gameObject);
}

void BeamFiringCycle::Stop() {
  if (state_ == State::Idle) return;
  state_ = State::Idle;
  if (turret_) turret_->holdFire = true;
  if (beam) beam->SwitchOff();
  SoundEventManager::PostEvent(restSound, gameObject);
}

void BeamFiringCycle::FixedUpdate() {
  if (!turret_ || stunned_) return;
  const auto tracker = turret_->Tracker();
  if (!tracker || !tracker->HasTarget()) return Stop();
  timer_ += Time::fixedDeltaTime;
  switch (state_) {
    case State::Idle:
      return BeginAiming();
    case State::Aiming:
      if (timer_ < aimTime || !turret_->IsAligned()) return;
      state_ = State::Firing;
      shotsFired_ = 0;
      turret_->holdFire = false;
      turret_->turnSpeed = firingTurnSpeed;
      return;
    case State::Firing:
      if (shotsFired_ < shotsPerVolley) return;
      state_ = State::Resting;
      timer_ = 0;
      turret_->holdFire = true;
      turret_->turnSpeed = 0;
      return;
    case State::Resting:
      if (timer_ >= cooldownTime) BeginAiming();
  }
}

}  // namespace halvorn
