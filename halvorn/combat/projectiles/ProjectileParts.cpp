/*
 * Runs small parts that ride on shots, and one that spins a part of a weapon. The parts share no
 * state with each other. The fuse and the pickup look up the shot above them each time they need
 * it and end it through Expire; the wobble sets its shot's velocity in each physics step.
 * TrackerAimer picks a target and only hands a wanted rotation to the PidRotationDriver on its own
 * object. ReturnPickup needs a call to Arm first, since touches count for nothing while it has no
 * controller.
 */
#include "halvorn/combat/projectiles/ProjectileParts.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/effects/ParticleEmissionControl.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(TemplateCopySpawner, FIELDS(templates), MUST_HAVE(templates))
DESCRIBE(ProximityFuse, FIELDS(armDelay, radius, watchLayer25, watchLayer30))
DESCRIBE(ReturnPickup, FIELDS(collectSound))
DESCRIBE(TrackerAimer, FIELDS(turnLimit, aimInterval, range))
DESCRIBE(ProjectileWobble, FIELDS(frequency, amplitude, rampTime), NEEDS(Projectile),
         MUST_HAVE(frequency, amplitude))
DESCRIBE(HeatSpinner, FIELDS(speed, spunObject, spunBody, spinX, spinY, spinZ, controller),
         MUST_HAVE(speed))

// ---- Trails ------------------------------------------------------------------------------------

void TemplateCopySpawner::SpawnCopies() {
  // What an earlier start left is let go first, so that starting again doesn't leave two sets on
  // one shot.
  ReleaseCopies();
  for (GameObject& model : Alive(templates)) {
    if (!FrameworkUtility::IsDescendantOf(model.transform, transform)) continue;  // or without end
    model.SetActive(false);
    const auto copy = Instantiate(Ref(&model), model.transform->Parent());
    copy->SetActive(true);
    copies_.push_back(copy);
  }
}

// Each copy leaves its parent before it detaches, or it would share the fate of the shot. The list
// is empty afterwards, so a second call without new copies does nothing.
void TemplateCopySpawner::ReleaseCopies() {
  for (GameObject& copy : Alive(copies_)) {
    copy.transform->SetParent({});
    if (const auto trail = copy.GetComponent<ParticleTrailDetacher>()) trail->Detach();
  }
  copies_.clear();
}

// ---- Fuse --------------------------------------------------------------------------------------

/// What sticks in a machine comes along with it when that runs at him. Then he decides.
static bool WouldHurtItsOwner(const Projectile& shot) {
  const auto owner = shot.Owner();
  return owner && owner->isPlayerBody && shot.Weapon() &&
         Explosion::WouldHurt(*owner, shot.Weapon()->detonationEffectPrefab,
                              shot.transform->Position());
}

/// What is shut or guarded would take no harm, nor what passes behind a wall or below a floor. It
/// waits until that opens or comes round.
static bool IsWorthIt(const Collider& near, Vector3 centre) {
  // A thing without a DamageableBody above it counts as well, as long as nothing covers it.
  const auto body = near.GetComponentInParent<DamageableBody>();
  return (!body || body->IsIntact()) && !Explosion::IsBehindCover(near, centre);
}

// The delay counts in whole frames: with armDelay 0.5 and frames of 0.2 seconds the timer goes
// 0.2, 0.4, 0.6, and the fourth frame is the first that looks. While time stands still it does
// nothing, or an armed fuse would end its shot during a pause.
void ProximityFuse::Update() {
  constexpr float kClear = 1;  // second, in which he gets further
  if (Time::timeScale == 0) return;
  if (timer_ < armDelay) {
    timer_ += Time::deltaTime;
    return;
  }
  LayerMask watched;
  if (watchLayer25) watched = watched | 1 << Layer::Actor;
  if (watchLayer30) watched = watched | 1 << Layer::Player;
  const auto shot = GetComponentInParent<Projectile>();
  if (!watched || !shot) return;
  // This comes before the search, so a target within the radius changes nothing as long as the
  // blast would reach the owner.
  if (WouldHurtItsOwner(*shot)) return shot->Outlast(kClear);
  const auto near = Physics::OverlapSphere(transform->Position(), radius, watched);
  // Whatever shares its root is passed over: the shot's own colliders and those of whatever it is
  // attached to. The first that is worth it ends the shot, and the search stops there.
  for (const auto& collider : near)
    if (collider->transform->Root() != transform->Root() &&
        IsWorthIt(*collider, transform->Position()))
      return shot->Expire();
}

// ---- Ammunition that comes back ----------------------------------------------------------------

