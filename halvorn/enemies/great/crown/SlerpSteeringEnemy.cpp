/*
 * Leads a hovering machine through its reveal, the fight for its discs, its fall and a second
 * phase round its bare core. WhileAnnounced carries it to Awaken and Engage; from then on
 * FixedUpdate drives it, and collapseState_ decides whether it moves and blinks or goes to
 * StepCollapse. Losing the last weak point calls Collapse, after which the states run from Downed
 * through Recovering to PhaseTwo, and Die ends them. The collapse states and the firing cycle
 * share stepTimer_, and each starts it again from zero. Health is pooled over the discs before the
 * fall and read from the core afterwards.
 */
#include "halvorn/enemies/great/crown/SlerpSteeringEnemy.h"

#include <algorithm>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/core/LayerUtility.h"
#include "halvorn/effects/tints/LineMotion.h"
#include "halvorn/effects/tints/RendererTint.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/crown/CrownParts.h"
#include "halvorn/enemies/great/crown/SteeringArena.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"
#include "halvorn/lighting/beams/VolumetricLightRenderer.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(SlerpSteeringEnemy,
         FIELDS(core, belly, body, rigidbody, aimRig, aimBehaviour, armourBodies, bodyHealth,
                coreBody, blinkLights, blinkInterval, gunnerGroup, weakPointFlashTime, revealPivot,
                revealDelay, revealTurnTime, revealHoldTime, revealAwakenTime, revealImpulse,
                revealObject, revealBehaviour, glowSwitch, scroller, travelSpeed, faceTurnRate,
                slowTurnFactor, attackTurnFactor, minHopDistance, arriveDistance, hoverHeight,
                lowHeight, dropHeight, descendDelay, descendTime, dropDelay, dropInterval,
                recoverTime, dropPrefab, minDrops, maxDrops, groundTolerance, chaseTurnRate,
                chaseFollowRate, chaseMinDistance, chaseTurnTime, chasePauseTime, keepDistance,
                keepDistanceRate, hoverTime, hoverLeadIn, hoverForce, hoverDownPush, settleDuration,
                liftForce, aimOrigin, yawPivot, pitchPivot, yawRate, pitchRate, minPitch, maxPitch,
                sweepDevice, swayPeriod, swayAmplitude, alertObject, downedObject, landingPrefab,
                emitters, downedTime, uprightRate, riseForce, airDamping, landSpeed, collapseStages,
                phaseTwoPart, layerTargets, phaseTwoEnabled, phaseTwoColliders, phaseTwoDestroyed,
                phaseTwoShown, phaseTwoMass, phaseTwoDrag, phaseTwoAngularDrag, light,
                aimLightValue, weapon, chargeTime, fireTime, driftSpeed, driftInterval,
                chargeSound),
         CALLS(BeginAttackRun, EndAttackRun, BeginHover, BeginSway, BeginFiring, EndFiring,
               BeginAim, EndAim, TriggerArenaAlarm, SetAttackRuns, StandDown, CloseFlaps, StandUp),
         MUST_HAVE(core, belly, body, rigidbody, aimRig, coreBody, gunnerGroup, revealPivot,
                   aimOrigin, yawPivot, pitchPivot, light, weapon))

// ---- Its life ----------------------------------------------------------------------------------

void SlerpSteeringEnemy::Start() {
  arena_ = SteeringArena::Around(transform->Position());
  coreRest_ = core->LocalPosition();
  flaps_ = GetComponentsInChildren<HingedFlap>();
  // The aim rig is kept out of the limbs: SetFollowing runs it in the fixed step and them in
  // Update, and Collapse switches off the limbs' objects.
  for (const auto& follower : GetComponentsInChildren<SpringTargetFollower>())
    if (follower != aimRig) limbSolvers_.push_back(follower);
  Initialise();
  for (const auto& disc : armourBodies) {
    // Whatever health a disc came with is overwritten, so the pool below is simply bodyHealth
    // times their number: four discs of 100 make 400.
    disc->maxHealth = disc->health = bodyHealth;
    disc->AddDestroyedCallback(Bind<&SlerpSteeringEnemy::TriggerArenaAlarm>(this));
  }
  maxHealth_ = health_ = bodyHealth * static_cast<float>(armourBodies.size());
  // The core stays out of reach until BeginPhaseTwo clears this; the callback for its death is set
  // already.
  coreBody->invulnerable = true;
  coreBody->AddDeathCallback(Bind<&SlerpSteeringEnemy::Die>(this));
  gunnerGroup->SwitchOff();
  // The firing and aiming modes change the light, and EndFiring and EndAim return to these values.
  usualIntensity_ = light->intensity;
  usualExtinction_ = light->extinction;
}

