#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
}

namespace halvorn {

/// The line that a fast shot draws behind it: its trail. It is also seen when the shot hits at
/// once.
class ShotLine : public Behaviour {
 public:
  float time = 0.06f;  ///< seconds by which its end lags behind
  float stay = 0;      ///< seconds that it hangs there whole instead, and thins out

 protected:
  void Awake() override;
  void OnEnable() override;
  void LateUpdate() override;

 private:
  void Draw();

  Ref<LineRenderer> line_;
  float startWidth_ = 0, endWidth_ = 0;
  Vector3 end_;
  float age_ = 0;  ///< seconds

  TYPE(ShotLine, Behaviour)
};

}  // namespace halvorn