void ReturnPickup::Arm(Ref<WeaponController> controller) {
  constexpr float kLifetime = 2.25f;  // seconds
  controller_ = controller;
  // Decided once, here: if gameplay begins later, an armed pickup still can't be collected and
  // ends when its deadline has passed. The deadline means nothing to one that isn't armed.
  const auto level = LevelManager::Instance();
  armed_ = !level || !level->gameplayActive;
  deadline_ = Time::time + kLifetime;
}

// Only bodies above it at this moment are asked to report their death. LeaveTheDead looks them up
// anew, and checks their health, before it lets the shot fall.
void ReturnPickup::OnEnable() {
  shownSince_ = Time::time;
  for (const auto& body : GetComponentsInParent<DamageableBody>())
    body->AddDeathCallback(Bind<&ReturnPickup::LeaveTheDead>(this));
}

/// It would go with whom it sits on. By now that may be somebody else.
void ReturnPickup::LeaveTheDead() {
  const auto bodies = GetComponentsInParent<DamageableBody>();
  const auto shot = GetComponentInParent<Projectile>();
  if (shot && std::ranges::any_of(bodies, [](const auto& it) { return it->health <= 0; }))
    shot->FallOff();
}

void ReturnPickup::Update() {
  if (armed_ && Time::time > deadline_) End();
}

void ReturnPickup::OnCollisionEnter(const Collision& contact) { Touch(*contact.collider); }
void ReturnPickup::OnTriggerEnter(Collider& other) { Touch(other); }
void ReturnPickup::OnTriggerStay(Collider& other) { Touch(other); }

// Any collider under the owner's root will do. On a body shown at second 10, a touch at 11.5 is
// refused and one at 12 collects. That is why staying in a trigger counts too: an owner who is
// already inside when the wait is over needn't step out and in again.
void ReturnPickup::Touch(const Collider& other) {
  constexpr float kMeal = 2;  // seconds; or it would leave at once whoever stands right before him
  if (armed_ || !controller_ || other.transform->Root() != controller_->transform->Root()) return;
  if (Time::time - shownSince_ < kMeal && GetComponentInParent<DamageableBody>()) return;
  Collect();
}

void ReturnPickup::Collect() {
  // The weapon in hand must be the one that fired the shot, or its ammunition would go to another.
  // If it isn't, the pickup stays as it is and can be touched again later. With full ammunition it
  // is still used up.
  const auto shot = GetComponentInParent<Projectile>();
  if (!controller_ || (shot && shot->Weapon() != controller_->HeldWeapon())) return;
  // Whoever was given more than he can refill keeps it.
  if (controller_->ammo < controller_->maxAmmo)
    controller_->SetAmmo(Mathf::Min(controller_->ammo + 1, controller_->maxAmmo));
  if (const auto player = PlayerCharacter::Instance(); player && !collectSound.empty())
    SoundEventManager::PostEvent(collectSound, player->gameObject);
  controller_->ShowReadyCue();
  controller_ = {};  // only once
  End();
}

// On a shot the whole shot ends, by its own way of ending; without one only this object is
// destroyed.
void ReturnPickup::End() {
  if (const auto shot = GetComponentInParent<Projectile>())
    shot->Expire();
  else
    Destroy(gameObject);
}

// ---- Steering ----------------------------------------------------------------------------------

void TrackerAimer::Awake() { driver_ = GetComponent<PidRotationDriver>(); }

/// What its user stands on, say: the edge of a gallery.
static bool WouldGraze(Vector3 from, Vector3 to) {
  constexpr float kWide = 0.28f, kFirst = 3, kBack = 0.4f;  // metres
  const Vector3 way = (to - from).Normalized();
  // Only the first stretch is tested, at most half the way, so that what lies close around the
  // target doesn't count. For a target 10 metres off the cast is 0.4 + 3 = 3.4 metres long, for
  // one 4 metres off 0.4 + 2 = 2.4.
  const float length = kBack + std::min(kFirst, Vector3::Distance(from, to) / 2);
  // From a little behind it: what it touches already would count for nothing.
  return bool(Physics::SphereCast(from - way * kBack, kWide, way, length, kFirmLayers));
}

/// Things only where no machine is: he may have to leave them whole.
Ref<Transform> TrackerAimer::FindTarget() const {
  const auto level = LevelManager::Instance();
  const Ref<Camera> camera = *MainCameraHolder::MainCamera;
  if (!level || !camera) return {};
  Ref<Transform> best;
  float nearest = Mathf::kInfinity;
  for (StunnableBody& body : Alive(level->allBodies)) {
    if (!body.IsListedId() && body.kind != BodyKind::GreatMachine) continue;
    const auto spot = Homing::WeakSpot(body, transform->Position());
    if (!spot) continue;
    const Vector3 place = spot->Position();
    const float distance = Vector3::Distance(place, transform->Position());
    // The extra range puts each prop behind every other body: with range 10, a prop 2 metres away
    // counts as 12, and a machine at 9 still wins. Among props the nearest wins.
    const float later = body.kind == BodyKind::Prop ? range : 0;
    // The depth must be positive too, since a point behind the camera can also fall between 0 and
    // 1 on both axes.
    const Vector3 seen = camera->WorldToViewportPoint(place);
    const bool isSeen = seen.z > 0 && seen.x >= 0 && seen.x <= 1 && seen.y >= 0 && seen.y <= 1;
    // The comparisons of numbers come first, so the two queries into the physics world run only
    // for a body that could still become the best.
    if (distance >= range || distance + later >= nearest || !isSeen ||
        SceneObjectUtility::IsLineBlocked(transform->Position(), place) ||
        WouldGraze(transform->Position(), place))
      continue;
    nearest = distance + later;
    best = spot;
  }
  return best;
}