void SlerpSteeringEnemy::OnInitialised() {
  EnemyBase::OnInitialised();
  // The pivot is moved up beside the machine first and then becomes its parent, so that turning
  // the pivot swings the whole machine. It couldn't carry the machine while hanging below it.
  // TurnOver undoes this.
  revealPivot->SetParent(transform->Parent(), true);
  transform->SetParent(revealPivot, true);
  if (glowSwitch) glowSwitch->SetColor(Color::Black);
  LightLamps(0);
  SaveEmissionRates();
}

void SlerpSteeringEnemy::SaveEmissionRates() {
  for (const auto& emitter : emitters) {
    // One rate is pushed for each entry, in order, because Collapse pairs them by index. This must
    // run once only: a second run would add zeros and make the list longer than emitters.
    savedEmissionRates_.push_back(SceneObjectUtility::GetEmissionRate(emitter));
    SceneObjectUtility::SetEmissionRate(emitter, 0);
  }
}

void SlerpSteeringEnemy::Announce() {
  EnemyBase::Announce();
  // WhileAnnounced turns from these angles to the same ones with z at 0, so they are read before
  // the turn begins.
  pivotRestEuler_ = revealPivot->LocalEulerAngles();
}

float SlerpSteeringEnemy::CurrentHealth() const {
  if (collapseState_ == CollapseState::None) return health_;
  // While it is downed this gives 0, whatever the core has; StepCollapse refills the core as that
  // state ends.
  return coreBody && collapseState_ != CollapseState::Downed ? coreBody->health : 0;
}

void SlerpSteeringEnemy::OnBodyDamaged(float amount) {
  constexpr float kShare = 7;  // most of it is lost when a disc breaks
  EnemyBase::OnBodyDamaged(amount);
  // A hit of 70 takes 10 from the pool. After the fall the pool is left alone, since CurrentHealth
  // no longer reads it.
  if (collapseState_ == CollapseState::None) health_ -= amount / kShare;
}

void SlerpSteeringEnemy::OnBodyDestroyed() {
  EnemyBase::OnBodyDestroyed();
  // A broken disc takes its even share at once, a quarter of the maximum with four in the list.
  if (collapseState_ == CollapseState::None)
    health_ -= maxHealth_ / static_cast<float>(armourBodies.size());
}

void SlerpSteeringEnemy::OnAllBodiesDestroyed() {
  // OnWeakPointLost calls this right after Collapse, when the state is Downed, which passes the
  // test.
  if (collapseState_ == CollapseState::PhaseTwo || dead_) return;
  if (alertObject) alertObject->SetActive(true);
  gunnerGroup->SwitchOff();
}

void SlerpSteeringEnemy::TriggerArenaAlarm() {
  if (arena_ && !dead_) arena_->TriggerAlarm();
}

void SlerpSteeringEnemy::Die() {
  if (dead_) return;
  EnemyBase::Die();
  // StepCollapse does nothing in this state, so the machine is no longer steered or held upright.
  collapseState_ = CollapseState::Dead;
  SetFollowing(false);
  rigidbody->SetKinematic(false);
  rigidbody->SetConstraints(Rigidbody::kFreezeNone);
  // Recovering turned gravity off and the second phase flies without it, so it has to come back
  // for the wreck to fall.
  rigidbody->useGravity = true;
  light->SetEnabled(false);
  if (sweepDevice) sweepDevice->SetEnabled(false);
  gunnerGroup->SwitchOff();
  TakeBackDrops();
  if (arena_) arena_->ResetAlarm();
}

