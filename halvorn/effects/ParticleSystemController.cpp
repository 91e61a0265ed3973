/*
 * Collects the particle systems of an effect once, in Awake, and hands each command on to those
 * that still exist; systems added later are not reached. Update asks the same list whether
 * anything lives and raises the event again in each frame until something does, so listeners have
 * to bear repeated calls. The driver feeds real time in through Simulate.
 */
#include "halvorn/effects/ParticleSystemController.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ParticleSystemController, FIELDS(allFinished),
         CALLS(Play, Pause, Stop, Clear, Rewind, SetLooping, SetSimulationSpeed))
DESCRIBE(UnscaledTimeParticleDriver, NEEDS(ParticleSystemController))

void ParticleSystemController::Awake() { systems_ = GetComponentsInChildren<ParticleSystem>(); }

void ParticleSystemController::Update() {
  if (!IsAnyAlive()) allFinished.Invoke();
}

// Each by itself: those below a system are in the list as well.
void ParticleSystemController::Play() {
  for (ParticleSystem& system : Alive(systems_)) system.Play(false);
}
void ParticleSystemController::Pause() {
  for (ParticleSystem& system : Alive(systems_)) system.Pause(false);
}
void ParticleSystemController::Stop() {
  for (ParticleSystem& system : Alive(systems_)) system.Stop(false);
}
void ParticleSystemController::Clear() {
  for (ParticleSystem& system : Alive(systems_)) system.Clear(false);
}
void ParticleSystemController::Rewind() {
  for (ParticleSystem& system : Alive(systems_)) system.time = 0;
}
void ParticleSystemController::SetLooping(bool looping) {
  for (ParticleSystem& system : Alive(systems_)) system.main.loop = looping;
}
void ParticleSystemController::SetSimulationSpeed(float speed) {
  for (ParticleSystem& system : Alive(systems_)) system.main.simulationSpeed = speed;
}
void ParticleSystemController::Simulate(float seconds, bool restart) {
  // If the call went down to children too, a child would move twice: a step of 0.02 s would take
  // it 0.04 s ahead.
  for (ParticleSystem& system : Alive(systems_)) system.Simulate(seconds, false, restart);
}

bool ParticleSystemController::IsAnyAlive() const {
  // An empty list has nothing alive, so without any systems the event comes from the first update
  // on.
  return std::ranges::any_of(systems_, [](const auto& it) { return it && it->IsAlive(); });
}

bool ParticleSystemController::IsPlaying() const {
  // The first system speaks for the whole effect.
  return !systems_.empty() && systems_[0] && systems_[0]->isPlaying();
}

int ParticleSystemController::TotalParticleCount() const {
  int count = 0;
  for (const ParticleSystem& system : Alive(systems_)) count += system.particleCount();
  return count;
}

void UnscaledTimeParticleDriver::Update() {
  // No restart, so that each step adds to the last instead of beginning again from zero.
  if (const auto controller = GetComponent<ParticleSystemController>())
    controller->Simulate(Time::unscaledDeltaTime, false);
}

}  // namespace halvorn
