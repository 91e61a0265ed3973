/*
 * Supplies the pieces that work around a SlerpSteeringEnemy: weak points, folding flaps, a ray
 * with a warning, gunners and damage displays. Weak points enter themselves in the enemy's list
 * and report their death to it, while the enemy tells them when to shut. SteeringCommand goes the
 * other way and calls the enemy's begin and end methods from a table. Weak points, flaps and the
 * ray keep flags and timers that their Update advances, so a call from outside often only starts
 * something that ends some frames later.
 */
#include "halvorn/enemies/great/crown/CrownParts.h"

#include <algorithm>
#include <utility>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/TargetHandle.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/crown/SlerpSteeringEnemy.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(WeakPoint, FIELDS(linked, offset), NEEDS(DamageableBody))
DESCRIBE(HingedFlap, FIELDS(owner, flapA, flapB), MUST_HAVE(flapA, flapB))
ENUM(SteeringCommand::Kind, Run, Hover, Chase, Sway, Fire, Aim)
DESCRIBE(SteeringCommand, FIELDS(owner, kind, minRuns, maxRuns, value), MUST_HAVE(owner))
DESCRIBE(SweepDevice, FIELDS(line, beam, warnTime, warnSound), MUST_HAVE(line, beam))
DESCRIBE(GunnerGroup, FIELDS(gunners, behaviours, collider, tracker),
         CALLS(SwitchOn, SwitchOff, Unleash), MUST_HAVE(tracker, gunners))
DESCRIBE(DamageThresholdActivator, FIELDS(objects, threshold), NEEDS(DamageableBody),
         MUST_HAVE(objects))

// ---- Weak points -------------------------------------------------------------------------------

void WeakPoint::Start() {
  enemy_ = transform->Root()->GetComponentInChildren<SlerpSteeringEnemy>();
  body_ = GetComponent<DamageableBody>();
  // Update clears the petal's target to let it fall, so the first one is kept for Show to put
  // back.
  if (linked) lifted_ = linked->target;
  body_->AddDeathCallback(Bind<&WeakPoint::OnDeath>(this));
  // The enemy arms and kills its points through this list, and takes this one out again in
  // OnWeakPointLost.
  enemy_->weakPoints.push_back(this);
}

void WeakPoint::OnDeath() { enemy_->OnWeakPointLost(this); }

void WeakPoint::Kill() { body_->Kill(); }

void WeakPoint::Press() {
  if (linked) linked->localRotation = Quaternion::Euler(offset);
}

void WeakPoint::Arm() {
  Press();
  pending_ = true;
}

void WeakPoint::Show() {
  pending_ = timing_ = false;
  if (linked) linked->target = lifted_;
}

void WeakPoint::Update() {
  // Arm is finished here: the petal is pressed once more, the timer starts, and after
  // weakPointFlashTime the petal loses its target. A Show in between clears both flags and so
  // calls it off.
  if (std::exchange(pending_, false)) {
    Press();
    timing_ = true;
    timer_ = 0;
  }
  if (!timing_) return;
  timer_ += Time::deltaTime;
  if (timer_ <= enemy_->weakPointFlashTime) return;
  timing_ = false;
  if (linked) linked->target = nullptr;
}

// ---- Petals ------------------------------------------------------------------------------------

void HingedFlap::Start() {
  if (!owner) owner = GetComponentInParent<SlerpSteeringEnemy>();
  restA_ = flapA->LocalPosition();
  restB_ = flapB->LocalPosition();
}

void HingedFlap::Return() {
  const auto hang = [&](Transform& flap, Vector3 place) {
    flap.SetParent(transform, false);
    flap.SetLocalPosition(place);
    flap.SetLocalRotation(Quaternion::Identity);
  };
  hang(*flapA, restA_);
  hang(*flapB, restB_);
  // The saved rotations were measured below the belly. A fold that ran on would apply them to
  // halves that hang on the petal again.
  opening_ = closing_ = false;
}

/// What lets it swing takes the pose in which it wakes for its rest.
void HingedFlap::OnDisable() { transform->SetLocalRotation(Quaternion::Identity); }

void HingedFlap::Reattach() {
  // The upper half moves first and the lower one follows onto it, each keeping its place in the
  // world, so nothing is seen to jump.
  flapA->SetParent(owner->belly, true);
  flapB->SetParent(flapA, true);
}

void HingedFlap::Open() {
  // Must come before the angles are read, since these are local and change with the parent.
  Reattach();
  const auto lifted = [](const Transform& flap, float angle) {
    const Vector3 angles = flap.LocalEulerAngles();
    return Quaternion::Euler(angles.x, angles.y, angle);
  };
  closedA_ = flapA->LocalRotation();
  closedB_ = flapB->LocalRotation();
  openA_ = lifted(*flapA, openAngleA);
  openB_ = lifted(*flapB, openAngleB);
  opening_ = true;
  closing_ = false;
  openness_ = 0;
}

/// From wherever it is: who loses a disc shuts the others at once.
void HingedFlap::Close() {
  closing_ = true;
  opening_ = false;
}

