/*
 * Trades one vector with a background task: each update waits for the last task, applies its
 * pushes, then fills the vector with the present places and starts the next. Pushes thus come a
 * frame late, and the seeds pair them with the particles that are left.
 */
#include "halvorn/effects/fields/ThreadedTurbulenceForceField.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/fields/LatePushes.h"
#include "halvorn/effects/fields/LatticeNoise.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(ThreadedTurbulenceForceField, FIELDS(strength, scrollSpeed), NEEDS(ParticleSystem))

void ThreadedTurbulenceForceField::Start() {
  auto& chance = Looks::Chance();
  const float x = chance.Range(-32.f, 32.f), y = chance.Range(-32.f, 32.f);
  seedOffset_ = {x, y, chance.Range(-32.f, 32.f)};
}

void ThreadedTurbulenceForceField::Update() {
  const auto system = GetComponent<ParticleSystem>();
  if (!system) return;
  if (worker_.valid()) {
    // Only now may the vectors be touched again. It also empties the future, so after a frame
    // without particles nothing is applied twice.
    worker_.get();  // it had a whole frame; and runs repeat exactly
    const float pace = strength * system->lastStep();
    PushLate(*system, seeds_, [&](std::size_t at) { return pushes_[at] * pace; });
  }
  if (system->particleCount() == 0) return;
  seeds_.clear();
  pushes_.clear();
  for (const Particle& particle : system->Particles()) {
    seeds_.push_back(particle.randomSeed);
    pushes_.push_back(particle.position);
  }
  const Vector3 drift = seedOffset_ * (scrollSpeed * Time::time);
  worker_ = std::async([this, drift] { WorkerPass(drift); });
}

void ThreadedTurbulenceForceField::WorkerPass(Vector3 drift) {
  // One noise serves three axes, each reading it at its own shift along the diagonal.
  const auto noise = [](Vector3 at, float shift) {
    return LatticeNoise::Perlin(at + Vector3::One * shift);
  };
  for (Vector3& it : pushes_) it = {noise(it, drift.x), noise(it, drift.y), noise(it, drift.z)};
}

}  // namespace halvorn
