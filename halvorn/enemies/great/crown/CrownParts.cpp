#include "halvorn/enemies/great/crown/CrownParts.h"

#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(HingedFlap, FIELDS(flapA, flapB, guardedBody, openAngleA, openAngleB))
DESCRIBE(GunnerGroup, FIELDS(gunners, tracker), CALLS(SwitchOn, SwitchOff, Unleash))
DESCRIBE(DamageThresholdActivator, FIELDS(objects, threshold))

void HingedFlap::Turn(float openness, float seconds) {
  goal_ = openness;
  rate_ = seconds > 0 ? 1 / seconds : Mathf::kInfinity;
}

void HingedFlap::Update() {
  constexpr float kOpen = 0.5f;  // from there on shots get in
  openness_ = rate_ == Mathf::kInfinity
                  ? goal_
                  : Mathf::MoveTowards(openness_, goal_, rate_ * Time::deltaTime);
  if (guardedBody) guardedBody->invulnerable = openness_ < kOpen;
  const float shown = TweenUtility::Ease01(openness_, Easing::InOutCubic);
  if (flapA) flapA->SetLocalEulerAngles({0, 0, shown * openAngleA});
  if (flapB) flapB->SetLocalEulerAngles({0, 0, shown * openAngleB});
}

void HingedFlap::BreakOff() {
  constexpr float kLies = 6;  // seconds
  for (const Ref<Transform>& flap : {flapB, flapA}) {
    if (!flap) continue;
    flap->SetParent(nullptr, true);
    flap->gameObject->layer = Layer::Debris;
    const auto body = flap->gameObject->AddComponent<Rigidbody>();
    body->SetVelocity((flap->Position() - transform->Position()).Normalized() * 6 +
                      Vector3::Up * 4);
    Destroy(Ref<Object>(flap->gameObject), kLies);
  }
  SetEnabled(false);
}

void GunnerGroup::Start() {
  for (EnemyGunner& gunner : Alive(gunners)) gunner.SetTracker(tracker);
  SwitchOff();
}

void GunnerGroup::Switch(bool on) {
  for (EnemyGunner& gunner : Alive(gunners)) gunner.SetEnabled(on);
}

void GunnerGroup::Unleash() {
  constexpr float kAnywhere = 5000;  // metres
  for (EnemyGunner& gunner : Alive(gunners)) {
    gunner.range = kAnywhere;
    gunner.ForceFire();
  }
  SwitchOn();
}

void DamageThresholdActivator::Start() {
  body_ = GetComponent<DamageableBody>();
  if (body_) body_->AddDamagedCallback(Bind<&DamageThresholdActivator::OnDamaged>(this));
}

void DamageThresholdActivator::OnDamaged(float) {
  if (!enabled() || body_->HealthFraction() >= threshold) return;
  SetEnabled(false);  // once
  for (GameObject& object : Alive(objects)) object.SetActive(true);
}

}  // namespace halvorn
