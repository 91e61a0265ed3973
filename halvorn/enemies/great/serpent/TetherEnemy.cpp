/*
 * Drives the serpent through its fight: arrival, attacks, dives through portals, a change of phase
 * and death. States are entered through Enter, which also restarts the timer that delays the next
 * activation. Hits on core, plates and hearts drain one common health; when it runs out, the first
 * phase leads to the switch and the second to death. A dive loosens the chain and makes the
 * serpent invulnerable, Launch brings it out again and Release restores what the dive changed. The
 * root segment leads to the chain as it is linked now, while allSegments is the list made at
 * initialisation.
 */
#include "halvorn/enemies/great/serpent/TetherEnemy.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/serpent/TetherArena.h"
#include "halvorn/enemies/great/serpent/TetherCollapse.h"
#include "halvorn/enemies/great/serpent/TetherPortal.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(TetherEnemy,
         FIELDS(introDelay, combatDelay, activeDelay, activationDelay, portalPrefab, launchDrive,
                launchSpeedCap, diveFollowFraction, diveNearDistance, diveVelocityBlend,
                skipSpawning, minionPrefab, mostMinions, spawnInterval, spawnDelay, spawnTail,
                minSpawnCount, maxSpawnCount, wardPrefab, longestWard, wardSound, bareSound,
                rootSegment, jaw, contactDamage, collapse, coreBody, phaseOneBodies, phaseTwoBodies,
                target, chainFollowFraction, chainSpring, phaseOneHealth, phaseTwoHealth,
                phaseOneBodyShare, phaseTwoBodyShare, damageCap, damageShare, phaseOneStages,
                phaseTwoStages, wallHitPart, segmentEffectPrefab, phaseSwitchDelay,
                phaseSwitchInterval, phaseTwoDelay, contactSpeed, turnSpeed, approachDrive,
                huntMaxDrive, huntDriveRamp, huntTurnSpeed, huntDriveReset, nearDistance,
                velocityBlend, dashWindup, dashTurnSpeed, liftForce, dashMaxDrive, dashDriveRamp,
                dashSteer, wallProbeFactor, wallSelfDamage, wallFeedback, cruiseSpeed, cruiseDrive,
                cruiseTurnSpeed, cruiseRadius, heightBlend, orbitRadius, orbitTurnSpeed,
                orbitFollowRate, orbitBobForce, orbitBobPeriod, shakeForce, shakeInterval,
                dropPrefab, dropCooldown, chargeSound),
         CALLS(EnterIdle, EnterApproach, EnterHunt, EnterDash, EnterCruise, EnterShake, EnterOrbit,
               DiveIntoPortal, LaunchFromPortal, FlattenVelocity, ResetChainFollow, JawToFirstAngle,
               JawToFirstAngleAlt, JawToSecondAngle, JawToThirdAngle, DropIfPlayerAbove),
         // What a part opens is shut when it ends.
         ALIAS(JawToSecondAngleEnd, JawToFirstAngle), ALIAS(JawToThirdAngleEnd, JawToFirstAngle),
         NEEDS(Rigidbody), MUST_HAVE(rootSegment, portalPrefab))

constexpr int kUpright = Rigidbody::kFreezeRotationX | Rigidbody::kFreezeRotationZ;

// ---- It is made, and comes out -----------------------------------------------------------------

void TetherEnemy::Awake() {
  // One callback for core, plates and hearts: whichever is hit, the loss goes to the common
  // health. The death of the core ends the serpent at once, whatever health is left.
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
  if (contactDamage) contactDamage->AddTriggeredListener(Bind<&TetherEnemy::OnContact>(this));
  engagedStages = phaseOneStages;
  maxHealth_ = health_ = phaseOneHealth;
  Initialise();
  SetOpen(false);
}

/// It has what it wanted.
void TetherEnemy::OnContact() {
  if (state_ == TetherState::Dash) UpdatePartActivation();
}

Ref<EnemyTarget> TetherEnemy::PrimaryTarget() const { return target; }