void HingedFlap::Update() {
  if (!opening_ && !closing_) return;
  const float goal = opening_ ? 1 : 0;
  // Opening and closing have their own durations; the floor avoids a division by zero. Progress is
  // a share of the whole way, so closing from half open takes half of settleDuration.
  const float duration = std::max(opening_ ? owner->hoverLeadIn : owner->settleDuration, 0.01f);
  openness_ = Mathf::MoveTowards(openness_, goal, Time::deltaTime / duration);
  Turn(openness_);
  // The exact comparison holds because MoveTowards returns the goal itself once it is within
  // reach.
  if (openness_ == goal) opening_ = closing_ = false;
}

void HingedFlap::Turn(float openness) {
  flapA->SetLocalRotation(Quaternion::Slerp(closedA_, openA_, openness));
  flapB->SetLocalRotation(Quaternion::Slerp(closedB_, openB_, openness));
}

// ---- Commands ----------------------------------------------------------------------------------

namespace {

// Pairs the two calls of a mode, so that one table serves SwitchOn and SwitchOff. The rows must
// keep the order of Kind: Sway is 3 and finds BeginSway in the fourth row.
struct Mode {
  void (SlerpSteeringEnemy::*begin)(), (SlerpSteeringEnemy::*end)();
};

/// By SteeringCommand::Kind.
constexpr Mode kModes[] = {{&SlerpSteeringEnemy::BeginAttackRun, &SlerpSteeringEnemy::EndAttackRun},
                           {&SlerpSteeringEnemy::BeginHover, &SlerpSteeringEnemy::EndHover},
                           {&SlerpSteeringEnemy::BeginChase, &SlerpSteeringEnemy::EndChase},
                           {&SlerpSteeringEnemy::BeginSway, &SlerpSteeringEnemy::EndSway},
                           {&SlerpSteeringEnemy::BeginFiring, &SlerpSteeringEnemy::EndFiring},
                           {&SlerpSteeringEnemy::BeginAim, &SlerpSteeringEnemy::EndAim}};

}  // namespace

void SteeringCommand::SwitchOn() {
  // Runs and sway centre are set before the mode begins, so that it can start with them. The upper
  // bound is excluded: 4 and 6 give 4 or 5 flights.
  if (kind == Kind::Run) owner->SetAttackRuns(Random::Range(minRuns, maxRuns));
  if (kind == Kind::Sway) owner->swayCentre = value;
  ((*owner).*kModes[static_cast<int>(kind)].begin)();
}

void SteeringCommand::SwitchOff() { ((*owner).*kModes[static_cast<int>(kind)].end)(); }

// ---- Its turret's ray --------------------------------------------------------------------------

void SweepDevice::SetSweeping(bool sweeping) {
  // Asking for the state it is already in does nothing, so a repeated call neither restarts the
  // warning nor repeats its sound.
  if (std::exchange(sweeping_, sweeping) == sweeping) return;
  elapsed_ = 0;
  if (!sweeping) {
    line->SwitchOff();
    return beam->SwitchOff();
  }
  line->SwitchOn();
  if (!warnSound.empty()) SoundEventManager::PostEvent(warnSound, gameObject);
}

void SweepDevice::Update() {
  // Once the beam burns there is nothing left to time. With the default the line shows for 1.2
  // seconds and then gives way to the beam.
  if (!sweeping_ || beam->IsOn()) return;
  elapsed_ += Time::deltaTime;
  if (elapsed_ < warnTime) return;
  line->SwitchOff();
  beam->SwitchOn();
}

// ---- Gunners -----------------------------------------------------------------------------------

void GunnerGroup::Start() {
  for (EnemyGunner& gunner : Alive(gunners)) gunner.SetTracker(tracker);
  SwitchOff();
}

void GunnerGroup::Switch(bool on) {
  SetGunners(on);
  for (Behaviour& behaviour : Alive(behaviours)) behaviour.SetEnabled(on);
  if (!collider) collider = GetComponent<Collider>();
  if (collider) collider->SetEnabled(on);
}

/// Whether they fire; stunned they don't.
void GunnerGroup::SetGunners(bool on) {
  // The stun belongs to the tracker's object. Without a StunnableBody there, the gunners are
  // switched directly.
  const auto body = tracker ? tracker->GetComponent<StunnableBody>() : nullptr;
  for (EnemyGunner& gunner : Alive(gunners))
    body ? body->SwitchPart(gunner, on) : gunner.SetEnabled(on);
}

void GunnerGroup::Unleash() {
  constexpr float kAnywhere = 5000;  // metres
  Switch(true);
  // Switch(true) has turned the collider on with the rest, so it can only be taken away
  // afterwards.
  if (collider) collider->SetEnabled(false);
  for (EnemyGunner& gunner : Alive(gunners)) {
    gunner.range = kAnywhere;
    gunner.ForceFire();
  }
}

// ---- Damage that shows -------------------------------------------------------------------------

void DamageThresholdActivator::Start() {
  body_ = GetComponent<DamageableBody>();
  if (body_) body_->AddDamagedCallback(Bind<&DamageThresholdActivator::OnDamaged>(this));
}

void DamageThresholdActivator::OnDamaged(float) {
  // Strictly below the threshold and only once: at 0.5 of 100 health, 50 shows nothing and 49
  // does. Healing later hides nothing again.
  if (done_ || body_->HealthFraction() >= threshold) return;
  done_ = true;
  for (GameObject& object : Alive(objects)) object.SetActive(true);
}

}  // namespace halvorn
