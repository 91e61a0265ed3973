/*
 * Runs a walking enemy through two phases and a last stage in which its bared core is the target.
 * Damage callbacks lower health, change the phase and queue parts; the parts call methods such as
 * Open, Rise or BeginSpin by name, and these mostly set state_, verticalMove_ and opened_.
 * FixedUpdate turns that state into movement of the detached body and into velocity on aimDriver,
 * while Update and LateUpdate look after weapons, cover and legs. A leap places mark_ when it
 * begins, and LeadMark strikes it on landing and starts a leap that had to wait. Heights are
 * measured from baseHeight_, which Start takes before anything moves.
 */
#include "halvorn/enemies/great/kettle/AnimatedSteeringEnemy.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/effects/movers/LocalRotationSlerp.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/effects/movers/SpringSlide.h"
#include "halvorn/enemies/Switchable.h"
#include "halvorn/enemies/great/EnemyArena.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/kettle/Hatches.h"
#include "halvorn/enemies/great/kettle/SentryHead.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

// A part says one name as it begins, and the same with "End" after it as it ends.
DESCRIBE(AnimatedSteeringEnemy,
         FIELDS(health, mainBody, phaseOneDamageFactor, phaseTwoDamageFactor,
                phaseTwoHealthFraction, coreObject, damageChunk, chunksForSpecialPart, reactionPart,
                specialPart, phaseTwoStages, coreStages, phaseTwoOpeningPart, phaseOneModel,
                phaseTwoModel, hatchCycler, body, aimDriver, coverObject, indicatorBody, head,
                weapons, linkedBehaviours, legs, slideObject, slideHeightA, slideHeightB,
                slideDuration, landPrefab, stampPrefab, springSlides, announceDelay, announceEffect,
                announceRotator, announceLength, awakenRotatorA, awakenRotatorB, awakenTargetA,
                awakenTargetB, followRate, turnRate, standOffDistance, walkRadius, minPitch,
                maxPitch, phaseTwoFollowRate, phaseTwoTurnRate, stepHeight, riseHeight,
                riseDuration, lungeHeight, lungeDuration, lungeForce, hopInterval, hopForce,
                spinKickInterval, spinKickForce, spinSpeed, legAmplitude, legPeriod,
                legRetractDuration, chargeSound),
         CALLS(BeginPursuit, StopMoving, BeginSpin, EndSpin, Rise, Lunge, ReturnToBase, SlideToA,
               SlideToB, SlideToMinusB, BeginPulse, EndPulse, Open, Close),
         ALIAS(BeginPursuitEnd, StopMoving), ALIAS(BeginSpinEnd, EndSpin),
         ALIAS(RiseEnd, ReturnToBase), ALIAS(LungeEnd, ReturnToBase), ALIAS(SlideToAEnd, SlideToB),
         ALIAS(SlideToBEnd, SlideToA), ALIAS(BeginPulseEnd, EndPulse), ALIAS(OpenEnd, Close),
         MUST_HAVE(body, aimDriver, mainBody, coreObject, coreStages, head))

void AnimatedSteeringEnemy::Awake() {
  EnemyBase::Awake();
  for (DamageableBody& part : Alive(bodies))
    part.AddDamagedCallback(Bind<&AnimatedSteeringEnemy::CountDamageChunk>(this));
  // A main body that is also listed in bodies gets no second OnBodyDamaged from here.
  if (std::ranges::find(bodies, mainBody) == bodies.end())
    mainBody->AddDamagedCallback(Bind<&AnimatedSteeringEnemy::OnBodyDamaged>(this));
  coreObject->AddDeathCallback(Bind<&AnimatedSteeringEnemy::Die>(this));
  coreObject->health = coreObject->maxHealth;  // it sleeps until it is bare, but lives
}

