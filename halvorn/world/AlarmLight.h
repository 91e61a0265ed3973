#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
}

namespace halvorn {

/// Takes light and sight from the level while there is an alert.
class AlarmLight : public Behaviour {
 public:
  float sunlight = 0.48f;            ///< that is left, as a part of the usual
  float sight = 0.76f;               ///< the same
  float fadeIn = 1.5f, fadeOut = 4;  ///< seconds

 protected:
  void Update() override;
  void OnDisable() override { End(); }

 private:
  void Begin();
  void End();

  float amount_ = 0;  ///< 0 to 1
  Ref<Light> sun_;
  float sunIntensity_ = 0;

  TYPE(AlarmLight, Behaviour)
};

}  // namespace halvorn
