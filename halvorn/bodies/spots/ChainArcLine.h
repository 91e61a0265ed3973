#pragma once

#include <unordered_set>

#include "halvorn/bodies/spots/NodePath.h"

namespace engine {
class LineRenderer;
class PostProcessVolume;
}  // namespace engine

namespace halvorn {

class InteractableDevice;
class StunnableBody;

/// A line that leads the player to what the level is about, and then to the machines that are left:
/// from node to node out of his room, and on from door to door. Its object has the LineRenderer.
class ChainArcLine : public Behaviour {
 public:
  const NodePath::Nodes& Path() const { return path_; }

 protected:
  void Awake() override;
  void LateUpdate() override;

 private:
  bool FindTarget(Vector3 from);
  void FindPath(Vector3 from);
  std::vector<Vector3> PlacesAhead() const;
  void AddNodes(std::vector<Vector3>& points);
  void LeadPast(std::vector<Vector3>& points, bool searches);

  Ref<LineRenderer> line_;
  Ref<PostProcessVolume> volume_;               ///< with which it comes and goes; may be none
  NodePath::Nodes path_;                        ///< to the next door
  std::vector<Ref<InteractableDevice>> doors_;  ///< on the way, the next one first
  Ref<StunnableBody> machine_;                  ///< leads to it until it falls
  Ref<Transform> goal_;
  Vector3 target_;                           ///< a point of it that he can see
  std::unordered_set<Ref<NavNode>> passed_;  ///< on his way to that door; he needn't go back
  std::vector<Vector3> past_;                ///< leads past what stands before him
  Vector3 corner_;                           ///< where it first bends
  float lift_ = 0;                           ///< metres that it begins higher, above steps
  bool isShown_ = false;
  double nextSearchTime_ = 0;  ///< game time

  TYPE(ChainArcLine, Behaviour)
};

}  // namespace halvorn