void AnimatedSteeringEnemy::Start() {
  // From here on body no longer goes with this object's hierarchy, which is why OnDestroy destroys
  // it by hand.
  body->SetParent(nullptr, true);
  Initialise();
  arena_ = EnemyArena::Around(transform->Position());
  // Leaps, landings, falls and the standing height of the legs are all reckoned from this one
  // value.
  baseHeight_ = body->Position().y;
  fullHealth_ = health;
  // Must add up the same two shares as CurrentHealth, or the full value and the current one would
  // not match at the start.
  maxHealth_ = health + coreObject->maxHealth;
  head->active = false;
  if (coverObject) Debris::Prepare(*coverObject);
  Debris::Prepare(*head->mount->gameObject);
}

// Joins the health of the body and of the core into one value that does not jump when the core is
// bared. With 1000 on the body and 300 on the core it starts at 1300; a last hit that leaves the
// body at -50 still gives 0 + 300, and from then on the core's own health counts.
float AnimatedSteeringEnemy::CurrentHealth() const {
  if (!coreObject || dead_) return 0;
  const bool isBare = coreObject->gameObject->activeSelf();
  return std::max(health, 0.f) +
         (isBare ? std::max(coreObject->health, 0.f) : coreObject->maxHealth);
}

void AnimatedSteeringEnemy::OnDestroy() {
  EnemyBase::OnDestroy();
  if (body) Destroy(body->gameObject);
}

// ---- Waking ------------------------------------------------------------------------------------

void AnimatedSteeringEnemy::WhileAnnounced() {
  constexpr float kRiseTime = 2;  // seconds
  // The timer is zero only until the first step adds to it, so the slides are started once.
  if (announceTimer_ == 0)
    for (SpringSlide& slide : Alive(springSlides)) slide.Begin(kRiseTime);
  announceTimer_ += Time::fixedDeltaTime;
  if (announceTimer_ <= announceDelay) return;
  // The exchange hands back the old flag, so Reveal runs once and the step ends there. With a
  // delay of 3 and a length of 2 seconds, Reveal comes on the first step past 3 seconds, and
  // Awaken and Engage on the first past 5.
  if (!std::exchange(revealDone_, true)) return Reveal();
  if (announceTimer_ <= announceDelay + announceLength) return;
  Awaken();
  Engage();
}

void AnimatedSteeringEnemy::Reveal() {
  constexpr float kTurnTime = 1;  // seconds
  if (announceEffect) announceEffect->SwitchOn();
  if (announceRotator) announceRotator->ReturnToRest(kTurnTime);
  head->active = true;
  head->EndPulse();
}

void AnimatedSteeringEnemy::Awaken() {
  constexpr float kTurnTime = 2;  // seconds
  EnemyBase::Awaken();
  SetVulnerable(false);  // behind their hatches
  head->active = true;
  if (awakenRotatorA) awakenRotatorA->SetTarget(awakenTargetA, kTurnTime);
  if (awakenRotatorB) awakenRotatorB->SetTarget(awakenTargetB, kTurnTime);
  if (gunner_) gunner_->ForceFire();
}

void AnimatedSteeringEnemy::Engage() {
  EnemyBase::Engage();
  aimDriver->SetEnabled(true);
  for (SpringSlide& slide : Alive(springSlides))
    if (slide.linkedDriver) slide.linkedDriver->SetEnabled(true);
}

// ---- What hurts it -----------------------------------------------------------------------------

void AnimatedSteeringEnemy::OnBodyDamaged(float amount) {
  if (dead_) return;
  EnemyBase::OnBodyDamaged(amount);
  TakeScaledDamage(amount, phase_ == 1 ? phaseOneDamageFactor : phaseTwoDamageFactor);
}

// Both thresholds are tested in this order because one hit may cross both: from 600 to -10 of
// 1000, with a fraction of 0.5, it begins phase two and then bares the core, whose stages must be
// the ones that stay. Each happens once, since BeginPhaseTwo changes phase_ and BareCore activates
// the core.
void AnimatedSteeringEnemy::TakeScaledDamage(float amount, float scale) {
  health -= amount * scale;
  if (phase_ == 1 && health < phaseTwoHealthFraction * fullHealth_) BeginPhaseTwo();
  if (health <= 0 && !coreObject->gameObject->activeSelf()) BareCore();
}

