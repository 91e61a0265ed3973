#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class NavNode;

/// Steers a flying machine from node to node.
class FlyingAgent : public Behaviour {
 public:
  float maxSpeed = 10;             ///< metres per second
  std::vector<Ref<NavNode>> path;  ///< where it is going, the next node first
  bool retargetRequested = false;

  /// Looks for its way anew.
  void ForceRetarget() { retargetRequested = true; }
  Ref<NavNode> FirstTarget() const { return path.empty() ? nullptr : path.front(); }
  /// Has it reached its next node, it goes on to the one after it.
  void PruneMembers();

 private:
  TYPE(FlyingAgent, Behaviour)
};

}  // namespace halvorn