// ---- How it wakes ------------------------------------------------------------------------------

void SlerpSteeringEnemy::WhileAnnounced() {
  revealTimer_ += Time::fixedDeltaTime;
  // Counts from the end of revealDelay. With a delay of 1, a turn of 2, a hold of 1 and an
  // awakening of 3 seconds, it turns from 1 to 3, is revealed after 4 and fights after 7, while
  // the lamps fill up between 1 and 4.
  const float awake = revealTimer_ - revealDelay;
  if (awake < 0) return;
  LightLamps(awake / (revealTurnTime + revealHoldTime));
  if (awake < revealTurnTime) {
    const float turned = TweenUtility::Ease01(awake / revealTurnTime, Easing::InOutCubic);
    const Vector3 rest = pivotRestEuler_;
    return revealPivot->SetLocalRotation(
        Quaternion::Slerp(Quaternion::Euler(rest), Quaternion::Euler(rest.x, rest.y, 0), turned));
  }
  // TurnOver destroys the pivot, so it may run only once. The turn above doesn't touch the pivot
  // afterwards, as awake only grows.
  if (!std::exchange(revealTurned_, true)) TurnOver();
  if (awake > revealTurnTime + revealHoldTime && !combatStarted) Reveal();
  if (awake <= revealTurnTime + revealHoldTime + revealAwakenTime) return;
  Awaken();
  Engage();
}

/// One after the other.
void SlerpSteeringEnemy::LightLamps(float share) {
  // With four lamps a share of 0.5 lights the first two, since 2 is more than 0 and 1 but not more
  // than 2. A share of 0 lights none and 1 lights all.
  const auto count = static_cast<float>(blinkLights.size());
  for (std::size_t i = 0; i < blinkLights.size(); ++i)
    if (blinkLights[i]) blinkLights[i]->SetActive(share * count > static_cast<float>(i));
}

/// It falls out of its thread, down to where it fights.
void SlerpSteeringEnemy::TurnOver() {
  if (!announceSound.empty()) SoundEventManager::PostEvent(announceSound, core->gameObject);
  // Sets the exact end of the turn, since the last eased step stops a little short of it. The
  // machine then leaves the pivot before that is destroyed, or it would go with it.
  revealPivot->SetLocalEulerAngles({pivotRestEuler_.x, pivotRestEuler_.y, 0});
  transform->SetParent(revealPivot->Parent(), true);
  Destroy(revealPivot->gameObject);
  const auto player = PlayerCharacter::Instance();
  if (player && SaveManager::Options().cameraShake) player->hub->SmallShake.Send(revealImpulse);
  SetBodyHeight(hoverHeight);
  rigidbody->SetKinematic(false);
  SetFollowing(true);
}

void SlerpSteeringEnemy::Reveal() {
  combatStarted = true;
  if (revealObject) revealObject->SetActive(true);
  HideIndicators(false);
  if (revealBehaviour) revealBehaviour->SetEnabled(true);
  if (glowSwitch) glowSwitch->FadeIn();
  if (scroller) scroller->Reveal();
}

void SlerpSteeringEnemy::Awaken() {
  EnemyBase::Awaken();
  gunnerGroup->SwitchOn();
  RestLamps();
}

void SlerpSteeringEnemy::Engage() {
  rigidbody->SetKinematic(false);
  // Holds its height against physics for the whole first fight; Collapse frees it to let it fall.
  rigidbody->SetConstraints(Rigidbody::kFreezePositionY);
  SetFollowing(true);
  for (WeakPoint& point : Alive(weakPoints)) point.Arm();
  EnemyBase::Engage();
}

/// What is seen of it follows what leads it, and its petals swing; or both are left alone.
void SlerpSteeringEnemy::SetFollowing(bool on) {
  aimRig->runsInFixedUpdate = on;
  for (MotionKitBehaviour& limb : Alive(limbSolvers_)) limb.runsInUpdate = on;
  if (aimBehaviour) aimBehaviour->SetEnabled(on);
}

// ---- What it does in each step -----------------------------------------------------------------

