/*
 * Runs a ball that sleeps frozen, falls when announced and then flies under physics, with one eye
 * open at a time. SetFlying is the switch between resting and flying, used by OnInitialised,
 * Awaken and Die. ChooseExposedBody opens an eye on awakening and again after each loss, and
 * RollEye then swings the open eye between its rest angle and the player. FixedUpdate hands that
 * direction and the matching gains to the PID driver, while Update moves the lids. Losing all the
 * eyes kills the core, whose death callback is Die.
 */
#include "halvorn/enemies/great/ball/GravityToggleEnemy.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/animation/InverseKinematics.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/tints/RendererTint.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/util/objects/RendererStateCache.h"

namespace halvorn {

DESCRIBE(GravityToggleTarget, FIELDS(ceilingMarker, floorMarker))
DESCRIBE(GravityToggleEnemy,
         FIELDS(core, armourBodies, exposedMaterials, coveredMaterials, ikComponents, eyeAngle,
                eyeSpeed, aimGains, shine, front, landPrefab, target, leashRadius, tints, tintDelay,
                awakenDelay, aimProbe, introObject, deathObject, asleepSlide, openSlide, aimSlide),
         NEEDS(Rigidbody, FlyingAgent, PidRotationDriver), MUST_HAVE(core, shine, front))

void GravityToggleEnemy::Start() {
  agent_ = GetComponent<FlyingAgent>();
  pidDriver_ = GetComponent<PidRotationDriver>();
  body_ = GetComponent<Rigidbody>();
  // SetGains can replace gains_ later, so defaultGains_ keeps the driver's own values for
  // RestoreGains.
  gains_ = defaultGains_ = {pidDriver_->proportionalGain, pidDriver_->integralGain,
                            pidDriver_->derivativeGain};
  core->AddDeathCallback(Bind<&GravityToggleEnemy::Die>(this));
  Initialise();
  // CurrentHealth leaves the core out, so full health is the sum of the eyes as they stand after
  // Initialise.
  maxHealth_ = CurrentHealth();
}

void GravityToggleEnemy::OnInitialised() {
  // If several targets match, the last one wins; if none does, the field keeps what it had.
  for (const auto& each : targets)
    if (auto* found = dynamic_cast<GravityToggleTarget*>(each.Get())) target = found;
  EnemyBase::OnInitialised();
  SetFlying(false);
  // SetFlying(false) has just turned gravity on, so without these constraints the sleeping ball
  // would fall. Announce lifts them.
  body_->SetConstraints(Rigidbody::kFreezeAll);
  for (RendererTint& tint : Alive(tints)) tint.SetColor(Color::Black);
}

Ref<EnemyTarget> GravityToggleEnemy::PrimaryTarget() const {
  return target ? Ref<EnemyTarget>(target) : EnemyBase::PrimaryTarget();
}

float GravityToggleEnemy::CurrentHealth() const {
  float sum = 0;
  // Clamped so that an overkilled eye takes nothing from the others: 50 and -10 count as 50, not
  // 40.
  for (const DamageableBody& eye : Alive(armourBodies)) sum += std::max(eye.health, 0.f);
  return sum;
}

void GravityToggleEnemy::SetFlying(bool flies) {
  SwitchGunner(flies);
  agent_->SetEnabled(flies);
  // Both markers are needed for the limit. Awaken tests this flag before it reads them, so a
  // target without one is flown at any height.
  agent_->altitudeLimited = flies && target && target->floorMarker && target->ceilingMarker;
  pidDriver_->SetEnabled(flies);
  body_->useGravity = !flies;
  for (InverseKinematics& solver : Alive(ikComponents)) {
    solver.weight = 0;  // it looks up by and by
    solver.SetEnabled(flies);
  }
}

// ---- Waking and dying --------------------------------------------------------------------------

/// It drops like a stone and opens its lids on the floor.
void GravityToggleEnemy::Announce() {
  constexpr float kThrow = 8;  // metres a second
  EnemyBase::Announce();
  body_->SetConstraints(Rigidbody::kFreezeNone);
  body_->SetVelocity(Vector3::Down * kThrow);
  GroundStrike::Place(landPrefab, transform->Position(), stunnableBody_);
  if (introObject) introObject->SetActive(true);
  if (!aimProbe) return;
  aimProbe->ClearHighlight();
  aimProbe->SetEnabled(false);
}

void GravityToggleEnemy::WhileAnnounced() {
  announceTimer_ += Time::fixedDeltaTime;
  // The exchange is reached only once the delay is over, and then yields false a single time, so
  // the fade starts in one step only.
  if (announceTimer_ > tintDelay && !std::exchange(tintsStarted_, true))
    for (RendererTint& tint : Alive(tints)) tint.FadeIn();
  if (announceTimer_ <= awakenDelay) return;
  Awaken();
  Engage();
}

void GravityToggleEnemy::Awaken() {
  EnemyBase::Awaken();
  SetFlying(true);
  if (agent_->altitudeLimited)
    agent_->altitudeRange = {target->floorMarker->Position().y,
                             target->ceilingMarker->Position().y};
  if (gunner_) gunner_->ForceFire();
  ChooseExposedBody();
}

void GravityToggleEnemy::Die() {
  if (dead_) return;
  SoundEngine::StopAll(gameObject);
  EnemyBase::Die();
  SetFlying(false);
  // SetFlying(false) gave it gravity again; taking that back and freezing it keeps the dead ball
  // where it died.
  body_->useGravity = false;
  body_->SetConstraints(Rigidbody::kFreezeAll);
  for (RendererTint& tint : Alive(tints)) tint.SetEnabled(false);
  shine->gameObject->SetActive(false);
  if (deathObject) deathObject->SetActive(true);
}

void GravityToggleEnemy::OnBodyDestroyed() {
  EnemyBase::OnBodyDestroyed();
  // dead_ is read after the base call, so no further eye opens if the ball has died during it.
  if (!dead_) ChooseExposedBody();
}

void GravityToggleEnemy::OnAllBodiesDestroyed() {
  if (core) core->Kill();
}

// ---- Its eyes ----------------------------------------------------------------------------------

static void Paint(const DamageableBody& eye, const std::vector<Ref<Material>>& materials) {
  if (const auto lid = eye.GetComponentInChildren<Renderer>())
    RendererStateCache::PutOn(*lid, materials);
}

/// Another one opens; it may be the same again.
void GravityToggleEnemy::ChooseExposedBody() {
  constexpr float kBeforeEye = 9.5f;  // metres from its middle
  // Lost and broken eyes go first, so the random pick can only meet a living one. With three left,
  // Range(0, 3) gives 0, 1 or 2.
  std::erase_if(armourBodies,
                [](const auto& eye) { return !eye || eye->IsBroken() || eye->health <= 0; });
  SetVulnerable(false);
  // The eye that was open is painted shut along with the rest, or it would go on looking open
  // after another is chosen.
  for (const DamageableBody& eye : Alive(armourBodies)) Paint(eye, coveredMaterials);
  if (armourBodies.empty()) return;
  exposed_ = armourBodies[Random::Range(0, static_cast<int>(armourBodies.size()))];
  exposed_->invulnerable = false;
  Paint(*exposed_, exposedMaterials);
  // A coin toss picks the side, 125 or -125 degrees by default. angle_ starts there too, so a new
  // eye opens turned aside.
  angle_ = restAngle_ = Random::value() < 0.5f ? eyeAngle : -eyeAngle;
  // Called at once, so that the driver and the gun's front belong to the new eye before the next
  // fixed step.
  RollEye();
  shine->SetLocalPosition(exposed_->transform->LocalRotation() * Vector3::Forward * kBeforeEye);
  shine->gameObject->SetActive(true);
  if (stunnableBody_) stunnableBody_->aimAnchor = exposed_->transform->Find("Aim");
  if (!indicators.empty() && indicators[0])  // a frame on the HUD
    indicators[0]->renderers = {exposed_->GetComponentInChildren<Renderer>()};
}

bool GravityToggleEnemy::IsFiring() const {
  // Charging counts as firing, so the eye begins to turn to the player before the first shot.
  return gunner_ && (gunner_->IsCharging() || gunner_->IsInVolley());
}

/// It looks at you with the open eye while it fires; the side that looks at you has the gun.
void GravityToggleEnemy::RollEye() {
  if (!exposed_) return;
  // At 320 degrees a second the way from 125 to 0 takes about 0.4 seconds, or 6.4 degrees in a
  // step of 0.02.
  angle_ = Mathf::MoveTowards(angle_, IsFiring() ? 0 : restAngle_, eyeSpeed * Time::fixedDeltaTime);
  // The yaw comes second in the product, so it turns about the eye's own y axis; at 0 the eye
  // itself faces the player.
  pidDriver_->front = exposed_->transform->LocalRotation() * Quaternion::Euler(0, angle_, 0);
  front->SetLocalRotation(pidDriver_->front);
}

/// One after another when it wakes.
void GravityToggleEnemy::SlideLids() {
  constexpr float kDelay = 0.05f, kSpeed = 9;  // seconds; a second
  const bool aims = gunner_ && gunner_->IsCharging();
  float turn = tintDelay;
  for (const DamageableBody& eye : Alive(armourBodies)) {
    // Staggers the lids: with a tintDelay of 1 the first leaves its sleeping place at 1.05
    // seconds, the second at 1.1. Until the announcement the timer is 0 and all stay sunk.
    turn += kDelay;
    Transform& lid = *eye.transform->GetChild(0);
    const float now = lid.LocalPosition().z;
    float goal = aims ? aimSlide : 0;
    if (announceTimer_ < turn)
      goal = asleepSlide;
    else if (Ref<const DamageableBody>(&eye) == exposed_)
      goal = openSlide;
    // The speed falls with the way that is left, 18.9 metres a second for 2.1 metres; the floor of
    // 0.3 lets the lid arrive instead of creeping.
    const float speed = std::max(std::abs(goal - now) * kSpeed, 0.3f);
    lid.SetLocalPosition({0, 0, Mathf::MoveTowards(now, goal, speed * Time::deltaTime)});
  }
}

void GravityToggleEnemy::Update() {
  if (!dead_) SlideLids();
}

// ---- Flying ------------------------------------------------------------------------------------

void GravityToggleEnemy::HoldFirmly() {
  // Chosen anew in each fixed step, so what a part sets through SetGains works between volleys and
  // aimGains override it during them.
  const Vector3 gains = IsFiring() ? aimGains : gains_;
  pidDriver_->proportionalGain = gains.x;
  pidDriver_->integralGain = gains.y;
  pidDriver_->derivativeGain = gains.z;
}

void GravityToggleEnemy::ApplyCurrentPart() {
  if (const auto part = CurrentPart()) part->CopySettingsTo(*agent_);
  EnemyBase::ApplyCurrentPart();
}

void GravityToggleEnemy::FixedUpdate() {
  BaseFixedStep();
  if (dead_) return;
  RollEye();
  HoldFirmly();
  if (target && !body_->IsKinematic())  // it may roll further than it flies
    Leash(*body_, target->transform->Position(), leashRadius);
}

}  // namespace halvorn
