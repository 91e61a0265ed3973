#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
}

namespace halvorn {

/// Fades the light of its object, each time it is enabled.
class LightIntensityFade : public Behaviour {
 public:
  float fadeDuration = 1;        ///< seconds
  float startDelay = 0;          ///< seconds in which the light is off
  float targetIntensity = 0;     ///< from the one that the light has at first
  bool destroyWhenDone = false;  ///< the whole object

  /// Begins anew from a share of its light, until it is enabled again.
  void Restart(float share);

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;

 private:
  Ref<Light> light_;
  float ownIntensity_ = 0, startIntensity_ = 0;
  float elapsed_ = 0;
  float delayLeft_ = 0;

  TYPE(LightIntensityFade, Behaviour)
};

/// Lets the light of its object swell when this is switched on, and die away when it is switched
/// off.
class LightDimmer : public Behaviour {
 public:
  float intensity = 1;  ///< of the light while this is on
  float duration = 1;   ///< seconds from none to all

 protected:
  void OnEnable() override { StartCoroutine(Turn()); }
  void OnDisable() override;

 private:
  Routine Turn();

  TYPE(LightDimmer, Behaviour)
};

}  // namespace halvorn
