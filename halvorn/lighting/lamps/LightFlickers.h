#pragma once

#include "engine/base/Curve.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class Renderer;
}

namespace halvorn {

/// A light that breathes between two strengths.
class LightFlicker : public Behaviour {
 public:
  float minIntensity = 2, maxIntensity = 5;
  float flickerSpeed = 1;  ///< one breath takes pi seconds at 1

 protected:
  void Awake() override { flickerLight_ = GetComponent<Light>(); }
  void Update() override;

 private:
  Ref<Light> flickerLight_;

  TYPE(LightFlicker, Behaviour)
};

namespace failing {

/// A light with a loose contact: it goes on and off. In data: "FailingLight".
class LightFlicker : public Behaviour {
 public:
  float flickerInterval = 0.05f;  ///< seconds

 protected:
  void OnEnable() override;
  void OnDisable() override { StopCoroutine(flickering_); }

 private:
  Routine FlickerRoutine();

  float flickerTimer_ = 0;
  RoutineHandle flickering_;

  TYPE(LightFlicker, Behaviour)
};

}  // namespace failing

/// Leads a light through colours and strengths, both measured by those it has at first.
class LightGradientAnimator : public Behaviour, public PoolHooks {
 public:
  float duration = 1;     ///< seconds
  float elapsedTime = 0;  ///< of those; it may begin in the middle
  bool playing = true;
  Gradient colourGradient;
  AnimationCurve intensityCurve{{0, 0}, {0.5f, 1}, {1, 0}};
  bool loop = true;
  bool destroyWhenDone = false;  ///< the whole object, even if it loops

  void Restart();

 protected:
  void Awake() override;
  void Start() override { Show(); }
  void Update() override;
  void OnSpawned() override;

 private:
  void Show();

  Ref<Light> light_;
  Color startColour_;
  float startIntensity_ = 0;
  float startTime_ = 0;
  bool playsAtStart_ = true;

  TYPE(LightGradientAnimator, Behaviour)
};

/// A lamp and its glass that run through colours, in rounds of uneven length. The opacity is how
/// bright the lamp is. While the level is after the player, all of them show the alert's colours.
class LightGradientFlicker : public Behaviour {
 public:
  Gradient gradient;
  Ref<Renderer> renderer;
  Ref<Light> light;
  float minCycle = 1, maxCycle = 1;  ///< seconds
  float intensityScale = 1;

 protected:
  void Start() override;
  void Update() override;

 private:
  float elapsed_ = 0, cycleLength_ = 0;
  MaterialPropertyBlock block_;

  TYPE(LightGradientFlicker, Behaviour)
};

}  // namespace halvorn
