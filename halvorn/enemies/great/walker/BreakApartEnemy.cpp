/*
 * Runs a big walking machine from its dormant wait through waking, fighting and flying to its
 * collapse. A fixed step takes one path, tried in this order: dormant wait, push on the wreck,
 * hover attack, grab, walking; the public operations mostly just set the state that this choice
 * reads. Two modes lie beneath the states: on the ground the body follows its root, in flight
 * physics moves it, and switching between them changes gravity, constraints, layers, dampers and
 * limbs together. The mode and plate flags turn a repeated switch into a no-op, so operations may
 * be called without asking first. Health is not kept separately but summed from the parts after
 * damage.
 */
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/animation/limbs/SegmentRig.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/effects/movers/Followers.h"
#include "halvorn/effects/movers/LocalRotationSlerp.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/AnimatorStateActor.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/walker/BreakApartArena.h"
#include "halvorn/enemies/great/walker/KeyframedLimb.h"
#include "halvorn/enemies/great/walker/PosedLimb.h"
#include "halvorn/enemies/great/walker/WalkerParts.h"
#include "halvorn/enemies/limbs/CubicTrajectory.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

ENUM(BreakApartState, Idle, LegAssault, Follow, GrabApproach, GrabHold, GrabReturn, Wander,
     BeamSweep, Lift, Rise, Chase, Slam, Descend, ReturnHome, Hang, Settle)
RECORD(BreakApartDamper, spring, normal)
DESCRIBE(BreakApartEnemy,
         FIELDS(state, bodyRoot, body, bodyFollower, mainBody, legs, limbs, movers, moverSpeed,
                moverSpringSpeed, swayPeriod, swayAmplitudesA, swayAmplitudesB, rendererRoot,
                animatedParts, fightBehaviours, rendererGroups, weakPoints, shieldedBodies,
                weakPointMaterials, destroyedInvokeDelay, startsDormant, unlinkDelay,
                dormantHideDelay, announceCombatDelay, announceOpenDelay, announceOpenTime,
                awakenDelay, wobbleAmplitude, wobblePeriod, shakePayload, awakenPart, indicator,
                awakenColliders, relinkedJoints, flapTransforms, scaledPart, openAngle,
                openDuration, openScaleY, flaps, flapClosedTargets, flapOpenTargets,
                flapSweepTargets, flapTime, openSound, closeSound, sweepSound, followRate,
                followTurnRate, followDistance, followClampX, followClampZ, wanderSpeed,
                wanderArriveDistance, legInterval, beam, grabBeamValue, sweepBeamValue,
                animatorsOffDelay, sweepFollowDistance, arriveDistance, travelTime, travelExponent,
                head, grabAnchor, grabBodyRotation, reparentedPart, reparentTarget, headTurnRate,
                grabWait, grabOpenTime, grabDuration, settleTime, restHeightRef, liftHeightRefEarly,
                liftHeightRefLate, liftHoldTime, liftShakeTime, liftWaitTime, liftTurnRate,
                liftPush, rollWobbleAmplitude, rollWobblePeriod, rollRandomRange, pullerPrefab,
                pullerSpawnPoint, riseTime, chaseSpeed, chaseTime, uprightRate, spinRate,
                closeDistance, chaseZone, slamZone, slamMarkPrefab, slamWait, slamTime, slamPush,
                slamSound, slamProbe, slamShakeStrength, finalPhaseTime, finalPhaseLead,
                descendTime, descendSettle, springs, springNormal, springTense, dampers,
                rollTransforms, rollNormal, rollStart, rollTense, deathSequence, deathBlast,
                deathBlastMain, deadPush, landPrefab),
         CALLS(EnterIdle, BeginLegAssault, EngageLegsInTurn, ResetLegs, BeginWander, BeginBeamSweep,
               EndBeamSweep, BeginGrab, BeginGrabHold, SnapToGrabPoint, BeginHoverAssault, BreakOff,
               LegsRaiseAndAim, LegsLower, LegsRaiseAndSway, LegsEndSway, OpenFlaps, CloseFlaps,
               EnableFightBehaviours, SetBodyFollower, WakeFromDormancy, StopAnimatedParts,
               RecomputeHealth),
         MUST_HAVE(bodyRoot, body, bodyFollower, mainBody))

