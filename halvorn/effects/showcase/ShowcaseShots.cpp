/*
 * Flies shots ahead frame by frame, ends them on a hit or when their time is up, and launches
 * them. ShowcaseShot::Update calls Fly until hasHit_ is set, then Burst once after a hit, and at
 * last gives the object back to the EffectPool; OnEnable resets the state for the next flight.
 * EffectProjectileMover puts its own Steer, Meets and Burst into that course, and
 * ProjectileModeLauncher chooses how it steers.
 */
#include "halvorn/effects/showcase/ShowcaseShots.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/input/Input.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/effects/Trails.h"
#include "halvorn/effects/pools/EffectPool.h"
#include "halvorn/effects/showcase/EffectShowcaseManager.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/effects/showcase/ShowcaseWords.h"

namespace halvorn {

ENUM(ProjectileSteering, Straight, Direct, Predictive)
DESCRIBE(ShowcaseShot, FIELDS(hitLayers, speed, lookAheadFactor, lifetime, keepAfterHit,
                              afterHitTime, lingeringSystems))
DESCRIBE(ImpactProjectile, FIELDS(impactType, pushStrength, impactOffset))
DESCRIBE(EffectProjectileMover, FIELDS(steering, target, hitPrefab, proximityThreshold, turnRate))
DESCRIBE(ProjectileModeLauncher, FIELDS(launchPrefab, homingTarget), MUST_HAVE(launchPrefab))

// ---- What all do -------------------------------------------------------------------------------

void ShowcaseShot::Awake() {
  particleSystems_ = GetComponentsInChildren<ParticleSystem>();
  body_ = GetComponent<Renderer>();
  if (body_ && !body_->enabled()) body_ = {};  // it never shows
}

void ShowcaseShot::OnEnable() {
  hasHit_ = hasBurst_ = false;
  elapsed_ = 0;
  hit_ = {};
  if (body_) body_->SetEnabled(true);
}

void ShowcaseShot::Update() {
  if (!hasHit_) {
    Fly();
  } else {
    // Comes a frame after the hit, since Update takes one branch a frame. When time ran out Fly
    // has set hasBurst_ itself, and nothing bursts.
    if (!std::exchange(hasBurst_, true)) Burst();
    const auto pool = EffectPool::Find();
    if ((!keepAfterHit || elapsed_ >= afterHitTime) && pool) pool->Despawn(gameObject);
  }
  elapsed_ += Time::deltaTime;
}

void ShowcaseShot::Fly() {
  Steer();
  const Vector3 step = transform->Forward() * (Time::deltaTime * speed);
  const bool meets = Meets(step);
  if (meets || elapsed_ >= lifetime) {
    hasHit_ = true;
    hasBurst_ = !meets;  // in the air it just ends
    if (body_) body_->SetEnabled(false);
    if (keepAfterHit) {
      elapsed_ = 0;
      StopParticles();
    }
  }
  transform->SetPosition(transform->Position() + step);
}

bool ShowcaseShot::Meets(Vector3 step) {
  // Looks further than the step if lookAheadFactor is above 1: speed 20 at 0.02 seconds steps 0.4,
  // and a factor of 1.5 looks 0.6 ahead. With less than 1 a thin thing within the step could be
  // passed.
  hit_ = Physics::Raycast(transform->Position(), transform->Forward(),
                          step.Magnitude() * lookAheadFactor, hitLayers);
  return bool(hit_);
}

void ShowcaseShot::StopParticles() {
  // An empty list lets everything play on. Otherwise all of them stop, and those in the list keep
  // the particles they have.
  if (lingeringSystems.empty()) return;
  for (ParticleSystem& system : Alive(particleSystems_)) {
    system.Stop(false);
    if (!std::ranges::count(lingeringSystems, Ref(&system))) system.Clear(false);
  }
}

// ---- Effects of the showcase -------------------------------------------------------------------

void ImpactProjectile::Burst() {
  const RaycastHit& hit = LastHit();
  if (const auto show = EffectShowcaseManager::Instance())
    show->SpawnImpact(impactType, hit.point + hit.normal * impactOffset);
  if (hit.rigidbody && pushStrength > 0)
    hit.rigidbody->AddForceAtPosition(transform->Forward() * pushStrength, hit.point,
                                      ForceMode::VelocityChange);
}

// ---- Shots that find ---------------------------------------------------------------------------

float InterceptMath::InterceptTime(Vector3 way, Vector3 velocity, float speed) {
  // Solves |way + velocity * t| = speed * t, a quadratic, for the time to meet. With way 10 ahead,
  // velocity 3 aside and speed 5, b is 0, c is 100 and root is 6400, so the time is 200 / 80 =
  // 2.5. Without a time above zero the answer is -1, and InterceptPoint takes the target's present
  // place.
  const float b = 2 * Vector3::Dot(way, velocity), c = way.SqrMagnitude();
  const float root = b * b - 4 * (velocity.SqrMagnitude() - speed * speed) * c;
  const float seconds = root > 0 ? 2 * c / (std::sqrt(root) - b) : 0;
  return seconds > 0 ? seconds : -1;
}

Vector3 InterceptMath::InterceptPoint(Vector3 from, Vector3 target, Vector3 velocity, float speed) {
  const float seconds = InterceptTime(target - from, velocity, speed);
  return seconds > 0 ? target + velocity * seconds : target;
}

void EffectProjectileMover::OnEnable() {
  ShowcaseShot::OnEnable();
  // A place from an earlier flight would give a false velocity, so the first predictive frame aims
  // at the target itself.
  knowsTarget_ = false;
}

void EffectProjectileMover::Steer() {
  // The frame's time divides below, so a frame of no length is left out.
  if (steering == ProjectileSteering::Straight || !target || Time::deltaTime <= 0) return;
  const Vector3 place = transform->Position();
  Vector3 aim = target->Position();
  if (steering == ProjectileSteering::Predictive) {
    const Vector3 last = std::exchange(lastTargetPosition_, aim);
    if (std::exchange(knowsTarget_, true))
      aim = InterceptMath::InterceptPoint(place, aim, (aim - last) / Time::deltaTime, speed);
  }
  transform->SetRotation(Quaternion::Lerp(
      transform->Rotation(), Quaternion::LookRotation(aim - place), turnRate * Time::deltaTime));
}

bool EffectProjectileMover::Meets(Vector3 step) {
  // Steered shots look for no obstacle, just for nearness to the target. The threshold is set
  // against a squared distance: 0.25 means 0.5 away.
  if (steering == ProjectileSteering::Straight) return ShowcaseShot::Meets(step);
  return target &&
         (target->Position() - transform->Position()).SqrMagnitude() <= proximityThreshold;
}

void EffectProjectileMover::Burst() {
  if (const auto pool = EffectPool::Find()) pool->Spawn(hitPrefab, transform->Position());
}

void ProjectileModeLauncher::Update() {
  if (BeginsToFire()) {
    const auto pool = EffectPool::Find();
    const auto shot =
        pool ? pool->Spawn(launchPrefab, transform->Position() + Vector3::Up * 2) : nullptr;
    if (const auto mover = shot ? shot->GetComponent<EffectProjectileMover>() : nullptr) {
      // Set at launch, so a shot in flight keeps its mode when mode_ changes.
      mover->steering = mode_;
      if (homingTarget) mover->target = homingTarget;
    }
    trail_ = shot ? shot->GetComponent<TrailWidthScaler>() : nullptr;
  } else if (Fires() && trail_ && trail_->isActiveAndEnabled()) {
    constexpr float kRate = 1.5f;  // times as wide after a second
    // The power makes the growth independent of the frame rate: fifty frames of 0.02 seconds
    // multiply to 2.5.
    trail_->ScaleWidths(std::pow(1 + kRate, Time::deltaTime));
  }
  constexpr KeyCode kKeys[] = {KeyCode::Alpha1, KeyCode::Alpha2, KeyCode::Alpha3};
  for (int mode = 2; mode >= 0; --mode)
    if (Input::GetKeyDown(kKeys[mode])) mode_ = ProjectileSteering(mode);
  // Adding 3 keeps the sum from going below zero: from 0, a step of -1 gives 2.
  mode_ = ProjectileSteering((static_cast<int>(mode_) + ChosenStep() + 3) % 3);
}

void ProjectileModeLauncher::OnGUI() {
  static constexpr const char* kModes[] = {"1  straight ahead", "2  at its target",
                                           "3  to where they meet"};
  const GUIHeight sheet(kSheet);
  float y = kSheet - 116;
  GUI::Box({10, y - 6, 240, 112});
  const auto row = [&] { return Rect{20, std::exchange(y, y + 26), 220, 22}; };
  for (int i = 0; i < std::ssize(kModes); ++i) {
    const bool isChosen = static_cast<int>(mode_) == i;
    // A click on the chosen row changes the answer too, but sets the same mode again, so one row
    // stays chosen.
    if (GUI::Toggle(row(), isChosen, Say(kModes[i])) != isChosen) mode_ = ProjectileSteering(i);
  }
  GUI::Label(row(), SayFor("hold the left mouse button, or F", "hold {0}"), {.fontSize = 12});
}

}  // namespace halvorn