void TetherEnemy::OnInitialised() {
  for (const auto& place : targets)
    if (const Ref<TetherTarget> arena = dynamic_cast<TetherTarget*>(place.Get()); arena && !target)
      target = arena;
  if (!target) Log::Error("The serpent has no hall to fight in, and never comes out", this);
  EnemyBase::OnInitialised();
  velocityBlendNow_ = velocityBlend;
  rootSegment->SetFollowFractionForChain(chainFollowFraction);
  rootSegment->SetStateForChain(TetherSegmentState::Follow);
  rootSegment->SetUseGravityForChain(false);
  rootSegment->SetOwnerForChain(this);
  Enter(TetherState::Approach);
  // From the root to the tail; the index pairs segments with anchors and bodies, and
  // TetherCollapse reads the list backwards.
  rootSegment->ForChain([&](TetherSegment& segment) { allSegments.push_back(&segment); });
  for (std::size_t i = 0; i < allSegments.size(); ++i) {
    TetherSegment& segment = *allSegments[i];
    segment.body->SetVelocity({});
    if (target && i < target->segmentAnchors.size()) segment.anchor = target->segmentAnchors[i];
    segment.Prepare();
    // The root has no plate: segment 1 gets body 0, segment 4 gets body 3, and those past the last
    // body keep what they have.
    if (i > 0 && i <= phaseOneBodies.size())
      segment.stunnableBody->damageBody = phaseOneBodies[i - 1];
  }
  PassThroughItself();
  // Only now they don't hang on one another any more.
  for (const auto& segment : allSegments) segment->Hide(true);
  if (target) target->ShowObjects();
}

/// Or it would tie itself into knots.
void TetherEnemy::PassThroughItself() {
  // Takes each pair of segments once: for three these are 1 with 0, 2 with 0 and 2 with 1.
  for (std::size_t i = 0; i < allSegments.size(); ++i)
    for (const auto& own : allSegments[i]->GetComponentsInChildren<Collider>(true))
      for (std::size_t j = 0; j < i; ++j)
        for (const auto& other : allSegments[j]->GetComponentsInChildren<Collider>(true))
          Physics::IgnoreCollision(own, other);
}

void TetherEnemy::WhileAnnounced() {
  introTimer_ += Time::fixedDeltaTime;
  if (introTimer_ <= introDelay) return;
  // Both flags stay set once reached. With an introDelay of 2 s and a combatDelay of 1 s the fight
  // counts as started after 3 s.
  combatStarted |= introTimer_ > introDelay + combatDelay;
  active_ |= introTimer_ > introDelay + activeDelay;
  // The first step past introDelay sends it out; later ones wait until Release has set
  // activationPending_.
  if (!std::exchange(introDone_, true)) return LaunchFromPortal();
  if (activationPending_) Awaken();
}

void TetherEnemy::Engage() {
  EnemyBase::Engage();
  rootSegment->SetHiddenOnMapForChain(false);
  SetOpen(true);
}

void TetherEnemy::Launch(float factor) {
  // Without a launch point it stays away, and state and chain are left untouched.
  if (!target || !target->launchPoint) return;
  // DiveAt sets this flag. Both use the Launch state; the portal's hideMode tells going in from
  // coming out.
  aimUntilRootHidden_ = false;
  Enter(TetherState::Launch);
  rootSegment->RestorePoseForChain();
  rootSegment->EnableCollidersForChain();
  body_->SetConstraints(kUpright);
  drivePerStep_ = factor * launchDrive;
  currentPoint_ = target->launchPoint;
  OpenPortal(currentPoint_->Position(), currentPoint_->Rotation(), false);
  launchDirection_ = (currentPoint_->Position() - transform->Position()).Normalized();
  body_->SetVelocity(launchDirection_ * launchSpeedCap);
}

void TetherEnemy::OpenPortal(Vector3 place, Quaternion rotation, bool hideMode) {
  // One portal at a time: the old one closes first. A prefab without a TetherPortal leaves portal_
  // null.
  if (portal_) portal_->Close();
  const auto object = Instantiate(portalPrefab, place, rotation);
  portal_ = object ? object->GetComponent<TetherPortal>() : nullptr;
  if (!portal_) return;
  portal_->owner = this;
  portal_->hideMode = hideMode;
}

