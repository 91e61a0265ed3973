#pragma once

#include <vector>

#include "engine/graphics/Light.h"
#include "halvorn/Engine.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// Gives each of its particles a light, up to as many as a picture can spare: the largest ones.
class ParticleLightFollower : public Behaviour {
 public:
  static constexpr int kMostLights = 8;

  float rangeScale = 2;  ///< metres that a light reaches for each metre of its particle
  float intensity = 8;
  Color lightColour = Color::White;
  float colourBlend = 1;  ///< 0 for that colour, 1 for the particle's
  LightShadows shadows = LightShadows::None;

  /// Brings the lights to their particles; each frame, and by whoever has moved these.
  void Refresh();

 protected:
  void Awake() override;
  void LateUpdate() override { Refresh(); }

 private:
  Ref<ParticleSystem> ownSystem_;
  std::vector<Ref<Light>> lights_;  ///< kept for later particles; those too many are off

  TYPE(ParticleLightFollower, Behaviour)
};

}  // namespace halvorn