/// It shuts what was hit and does something about it; first it lands where one has heard it come.
void AnimatedSteeringEnemy::CountDamageChunk(float amount) {
  // Counts the damage as it was dealt, before any phase factor. The total goes on growing while an
  // answer is held back, and LeadMark asks again after the landing.
  damageTotal_ += amount;
  if (damageTotal_ <= damageChunk || dead_ || IsComingDown()) return;
  // What exceeds the chunk is dropped: with a chunk of 100, hits of 60 and 50 give one answer and
  // leave 0, not 10.
  damageTotal_ = 0;
  // The counter rises in both phases, but the special part answers in phase one alone. With
  // chunksForSpecialPart at 3, the first two chunks there bring reactionPart and the third
  // specialPart.
  const bool isSpecial = ++chunkCount_ >= chunksForSpecialPart && phase_ == 1;
  if (isSpecial) chunkCount_ = 0;
  const auto answer = isSpecial ? specialPart : reactionPart;
  if (!answer) return;
  queuedPart = answer;
  UpdatePartActivation();
}

// A new part starts with an empty total, so damage from the part before does not hasten the next
// answer.
void AnimatedSteeringEnemy::ApplyCurrentPart() {
  damageTotal_ = 0;
  EnemyBase::ApplyCurrentPart();
}

// Consumes the piece, which may be null. One that is hidden at the moment, such as a cover drawn
// fully up, is destroyed without being scattered.
static void FlyOff(Ref<GameObject> piece) {
  constexpr float kForce = 3.5f;
  if (!piece) return;
  if (piece->activeInHierarchy()) Debris::Scatter(*piece, piece->transform->Position(), kForce);
  Object::Destroy(piece);
}

/// It leaps at once, and its lid keeps ahead of it until it is beside it.
static void ThrowLid(GameObject& lid, Vector3 aside) {
  constexpr float kUp = 23, kAside = 14, kSpin = 2;  // metres a second; radians a second
  const auto body = lid.GetComponent<Rigidbody>();
  if (!body) return;
  body->SetVelocity(Vector3::Up * kUp + aside * kAside);
  // The axis lies across the throw, so the top of the lid tips towards the side it flies to.
  body->SetAngularVelocity(Vector3::Cross(Vector3::Up, aside) * kSpin);
}

void AnimatedSteeringEnemy::BeginPhaseTwo() {
  activeStages_ = phaseTwoStages;
  queuedPart = phaseTwoOpeningPart;
  // Set before the parts change over: Close and EndPulse make the main body invulnerable only in
  // phase one, so a part ending now cannot shut it again.
  phase_ = 2;
  FlyOff(std::exchange(coverObject, nullptr));
  FrameFlame(true);
  mainBody->invulnerable = false;
  UpdatePartActivation();
  // The phase one rates are overwritten here, and Pursue reads the new ones from its next step.
  followRate = phaseTwoFollowRate;
  turnRate = phaseTwoTurnRate;
  // While the cycler runs, Open and Close leave the hatches to it.
  if (hatchCycler) hatchCycler->SwitchOn();
  if (phaseOneModel && phaseTwoModel) {
    // Once detached, the model no longer follows this object, so it is given the pose of the model
    // it replaces before the two are swapped.
    phaseTwoModel->transform->SetParent(nullptr, true);
    phaseTwoModel->transform->SetPositionAndRotation(phaseOneModel->transform->Position(),
                                                     phaseOneModel->transform->Rotation());
    phaseOneModel->SetActive(false);
    phaseTwoModel->SetActive(true);
    SceneObjectUtility::IgnoreCollisions(phaseTwoModel, gameObject);  // its head stands on it
    ThrowLid(*phaseTwoModel, transform->Right());
  }
  if (arena_ && arena_->slideMover && !arena_->slideMover->atB) arena_->slideMover->Reverse();
}