constexpr float kGrowTime = 1;  // seconds, of a weak point
// Locks tilting but leaves turning about the vertical axis free. SetPhysicsMode puts it on when
// flight ends, whereas flight itself locks rotation about all three axes.
constexpr int kHeldUpright = Rigidbody::kFreezeRotationX | Rigidbody::kFreezeRotationZ;

// ---- Its life ----------------------------------------------------------------------------------

void BreakApartEnemy::Start() {
  arena_ = BreakApartArena::Around(transform->Position());
  // The rest of the class uses arena_ mostly without a check, so nothing further is set up and the
  // walker stays off.
  if (!arena_) {
    Log::Error("The walker has no hall to fight in", this);
    return SetEnabled(false);
  }
  // Taking the root's parent out of the hierarchy keeps the root from being carried along by this
  // object. From here on it has to be cleaned up separately, which OnDestroy does.
  ground_ = bodyRoot->Parent();
  ground_->SetParent(nullptr, true);
  // Parts of 100, 100 and 50 give a maximum of 250. OnInitialised copies this sum into maxHealth_,
  // so it has to be complete before then.
  mainBody->maxHealth = 0;
  for (const DamageableBody& part : Alive(bodies)) mainBody->maxHealth += part.maxHealth;
  mainBody->AddDeathCallback(Bind<&BreakApartEnemy::Die>(this));
  RecomputeHealth();
  SaveBodyPose();
  Initialise();

  for (CubicTrajectory& mover : Alive(movers)) {
    mover.owner = this;
    for (const auto& runner : mover.GetComponentsInChildren<CurveStepMover>())
      moverBehaviours_.push_back(runner);
  }
  if (rendererRoot) renderers_ = rendererRoot->GetComponentsInChildren<Renderer>();
  allBodies_ = GetComponentsInChildren<Rigidbody>();
  PassThroughItself();
  for (PosedLimb& limb : Alive(limbs)) limb.owner = this;
  // While this flag is set, WaitsDormant decides when a sleeping walker is switched off; it clears
  // the flag once that has happened.
  stunnableBody_->sleepFlagOnly = true;
  for (DamageableBody& point : Alive(weakPoints)) Hide(point);
  Debris::Prepare(*gameObject);
}

/// Its pieces overlap, and physics moves some of them.
void BreakApartEnemy::PassThroughItself() {
  const auto colliders = GetComponentsInChildren<Collider>(true);
  // With j below i, a pair comes up once and no collider is paired with itself: four colliders
  // make six calls. The work grows with the square of their number, which is why it is done once,
  // at the start.
  for (std::size_t i = 0; i < colliders.size(); ++i)
    for (std::size_t j = 0; j < i; ++j) Physics::IgnoreCollision(colliders[i], colliders[j]);
}

void BreakApartEnemy::OnInitialised() {
  EnemyBase::OnInitialised();
  for (AnimatorStateActor& part : Alive(animatedParts)) part.Activate();
  maxHealth_ = mainBody->maxHealth;
  if (arena_->startHidden) arena_->startHidden->SetActive(false);
  // A dormant walker keeps its opening parts as they are set and gets its fight behaviours later,
  // from PrepareFight.
  if (startsDormant) return;
  if (openingParts.size() > 1) openingParts[0] = openingParts[1];
  EnableFightBehaviours();
}

/// Routines end when it falls asleep, and its hall is open meanwhile.
void BreakApartEnemy::OnEnable() {
  if (dead_ || !IsHalted()) return;
  arena_->SetDoorShut(true);
  // Growing it again, rather than calling RevealWeakPoint, keeps the same point on show; a new
  // reveal could draw another one.
  if (shownPoint_) GrowWeakPoint();
}

void BreakApartEnemy::OnDisable() {
  RemoveMark();
  // Start switches the walker off when it finds no hall, so there may be none here.
  if (arena_) arena_->SetDoorShut(false);
}

void BreakApartEnemy::OnDestroy() {
  // Start took this object out of the walker's hierarchy, so it would otherwise outlive the
  // walker, together with the root below it.
  if (ground_) Destroy(ground_->gameObject);
  Destroy(puller_);
  EnemyBase::OnDestroy();
}

