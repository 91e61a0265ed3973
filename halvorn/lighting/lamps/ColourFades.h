#pragma once

#include <string>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class LineRenderer;
class Renderer;
}  // namespace engine

namespace halvorn {

/// A warning that blinks, and beeps, ever faster, and stays lit at the end.
class MaterialFlash : public Behaviour {
 public:
  Color onColour, offColour;
  float period = 3;        ///< seconds of the whole warning
  float steadyTime = 1;    ///< its last seconds, in which it stays lit
  float rateScale = 2;     ///< times as many blinks
  float exponent = 2.3f;   ///< how much faster they get
  float phase = 0.4f;      ///< 0 to 1; how far into them it begins
  std::string soundEvent;  ///< each time it lights up

  float CycleLength() const { return period - steadyTime; }

 protected:
  void OnEnable() override;
  void Update() override;

 private:
  void Show(bool lit);

  float startTime_ = 0;
  Ref<Renderer> renderer_;
  bool lit_ = false;

  TYPE(MaterialFlash, Behaviour)
};

/// Fades a number of the shaders of all that is seen of its object, each time it is enabled.
class PropertyBlockFloatFade : public Behaviour {
 public:
  float delay = 0;  ///< seconds in which it is 0
  PropertyId propertyName;
  float fadeDuration = 1;  ///< seconds
  float fromValue = 0, toValue = 1;
  bool destroyAtEnd = false;  ///< the whole object

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;

 private:
  void Set(float value);

  std::vector<Ref<Renderer>> renderers_;
  float elapsed_ = 0;
  bool fading_ = false;

  TYPE(PropertyBlockFloatFade, Behaviour)
};

/// Leads a colour of its material to another: fast at first, and ever slower.
class MaterialColourFade : public Behaviour, public PoolHooks {
 public:
  PropertyId propertyName = "color";
  Color targetColour;
  float duration = 1, delay = 0;  ///< seconds

 protected:
  void Start() override;
  void OnSpawned() override;
  void Update() override;

 private:
  Color startColour_;
  Ref<Renderer> renderer_;
  float elapsed_ = 0;
  bool waiting_ = true, done_ = false;

  TYPE(MaterialColourFade, Behaviour)
};

/// The same, evenly, each time it is enabled; on a material that has no such colour it removes
/// itself.
class DelayedColourFade : public Behaviour {
 public:
  float delay = 0, duration = 1;  ///< seconds
  PropertyId propertyName = "color";
  Color endColour;

 protected:
  void Start() override;
  void OnEnable() override;
  void Update() override;

 private:
  Ref<Renderer> renderer_;
  Color startColour_;
  float elapsed_ = 0;
  bool done_ = false;

  TYPE(DelayedColourFade, Behaviour)
};

/// Leads lines to other colours, and back to their own.
class GradientLineFade : public Behaviour {
 public:
  std::vector<Ref<LineRenderer>> lines;
  Gradient targetGradient;
  Color targetColour;       ///< of their materials
  float duration = 1;       ///< seconds
  bool shareFirst = false;  ///< all go back to the colours of the first
  PropertyId colourProperty = "color";

  void FadeToTarget() { Begin(true); }
  void FadeBack() { Begin(false); }

 protected:
  void Start() override { Record(); }
  void Update() override;

 private:
  void Record();
  void Begin(bool towardTarget);

  struct Recorded {
    Gradient own, target;  ///< with the same keys
    Color colour;
  };
  std::vector<Recorded> recorded_;  ///< one for each line, or that of the first
  float elapsed_ = 0;
  bool towardTarget_ = false, running_ = false;

  TYPE(GradientLineFade, Behaviour)
};

}  // namespace halvorn
