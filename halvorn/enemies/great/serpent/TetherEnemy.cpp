#include "halvorn/enemies/great/serpent/TetherEnemy.h"

#include <algorithm>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/movers/ScalePulseSequence.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/serpent/TetherArena.h"
#include "halvorn/enemies/great/serpent/TetherCollapse.h"
#include "halvorn/enemies/great/serpent/TetherPortal.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

DESCRIBE(TetherEnemy,
         FIELDS(rootSegment, jaw, contactDamage, collapse, coreBody, phaseOneBodies, phaseTwoBodies,
                target, phaseOneHealth, phaseTwoHealth, phaseOneBodyShare, phaseTwoBodyShare,
                damageCap, damageShare, phaseTwoStages, wallHitPart, introDelay, activationDelay,
                portalPrefab, launchDrive, launchSpeedCap, minionPrefab, mostMinions, spawnInterval,
                spawnDelay, spawnTail, minSpawnCount, maxSpawnCount, segmentEffectPrefab,
                phaseSwitchDelay, phaseSwitchInterval, phaseTwoDelay, contactSpeed, turnSpeed,
                approachDrive, huntMaxDrive, huntDriveRamp, huntTurnSpeed, huntDriveReset,
                nearDistance, velocityBlend, dashWindup, dashTurnSpeed, liftForce, dashMaxDrive,
                dashDriveRamp, dashSteer, wallProbeFactor, wallSelfDamage, wallFeedback,
                cruiseSpeed, cruiseDrive, cruiseTurnSpeed, cruiseRadius, orbitRadius,
                orbitTurnSpeed, orbitFollowRate, orbitBobForce, orbitBobPeriod, shakeForce,
                shakeInterval, dropPrefab, dropCooldown, chargeSound),
         CALLS(EnterIdle, EnterApproach, EnterHunt, EnterDash, EnterCruise, EnterShake, EnterOrbit,
               DiveIntoPortal, FlattenVelocity, JawToFirstAngle, JawToSecondAngle, JawToThirdAngle))

// ---- It is made, and comes out -----------------------------------------------------------------

void TetherEnemy::Awake() {
  const auto damaged = Bind<&TetherEnemy::OnBodyDamaged>(this);
  if (coreBody) {
    coreBody->AddDamagedCallback(damaged);
    coreBody->AddDeathCallback(Bind<&TetherEnemy::Die>(this));
  }
  for (DamageableBody& plate : Alive(phaseOneBodies)) {
    plate.AddDestroyedCallback(Bind<&TetherEnemy::OnPlateLost>(this));
    plate.AddDamagedCallback(damaged);
  }
  for (DamageableBody& heart : Alive(phaseTwoBodies)) {
    heart.AddDestroyedCallback(Bind<&TetherEnemy::OnHeartLost>(this));
    heart.AddDamagedCallback(damaged);
  }
}

void TetherEnemy::Start() {
  body_ = GetComponent<Rigidbody>();
  maxHealth_ = health_ = phaseOneHealth;
  Initialise();
  SetOpen(false);
}

Ref<EnemyTarget> TetherEnemy::PrimaryTarget() const { return target; }

void TetherEnemy::OnInitialised() {
  for (const auto& place : targets)
    if (const Ref<TetherTarget> arena = dynamic_cast<TetherTarget*>(place.Get()); arena && !target)
      target = arena;
  EnemyBase::OnInitialised();
  rootSegment->ForChain([&](TetherSegment& segment) {
    segment.owner = this;
    if (target && target->segmentAnchors &&
        static_cast<int>(allSegments.size()) < target->segmentAnchors->ChildCount())
      segment.anchor = target->segmentAnchors->GetChild(static_cast<int>(allSegments.size()));
    allSegments.push_back(&segment);
    segment.Prepare();
    segment.Hide();
  });
  if (target) target->ShowObjects();
}

void TetherEnemy::OnEnable() {
  WakeSegments(true);
  EnemyBase::OnEnable();
}

