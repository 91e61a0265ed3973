#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Environment;
}

namespace halvorn {

/// A stream of light that carries whoever leaves the base to the way into the level. There he is
/// back in play.
class WayIn : public Behaviour {
 public:
  Ref<GameObject> signPrefab;  ///< shows the way; one every few metres
  float signDistance = 7;      ///< metres
  float speed = 22;            ///< metres per second
  Ref<Environment> clearAir;   ///< while he is outside, so that he sees where he goes

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Begin();
  void End();
  void ShowSigns(Vector3 from);

  bool carrying_ = false;
  float stuckTime_ = 0;       ///< seconds; a door may take a moment to open
  std::vector<Vector3> way_;  ///< what is left of it
  std::vector<Ref<GameObject>> signs_;
  Ref<Environment> levelAir_;

  TYPE(WayIn, Behaviour)
};

}  // namespace halvorn