/// Its fires are out; what is left comes out where its head was.
void AnimatedSteeringEnemy::BareCore() {
  constexpr float kRiseTime = 2;  // seconds
  // Has to come before the main body is switched off and the indicator loses what it framed.
  FrameFlame(false);
  activeStages_ = coreStages;
  mainBody->gameObject->SetActive(false);
  // Emptying the pointer keeps Open, Close and Die from working the hatches again.
  if (hatchCycler) std::exchange(hatchCycler, nullptr)->SwitchOff();
  // An active core is also the sign that it is bare: CurrentHealth now reads its real health, and
  // TakeScaledDamage does not come here again.
  coreObject->gameObject->SetActive(true);
  if (const auto slide = coreObject->GetComponent<SpringSlide>()) slide->Begin(kRiseTime);
  if (stunnableBody_) stunnableBody_->aimAnchor = coreObject->transform;
  StopCoroutine(slideRoutine_);  // it may have moved its neck
  if (head) FlyOff(head->mount->gameObject);
  slideObject = nullptr;  // its neck; the part that ends now would still move it
}

void AnimatedSteeringEnemy::Die() {
  if (dead_) return;
  EnemyBase::Die();
  aimDriver->SetEnabled(false);
  // Sideways and upward speed is taken away but a fall goes on: 8 upward becomes 0, while -5 stays
  // -5. FallDown continues from this value.
  aimDriver->velocity = {0, std::min(aimDriver->velocity.y, 0.f), 0};
  state_ = State::Idle;
  verticalMove_ = VerticalMove::None;
  nextLeap_ = {};
  moveTargetHeight_ = baseHeight_;  // whatever it was about to do, it comes down
  if (hatchCycler) hatchCycler->SwitchOff();
  if (arena_ && arena_->slideMover) arena_->slideMover->BeginMove();
}

// ---- What its parts ask for --------------------------------------------------------------------

void AnimatedSteeringEnemy::BeginSpin() {
  if (head) head->ResetForScan();
  state_ = State::Spin;
  // Spin and MoveLegs share this timer, counted in leg periods; from zero, the legs rise once
  // before the first stamp.
  stepTimer_ = 0;
  steps_ = 0;
  if (!IsComingDown())  // or it is heard already
    SoundEventManager::PostEvent(chargeSound, gameObject);
}

void AnimatedSteeringEnemy::EndSpin() {
  if (head) head->EndScan();
  state_ = State::Idle;
}

void AnimatedSteeringEnemy::Rise() { BeginLeap({VerticalMove::Rise, riseHeight, riseDuration}); }

void AnimatedSteeringEnemy::Lunge() {
  BeginLeap({VerticalMove::Lunge, lungeHeight, lungeDuration, lungeForce});
}

/// From one leap it comes down before the next.
void AnimatedSteeringEnemy::BeginLeap(Leap leap) {
  // There is room for one waiting leap, so a later request replaces an earlier one. LeadMark
  // begins it after the landing.
  if (IsComingDown())
    nextLeap_ = leap;
  else
    BeginMove(leap);
}

void AnimatedSteeringEnemy::ReturnToBase() {
  // Cleared even if it is coming down already, so that a leap whose part has ended does not start
  // after the landing.
  nextLeap_ = {};
  if (IsComingDown()) return;
  if (IsInAir()) SoundEventManager::PostEvent(chargeSound, gameObject);  // it ends as it lands
  BeginMove({VerticalMove::Return, 0, riseDuration});
}

void AnimatedSteeringEnemy::Slide(float height) {
  if (!slideObject) return;
  // Two running slides would pull the same object to different heights.
  StopCoroutine(slideRoutine_);
  slideRoutine_ = StartCoroutine(TweenUtility::MoveRoutine(slideObject, {0, height, 0}, true, false,
                                                           slideDuration, {}, Easing::InOutCubic));
}

void AnimatedSteeringEnemy::BeginPulse() {
  if (head) head->BeginPulse();
  // In phase one the main body can be hurt only while a pulse or an opening lets it; from phase
  // two on it stays vulnerable.
  if (phase_ == 1) mainBody->invulnerable = false;
}

