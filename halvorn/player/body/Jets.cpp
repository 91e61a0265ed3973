/*
 * Switches a group of particle systems on and off together by their emission rates, and lets them
 * puff once on demand.
 */
#include "halvorn/player/body/Jets.h"

#include <utility>

#include "engine/particles/ParticleSystem.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

void Jets::FindBelow(GameObject& root) {
  root.SetActive(true);
  for (const auto& particles : root.GetComponentsInChildren<ParticleSystem>()) {
    // The rate has to be read before it is set to 0, or SetOn would bring back 0.
    jets_.push_back({particles, SceneObjectUtility::GetEmissionRate(particles)});
    SceneObjectUtility::SetEmissionRate(particles, 0);
  }
}

void Jets::SetOn(bool on) {
  if (std::exchange(on_, on) == on) return;
  for (const Jet& jet : jets_)
    SceneObjectUtility::SetEmissionRate(jet.particles, on ? jet.rate : 0);
}

void Jets::Burst() {
  for (const Jet& jet : jets_)
    if (jet.particles) jet.particles->Emit(10);
}

}  // namespace halvorn