void BreakApartEnemy::FixedUpdate() {
  BaseFixedStep();
  if (startsDormant && WaitsDormant()) return;
  // This has to come before the states: Die sets the state to Idle, and without the return the
  // wreck would go on to WalkStep.
  if (dead_) return PushDown();
  if (nextRevealTime_ != 0 && Time::time > nextRevealTime_) RevealWeakPoint();
  // Without a player no attack or walking step runs, but a weak point that is due has already been
  // revealed above.
  if (!PlayerCharacter::Instance()) return;
  if (IsHoverAssault()) return HoverStep();
  if (IsGrabbing()) return GrabStep();
  WalkStep();
}

/// True as long as nothing else happens.
bool BreakApartEnemy::WaitsDormant() {
  // The timer runs on from the start and is not reset in between. With the default delays,
  // PrepareFight runs once after 0.1 seconds, and from 3 seconds on the object is switched off as
  // soon as its body reports sleep. Clearing sleepFlagOnly makes that happen here a single time;
  // afterwards the method returns true until woken_ is set.
  dormantTimer_ += Time::deltaTime;
  if (!jointsRelinked_) {
    if (dormantTimer_ > unlinkDelay) PrepareFight();
    return true;
  }
  if (stunnableBody_->sleepFlagOnly && stunnableBody_->isAsleep &&
      dormantTimer_ > dormantHideDelay) {
    stunnableBody_->sleepFlagOnly = false;
    gameObject->SetActive(false);
    return true;
  }
  return !woken_;
}

void BreakApartEnemy::PrepareFight() {
  jointsRelinked_ = true;
  // Kept in the order of relinkedJoints, because the loop near the end gives them back by index.
  // While the body jumps to its home point the joints hold nothing, so they can't drag their
  // partners along or be torn. The list must not change in between and must have no empty entries.
  std::vector<Ref<Rigidbody>> savedConnectedBodies;
  for (const Ref<Joint>& joint : relinkedJoints)
    savedConnectedBodies.push_back(std::exchange(joint->connectedBody, nullptr));
  for (PosedLimb& limb : Alive(limbs)) limb.Hold();
  SetBodyFollower(false);
  body->useGravity = false;
  body->SetConstraints(Rigidbody::kFreezeRotation);
  PlaceBody(*arena_->homePoint);
  // The root is brought to the body, not the other way round, so that the follower finds no gap to
  // close when Awaken turns it on. The pose is saved after the move, or it would still be the old
  // one.
  bodyRoot->SetPositionAndRotation(body->Position(), body->Rotation());
  SaveBodyPose();
  SetRendererLayer(Layer::CapturedParts);
  SetDampers(true);
  SetMoverBehaviours(false);
  for (CubicTrajectory& mover : Alive(movers)) {
    mover.useTargetSetB = true;
    mover.StartSnappedFromWaypoints();
  }
  // Two flags protect these parts and end at different times: Awaken clears invulnerable, while
  // indestructible stays until Engage.
  for (DamageableBody& part : Alive(shieldedBodies)) part.indestructible = true;
  for (std::size_t i = 0; i < relinkedJoints.size(); ++i)
    relinkedJoints[i]->connectedBody = savedConnectedBodies[i];
  EnableFightBehaviours();
}

// ---- It wakes ----------------------------------------------------------------------------------

void BreakApartEnemy::Announce() {
  EnemyBase::Announce();
  arena_->SetDoorShut(true);
}

/// Its plates open like a flower's, it trembles, and they shut.
void BreakApartEnemy::WhileAnnounced() {
  announceTimer_ += Time::fixedDeltaTime;
  if (announceTimer_ <= announceCombatDelay) return;
  combatStarted = true;
  // With delays of 1 and 0.5 seconds and an open time of 2, the plates open after 1.5 seconds and
  // shut after 3.5. With a flapTime of 3 and an awakenDelay of 0.4 it awakens after 6.9. At most
  // one of the branches below runs in a step, so even an open time of 0 opens the plates first and
  // shuts them a step later.
  const float opens = announceCombatDelay + announceOpenDelay, shuts = opens + announceOpenTime;
  if (!announceOpened_ && announceTimer_ > opens) {
    OpenForAnnouncement();
  } else if (announceOpened_ && flapsOpen_ && announceTimer_ > shuts) {
    CloseFlaps();
    if (const auto player = PlayerCharacter::Instance()) player->hub->CameraShake.TryDeactivate();
  } else if (announceTimer_ > shuts + flapTime + awakenDelay) {
    return Awaken();
  }
  // Once the plates shut, CloseFlaps turns the same transform back to rest by a tween; trembling
  // on would overwrite that every step.
  if (!flapsOpen_) return;
  // The sine starts at zero as the plates open, so there is no jerk. With 15 degrees and a period
  // of 0.4 seconds it leans 15 degrees one way after 0.1 seconds and 15 the other way after 0.3.
  wobbleEuler_.z =
      wobbleAmplitude * std::sin((announceTimer_ - opens) * 2 * Mathf::kPi / wobblePeriod);
  bodyFollower->transform->SetLocalEulerAngles(wobbleEuler_);
}