void SlerpSteeringEnemy::FixedUpdate() {
  BaseFixedStep();
  if (!awake_) return;
  stepTimer_ += Time::fixedDeltaTime;
  // The mark is taken back in each step, so the core is calmed as soon as a step passes in which
  // nothing made it tremble.
  if (!std::exchange(trembles_, false)) CalmCore();
  // Comes before the branch on collapseState_, so the turret is stepped both before and after the
  // fall.
  if (!dead_) StepTurret();
  if (collapseState_ != CollapseState::None) return StepCollapse();
  Blink();
  StepMovement();
}

void SlerpSteeringEnemy::Blink() {
  blinkTimer_ += Time::fixedDeltaTime;
  if (blinkTimer_ <= blinkInterval) return;
  // Subtracting keeps the remainder, so the rhythm doesn't drift: 0.51 with an interval of 0.5
  // leaves 0.01. Even and odd lamps then take turns.
  blinkTimer_ -= blinkInterval;
  blinkPhase_ = (blinkPhase_ + 1) % 2;
  for (int i = 0; i < std::ssize(blinkLights); ++i)
    if (blinkLights[i]) blinkLights[i]->SetActive((blinkPhase_ + i) % 2 == 0);
}

// ---- Without its discs -------------------------------------------------------------------------

void SlerpSteeringEnemy::OnWeakPointLost(Ref<WeakPoint> point) {
  // Collapse kills the points that are left, and their death callbacks come back here. The flag
  // keeps them from being counted and from changing weakPoints while Collapse walks through it.
  if (collapsing_ || collapseState_ != CollapseState::None) return;
  std::erase(weakPoints, point);
  // Moves the timer to the end of the hover, never back: 3 of 10 seconds become 10, and 11 stay
  // 11.
  if (task_ == Task::Hover) stepTimer_ = std::max(stepTimer_, hoverTime);  // it shuts the others
  // With four discs the first three losses return here and the fourth brings the machine down.
  if (++weakPointsLost_ < std::ssize(armourBodies)) return;
  Log::Info(Text(Name(), " falls"));
  Collapse();
  OnAllBodiesDestroyed();
}

void SlerpSteeringEnemy::Collapse() {
  constexpr float kTopple = 0.7f;  // radians a second
  collapsing_ = true;
  for (WeakPoint& point : Alive(weakPoints)) point.Kill();
  LightLamps(0);
  // Comes before the limbs are switched off: halves that hang on the belly don't vanish with a
  // limb that was above them.
  for (HingedFlap& flap : Alive(flaps_)) flap.Reattach();
  for (MotionKitBehaviour& limb : Alive(limbSolvers_)) limb.gameObject->SetActive(false);
  SetFollowing(false);

  // No part is to run during the fall; BeginPhaseTwo lifts this when it queues phaseTwoPart.
  partsStopped_ = true;
  if (task_ == Task::Hover) task_ = Task::None;  // it falls from where it has drifted to
  if (const auto part = CurrentPart()) part->End();
  if (gunner_) gunner_->weapon = nullptr;
  ResetPartStartTime();
  task_ = Task::None;
  aimAtPlayer_ = false;
  if (sweepDevice) sweepDevice->SetEnabled(false);
  TakeBackDrops();

  light->heightFog = true;  // none below the floor
  if (arena_) light->heightFogBase = light->heightFogLevel = arena_->dropLevel->Position().y;

  stepTimer_ = 0;
  collapseState_ = CollapseState::Downed;
  // CurrentHealth speaks of the core from now on, so the maximum must change with it, or the core
  // would be measured against the sum of the discs.
  maxHealth_ = coreBody->maxHealth;
  activeStages_ = collapseStages;
  if (stunnableBody_) {
    stunnableBody_->Wake();
    stunnableBody_->dormancyDisabled = true;  // it doesn't sleep in mid-fall
  }
  rigidbody->SetConstraints(Rigidbody::kFreezeNone);
  rigidbody->useGravity = true;
  // As a change of velocity this ignores the mass: about 40 degrees a second round the core's
  // right axis, enough to tip it over as it falls.
  rigidbody->AddTorque(core->Right() * kTopple, ForceMode::VelocityChange);
  mark_ = GroundStrike::Place(landingPrefab, core->Position(), stunnableBody_);
  if (downedObject) downedObject->SetActive(true);
  // Relies on the order of SaveEmissionRates; the emitters have been at 0 since then.
  for (std::size_t i = 0; i < savedEmissionRates_.size(); ++i)
    SceneObjectUtility::SetEmissionRate(emitters[i], savedEmissionRates_[i]);
}