void TetherEnemy::Release() {
  // Takes back what DiveAt changed: EnterApproach resets drive, distance, blend and speed cap, the
  // lines below it the chain's spring, which was 0, and its follow fraction. It also zeroes
  // stateTimer_, which Update compares with activationDelay.
  EnterApproach();
  SelectPoint();
  rootSegment->SetSpringForChain(chainSpring);
  rootSegment->SetFollowFractionForChain(chainFollowFraction);
  activationPending_ = true;
  StopBody();
  // On its first arrival engaged_ is still unset, and Engage opens it later.
  if (engaged_) SetOpen(true);
}

void TetherEnemy::StopBody() {
  body_->SetVelocity({});
  body_->SetAngularVelocity({});
  rootSegment->StopConnectedBody();
}

void TetherEnemy::WakeSegments(bool on) {
  // A segment that sits on this very object is left alone, or switching it off would stop the
  // serpent itself.
  for (TetherSegment& segment : Alive(allSegments))
    if (segment.transform != transform) segment.gameObject->SetActive(on);
}

void TetherEnemy::OnDestroy() {
  EnemyBase::OnDestroy();
  for (TetherSegment& segment : Alive(allSegments))
    if (segment.transform != transform) Destroy(segment.gameObject);
}

Ref<GameObject> TetherEnemy::AttachEffectToSegments(Ref<GameObject> prefab) {
  Ref<GameObject> first;
  rootSegment->ForChain([&](TetherSegment& segment) {
    const auto effect = EnemyBase::AttachEffect(prefab);
    if (!effect) return;
    if (!first) first = effect;
    effect->transform->SetParent(segment.effectParent ? segment.effectParent : segment.transform,
                                 false);
    // A small effectScale dims the light but a large one doesn't brighten it: 0.5 halves it, 2
    // leaves it.
    if (const auto light = effect->GetComponentInChildren<Light>())
      light->intensity *= std::min(effectScale, 1.f);
    if (segment.IsHidden()) segment.Hide(false);
  });
  return first;
}

// ---- What its parts ask for --------------------------------------------------------------------

void TetherEnemy::Enter(TetherState state) {
  state_ = state;
  stateTimer_ = 0;
}

void TetherEnemy::EnterApproach() {
  Enter(TetherState::Approach);
  nearDistanceNow_ = nearDistance;
  velocityBlendNow_ = velocityBlend;
  drivePerStep_ = approachDrive;
  capSpeed_ = false;
}

void TetherEnemy::EnterHunt() {
  Enter(TetherState::Hunt);
  nearDistanceNow_ = nearDistance;
  velocityBlendNow_ = velocityBlend;
  currentPoint_ = nullptr;
}

void TetherEnemy::EnterDash() {
  Enter(TetherState::Dash);
  turnSpeedNow_ = cruiseTurnSpeed;
  SoundEventManager::PostEvent(chargeSound, gameObject);
}

void TetherEnemy::EnterCruise() {
  Enter(TetherState::Cruise);
  waypointIndex_ = 0;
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
  // With no point to go to, the portal opens where the serpent is.
  DiveAt(currentPoint_ ? *currentPoint_ : *transform);
}

void TetherEnemy::DiveAt(Transform& place) {
  // Stays set until Update starts the next activation or phase two begins.
  partsStopped_ = true;
  Enter(TetherState::Launch);
  currentPoint_ = &place;
  rootSegment->SetFollowFractionForChain(diveFollowFraction);
  rootSegment->SetSpringForChain(0);
  OpenPortal(place.Position(), Quaternion::LookRotation(transform->Position() - place.Position()),
             true);
  velocityBlendNow_ = diveVelocityBlend;
  nearDistanceNow_ = diveNearDistance;
  drive_ = drivePerStep_ = launchDrive;
  // Launch clears the first flag, EnterApproach the second.
  aimUntilRootHidden_ = capSpeed_ = true;
  SetOpen(false);
}

void TetherEnemy::FlattenVelocity() {
  const Vector3 velocity = body_->Velocity();
  body_->SetVelocity({velocity.x, 0, velocity.z});
}