void BreakApartEnemy::OpenForAnnouncement() {
  announceOpened_ = true;
  // The x and y angles are taken over as they stand, since the trembling writes all three but
  // changes just z.
  wobbleEuler_ = bodyFollower->transform->LocalEulerAngles();
  OpenFlaps();
  if (const auto player = PlayerCharacter::Instance())
    player->hub->CameraShake.TryActivateWith(shakePayload);
}

void BreakApartEnemy::Awaken() {
  EnemyBase::Awaken();
  woken_ = true;
  queuedPart = awakenPart;
  UpdatePartActivation();
  if (indicator) indicator->hidden = false;
  for (DamageableBody& part : Alive(shieldedBodies)) part.invulnerable = false;
  for (Collider& collider : Alive(awakenColliders)) collider.SetEnabled(true);
  RevealWeakPoint();
  // Together with the next line this undoes what PrepareFight switched off; a walker that never
  // lay dormant comes through here as well.
  SetBodyFollower(true);
  SetMoverBehaviours(true);
  LetLimbsHang(false);
  // With an awakenPart, engaging is left for later, and Engage then ends whichever part is
  // current.
  if (!awakenPart) EngageIfAwake();
}

void BreakApartEnemy::Engage() {
  for (DamageableBody& part : Alive(shieldedBodies)) part.indestructible = false;
  if (const auto greeting = CurrentPart()) greeting->End();
  EnemyBase::Engage();
  if (stunnableBody_->indicatorAnchor) stunnableBody_->indicatorAnchor->hidden = false;
  mainBody->invulnerable = false;
}

void BreakApartEnemy::EnableFightBehaviours() {
  for (Behaviour& behaviour : Alive(fightBehaviours)) behaviour.SetEnabled(true);
}

// ---- Its health --------------------------------------------------------------------------------

float BreakApartEnemy::CurrentHealth() const { return mainBody ? mainBody->health : 0; }

void BreakApartEnemy::RecomputeHealth() {
  // Summed afresh rather than lowered by the blow. Parts at 50, -30 and 20 give 70, not 40, so
  // overkill on one part takes nothing from the others.
  mainBody->health = 0;
  for (const DamageableBody& part : Alive(bodies))
    mainBody->health += std::max(part.health, 0.f);  // a hard blow to one hurts no other
}

void BreakApartEnemy::OnBodyDamaged(float amount) {
  EnemyBase::OnBodyDamaged(amount);
  RecomputeHealth();
  // The sum is written straight into the health field, so death is checked here too and not left
  // to the callback alone.
  if (CurrentHealth() <= 0) Die();
}

void BreakApartEnemy::OnBodyDestroyed() {
  EnemyBase::OnBodyDestroyed();
  LosePlate();
  // A further part that breaks during the wait starts it over: one at 10 seconds sets the reveal
  // for 13, another at 12 moves it to 15.
  nextRevealTime_ = Time::time + destroyedInvokeDelay;
}

void BreakApartEnemy::LosePlate() {
  if (flaps.empty()) return;
  // The last plate goes, because SwingFlaps matches plates to targets by index and taking one from
  // the front would shift the rest to wrong targets. An entry whose plate is already gone is still
  // removed.
  const auto plate =
      flaps.back() ? flaps.back()->GetComponentInChildren<DamageableBody>() : nullptr;
  flaps.pop_back();
  if (!plate) return;
  plate->indestructible = false;
  plate->Kill();
}

