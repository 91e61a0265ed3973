#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioSource;
class SphereCollider;
}  // namespace engine

namespace halvorn {

/// Begins softly: the sound of its object swells to its own volume.
class AudioFadeInEffect : public Behaviour {
 public:
  float delay = 0;                 ///< seconds
  float fadeDuration = 0.3f;       ///< seconds
  Ref<GameObject> particlePrefab;  ///< appears with it; may be none
  Ref<SphereCollider> area;        ///< below it; stays half as large as it; may be none

 protected:
  void OnEnable() override;
  void Update() override;

 private:
  Ref<AudioSource> source_;
  float targetVolume_ = -1;  ///< below 0 before the first time
  float elapsed_ = 0;

  TYPE(AudioFadeInEffect, Behaviour)
};

}  // namespace halvorn
