#include "halvorn/enemies/great/ball/GravityToggleEnemy.h"

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/world/bodies/IndicatorTarget.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(GravityToggleTarget, FIELDS(ceilingMarker, floorMarker))
DESCRIBE(GravityToggleEnemy,
         FIELDS(core, armourBodies, exposedMaterials, coveredMaterials, muzzle, glow, landPrefab,
                target, leashRadius, tintDelay, awakenDelay, asleepSlide, openSlide, aimSlide))

constexpr float kMuzzle = 8.2f;  // metres from its middle: before an eye that has come out

void GravityToggleEnemy::Start() {
  agent_ = GetComponent<FlyingAgent>();
  driver_ = GetComponent<PidRotationDriver>();
  body_ = GetComponent<Rigidbody>();
  defaultGains_ = {driver_->proportionalGain, driver_->integralGain, driver_->derivativeGain};
  for (const DamageableBody& eye : Alive(armourBodies)) maxHealth_ += eye.maxHealth;
  maxHealth_ -= 1;  // which it began with
  core->AddDeathCallback(Bind<&GravityToggleEnemy::Die>(this));
  Initialise();
}

void GravityToggleEnemy::OnInitialised() {
  for (const auto& each : targets)
    if (auto* found = dynamic_cast<GravityToggleTarget*>(each.Get())) target = found;
  EnemyBase::OnInitialised();
  SetFlying(false);
  body_->SetConstraints(Rigidbody::kFreezeAll);
}

Ref<EnemyTarget> GravityToggleEnemy::PrimaryTarget() const {
  return target ? Ref<EnemyTarget>(target) : EnemyBase::PrimaryTarget();
}

float GravityToggleEnemy::CurrentHealth() const {
  float sum = 0;
  for (const DamageableBody& eye : Alive(armourBodies)) sum += std::max(eye.health, 0.f);
  return sum;
}

void GravityToggleEnemy::SetFlying(bool flies) {
  if (gunner_) gunner_->SetEnabled(flies);
  agent_->SetEnabled(flies);
  driver_->SetEnabled(flies);
  body_->useGravity = !flies;
}

// ---- Waking and dying --------------------------------------------------------------------------

/// It drops like a stone and opens its lids on the floor.
Routine GravityToggleEnemy::Wake() {
  constexpr float kThrow = 8;  // metres a second
  body_->SetConstraints(Rigidbody::kFreezeNone);
  body_->SetVelocity(Vector3::Down * kThrow);
  GroundStrike::Place(landPrefab, transform->Position(), stunnableBody_);
  co_await Seconds(tintDelay);
  if (!std::exchange(litUp_, true)) litAt_ = Time::time;
  co_await Seconds(awakenDelay - tintDelay);
}

void GravityToggleEnemy::Awaken() {
  EnemyBase::Awaken();
  SetFlying(true);
  if (target && target->floorMarker && target->ceilingMarker) {
    agent_->altitudeLimited = true;
    agent_->altitudeRange = {target->floorMarker->Position().y,
                             target->ceilingMarker->Position().y};
  }
  ChooseExposedBody();
}

void GravityToggleEnemy::Die() {
  if (dead_) return;
  SetFlying(false);
  body_->useGravity = false;
  body_->SetConstraints(Rigidbody::kFreezeAll);
  TakeAim(false);
  EnemyBase::Die();
}

void GravityToggleEnemy::OnBodyDestroyed() {
  EnemyBase::OnBodyDestroyed();
  if (!dead_) ChooseExposedBody();
}

void GravityToggleEnemy::OnAllBodiesDestroyed() {
  if (core) core->Kill();
}

// ---- Its eyes ----------------------------------------------------------------------------------

void GravityToggleEnemy::Paint(const DamageableBody& eye,
                               const std::vector<Ref<Material>>& materials) const {
  if (const auto lid = eye.GetComponentInChildren<Renderer>()) lid->SetMaterials(materials);
  if (eye.tintGroup) eye.tintGroup->CaptureAll();  // what it goes back to when it was hit
}