void BreakApartEnemy::Hide(DamageableBody& point) {
  constexpr float kUnseen = 0.01f;  // of its size; without any it couldn't be hit later
  point.invulnerable = true;
  point.transform->SetLocalScale(Vector3::One * kUnseen);
}

void BreakApartEnemy::RevealWeakPoint() {
  nextRevealTime_ = 0;
  // Dead points leave the list before the draw, and the living ones are all hidden, including one
  // still on show. That keeps a single point exposed, and the old one may be drawn again.
  std::erase_if(weakPoints, [](const auto& point) { return !point || point->IsDead(); });
  for (DamageableBody& point : Alive(weakPoints)) Hide(point);
  if (weakPoints.empty()) return;
  // The upper bound has to be exclusive: with three points the index is 0, 1 or 2. The list can't
  // be empty here, thanks to the return above.
  shownPoint_ = weakPoints[Random::Range(0, weakPoints.size())];
  shownPoint_->invulnerable = false;
  if (indicator) indicator->markerTransform = shownPoint_->transform;
  const auto renderer = shownPoint_->GetComponentInChildren<Renderer>();
  if (renderer && !weakPointMaterials.empty())
    RendererStateCache::PutOn(*renderer, weakPointMaterials);
  GrowWeakPoint();
}

/// A routine of its own, which ends with it: it may be shot off before it is full-grown.
void BreakApartEnemy::GrowWeakPoint() {
  shownPoint_->StartCoroutine(TweenUtility::ScaleRoutine(shownPoint_->gameObject, Vector3::One,
                                                         kGrowTime, Easing::InOutCubic));
}

// ---- Its end -----------------------------------------------------------------------------------

void BreakApartEnemy::Die() {
  // Both the death callback set in Start and OnBodyDamaged lead here, possibly for the same blow.
  if (dead_) return;
  constexpr float kLater = 0.1f;  // seconds; else it vanishes a moment before its wreck lies there
  fallTime = deathSequence->Duration() + kLater;
  EnemyBase::Die();
  arena_->SetDoorShut(false);
  RemoveMark();
  // The sequence advances in its own FixedUpdate, so its object has to be active for it to get
  // anywhere.
  deathSequence->gameObject->SetActive(true);
  deathSequence->Trigger();
  EnterIdle();
  SwingFlapsOpen();
  if (const auto eyes = GetComponent<TargetTracker>()) eyes->SetEnabled(false);
  if (indicator) indicator->hidden = true;
  for (const auto& gunner : GetComponentsInChildren<EnemyGunner>()) gunner->SetEnabled(false);
  for (TintGroup& group : Alive(rendererGroups)) group.SetEnabled(false);
  if (!rendererGroups.empty() && rendererGroups[0])
    for (Renderer& renderer : Alive(rendererGroups[0]->Renderers())) renderer.SetEnabled(false);
  SetSpringMode(false);
  // This makes the body kinematic, limits its rotation and sets the follower running again. So the
  // follower is switched off next, or it would pull the wreck to its root, and FallApart comes
  // last to free the body.
  SetPhysicsMode(false);
  bodyFollower->SetEnabled(false);
  FallApart();
}

static void SetLoose(Rigidbody& body) {
  body.useGravity = true;
  body.SetKinematic(false);
  body.SetConstraints(Rigidbody::kFreezeNone);
}

void BreakApartEnemy::FallApart() {
  const Vector3 centre = slamZone->transform->Position();
  for (Rigidbody& each : Alive(allBodies_)) {
    SetLoose(each);
    // Its feet are solid only now: they went through whomever they struck.
    for (const auto& collider : each.GetComponents<Collider>()) collider->SetEnabled(true);
    // The push depends on direction, not on distance or mass: with the defaults a piece leaves at
    // 8 metres a second, and the main body at 2.
    const float blast = &each == body.Get() ? deathBlastMain : deathBlast;
    each.AddForce((each.Position() - centre).Normalized() * blast, ForceMode::VelocityChange);
  }
}

void BreakApartEnemy::PushDown() {
  if (!mainBody) return;  // its wreck lies there
  for (Rigidbody& each : Alive(allBodies_)) {
    SetLoose(each);
    // With a deadPush of 10 and a step of 0.02 seconds this adds 0.2 metres a second per step, on
    // top of gravity. Loosening the pieces again beforehand overrides anything that has held one
    // since the last step.
    each.AddForce(Vector3::Down * (deadPush * Time::fixedDeltaTime), ForceMode::VelocityChange);
  }
  // It drops onto its legs, and once they give way, onto its hull.
  if (fall_.HasStruck(*body)) GroundStrike::Place(landPrefab, body->Position(), stunnableBody_);
}

