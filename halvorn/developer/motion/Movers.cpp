/*
 * Moves thrown objects by adding up acceleration and speed each frame, and leaves copies that
 * vanish after a time. MoverLauncher measures its own velocity in Update, and Launch hands it with
 * a random spin to a new BallisticMover, which then flies and destroys itself.
 */
#include "halvorn/developer/motion/Movers.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/motion/VectorOps.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

DESCRIBE(BallisticMover, FIELDS(age, lifetime, velocity, acceleration, angularVelocity))
DESCRIBE(MoverLauncher, FIELDS(moverPrefab), CALLS(Launch), MUST_HAVE(moverPrefab))
DESCRIBE(TimedPrefabSpawner, FIELDS(spawnPrefab, lifetime), CALLS(Spawn), MUST_HAVE(spawnPrefab))

void BallisticMover::Update() {
  // At -1 nothing runs, not even age, until a launcher sets a real lifetime.
  if (lifetime == -1) return;
  const float dt = Time::deltaTime;
  age += dt;
  // Velocity changes before the place does: from rest, with 10 downwards and dt 0.1, the first
  // frame already falls 0.1.
  velocity += acceleration * dt;
  const Quaternion spin =
      VectorOps::AngleAxisRadians(angularVelocity.Magnitude() * dt, angularVelocity.Normalized());
  transform->SetPositionAndRotation(transform->Position() + velocity * dt,
                                    spin * transform->Rotation());
  if (age >= lifetime) FrameworkUtility::Destroy(gameObject);
}

void MoverLauncher::OnEnable() {
  // Starting afresh keeps a move made while disabled from counting as speed.
  lastPosition_ = transform->Position();
  trackedVelocity_ = {};
}

void MoverLauncher::Update() {
  const Vector3 position = transform->Position();
  // A frame without time keeps the last velocity and avoids dividing by zero.
  if (Time::deltaTime > 0) trackedVelocity_ = (position - lastPosition_) / Time::deltaTime;
  lastPosition_ = position;
}

void MoverLauncher::Launch() {
  constexpr float kSpeed = 5, kGravity = 10, kLifetime = 2;
  if (!moverPrefab) return;
  const auto thrown = FrameworkUtility::Instantiate(moverPrefab->gameObject, transform->Position(),
                                                    transform->Rotation());
  const auto mover = thrown->GetComponent<BallisticMover>();
  RandomStream& chance = Looks::Chance();
  mover->velocity = trackedVelocity_ + transform->Forward() * kSpeed;
  mover->angularVelocity = chance.onUnitSphere() * chance.value();
  mover->acceleration = Vector3::Down * kGravity;
  mover->age = 0;
  mover->lifetime = kLifetime;
}

void TimedPrefabSpawner::Spawn() {
  if (!spawnPrefab) return;
  const auto copy = FrameworkUtility::Instantiate(spawnPrefab->gameObject, transform->Position(),
                                                  transform->Rotation());
  FrameworkUtility::Destroy(copy, lifetime);
}

}  // namespace halvorn