void SlerpSteeringEnemy::StepCollapse() {
  switch (collapseState_) {
    case CollapseState::Downed: {
      LeadMark();
      if (stepTimer_ < downedTime) return;
      stepTimer_ = 0;
      collapseState_ = CollapseState::Recovering;
      // Without gravity the push in Recover lifts it freely, and it can float in the second phase.
      rigidbody->useGravity = false;
      for (GameObject& petal : Alive(phaseTwoDestroyed))  // it may have hooked into the ground
        LayerUtility::SetLayerRecursive(petal, Layer::Fringe, true);
      // Refilled while still invulnerable, so the second phase starts with a whole core.
      coreBody->ResetHealth();
      SoundEventManager::PostEvent(awakeSound, core->gameObject);
      if (const auto hud = HudManager::Instance(); hud && hud->popup) hud->popup->RestartTimer();
      return;
    }
    case CollapseState::Recovering:
      return Recover();
    case CollapseState::PhaseTwo:
      KeepUpright();
      return StepFiring();
    default:
      return;
  }
}

/// Until it lies there.
void SlerpSteeringEnemy::LeadMark() {
  if (!mark_ || mark_->HasStruck()) return;
  mark_->MoveTo(core->Position());
  // The same timer ends the Downed state, and this runs before that test, so the mark strikes in
  // its last step at the latest, even if no impact was noticed.
  if (fall_.HasStruck(*rigidbody) || stepTimer_ >= downedTime) mark_->Strike();
}

/// Nothing holds it; hits would turn it over.
void SlerpSteeringEnemy::KeepUpright() {
  // Keeps only the heading and drops the tilt. With a rate of 5 and a step of 0.02 a tenth of the
  // remaining tilt goes in each step; the clamp keeps a high rate from overshooting.
  const Quaternion upright = Quaternion::Euler(0, rigidbody->Rotation().EulerAngles().y, 0);
  rigidbody->SetAngularVelocity({});
  rigidbody->SetRotation(Quaternion::Slerp(rigidbody->Rotation(), upright,
                                           Mathf::Clamp01(uprightRate * Time::fixedDeltaTime)));
}

void SlerpSteeringEnemy::Recover() {
  KeepUpright();
  // Below the floor it is pushed upwards and nothing else happens. Above it the push ends and the
  // speed is damped, by 4 percent a step with a damping of 2 and steps of 0.02, until it climbs
  // slower than landSpeed. Without an arena only the damping applies.
  if (arena_ && core->Position().y <= arena_->floor->Position().y)
    return rigidbody->AddForce(Vector3::Up * riseForce, ForceMode::Acceleration);
  rigidbody->SetVelocity(rigidbody->Velocity() * (1 - Time::fixedDeltaTime * airDamping));
  if (rigidbody->Velocity().y < landSpeed) BeginPhaseTwo();
}

/// Flies off, and lies there for a while.
static void Shed(GameObject& piece, Vector3 middle) {
  constexpr float kLies = 6, kSpeed = 6, kLift = 4;  // seconds, metres a second
  // Let go of its parent first, so that its own body moves it. A piece level with the middle
  // leaves at 6 metres a second sideways and 4 upwards.
  piece.transform->SetParent(nullptr, true);
  LayerUtility::SetLayerRecursive(piece, Layer::Debris, true);
  piece.AddComponent<SmoothMotion>();
  const auto body = piece.AddComponent<Rigidbody>();
  body->SetVelocity((piece.transform->Position() - middle).Normalized() * kSpeed +
                    Vector3::Up * kLift);
  Object::Destroy(Ref<Object>(&piece), kLies);
}

