#include "halvorn/enemies/great/kettle/AnimatedSteeringEnemy.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/effects/movers/SpringSlide.h"
#include "halvorn/enemies/great/EnemyArena.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/kettle/Hatches.h"
#include "halvorn/enemies/great/kettle/SentryHead.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(AnimatedSteeringEnemy,
         FIELDS(health, mainBody, phaseOneDamageFactor, phaseTwoDamageFactor,
                phaseTwoHealthFraction, damageChunk, chunksForSpecialPart, reactionPart,
                specialPart, phaseTwoOpeningPart, corePart, head, hatchCycler, legs, coverObject,
                coreSlide, springSlides, announceDelay, announceLength, standOffDistance,
                followRate, turnRate, phaseTwoFollowRate, phaseTwoTurnRate, legAmplitude,
                legPeriod),
         CALLS(BeginPursuit, StopMoving, Open, Close, Glare, GlareEnd))

void AnimatedSteeringEnemy::Awake() {
  EnemyBase::Awake();
  for (DamageableBody& body : Alive(bodies))
    body.AddDamagedCallback(Bind<&AnimatedSteeringEnemy::CountDamageChunk>(this));
}

void AnimatedSteeringEnemy::Start() {
  Initialise();
  arena_ = EnemyArena::Around(transform->Position());
  baseHeight_ = transform->Position().y;
  maxHealth_ = health + mainBody->maxHealth;
  mainBody->invulnerable = true;
  mainBody->AddDeathCallback(Bind<&AnimatedSteeringEnemy::Die>(this));
  head->active = false;
}

float AnimatedSteeringEnemy::CurrentHealth() const {
  if (!mainBody || dead_) return 0;
  return std::max(health, 0.f) + (bare_ ? std::max(mainBody->health, 0.f) : mainBody->maxHealth);
}

// ---- Its life ----------------------------------------------------------------------------------

/// Its head shoots up and looks about.
Routine AnimatedSteeringEnemy::Wake() {
  for (SpringSlide& slide : Alive(springSlides)) slide.Begin(2);
  co_await Seconds(announceDelay);
  head->active = true;
  co_await Seconds(announceLength);
}

void AnimatedSteeringEnemy::Awaken() {
  EnemyBase::Awaken();
  SetVulnerable(false);  // behind their hatches
  if (gunner_) gunner_->ForceFire();
}

/// What hurts it comes from behind its hatches.
void AnimatedSteeringEnemy::OnBodyDamaged(float amount) {
  EnemyBase::OnBodyDamaged(amount);
  if (dead_ || bare_) return;
  const float full = maxHealth_ - mainBody->maxHealth;
  health -= amount * (phase_ == 1 ? phaseOneDamageFactor : phaseTwoDamageFactor);
  if (health <= 0)
    BareCore();
  else if (phase_ == 1 && health < phaseTwoHealthFraction * full)
    BeginPhaseTwo();
}

/// It shuts what was hit and does something about it.
void AnimatedSteeringEnemy::CountDamageChunk(float amount) {
  damageTotal_ += amount;
  if (damageTotal_ <= damageChunk || dead_ || bare_) return;
  damageTotal_ = 0;
  const bool isSpecial = phase_ == 1 && ++chunkCount_ >= chunksForSpecialPart;
  if (isSpecial) chunkCount_ = 0;
  const auto answer = isSpecial ? specialPart : reactionPart;
  if (!answer) return;
  queuedPart = answer;
  UpdatePartActivation();
}

void AnimatedSteeringEnemy::ApplyCurrentPart() {
  damageTotal_ = 0;
  EnemyBase::ApplyCurrentPart();
}

/// Beyond its rim: what came to lie on it would hang in the air when it jumps.
static void FlyOff(Ref<GameObject> piece) {
  constexpr float kForce = 3.5f;
  if (!piece) return;
  Debris::Scatter(*piece, piece->transform->Position(), kForce);
  Object::Destroy(piece);
}

