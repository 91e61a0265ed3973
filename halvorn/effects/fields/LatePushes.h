#pragma once

#include <cstdint>
#include <span>

#include "engine/particles/ParticleSystem.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Pushes particles that were looked at some frames ago, when they had these seeds. `velocity`
/// gives what is added, by the place in that list.
template <class Velocity>
void PushLate(ParticleSystem& system, std::span<const std::uint32_t> seeds, Velocity velocity) {
  // The dead are closed up, the newborn stand at the end: both lists are in the same order.
  std::size_t at = 0;
  for (Particle& particle : system.Edit()) {
    while (at < seeds.size() && seeds[at] != particle.randomSeed) ++at;
    if (at == seeds.size()) return;
    particle.velocity += velocity(at++);
  }
}

}  // namespace halvorn