void AnimatedSteeringEnemy::EndPulse() {
  if (head) head->EndPulse();
  if (phase_ == 1) mainBody->invulnerable = true;
}

void AnimatedSteeringEnemy::Open() {
  // This flag reaches further than the hatches: SwitchWeapons holds fire, MoveCover draws the
  // cover up, and a lunge that ends while it is set goes over into hopping.
  opened_ = true;
  if (head) head->ResetForScan();
  mainBody->invulnerable = false;
  FrameFlame(true);
  if (hatchCycler && !hatchCycler->IsRunning()) hatchCycler->OpenAll();
}

void AnimatedSteeringEnemy::Close() {
  opened_ = false;
  if (head) head->EndScan();
  if (phase_ == 1) {
    mainBody->invulnerable = true;
    FrameFlame(false);
  }
  if (hatchCycler && !hatchCycler->IsRunning()) hatchCycler->CloseAll();
}

/// As its hatches do with what burns behind them.
void AnimatedSteeringEnemy::FrameFlame(bool framed) {
  if (indicatorBody) indicatorBody->SetFramed(mainBody->GetComponent<Renderer>(), framed);
}

void AnimatedSteeringEnemy::SwitchWeapons() {
  const bool on = head && head->IsLockedOn() && !opened_;
  // Runs every frame but acts only on a change; otherwise the volleys would be reset each frame.
  if (std::exchange(weaponsOn_, on) == on) return;
  for (WeaponController& weapon : Alive(weapons)) {
    weapon.SetEnabled(on);
    if (on) weapon.ResetVolley();
  }
  for (Behaviour& behaviour : Alive(linkedBehaviours)) behaviour.SetEnabled(on);
}

// ---- How its place moves -----------------------------------------------------------------------

void AnimatedSteeringEnemy::FixedUpdate() {
  BaseFixedStep();
  // The steps below are skipped once it is dead, so FallDown moves it and leads its mark by
  // itself.
  if (dead_ && IsInAir()) FallDown();
  if (!engaged_ || dead_) return;
  // Height comes first, because Pursue keeps the height it finds. The limits follow once all
  // movement is done, and the mark comes last, to see the corrected place.
  if (verticalMove_ != VerticalMove::None) MoveVertically();
  if (state_ == State::Pursue) Pursue();
  if (state_ == State::Hop) Kick(hopInterval, hopForce);
  if (state_ == State::Spin) Spin();
  if (arena_) arena_->ClampInside(*body);
  KeepInside();
  if (IsInAir()) LeadMark();
}

void AnimatedSteeringEnemy::BeginMove(Leap leap) {
  verticalMove_ = leap.move;
  // Starting from the present height lets a move break off another halfway without a jump.
  moveStartHeight_ = body->Position().y;
  moveTargetHeight_ = baseHeight_ + leap.height;
  moveDuration_ = leap.duration;
  moveForceFactor_ = leap.force;
  moveTimer_ = 0;
  // A return keeps the mark of the leap it ends, and so does a leap begun while a mark is still
  // out. LeadMark needs one whenever it is in the air.
  if (leap.move != VerticalMove::Return && !mark_)
    mark_ = GroundStrike::Place(landPrefab, transform->Position(), stunnableBody_);
}

/// It comes down as it falls, not as its springs would let it sink.
void AnimatedSteeringEnemy::MoveVertically() {
  moveTimer_ += Time::fixedDeltaTime;
  // A duration of zero finishes the move in its first step instead of dividing by zero.
  const float share = moveDuration_ > 0 ? std::min(moveTimer_ / moveDuration_, 1.f) : 1;
  const bool falls = verticalMove_ == VerticalMove::Return;
  Vector3 place = body->Position();
  // Halfway through the time, a fall from 10 metres has covered 2.5 and a rise of 10 metres has
  // covered 5, so falls gather speed while rises start and stop gently.
  const float height =
      Mathf::Lerp(moveStartHeight_, moveTargetHeight_,
                  TweenUtility::Ease01(share, falls ? Easing::InQuad : Easing::InOutCubic));
  // Needs the old height, so it comes before place.y is overwritten. A drop of 0.1 metres in a
  // step of 0.02 seconds gives -5 metres a second.
  if (falls && IsInAir()) aimDriver->velocity.y = (height - place.y) / Time::fixedDeltaTime;
  place.y = height;
  body->SetPosition(place);
  // The downward pull fades out over the first second of the move, whatever its duration: a force
  // of 20 pulls with 10 after half a second and with nothing after one.
  aimDriver->velocity.y -= moveForceFactor_ * Mathf::Clamp01(1 - moveTimer_) * Time::fixedDeltaTime;
  if (share < 1) return;
  if (std::exchange(verticalMove_, VerticalMove::None) == VerticalMove::Lunge && opened_)
    state_ = State::Hop;
}