void TetherEnemy::ResetChainFollow() {
  rootSegment->SetFollowFractionForChain(chainFollowFraction);
  drive_ = approachDrive;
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
  Enter(TetherState::Approach);
  StopBody();
  spawning_ = true;
  spawnTimer_ = 0;
  spawnedCount_ = 0;
  std::erase(minions_, nullptr);
  // Lost minions were struck off just before, so their places are free: a draw of 4 with
  // mostMinions 5 and 3 still alive gives 2. With no place free, SpawnMinions merely waits and
  // then launches.
  spawnTarget_ = std::min(Random::Range(minSpawnCount, maxSpawnCount),
                          mostMinions - static_cast<int>(minions_.size()));
  spawnPoints_ = target->phaseOnePoints;
}

void TetherEnemy::SpawnMinions() {
  spawnTimer_ += Time::deltaTime;
  if (skipSpawning || spawnedCount_ >= spawnTarget_) {
    // After the last one the timer is back near spawnDelay, so this waits for about spawnTail
    // more; with skipSpawning it launches at once.
    if (!skipSpawning && spawnTimer_ <= spawnDelay + spawnTail) return;
    spawning_ = false;
    Ward();
    return Launch(1);
  }
  if (spawnTimer_ <= spawnDelay + spawnInterval) return;
  // With a delay of 1 s and an interval of 0.5 s they come after 1.5 s, 2 s and 2.5 s; the
  // remainder is kept.
  spawnTimer_ -= spawnInterval;
  // Counted before a point is found: when the points run out, the round still comes to its end.
  ++spawnedCount_;
  const auto point = SharedHelpers::TakeRandomElement(spawnPoints_);
  if (!point) return;
  Instantiate(segmentEffectPrefab, point->Position(), Quaternion::Identity);
  minions_.push_back(Instantiate(minionPrefab, point->Position(), point->Rotation()));
}

/// Those that came in its place look after it.
void TetherEnemy::Ward() {
  std::erase(minions_, nullptr);
  if (!wardPrefab || minions_.empty() || IsWarded()) return;
  AttachEffect(wardPrefab);
  wardedUntil_ = Time::time + longestWard;
  SoundEventManager::PostEvent(wardSound, gameObject);
  const auto warden = minions_.front()->GetComponentInChildren<StunnableBody>();
  if (!warden || !identity) return;
  // The condition holds a Ref and tests it first, since the notice may outlive the serpent.
  ShowNotice(Format(Localizer::Translate("{0} protects the {1}", kHudTexts),
                    warden->GetLocalizedName(), identity->GetLocalizedName()),
             kNewsTime, [self = Ref(this)] { return self && self->IsWarded(); });
}

void TetherEnemy::Unward() {
  // 0 stands for no ward. Update calls this in each frame in which no minion is left, so the sound
  // must come just once.
  if (std::exchange(wardedUntil_, 0) == 0) return;
  ClearEffects();
  SoundEventManager::PostEvent(bareSound, gameObject);
}

void TetherEnemy::Update() {
  if (Time::timeScale == 0 || !awake_ || dead_) return;
  if (spawning_) SpawnMinions();
  const bool isAlone = std::ranges::none_of(minions_, [](const auto& it) { return bool(it); });
  if (isAlone || Time::time > wardedUntil_) Unward();
  if (!activationPending_ || stateTimer_ <= activationDelay) return;
  activationPending_ = partsStopped_ = false;
  engaged_ ? UpdatePartActivation() : Engage();
}

// ---- What hurts it -----------------------------------------------------------------------------

void TetherEnemy::SetOpen(bool open) {
  // The core is open in both phases, plates in the first and hearts in the second, so phase has to
  // be right before this is called.
  if (coreBody) coreBody->invulnerable = !open;
  for (DamageableBody& plate : Alive(phaseOneBodies)) plate.invulnerable = !open || phase != 1;
  for (DamageableBody& heart : Alive(phaseTwoBodies)) heart.invulnerable = !open || phase != 2;
}

void TetherEnemy::OnBodyDamaged(float amount) {
  EnemyBase::OnBodyDamaged(amount);
  // First the cap, then the division: with a damageCap of 50 and a damageShare of 2, a hit of 80
  // costs 25.
  Lose(std::min(amount, damageCap) / damageShare);
  if (dead_) CrosshairOverlay::Answer(true);  // what was hit may be whole still
}

void TetherEnemy::Lose(float points) {
  // Hits during the switch don't count; health is still at or below zero then, and the next one
  // would begin it again.
  if (dead_ || IsChanging()) return;
  health_ -= points;
  CheckDeath();
}

