#pragma once

#include "engine/base/Curve.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class SpriteRenderer;
}

namespace halvorn {

/// A ring that grows to how far a noise is heard, pales and is gone. It hides while time stands
/// still, as does the next one.
class NoiseRingPulse : public Behaviour {
 public:
  Ref<SpriteRenderer> sprite;
  float fadeDuration = 0.5f;                                ///< seconds
  float growSpeed = 100;                                    ///< metres a second
  AnimationCurve alphaCurve = AnimationCurve::Constant(1);  ///< over its growth, 0 to 1

  /// How far it reaches. With the curve it pales as it grows.
  void SetAmount(float radius, bool useCurve);
  void SetAlpha(float alpha);

 protected:
  void Start() override;
  void Update() override;

 private:
  Color startColor_;
  float endFactor_ = 1;
  float maxScale_ = 0, fadeElapsed_ = 0;
  bool useCurve_ = false;

  TYPE(NoiseRingPulse, Behaviour)
};

/// Shows round the player how far his shots are heard.
class NoiseRingIndicator : public SingletonBehaviour<NoiseRingIndicator> {
 public:
  Ref<GameObject> ringPrefab;  ///< has a SpriteRenderer, 1 m from its middle to its edge
  Ref<Transform> anchor;       ///< it hangs there; none for here
  float fadeInSpeed = 10;      ///< of its opacity, per second
  float holdTime = 0.4f, fadeTime = 0.3f;  ///< seconds

  void Show(float radius);

 protected:
  void Start() override;
  void Update() override;
  void LateUpdate() override;
  void OnDestroy() override;

 private:
  Ref<SpriteRenderer> ring_;
  float showUntil_ = 0, fadeEnd_ = 0;  ///< game time

  TYPE(NoiseRingIndicator, SingletonBehaviour<NoiseRingIndicator>)
};

}  // namespace halvorn