void AnimatedSteeringEnemy::BeginPhaseTwo() {
  phase_ = 2;
  followRate = phaseTwoFollowRate;
  turnRate = phaseTwoTurnRate;
  FlyOff(std::exchange(coverObject, nullptr));
  if (arena_ && arena_->slideMover) arena_->slideMover->Reverse();
  queuedPart = phaseTwoOpeningPart;
  UpdatePartActivation();
  if (hatchCycler) hatchCycler->SwitchOn();
}

void AnimatedSteeringEnemy::BareCore() {
  bare_ = true;
  if (phase_ == 1) FlyOff(std::exchange(coverObject, nullptr));
  phase_ = 2;
  if (hatchCycler) hatchCycler->SwitchOff();
  queuedPart = corePart;
  UpdatePartActivation();
  if (head && head->mount) FlyOff(head->mount->gameObject);
  if (coreSlide) coreSlide->Begin(2);
  if (stunnableBody_) stunnableBody_->aimAnchor = mainBody->transform;
}

void AnimatedSteeringEnemy::Die() {
  if (dead_) return;
  EnemyBase::Die();
  if (hatchCycler) hatchCycler->SwitchOff();
  if (arena_ && arena_->slideMover) arena_->slideMover->BeginMove();
}

// ---- What its attacks move ---------------------------------------------------------------------

void AnimatedSteeringEnemy::Open() {
  opened_ = true;
  if (head) head->ResetForScan();
  if (!hatchCycler || hatchCycler->IsRunning()) return;
  for (HatchDoor& hatch : Alive(hatchCycler->hatches)) hatch.SwitchOn();
}

void AnimatedSteeringEnemy::Close() {
  opened_ = false;
  if (head) head->EndScan();
  if (!hatchCycler || hatchCycler->IsRunning()) return;
  for (HatchDoor& hatch : Alive(hatchCycler->hatches)) hatch.SwitchOff();
}

void AnimatedSteeringEnemy::Glare() {
  if (head) head->BeginPulse();
}

void AnimatedSteeringEnemy::GlareEnd() {
  if (head) head->EndPulse();
}

void AnimatedSteeringEnemy::PullLegs(float metres) {
  for (Transform& leg : Alive(legs)) leg.SetLocalPosition(Vector3::Up * metres);
}

void AnimatedSteeringEnemy::PumpLegs(float phase) {
  for (std::size_t i = 0; i < legs.size(); ++i) {
    const float wave = std::sin((phase + (i == 0 || i == 3 ? 0 : 0.5f)) * 2 * Mathf::kPi);
    if (legs[i]) legs[i]->SetLocalPosition(Vector3::Up * (std::max(wave, 0.f) * legAmplitude));
  }
}

Vector3 AnimatedSteeringEnemy::Inside(Vector3 place) const {
  return arena_ ? arena_->Inside(place) : place;
}

// ---- Walking -----------------------------------------------------------------------------------

void AnimatedSteeringEnemy::FixedUpdate() {
  BaseFixedStep();
  // Its guns follow its head.
  if (gunner_ && head) gunner_->holdFire = opened_ || !head->IsLockedOn();
}

void AnimatedSteeringEnemy::Update() {
  if (awake_ && pursues_ && !dead_) Pursue();
}

void AnimatedSteeringEnemy::Pursue() {
  constexpr float kSettle = 6;  // metres a second, back to its height
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const Vector3 here = transform->Position(), prey = player->transform->Position();
  const Vector3 way(prey.x - here.x, 0, prey.z - here.z);
  if (way.SqrMagnitude() > 1)
    transform->SetRotation(Quaternion::RotateTowards(
        transform->Rotation(), Quaternion::LookRotation(way), turnRate * Time::deltaTime));

  const Vector3 goal = Inside(here + way - way.Normalized() * standOffDistance);
  Vector3 next = Vector3::MoveTowards(here, {goal.x, here.y, goal.z}, followRate * Time::deltaTime);
  const bool walks = Vector3::Distance(next, here) > followRate * Time::deltaTime / 2;
  const float step = step_ + Time::deltaTime / legPeriod;
  step_ = walks ? step : std::min(step, std::ceil(step_));  // it sets all down
  PumpLegs(step_);
  next.y = Mathf::MoveTowards(here.y, baseHeight_, kSettle * Time::deltaTime);
  transform->SetPosition(next);
}

}  // namespace halvorn
