#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Camera;
}

namespace halvorn {

/// Draws the level from above, for the overview: a cut through the player's storey, and what marks
/// things over it.
class MapViewCamera : public SingletonBehaviour<MapViewCamera> {
 public:
  float openHeight = 800;               ///< metres above the player
  float cutHeight = 12;                 ///< metres above him; what is higher isn't drawn
  float zoom = 90;                      ///< metres from the middle to the upper edge
  Ref<Camera> levelCamera, signCamera;  ///< draw into one picture

  void ClearPicked() {}

 protected:
  void Start() override;
  void LateUpdate() override;

 private:
  void CoverLevel();

  bool wasOpen_ = false;

  TYPE(MapViewCamera, SingletonBehaviour<MapViewCamera>)
};

}  // namespace halvorn