// ---- How it is held together -------------------------------------------------------------------

/// While it is on, physics moves the body; otherwise that follows its root.
void BreakApartEnemy::SetPhysicsMode(bool on) {
  if (std::exchange(physicsMode_, on) == on) return;
  // The state timer restarts just when the mode really changes; a call that asks for the present
  // mode returns above and leaves it running.
  stateTimer_ = 0;
  SetBodyFollower(!on);
  // Speed left over from before the switch would otherwise throw the body off as the follower
  // takes over again.
  bodyFollower->velocity = bodyFollower->angularVelocity = {};
  body->SetKinematic(!on);
  // Gravity moves the body in neither mode: in flight it is off, and on the ground the body is
  // kinematic.
  body->useGravity = !on;
  body->SetConstraints(on ? Rigidbody::kFreezeRotation : kHeldUpright);
  SetRendererLayer(on ? Layer::CapturedParts : Layer::Actor);
  SetDampers(on);
  SetMoverBehaviours(!on);
  LetLimbsHang(on);
  if (!on) return;
  SaveBodyPose();
}

/// As soon as they hang.
void BreakApartEnemy::LetLimbsTrail() {
  for (CubicTrajectory& mover : Alive(movers)) mover.useTargetSetA = true;
}

/// They trail behind, or stand on their feet.
void BreakApartEnemy::LetLimbsHang(bool hang) {
  for (PosedLimb& limb : Alive(limbs)) {
    // On the ground the solver chains and held limbs shape the legs, in the air the movers do.
    // Switching one on as the other goes off keeps them from working on the same legs at once.
    limb.solverChain->SetEnabled(!hang);
    if (!hang) limb.Hold();
  }
  for (CubicTrajectory& mover : Alive(movers)) {
    mover.StartFromWaypoints();
    mover.following = mover.swayA = hang;
  }
  if (!hang)
    for (KeyframedLimb& leg : Alive(legs)) leg.ComeToRest();
}

void BreakApartEnemy::SetBodyFollower(bool on) { bodyFollower->runsInFixedUpdate = on; }

void BreakApartEnemy::SetRendererLayer(int layer) {
  for (Renderer& renderer : Alive(renderers_)) renderer.gameObject->layer = layer;
}

void BreakApartEnemy::SetDampers(bool inAir) {
  constexpr float kInAir = 5;
  // With the default normal value of 0.2, a spring is damped 25 times as strongly in the air.
  for (const BreakApartDamper& damper : dampers)
    if (damper.spring) damper.spring->damper = inAir ? kInAir : damper.normal;
}

/// What runs along its cables goes out while it hangs or flies: there it would stay in the air.
void BreakApartEnemy::SetMoverBehaviours(bool on) {
  constexpr std::string_view kNeverStops = "Steady spark";
  // The exception is found by its name, so renaming that object would make it go out with the
  // others.
  for (Behaviour& behaviour : Alive(moverBehaviours_))
    if (behaviour.Name() != kNeverStops) behaviour.gameObject->SetActive(on);
}

void BreakApartEnemy::SetSpringMode(bool on) {
  if (std::exchange(springMode_, on) == on) return;
  for (CubicTrajectory& mover : Alive(movers)) {
    mover.followSpeed = on ? moverSpringSpeed : moverSpeed;
    mover.swayB = on;
    // The two sways exclude each other here: tense limbs use the second, and relaxed ones return
    // to the first if the walker is still flying. On the ground neither runs.
    mover.swayA = !on && physicsMode_;
  }
  for (SpringJoint& spring : Alive(springs)) spring.spring = on ? springTense : springNormal;
  // Tensing sets the roll at once, while relaxing eases it back over time.
  on ? SetRollAngle(rollTense) : RollBack();
}

