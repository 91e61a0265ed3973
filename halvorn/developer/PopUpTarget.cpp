/*
 * Tips a cut-out over with a damped spring that Update moves on each frame. downUntil_ decides
 * everything: the body's death callback sets it in Fall, Update calls StandUp when the time is
 * over, and the angle to swing to follows from it.
 */
#include "halvorn/developer/PopUpTarget.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(PopUpTarget, FIELDS(downTime))

void PopUpTarget::Awake() {
  upright_ = transform->LocalRotation();
  body_ = GetComponentInChildren<DamageableBody>();
  body_->AddDeathCallback(Bind<&PopUpTarget::Fall>(this));
}

void PopUpTarget::Fall() {
  // Another death while it lies doesn't make it lie longer.
  if (downUntil_ > 0) return;
  downUntil_ = Time::time + downTime;
  body_->invulnerable = body_->homingExcluded = true;
  SoundEventManager::PostEvent("Target_Falls", gameObject);
}

void PopUpTarget::StandUp() {
  downUntil_ = 0;
  body_->invulnerable = body_->homingExcluded = false;
  body_->ResetHealth();
  SoundEventManager::PostEvent("Target_Stands", gameObject);
}

void PopUpTarget::Update() {
  constexpr float kPull = 160, kDamping = 12;  // a bit too far, and back
  if (downUntil_ > 0 && Time::time > downUntil_) StandUp();
  const float goal = downUntil_ > 0 ? -86 : 0;
  // A long frame in one step would throw the spring far past its goal.
  const float seconds = Mathf::Min(Time::deltaTime, 0.03f);
  // Speed first, then the angle with the new speed: a fall begins, at 0.02 s, with -86 * 160 *
  // 0.02 = -275 degrees a second and a turn of -5.5.
  speed_ += ((goal - angle_) * kPull - speed_ * kDamping) * seconds;
  angle_ += speed_ * seconds;
  transform->SetLocalRotation(upright_ * Quaternion::Euler(angle_, 0, 0));
}

}  // namespace halvorn
