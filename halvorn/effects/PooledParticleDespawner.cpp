#include "halvorn/effects/PooledParticleDespawner.h"

#include <algorithm>

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(PooledParticleDespawner)

void PooledParticleDespawner::Awake() { particles_ = GetComponentsInChildren<ParticleSystem>(); }

void PooledParticleDespawner::Update() {
  const auto isAlive = [](const auto& it) { return it && it->IsAlive(false); };
  if (std::ranges::none_of(particles_, isAlive)) ObjectPool::End(gameObject);
}

}  // namespace halvorn
