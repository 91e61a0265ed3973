#pragma once

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

/// A flash at a muzzle or where something hit: its light and its renderer, either of which may be
/// missing, flare up when they are told to and fade by themselves.
class LightFlashPulse : public Behaviour {
 public:
  float fadeSpeed = 0.075f;  ///< of a flash of 0.5, in 1/60 s
  bool holdFlash = false;    ///< at its full strength until this ends

  float FadeSpeed() const { return fadeSpeed; }
  void SetFadeSpeed(float speed) { fadeSpeed = speed; }
  void SetHoldFlash(bool hold) { holdFlash = hold; }

  void Flash();
  void FlashRolled();  ///< turned about its own z, so that no two look alike
  void FlashLightOnly();

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  void ShowRenderer(bool shown);

  Color tint_{1, 1, 1, 0};  ///< the alpha is how much of the flash is left, from 0.5 on
  Ref<Light> flashLight_;
  float baseIntensity_ = 0;
  Ref<Renderer> flashRenderer_;
  Ref<Material> flashMaterial_;

  TYPE(LightFlashPulse, Behaviour)
};

}  // namespace halvorn