void AnimatedSteeringEnemy::Pursue() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const float step = Time::fixedDeltaTime;
  const Vector3 prey = player->transform->Position(), here = body->Position();
  Vector3 way = prey - transform->Position();
  // Nearer than a metre the direction is too unsteady to turn by, so the rotation is left alone.
  if (way.SqrMagnitude() > 1) {
    Vector3 angles = Quaternion::LookRotation(way).EulerAngles();
    // Euler angles may come as 350 where -10 is meant. Clamped to -20 and 30 as it stands, 350
    // would become 30; DeltaAngle first makes it -10, which is kept.
    angles.x = Mathf::Clamp(Mathf::DeltaAngle(0, angles.x), minPitch, maxPitch);
    body->SetRotation(
        Quaternion::RotateTowards(body->Rotation(), Quaternion::Euler(angles), turnRate * step));
  }
  if (verticalMove_ == VerticalMove::Return) return;  // it comes down where its mark is
  way.y = 0;
  // On the ground it stops short of the player, in the air it aims right above him. From x = 0 to
  // a player at x = 20, with a distance of 8, the goal is 12; a walkRadius of 10 around a middle
  // at 0 then cuts it to 10.
  Vector3 goal = prey - way.Normalized() * (IsInAir() ? 0 : standOffDistance);
  if (arena_ && !IsInAir()) {
    const Vector3 middle = arena_->transform->Position();
    goal = middle + Vector3::ClampMagnitude(SpatialMath::Flatten(goal - middle), walkRadius);
  }
  // Covers a share of what is left each step, 4 percent at a rate of 2 and a step of 0.02 seconds,
  // so it slows as it nears the goal. The clamp keeps a high rate from overshooting.
  body->SetPosition(
      Vector3::Lerp(here, {goal.x, here.y, goal.z}, Mathf::Clamp01(step * followRate)));
}

void AnimatedSteeringEnemy::Spin() {
  const float step = Time::fixedDeltaTime;
  // Only the turn about the upright axis is kept; any pitch left from the pursuit is set to zero.
  body->SetRotation(Quaternion::Euler(0, body->EulerAngles().y + spinSpeed * step, 0));
  Kick(spinKickInterval, spinKickForce);
  // Half of its legs come down each half period; the first as soon as they have been up.
  const int steps = static_cast<int>(stepTimer_ * 2);
  // The new count is stored even when nothing is stamped. At 0.5 periods it changes from 0 to 1
  // without a stamp, as no leg has come down yet; the first stamps fall at 1.0 and 1.5.
  if (steps == std::exchange(steps_, steps) || stepTimer_ < 1) return;
  if (const auto stamp = GroundStrike::Place(stampPrefab, transform->Position(), stunnableBody_))
    stamp->Strike();
}

/// By turns down and up.
void AnimatedSteeringEnemy::Kick(float interval, float force) {
  kickTimer_ += Time::fixedDeltaTime;
  if (interval <= 0 || kickTimer_ <= interval) return;
  // The remainder is kept so that the rhythm holds: 0.52 with an interval of 0.5 leaves 0.02.
  // Hopping and spinning share the timer, and the cap lets time saved up under a longer interval
  // give at most one early kick.
  kickTimer_ = std::min(kickTimer_ - interval, interval);
  const Vector3 way(chance_.Range(-0.5f, 0.5f), 1, chance_.Range(-0.5f, 0.5f));
  // Normalising makes each kick equally strong however far it leans to the side.
  aimDriver->velocity += way.Normalized() * (kickUpward_ ? force : -force);
  kickUpward_ = !kickUpward_;
}