/// Its last joint awakens it.
Routine TetherEnemy::Wake() {
  co_await Seconds(introDelay);
  if (!std::exchange(launched_, true)) Launch(4);
  co_await Until([this] { return awake_; });
}

void TetherEnemy::Launch(float factor) {
  if (!target || !target->launchPoint) return;
  active_ = true;
  diving_ = false;
  Enter(TetherState::Launch);
  drivePerStep_ = factor * launchDrive;
  OpenPortal(target->launchPoint, false);
}

void TetherEnemy::OpenPortal(Ref<Transform> place, bool hideMode) {
  currentPoint_ = place ? place : transform;
  const auto object = place
                          ? Instantiate(portalPrefab, place)
                          : Instantiate(portalPrefab, transform->Position(), transform->Rotation());
  const auto portal = object ? object->GetComponent<TetherPortal>() : nullptr;
  if (!portal) return hideMode ? StartSpawning() : Release();
  portal->owner = this;
  portal->hideMode = hideMode;
}

void TetherEnemy::Release() {
  EnterApproach();
  activationPending_ = true;
  if (awake_) SetOpen(true);
}

void TetherEnemy::WakeSegments(bool on) {
  for (TetherSegment& segment : Alive(allSegments))
    if (segment.transform != transform) segment.gameObject->SetActive(on);
}

void TetherEnemy::OnDestroy() {
  EnemyBase::OnDestroy();
  for (TetherSegment& segment : Alive(allSegments))
    if (segment.transform != transform) Destroy(segment.gameObject);
}

// ---- What its parts ask for --------------------------------------------------------------------

void TetherEnemy::Enter(TetherState state) {
  if (changing_ && state != TetherState::PhaseSwitch && state != TetherState::Rebuild) return;
  state_ = state;
  stateTime_ = 0;
}

void TetherEnemy::EnterApproach() {
  Enter(TetherState::Approach);
  drivePerStep_ = approachDrive;
  SelectPoint();
}

void TetherEnemy::EnterHunt() {
  Enter(TetherState::Hunt);
  currentPoint_ = nullptr;
}

void TetherEnemy::EnterDash() {
  Enter(TetherState::Dash);
  charging_ = false;
  drive_ = 0;
  SoundEventManager::PostEvent(chargeSound, gameObject);
}

void TetherEnemy::EnterCruise() {
  Enter(TetherState::Cruise);
  waypoint_ = 0;
  onPath_ = false;
}

void TetherEnemy::EnterShake() {
  Enter(TetherState::Shake);
  shakeSign_ = 1;
}

void TetherEnemy::EnterOrbit() {
  Enter(TetherState::Orbit);
  drivePerStep_ = approachDrive;
  if (const auto player = PlayerCharacter::Instance()) orbitPoint_ = player->transform->Position();
}

void TetherEnemy::DiveIntoPortal() {
  SelectPoint();
  heldTime_ = 0;
  diving_ = true;
  Enter(TetherState::Launch);
  drivePerStep_ = approachDrive;
  SetOpen(false);
  OpenPortal(currentPoint_, true);
}

void TetherEnemy::FlattenVelocity() {
  const Vector3 velocity = body_->Velocity();
  body_->SetVelocity({velocity.x, 0, velocity.z});
}

void TetherEnemy::JawToFirstAngle() {
  if (jaw) jaw->ToFirstAngle();
}
void TetherEnemy::JawToSecondAngle() {
  if (jaw) jaw->ToSecondAngle();
}
void TetherEnemy::JawToThirdAngle() {
  if (jaw) jaw->ToThirdAngle();
}

// ---- While it is away, others come -------------------------------------------------------------

