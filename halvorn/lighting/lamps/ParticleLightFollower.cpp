/*
 * Places pooled lights on the particles of a system. Refresh picks the particles, adds lights
 * where there are too few, then sets up those in use and switches off the rest; it can run
 * repeatedly in a frame.
 */
#include "halvorn/lighting/lamps/ParticleLightFollower.h"

#include <algorithm>

#include "engine/base/Text.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ParticleLightFollower, FIELDS(rangeScale, intensity, lightColour, colourBlend, shadows),
         NEEDS(ParticleSystem))

void ParticleLightFollower::Awake() { ownSystem_ = GetComponent<ParticleSystem>(); }

void ParticleLightFollower::Refresh() {
  // These pointers are used until the end of Refresh, so the particles must not move in memory
  // before then.
  std::vector<const Particle*> lit;
  for (const Particle& particle : ownSystem_->Particles()) lit.push_back(&particle);
  if (lit.size() > kMostLights) {
    const auto size = [this](const Particle* particle) {
      return ownSystem_->GetCurrentSize(*particle);
    };
    // Only the first eight places need to be in order: of 12 particles, the four smallest are then
    // cut off.
    std::ranges::partial_sort(lit, lit.begin() + kMostLights, std::greater(), size);
    lit.resize(kMostLights);
  }
  while (lights_.size() < lit.size()) {
    const auto made = GameObject::Create(Text("Light ", lights_.size() + 1), transform);
    lights_.push_back(made->AddComponent<Light>());
  }
  const Matrix4x4 toWorld = ownSystem_->SimulationToWorld();
  for (std::size_t i = 0; i < lights_.size(); ++i) {
    Light& light = *lights_[i];
    light.SetEnabled(i < lit.size());
    if (i >= lit.size()) continue;
    light.range = ownSystem_->GetCurrentSize(*lit[i]) * rangeScale;
    light.color = Color::Lerp(lightColour, Color(ownSystem_->GetCurrentColor(*lit[i])),
                              Mathf::Clamp01(colourBlend));
    light.intensity = intensity;
    light.shadows = shadows;
    // Particle positions are in the system's simulation space, which need not be the world's.
    light.transform->SetPosition(toWorld.MultiplyPoint3x4(lit[i]->position));
  }
}

}  // namespace halvorn
