/*
 * Gathers the particle systems in Awake and asks them in each update, handing the object to
 * ObjectPool once none lives. A check registered at start reports objects on which there is
 * nothing to wait for.
 */
#include "halvorn/effects/PooledParticleDespawner.h"

#include <algorithm>

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(PooledParticleDespawner)

static std::string WhyGoneAtOnce(const Component& component) {
  const auto* despawner = dynamic_cast<const PooledParticleDespawner*>(&component);
  if (!despawner || despawner->GetComponentInChildren<ParticleSystem>(true)) return {};
  return "PooledParticleDespawner ends its object at once: no ParticleSystem is on it or below";
}
AT_START(AlsoCheck(&WhyGoneAtOnce));

void PooledParticleDespawner::Awake() { particles_ = GetComponentsInChildren<ParticleSystem>(); }

void PooledParticleDespawner::Update() {
  // Each is asked without its children, which have their own entries; destroyed ones count as
  // gone.
  const auto isAlive = [](const auto& it) { return it && it->IsAlive(false); };
  if (std::ranges::none_of(particles_, isAlive)) ObjectPool::End(gameObject);
}

}  // namespace halvorn