/// However it is kicked, it flies no higher than its place lets it, and not into the floor.
void AnimatedSteeringEnemy::KeepInside() {
  constexpr float kAbove = 2, kClose = 0.2f;  // metres; the second as it comes down
  Vector3 place = transform->Position();
  // With a base of 5 and the body at 9 it may reach 11, but only 9.2 on its way down, where it has
  // to stay close to the falling body.
  const float highest =
      std::max(baseHeight_, body->Position().y) + (IsComingDown() ? kClose : kAbove);
  const float lowest = arena_ && arena_->floor ? arena_->floor->Position().y : -Mathf::kInfinity;
  // The floor is applied last and wins if the two limits should cross. Without one, nothing holds
  // it from below.
  const float kept = std::max(std::min(place.y, highest), lowest);
  if (kept == place.y) return;
  place.y = kept;
  transform->SetPosition(place);
  // On the way down the speed is left as it is, since MoveVertically sets it and LeadMark brakes
  // it at the landing.
  if (!IsComingDown()) aimDriver->velocity.y = 0;
}

/// Like a stone, onto its legs: those are left standing.
void AnimatedSteeringEnemy::FallDown() {
  constexpr float kWeight = 30;  // metres per second squared
  float& speed = aimDriver->velocity.y;
  speed -= kWeight * Time::fixedDeltaTime;
  Vector3 place = transform->Position();
  // It stops at the base height, but if it is already lower it stays there and is not lifted: from
  // 5.1 at -10 metres a second, one step of 0.02 seconds would reach 4.9 and is held at a base of
  // 5.
  place.y = std::max(place.y + speed * Time::fixedDeltaTime, std::min(place.y, baseHeight_));
  transform->SetPosition(place);
  LeadMark();
}

/// The mark goes with it until it begins to fall, and then it lands there. A wall below it gives
/// way a little before: it would come down over whoever stands there, and he would be in its drum.
void AnimatedSteeringEnemy::LeadMark() {
  constexpr float kGivesWay = 12, kTouches = 0.4f, kWidth = 17;  // metres
  constexpr float kGive = 14;  // metres a second that its legs take up
  // On a return the body's place is used, because Pursue no longer moves it sideways and the mark
  // can lie still.
  const Vector3 place =
      verticalMove_ == VerticalMove::Return ? body->Position() : transform->Position();
  mark_->MoveTo({place.x, baseHeight_, place.z});
  const float height = transform->Position().y - baseHeight_;
  // At 15 metres only the mark moves; at 8 the walls below are crushed, again on each step; at 0.3
  // it has landed.
  if (!IsComingDown() || height >= kGivesWay) return;
  if (arena_) arena_->Crush(place, kWidth);
  if (height >= kTouches) return;
  // The mark is let go as it strikes, so it strikes once and a leap begun below places a new one.
  std::exchange(mark_, nullptr)->Strike();
  // A landing at -30 goes on with -14, one at -6 is left alone.
  aimDriver->velocity.y = std::max(aimDriver->velocity.y, -kGive);
  CountDamageChunk(0);  // what hurt it on its way down
  // The slot is emptied as the leap is taken, or it would begin again at every landing.
  if (nextLeap_.move != VerticalMove::None) BeginMove(std::exchange(nextLeap_, {}));
}

// ---- What one sees of it -----------------------------------------------------------------------

void AnimatedSteeringEnemy::Update() {
  if (awake_ && !dead_) SwitchWeapons();
  if (coverObject) MoveCover();
}