void SlerpSteeringEnemy::BeginPhaseTwo() {
  stepTimer_ = 0;
  collapseState_ = CollapseState::PhaseTwo;
  if (stunnableBody_) stunnableBody_->dormancyDisabled = false;
  aimAtPlayer_ = true;
  // Stops what is left of the climb, since gravity is off and only drag would slow it.
  rigidbody->SetVelocity({});
  rigidbody->SetMass(phaseTwoMass);
  rigidbody->drag = phaseTwoDrag;
  rigidbody->angularDrag = phaseTwoAngularDrag;
  for (Behaviour& behaviour : Alive(phaseTwoEnabled)) behaviour.SetEnabled(true);
  for (GameObject& object : Alive(phaseTwoDestroyed)) Shed(object, core->Position());
  for (GameObject& object : Alive(phaseTwoShown)) object.SetActive(true);
  for (Collider& collider : Alive(phaseTwoColliders)) collider.SetEnabled(true);
  LightLamps(1);
  // From here on hits count, and a death of the core leads to Die through the callback set in
  // Start.
  coreBody->invulnerable = false;
  if (!layerTargets.empty()) layerTargets.front()->layer = gameObject->layer;
  gunnerGroup->Unleash();
  if (sweepDevice) sweepDevice->SetEnabled(true);

  // Parts are allowed again and the new one is queued before the update, so that it finds both in
  // place.
  partsStopped_ = false;
  queuedPart = phaseTwoPart;
  UpdatePartActivation();
}

// ---- How it fires then -------------------------------------------------------------------------

void SlerpSteeringEnemy::BeginFiring() {
  shot_ = Shot::Pales;
  driftTimer_ = stepTimer_ = 0;
}

void SlerpSteeringEnemy::EndFiring() {
  shot_ = Shot::None;
  light->intensity = usualIntensity_;
}

/// It pales, trembles, and fires once; after a stun it begins anew.
void SlerpSteeringEnemy::StepFiring() {
  if (shot_ == Shot::None) return;
  // A stun sends it back to the start only before the shot; once fired, it isn't repeated. The
  // exchange tells whether it was already charging, as only then is there a warning to stop.
  if (shot_ != Shot::Fired && stunnableBody_ && stunnableBody_->isStunned) {
    if (std::exchange(shot_, Shot::Pales) == Shot::Charges)
      SoundEngine::StopWarnings(core->gameObject);
    stepTimer_ = 0;
    return;
  }
  if (stepTimer_ < fireTime) {
    // Fades by a share of what is left: 0.98 a step at 0.02 seconds, so about 36 percent remains
    // after one second.
    light->intensity *= 1 - Time::fixedDeltaTime;
    // With a chargeTime of 2 and a fireTime of 3 it pales for two seconds, trembles for one and
    // then fires.
    if (stepTimer_ < chargeTime) return;
    if (std::exchange(shot_, Shot::Charges) == Shot::Pales && !chargeSound.empty())
      SoundEventManager::PostEvent(chargeSound, core->gameObject);
    return JitterCore();
  }
  // Brightens again at the same pace, but never beyond the intensity saved in Start.
  light->intensity = std::min(light->intensity * (1 + Time::fixedDeltaTime), usualIntensity_);
  // shot_ stays Fired until the mode begins or ends, so later steps only let the light recover.
  if (std::exchange(shot_, Shot::Fired) != Shot::Fired) weapon->TryFire();
}

/// It is seen to look at him; where no air shows light, by the line that warns of its ray.
void SlerpSteeringEnemy::BeginAim() {
  if (sweepDevice && !VolumetricLightCamera::IsSeen()) sweepDevice->line->SwitchOn();
  light->extinction = 0;
  light->intensity = aimLightValue;
  light->volumetricEnabled = true;
}

void SlerpSteeringEnemy::EndAim() {
  // Switched off without asking whether BeginAim had lit it, since that depends on what was seen
  // at the time.
  if (sweepDevice) sweepDevice->line->SwitchOff();
  light->extinction = usualExtinction_;
  light->intensity = usualIntensity_;
  light->volumetricEnabled = false;
}

}  // namespace halvorn