/// It may be stopped as it rises, and they stand anyhow.
void BreakApartEnemy::RollBack() {
  constexpr float kTime = 0.8f;  // seconds
  for (const Transform& part : Alive(rollTransforms)) {
    const Vector3 angles = part.LocalEulerAngles();
    StartCoroutine(TweenUtility::RotateLerpRoutine(
        part.gameObject, Quaternion::Euler(angles.x, angles.y, rollNormal), true, false, kTime,
        Easing::OutQuad));
  }
}

void BreakApartEnemy::SetRollAngle(float degrees) {
  for (Transform& part : Alive(rollTransforms)) {
    const Vector3 angles = part.LocalEulerAngles();
    part.SetLocalEulerAngles({angles.x, angles.y, degrees});
  }
}

void BreakApartEnemy::SaveBodyPose() {
  savedBodyPosition_ = body->Position();
  savedBodyRotation_ = body->Rotation();
}

void BreakApartEnemy::RestoreLimbPoses() {
  for (PosedLimb& limb : Alive(limbs)) limb.RestorePose();
  for (KeyframedLimb& leg : Alive(legs)) leg.ComeToRest();
}

// ---- Its plates --------------------------------------------------------------------------------

void BreakApartEnemy::OpenFlaps() {
  // SwingFlaps shares this flag. Plates opened by the tween count as open there too, and have to
  // be closed before either kind of opening does anything again.
  if (std::exchange(flapsOpen_, true)) return;
  TweenFlaps(openAngle, openScaleY, openDuration);
}

void BreakApartEnemy::CloseFlaps() {
  if (!std::exchange(flapsOpen_, false)) return;
  TweenFlaps(0, 1, flapTime);
  if (awake_) return;
  wobbleEuler_.z = 0;  // it trembled while they were open
  StartCoroutine(TweenUtility::RotateLerpRoutine(bodyFollower->gameObject,
                                                 Quaternion::Euler(wobbleEuler_), true, false,
                                                 flapTime, Easing::InOutCubic));
}

void BreakApartEnemy::TweenFlaps(float angle, float scaleY, float duration) {
  for (const Transform& flap : Alive(flapTransforms)) {
    const Vector3 angles = flap.LocalEulerAngles();
    StartCoroutine(TweenUtility::RotateLerpRoutine(flap.gameObject,
                                                   Quaternion::Euler(angle, angles.y, angles.z),
                                                   true, false, duration, Easing::InOutCubic));
  }
  if (!scaledPart) return;
  const Vector3 scale = scaledPart->LocalScale();
  StartCoroutine(TweenUtility::ScaleRoutine(scaledPart->gameObject, {scale.x, scaleY, scale.z},
                                            duration, Easing::InOutCubic));
}

void BreakApartEnemy::SwingFlapsOpen() { SwingFlaps(true, flapOpenTargets, openSound); }
void BreakApartEnemy::SwingFlapsSweep() { SwingFlaps(true, flapSweepTargets, sweepSound); }
void BreakApartEnemy::SwingFlapsClosed() { SwingFlaps(false, flapClosedTargets, closeSound); }

void BreakApartEnemy::SwingFlaps(bool open, const std::vector<Ref<Transform>>& targets,
                                 const std::string& sound) {
  // The sweep pose and the open pose both count as open, so going from one to the other takes a
  // close in between; a direct call returns here without sound or movement.
  if (std::exchange(flapsOpen_, open) == open) return;
  if (!sound.empty()) SoundEventManager::PostEvent(sound, gameObject);
  // After LosePlate there are fewer plates than targets: with five plates left and six targets,
  // the sixth target goes unused.
  for (std::size_t i = 0; i < std::min(flaps.size(), targets.size()); ++i)
    if (flaps[i]) flaps[i]->SetTarget(targets[i], flapTime);
}

// ---- What it is told to do ---------------------------------------------------------------------

bool BreakApartEnemy::IsGrabbing() const {
  using enum BreakApartState;
  // Settle belongs here even when it follows a fall, so FixedUpdate sends it to GrabStep in either
  // case.
  return state == GrabApproach || state == GrabHold || state == GrabReturn || state == Settle;
}

bool BreakApartEnemy::IsHoverAssault() const {
  using enum BreakApartState;
  // The range relies on the enum's numbers: 15 to 18 are Slam, Descend, ReturnHome and Hang, and
  // Settle at 19 stays out. A new state numbered between them would count as hovering.
  return state == Lift || state == Rise || state == Chase || (state >= Slam && state <= Hang);
}

