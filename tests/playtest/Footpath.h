#pragma once

#include <vector>

#include "engine/base/Shapes.h"
#include "engine/base/Vector.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Whether the player fits there, above what he steps onto.
bool HasRoomToWalk(Vector3 floor);

/// Whether one could fall there. Those who dash don't stop at once.
bool IsNearEdge(Vector3 place);

/// Whether nothing solid stands before that part of a thing, but the thing itself.
bool IsInSight(Vector3 eye, const Transform& part);

/// A way over solid floors; the only jumps are down.
struct Footpath {
  std::vector<Vector3> places;  ///< a metre apart, the first one ahead
  bool arrives = false;         ///< or it ends where one gets nearest

  static Footpath Find(Vector3 from, Vector3 to, const engine::Bounds& within);
  /// To where one sees that part of a thing from at most so far.
  static Footpath FindView(Vector3 from, const Transform& part, float farthest,
                           const engine::Bounds& within);
};

}  // namespace halvorn
