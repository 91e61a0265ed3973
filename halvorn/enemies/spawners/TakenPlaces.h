#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Where machines stand, be it hidden in the floor, and where some are about to appear. Whoever
/// lets one more appear asks, or two would stand in one another.
class TakenPlaces {
 public:
  TakenPlaces();
  bool AreNear(Vector3 spot) const;

 private:
  std::vector<Vector3> places_;
};

}  // namespace halvorn
