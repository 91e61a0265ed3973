#pragma once

#include <functional>
#include <vector>

#include "halvorn/bodies/spots/NavNode.h"

namespace halvorn {

/// A node that a search has come to, and by which way.
struct ChainArcPoint {
  float score = 0;  ///< metres so far and, added up at each node on the way, what lay ahead there
  Ref<NavNode> node;
  const ChainArcPoint* parent = nullptr;  ///< none where the search began
};

/// Ways from node to node along their links.
struct NodePath {
  using Nodes = std::vector<Ref<NavNode>>;

  /// The nearest node in play, nearer than so many metres; `mayReach` can refuse some.
  static Ref<NavNode> Nearest(Vector3 place, float radius,
                              const std::function<bool(const NavNode&)>& mayReach = {});
  /// From one node to another, both included. A search gives up after 1000 points. Is there no
  /// way, it is empty, or with `orNear` leads as near as it can.
  static Nodes Find(Ref<NavNode> from, Ref<NavNode> to, bool orNear = false);
};

}  // namespace halvorn
