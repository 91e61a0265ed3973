#include "halvorn/effects/PooledParticleDespawner.h"

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(PooledParticleDespawner)

void PooledParticleDespawner::Awake() { particles_ = GetComponent<ParticleSystem>(); }

void PooledParticleDespawner::Update() {
  if (!particles_->IsAlive()) ObjectPool::DespawnObject(gameObject);
}

}  // namespace halvorn
