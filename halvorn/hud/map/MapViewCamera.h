#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Draws the level from above, for the overview.
class MapViewCamera : public SingletonBehaviour<MapViewCamera> {
 public:
  void ClearPicked() {}

  TYPE(MapViewCamera, SingletonBehaviour<MapViewCamera>)
};

}  // namespace halvorn