/// Another one opens; it may be the same again.
void GravityToggleEnemy::ChooseExposedBody() {
  std::erase_if(armourBodies,
                [](const auto& eye) { return !eye || eye->IsBroken() || eye->health <= 0; });
  SetVulnerable(false);
  for (const DamageableBody& eye : Alive(armourBodies)) Paint(eye, coveredMaterials);
  if (armourBodies.empty()) return;
  exposed_ = armourBodies[Random::Range(0, static_cast<int>(armourBodies.size()))];
  exposed_->invulnerable = false;
  Paint(*exposed_, exposedMaterials);
  if (stunnableBody_) stunnableBody_->aimAnchor = muzzle;
  if (!indicators.empty() && indicators[0])  // a frame on the HUD
    indicators[0]->renderers = {exposed_->GetComponentInChildren<Renderer>()};
  muzzle->SetParent(exposed_->transform, false);
  muzzle->SetLocalPosition(Vector3::Forward * kMuzzle);
  muzzle->SetLocalRotation(Quaternion::Identity);
  HideEye();
}

void GravityToggleEnemy::LookWithEye(float aside) {
  if (exposed_)
    driver_->front =
        exposed_->transform->LocalRotation() * Quaternion::Inverse(Quaternion::Euler(0, aside, 0));
}

void GravityToggleEnemy::HideEye() { LookWithEye(180); }

void GravityToggleEnemy::TakeAim(bool aims) {
  aims_ = aims;
  if (glow) glow->gameObject->SetActive(aims);
}

bool GravityToggleEnemy::SeesPlayer() const {
  constexpr float kView = 25;  // degrees to each side
  const auto player = PlayerCharacter::Instance();
  if (!player || !exposed_) return false;
  const Vector3 way = player->transform->Position() - transform->Position();
  return Vector3::Angle(exposed_->transform->Forward(), way) < kView;
}

/// One after another where all move.
void GravityToggleEnemy::SlideLids() {
  constexpr float kDelay = 0.05f, kSpeed = 9;  // seconds; a second
  float turn = litAt_;
  for (const DamageableBody& eye : Alive(armourBodies)) {
    turn += kDelay;
    Transform& lid = *eye.transform->GetChild(0);
    const float now = lid.LocalPosition().z;
    float goal = 0;
    if (!litUp_ || Time::time < turn)
      goal = asleepSlide;
    else if (Ref<const DamageableBody>(&eye) == exposed_)
      goal = aims_ ? aimSlide : openSlide;
    if (goal != asleepSlide && now == asleepSlide) Paint(eye, coveredMaterials);
    if (goal != now)
      lid.SetLocalPosition(
          {0, 0,
           Mathf::MoveTowards(now, goal,
                              std::max(std::abs(goal - now) * kSpeed, 0.3f) * Time::deltaTime)});
  }
}

void GravityToggleEnemy::Update() {
  if (!dead_) SlideLids();
}

// ---- Flying ------------------------------------------------------------------------------------

void GravityToggleEnemy::SetGains(Vector3 gains) {
  driver_->proportionalGain = gains.x;
  driver_->integralGain = gains.y;
  driver_->derivativeGain = gains.z;
}

void GravityToggleEnemy::ApplyCurrentPart() {
  if (const auto part = CurrentPart()) part->CopySettingsTo(*agent_);
  EnemyBase::ApplyCurrentPart();
}

void GravityToggleEnemy::FixedUpdate() {
  BaseFixedStep();
  if (!dead_ && target) KeepNear();
}

void GravityToggleEnemy::KeepNear() {
  const Vector3 middle = target->transform->Position(), way = body_->Position() - middle;
  if (way.Magnitude() <= leashRadius) return;
  const Vector3 outwards = way.Normalized();
  body_->SetPosition(middle + outwards * leashRadius);
  body_->SetVelocity(body_->Velocity() -
                     outwards * std::max(Vector3::Dot(body_->Velocity(), outwards), 0.f));
}

}  // namespace halvorn
