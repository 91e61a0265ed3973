#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Grows or shrinks its object to a size, and is gone then.
class ScaleDownAndDestroy : public Behaviour {
 public:
  Vector3 targetScale;
  float duration = 1;            ///< seconds
  bool playOnEnable = false;     ///< begins by itself
  bool scaleFromTarget = false;  ///< the other way round: from that size to the one it has
  bool destroyObject = false;    ///< or else only this component
  Vector3 startScale;            ///< set by an EffectRelay; zero for the size it has

  void Begin();

 protected:
  void OnEnable() override;
  void Update() override;

 private:
  bool running_ = false;
  float elapsed_ = 0;

  TYPE(ScaleDownAndDestroy, Behaviour)
};

/// Ends an effect that others only know as one thing: what it begins with has its size from here,
/// and Trigger lets the rest shrink.
class EffectRelay : public Behaviour {
 public:
  Ref<ScaleDownAndDestroy> scaleTarget;   ///< begins with startSize
  Ref<ScaleDownAndDestroy> shrinkTarget;  ///< shrinks with Trigger
  float startSize = 1;

  void ApplyStartScale();
  void Trigger();

 protected:
  void Start() override { ApplyStartScale(); }

  TYPE(EffectRelay, Behaviour)
};

}  // namespace halvorn
