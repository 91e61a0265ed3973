#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

class InteractableDevice;
class Room;

/// How one flies from where he is to a door of the level: past the halls that stand between, or
/// over them, and round bends instead of corners.
struct WayOutside {
  static constexpr float kBehind = 3;  ///< metres that it goes on behind the door

  /// `ahead` is where he can turn aside.
  static std::vector<Vector3> To(const InteractableDevice& door, Vector3 from, Vector3 ahead);
  /// Out of what he comes from, to where he sees the way turn.
  static Vector3 Ahead(Vector3 from);
  /// Where a way to that door turns towards it.
  static Vector3 Before(const InteractableDevice& door);

  /// What stands right beside him doesn't count.
  static bool IsFree(Vector3 from, Vector3 to);
  static bool IsNear(const Room& room, Vector3 place, float metres);
  /// From there one sees no hall any more, nor how to get back.
  static bool IsLost(Vector3 place);
};

}  // namespace halvorn