void TetherEnemy::StartSpawning() {
  Enter(TetherState::Idle);
  spawning_ = true;
  spawnTime_ = 0;
  spawned_ = 0;
  std::erase(minions_, nullptr);
  toSpawn_ = minionPrefab ? std::min(Random::Range(minSpawnCount, maxSpawnCount),
                                     mostMinions - static_cast<int>(minions_.size()))
                          : 0;
  spawnPoints_.clear();
  if (target && target->phaseOnePoints)
    for (Transform* point : target->phaseOnePoints->Children()) spawnPoints_.push_back(point);
}

void TetherEnemy::Spawn() {
  spawnTime_ += Time::deltaTime;
  if (spawned_ < toSpawn_) {
    if (spawnTime_ <= spawnDelay + spawnInterval) return;
    spawnTime_ -= spawnInterval;
    ++spawned_;
    if (const auto point = SharedHelpers::TakeRandomElement(spawnPoints_)) {
      PlaceDisc(point->Position());
      minions_.push_back(Instantiate(minionPrefab, point->Position(), point->Rotation()));
    }
    return;
  }
  if (spawnTime_ <= spawnDelay + spawnTail) return;
  spawning_ = false;
  Launch(1);
}

void TetherEnemy::Update() {
  if (dead_ || changing_ || Time::timeScale == 0) return;
  if (spawning_) Spawn();
  if (!activationPending_ || stateTime_ <= activationDelay) return;
  activationPending_ = false;
  if (awake_) return UpdatePartActivation();
  Awaken();
  SetOpen(true);
  Engage();
}

// ---- What hurts it -----------------------------------------------------------------------------

void TetherEnemy::SetOpen(bool open) {
  if (coreBody) coreBody->invulnerable = !open;
  for (DamageableBody& plate : Alive(phaseOneBodies)) plate.invulnerable = !open || phase != 1;
  for (DamageableBody& heart : Alive(phaseTwoBodies)) heart.invulnerable = !open || phase != 2;
}

void TetherEnemy::OnBodyDamaged(float amount) {
  EnemyBase::OnBodyDamaged(amount);
  Lose(std::min(amount, damageCap) / damageShare);
}

void TetherEnemy::Lose(float points) {
  if (dead_ || changing_) return;
  health_ -= points;
  if (health_ > 0) return;
  phase == 1 ? BeginPhaseSwitch() : Die();
}

void TetherEnemy::BeginPhaseSwitch() {
  SetOpen(false);
  partsStopped_ = true;
  if (const auto part = CurrentPart()) part->End();
  if (gunner_) gunner_->weapon = nullptr;
  activationPending_ = spawning_ = diving_ = false;
  JawToFirstAngle();
  Enter(TetherState::PhaseSwitch);
  changing_ = true;
  toVanish_ = allSegments;
  for (TetherSegment& segment : Alive(allSegments))
    if (!segment.IsHidden()) segment.Detach();
}

void TetherEnemy::EnterPhaseTwo() {
  phase = 2;
  changing_ = partsStopped_ = false;
  maxHealth_ = health_ = phaseTwoHealth;
  for (TetherSegment& segment : Alive(allSegments)) segment.Reattach();
  SetOpen(true);
  EnterIdle();
  currentPoint_ = nullptr;
  activeStages_ = engagedStages = phaseTwoStages;
  UpdatePartActivation();
}

void TetherEnemy::Die() {
  if (dead_) return;
  EnterIdle();
  SetOpen(false);
  fallTime = collapse ? collapse->Duration(allSegments.size()) : 0;
  if (contactDamage) contactDamage->SetEnabled(false);
  for (GameObject& minion : Alive(minions_))
    if (const auto body = minion.GetComponent<DamageableBody>()) body->Kill();
  EnemyBase::Die();
  if (collapse) collapse->Begin(*this);
}

Ref<ScalePulseSequence> TetherEnemy::PlaceDisc(Vector3 place) const {
  const auto disc = Instantiate(segmentEffectPrefab, place, Quaternion::Identity);
  return disc ? disc->GetComponent<ScalePulseSequence>() : nullptr;
}

}  // namespace halvorn