void BreakApartEnemy::BeginLegAssault() {
  state = BreakApartState::LegAssault;
  nextLegTime_ = 0;
  legsEngaged_ = 0;
}

void BreakApartEnemy::ResetLegs() {
  EnterIdle();
  for (KeyframedLimb& leg : Alive(legs)) leg.CallBack();
}

void BreakApartEnemy::BeginWander() {
  // RandomSubset returns all points if there are no more than asked for, so in a hall with up to
  // 1000 candidates every one takes part.
  constexpr int kMostPoints = 1000;
  candidatePoints_ = arena_->RandomSubset(kMostPoints);
  state = BreakApartState::Wander;
  wanderTarget_ = NextWanderPoint();
  lastPullTarget_ = nullptr;
}

void BreakApartEnemy::BeginBeamSweep() {
  // The grab and the sweep share one beam, so its swing is set before it goes on; otherwise a
  // sweep after a grab would keep the grab's value.
  beam->settings.swing = sweepBeamValue;
  stunnableBody_->SwitchPart(*beam, true);
  state = BreakApartState::BeamSweep;
  sweepTimer_ = 0;
  SwingFlapsSweep();
}

void BreakApartEnemy::EndBeamSweep() {
  SwingFlapsClosed();
  stunnableBody_->SwitchPart(*beam, false);
  // Brings back what StopAnimatedParts may have stopped during the sweep; animatorsOff_ is cleared
  // below so that the next sweep starts afresh.
  for (AnimatorStateActor& part : Alive(animatedParts)) part.Activate();
  EnterIdle();
  animatorsOff_ = false;
}

void BreakApartEnemy::StopAnimatedParts() {
  animatorsOff_ = true;
  for (AnimatorStateActor& part : Alive(animatedParts)) part.Deactivate();
}

void BreakApartEnemy::BeginGrab() {
  state = BreakApartState::GrabApproach;
  LetLimbsTrail();
  beam->settings.swing = grabBeamValue;
}

void BreakApartEnemy::BeginGrabHold() {
  state = BreakApartState::GrabHold;
  // Set here as well as in BeginGrab, because the hold can be entered directly, and the beam would
  // then still swing as in the last sweep.
  beam->settings.swing = grabBeamValue;
}

void BreakApartEnemy::BeginHoverAssault() {
  state = BreakApartState::Lift;
  faceRotation_ = bodyRoot->Rotation();
  LetLimbsTrail();
  // These outlast an assault that ended or was broken off; without the reset the next one could
  // begin in its final phase.
  finalPhase_ = false;
  fightTimer_ = phaseTimer_ = 0;
}

void BreakApartEnemy::BreakOff() {
  if (!IsGrabbing() && !IsHoverAssault()) return;
  // This has to look at the state before EnterIdle overwrites it, or the head would never be
  // turned back.
  if (state == BreakApartState::GrabHold) StartCoroutine(TurnHeadBack());
  EnterIdle();
  stunnableBody_->SwitchPart(*beam, false);
  chaseZone->SetEnabled(false);
  slamZone->SetEnabled(false);
  RemoveMark();
  Destroy(puller_);
  LegsLower();
  SwingFlapsClosed();
  // The root has to be moved first: SetPhysicsMode(false) lets the body follow it again, and would
  // otherwise draw the body off to where the root was left.
  PutRootBelowBody();
  SetSpringMode(false);
  SetPhysicsMode(false);
  RestoreLimbPoses();
}

void BreakApartEnemy::LegsRaiseAndAim() {
  for (KeyframedLimb& leg : Alive(legs)) leg.BeginRaiseAndAim();
}
// BreakOff calls this from any grab or hover state, whether or not the legs were raised, so
// EndRaiseAndAim has to bear a leg that is not aiming.
void BreakApartEnemy::LegsLower() {
  for (KeyframedLimb& leg : Alive(legs)) leg.EndRaiseAndAim();
}
void BreakApartEnemy::LegsRaiseAndSway() {
  for (KeyframedLimb& leg : Alive(legs)) leg.BeginRaiseAndSway();
}
void BreakApartEnemy::LegsEndSway() {
  for (KeyframedLimb& leg : Alive(legs)) leg.EndRaiseAndSway();
}

}  // namespace halvorn
