#pragma once

#include "halvorn/bodies/spots/NodePath.h"

namespace engine {
class LineRenderer;
}  // namespace engine

namespace halvorn {

/// A line that leads the player through the air to what the level is about, from node to node. Its
/// object has the LineRenderer.
class ChainArcLine : public Behaviour {
 public:
  const NodePath::Nodes& Path() const { return path_; }

 protected:
  void Awake() override;
  void Update() override;

 private:
  void FindPath(Vector3 from);

  Ref<LineRenderer> line_;
  NodePath::Nodes path_;
  Vector3 target_;
  Vector3 corner_;  ///< where it first bends
  bool isShown_ = false;
  double nextSearchTime_ = 0;  ///< game time

  TYPE(ChainArcLine, Behaviour)
};

}  // namespace halvorn