/// It is drawn up into the drum while the hatches open.
void AnimatedSteeringEnemy::MoveCover() {
  constexpr float kDepth = 0.9f, kTime = 0.2f;  // metres; seconds
  // Moves at 0.9 / 0.2 = 4.5 metres a second, so the whole way takes 0.2 seconds.
  const float height = Mathf::MoveTowards(coverObject->transform->LocalPosition().y,
                                          opened_ ? kDepth : 0, Time::deltaTime * kDepth / kTime);
  coverObject->transform->SetLocalPosition({0, height, 0});
  // MoveTowards ends exactly on its target, so the cover is hidden once it is fully up and shows
  // again as soon as it starts down.
  coverObject->SetActive(height < kDepth);
}

void AnimatedSteeringEnemy::LateUpdate() {
  if (engaged_) MoveLegs();
}

/// They stand on the floor however it bobs on them, hang in the air, and step by turns.
void AnimatedSteeringEnemy::MoveLegs() {
  constexpr float kHang = 0.5f, kSlow = 0.5f;  // metres; metres a second
  constexpr float kStep = 0.9f;                // seconds that a step of all takes as it walks
  const float dt = Time::deltaTime;
  const Vector3 speed = aimDriver->velocity;
  float reach = 0;
  if (state_ == State::Spin) {
    reach = legAmplitude;
    // The timer counts whole periods. The larger of period and frame time as divisor avoids a
    // division by zero and limits a frame to one period.
    stepTimer_ += dt / std::max(legPeriod, dt);
  } else if (!IsInAir()) {
    if (Vector3(speed.x, 0, speed.z).Magnitude() > kSlow) reach = stepHeight;
    stepTimer_ += dt / kStep;
  }
  const Vector3 place = transform->Position();
  const auto motion = GetComponent<SmoothMotion>();
  const float height =
      motion ? motion->Back().MultiplyPoint3x4(place).y : place.y;  // as it is seen
  // Moves the legs against the body: 0.2 below the base they are lifted by 0.2 and stay on the
  // floor; 3 metres above it they hang down by 0.5 and no further.
  const float give = std::max(baseHeight_ - height, -kHang);
  const auto wave = [&](float at) { return (std::cos(at * 2 * Mathf::kPi) + 1) / 2; };
  // The two groups step half a period apart. The first is held down until 0.5, because its wave
  // starts at its peak; at 0.5 the wave is zero, so the legs join it without a jump.
  const float waves[] = {stepTimer_ < 0.5f ? 0 : wave(stepTimer_), wave(stepTimer_ + 0.5f)};
  // Limits how fast a leg may change its lift, so legs that are up when a spin ends sink instead
  // of snapping down. An amplitude of 2 and a duration of 0.5 seconds allow 0.08 metres in a frame
  // of 0.02.
  const float pace = legAmplitude * dt / std::max(legRetractDuration, dt);
  for (int i = 0; i < 2; ++i)
    legLifts_[i] = Mathf::MoveTowards(legLifts_[i], reach * waves[i], pace);
  // Even and odd places in the list form the two groups, so the order of legs decides which step
  // together. An empty entry still counts as a place.
  for (std::size_t i = 0; i < legs.size(); ++i)
    if (legs[i]) legs[i]->SetLocalPosition(Vector3::Up * (give + legLifts_[i % 2]));
}

/// Whoever comes back finds it on the ground.
void AnimatedSteeringEnemy::OnDisable() {
  // The mark is removed without striking; left behind, it would lie in the scene for a landing
  // that never comes.
  if (mark_) Destroy(std::exchange(mark_, nullptr)->gameObject);
  verticalMove_ = VerticalMove::None;
  nextLeap_ = {};
  // Before the fight it has not left its place, and once dead it stays where it fell. The body or
  // driver may be gone already if this is part of its destruction.
  if (!engaged_ || dead_ || !body || !aimDriver) return;
  const Vector3 place = body->Position();
  body->SetPosition({place.x, baseHeight_, place.z});
  // The visible object is moved along with the body and the speed cleared, or it would come back
  // in the air or still flying.
  transform->SetPosition(body->Position());
  aimDriver->velocity = {};
}

}  // namespace halvorn