void TetherEnemy::CheckDeath() {
  if (health_ > 0) return;
  phase == 1 ? BeginPhaseSwitch() : Die();
}

void TetherEnemy::BeginPhaseSwitch() {
  Unward();
  partsStopped_ = true;
  if (const auto part = CurrentPart()) part->End();
  if (gunner_) gunner_->weapon = nullptr;
  // Else Update would clear partsStopped_ in the middle of the switch.
  activationPending_ = false;
  SetOpen(false);
  Enter(TetherState::PhaseSwitch);
  for (TetherSegment& segment : Alive(allSegments)) {
    segment.Detach();
    if (!segment.breakLink) continue;
    // Set before the plates burst: should Break follow, the chain stays linked, and EnterPhaseTwo
    // still walks it from the root.
    segment.breakLink->keepChain = true;
    segment.breakLink->DestroyBody();
  }
}

void TetherEnemy::ReportAnchored(Ref<TetherSegment> segment) {
  anchoredSegments_.push_back(segment);
  // Counts reports, so a segment may report just once. With 10 segments the tenth report begins
  // the rebuilding.
  if (anchoredSegments_.size() == allSegments.size()) Enter(TetherState::Rebuild);
}

void TetherEnemy::EnterPhaseTwo() {
  constexpr float kGravity = 0.2f, kJointMass = 100;
  constexpr float kFirm = 1;  // follow fraction; with less the ground would hold them
  // SetOpen reads it further down, so that the hearts open and not the plates.
  phase = 2;
  SoundEventManager::PostEvent(awakeSound, gameObject);
  maxHealth_ = health_ = phaseTwoHealth;
  if (const auto hud = HudManager::Instance(); hud && hud->popup) hud->popup->RestartTimer();
  velocityBlendNow_ = velocityBlend;
  nearDistanceNow_ = nearDistance;
  rootSegment->SetFollowFractionForChain(kFirm);
  rootSegment->SetUseGravityForChain(true);
  rootSegment->SetSpringForChain(chainSpring);
  rootSegment->SetPullGravityForChain(kGravity);
  rootSegment->SetStateForChain(TetherSegmentState::Pull);
  // What is pressed to the ground would stick to it, again and again.
  for (const auto& segment : allSegments) segment->body->continuous = false;
  for (std::size_t i = 1; i < allSegments.size(); ++i) {
    TetherSegment& segment = *allSegments[i];
    segment.body->SetMass(kJointMass);
    segment.dropGravity = kGravity;  // with more it would fall through the floor
    segment.body->SetConstraints(Rigidbody::kFreezeNone);
    // Here the indices are equal, not shifted by one as with the plates: segment 1 gets heart 1,
    // and heart 0 is not handed out.
    if (i < phaseTwoBodies.size()) segment.stunnableBody->damageBody = phaseTwoBodies[i];
  }
  body_->SetConstraints(kUpright);
  SetOpen(true);
  partsStopped_ = false;
  activeStages_ = engagedStages = phaseTwoStages;
  // The new phase begins with its first entry; that has to be queued before the activation is
  // updated, and partsStopped_ be off by then.
  if (!phaseTwoStages.empty() && !phaseTwoStages[0].entries.empty())
    queuedPart = phaseTwoStages[0].entries[0].part;
  UpdatePartActivation();
}

void TetherEnemy::Die() {
  // The death of the core and the loss of the last health both lead here.
  if (dead_) return;
  Unward();
  SetOpen(false);
  // The sum of the collapse's own times, so that the head bursts when its fade and hold are over;
  // with no collapse it is 0.
  fallTime = collapse ? collapse->Duration(allSegments.size()) : 0;
  for (GameObject& minion : Alive(minions_))
    if (const auto body = minion.GetComponent<DamageableBody>()) body->Kill();
  EnemyBase::Die();
  EnterIdle();
  if (collapse) collapse->Begin(*this);
}

void TetherEnemy::WhileFalling(float progress) {
  // Compared exactly: the call that ends the fall has to pass 1 itself. ShatterHead empties its
  // queue, so a second call does nothing.
  if (progress == 1 && collapse) collapse->ShatterHead();
}

}  // namespace halvorn
