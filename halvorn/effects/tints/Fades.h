#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
class MeshRenderer;
class Renderer;
}  // namespace engine

namespace halvorn {

/// Grows out of nothing, and fades when it has grown for a while. Only where there is an
/// EffectCommon, as in the scene `effects`.
class ScaleColourFade : public Behaviour {
 public:
  float colourDelay = 0;      ///< seconds until it fades
  float colourFadeSpeed = 1;  ///< of each colour's way a second
  float scaleSpeed = 1;       ///< of its way to `targetScale` a second
  Vector3 targetScale{1, 1, 1};
  bool playOnEnable = false;  ///< and again whenever it has faded

  void Begin();

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  void StartColourFade() { colourFading_ = true; }

  Ref<MeshRenderer> renderer_;
  int timerId_ = -1;
  bool colourFading_ = false, scaling_ = false;
  Color startColour_, colour_;

  TYPE(ScaleColourFade, Behaviour)
};

/// Lets surfaces and a lamp go out after a while, whenever they appear.
class DelayedFade : public Behaviour {
 public:
  float delay = 1, duration = 0.3f;  ///< seconds
  std::vector<Ref<Renderer>> targetRenderers;
  Ref<Light> fadeLight;

  void Restart();  ///< they shine as before

 protected:
  void OnEnable() override { Restart(); }
  void Update() override;

 private:
  void Apply(float progress);

  std::vector<Ref<Renderer>> fading_;  ///< those that know how to shine
  std::vector<float> shine_;           ///< of each, before
  Color lightStartColour_;
  float elapsed_ = 0;
  bool started_ = false;

  TYPE(DelayedFade, Behaviour)
};

}  // namespace halvorn
