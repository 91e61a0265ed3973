#pragma once

#include <array>
#include <map>
#include <utility>
#include <vector>

#include "engine/base/Shapes.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A way on foot to somebody: round walls and pits, over stairs, and down from edges to where he
/// is. It is looked for on a grid over the floors, a few places at a time; most ways take a
/// hundred.
class GroundPath {
 public:
  static constexpr Bounds kEverywhere{Vector3::Zero, Vector3::One* Mathf::kInfinity};

  GroundPath(Vector3 from, Vector3 to, const Bounds& within = kEverywhere);  ///< both on the floor

  /// Looks about from so many places more. False once it has come there, or knows all there is.
  bool Search(int places);
  /// A step apart, without the first; where there is no way, as near to him as one gets.
  std::vector<Vector3> Places() const;

 private:
  struct Place {
    Vector3 floor;
    int x = 0, z = 0;      ///< steps from the start
    bool isFree = false;   ///< one fits there
    bool isTight = false;  ///< but hardly
    bool isDone = false;   ///< what is around it is known
    int from = -1;         ///< the place before it
    float walked = 0;      ///< metres, and what is as bad
  };

  std::array<int, 8> WaysOn(Place here);
  int PlaceBeside(const Place& from, int x, int z);
  bool CanStep(const Place& from, const Place& to) const;
  float Left(int place) const;
  bool GoesDown();

  Vector3 to_;
  Bounds within_;
  std::vector<Place> places_;
  std::map<std::pair<int, int>, std::vector<int>> columns_;  ///< places one above the other
  std::vector<std::pair<float, int>> open_;                  ///< a heap; the most promising on top
  int nearest_ = 0;
  bool goesDown_ = false;  ///< it drops to wherever there is ground
};

}  // namespace halvorn
