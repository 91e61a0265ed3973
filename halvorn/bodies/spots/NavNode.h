#pragma once

#include <vector>

#include "halvorn/bodies/spots/SpawnPoints.h"

namespace halvorn {

class InteractableDevice;

/// A point that flying machines steer by. While it is in play, SpatialGridRegistry finds it.
class NavNode : public SpatialGridTag {
 public:
  static constexpr float kCellSize = 10;  ///< metres, of its grid

  std::vector<Ref<NavNode>> links;  ///< where one can fly from here
  Ref<InteractableDevice> device;   ///< that stands here; may be none

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnDrawGizmos() override;  ///< the ways on

 private:
  TYPE(NavNode, SpatialGridTag)
};

}  // namespace halvorn