/// Who looks down, and may run, would have it on the floor before it has turned to anybody. It
/// climbs over the rail before him.
void TrackerAimer::Start() {
  Vector3 way = transform->Forward();
  // A downward look is raised to level and an upward one is kept. Straight down leaves no
  // direction at all, and then the rotation stays as it was.
  way.y = std::max(way.y, 0.f);
  if (way == Vector3::Zero) return;
  constexpr float kSteeper = 22;  // degrees
  const Vector3 level = Quaternion::LookRotation(way).EulerAngles();
  // The first try is not tilted, the others point 22, 44, 66 and 88 degrees further up, as a
  // smaller x looks higher. The first that is free is kept. If none is, the line after the loop
  // goes back to the untilted way.
  for (int i = 0; i < 5; ++i) {
    transform->SetRotation(Quaternion::Euler(level.x - kSteeper * float(i), level.y, 0));
    if (!WouldGraze(transform->Position(), transform->Position() + transform->Forward() * 5))
      return;
  }
  transform->SetRotation(Quaternion::LookRotation(way));
}

void TrackerAimer::Update() {
  // It searches in every frame until it has a target and then keeps that one, even if another
  // comes nearer. Aiming itself waits for the interval.
  if (!target_) target_ = FindTarget();
  if (Time::time < nextAimTime_) return;
  nextAimTime_ = Time::time + aimInterval;
  if (!target_ || !driver_) return;
  const Vector3 way = target_->Position() - transform->Position();
  if (way == Vector3::Zero) return;
  // A full circle is allowed at once, so the wanted rotation faces the target outright. The
  // transform isn't turned here.
  driver_->targetRotation = Quaternion::LookRotation(
      Vector3::RotateTowards(transform->Forward(), way, 2 * Mathf::kPi, turnLimit));
}

void ProjectileWobble::OnEnable() {
  // A quarter turn in, the sine is at its peak. Sideways speed that starts there makes the path
  // swing to both sides of the line of flight; from 0 it would swing out to one side and only come
  // back to the line.
  phase_ = Mathf::kPi / 2;
  age_ = 0;
}

void ProjectileWobble::FixedUpdate() {
  const auto shot = GetComponent<Projectile>();
  if (!shot) return;
  // With rampTime 0.3 the sway has half its strength at 0.15 seconds. A rampTime of 0 means full
  // strength at once and avoids dividing by it.
  const float ramp = rampTime > 0 ? Mathf::Clamp01(age_ / rampTime) : 1;
  // It starts from the launch velocity each time, not from the present one, or the sideways shares
  // would add up from step to step.
  shot->SetVelocity(shot->LaunchVelocity() +
                    transform->Right() * (std::sin(phase_) * amplitude * ramp));
  age_ += Time::deltaTime;
  phase_ += Time::deltaTime * frequency;
}

// ---- Heat --------------------------------------------------------------------------------------

void HeatSpinner::Start() {
  if (controller) return;
  if (const auto model = GetComponentInParent<ItemViewModel>()) controller = model->owner;
}

void HeatSpinner::Update() {
  // Only this component goes, not the object that it would spin.
  if (!controller) return Destroy(this);
  // At speed 360, half heat and a frame of 0.02 seconds this is 3.6 degrees.
  const float angle = speed * controller->IntervalHeatFraction() * Time::deltaTime;
  if (angle == 0 || (!spunObject && !spunBody)) return;
  // The turns are multiplied on from the right, so they go about the part's own axes, x before y
  // before z. The object comes before the body if both are set; a body is moved through physics.
  Quaternion rotation = spunObject ? spunObject->transform->Rotation() : spunBody->Rotation();
  if (spinX) rotation *= Quaternion::Euler(angle, 0, 0);
  if (spinY) rotation *= Quaternion::Euler(0, angle, 0);
  if (spinZ) rotation *= Quaternion::Euler(0, 0, angle);
  if (spunObject)
    spunObject->transform->SetRotation(rotation);
  else
    spunBody->MoveRotation(rotation);
}

}  // namespace halvorn
