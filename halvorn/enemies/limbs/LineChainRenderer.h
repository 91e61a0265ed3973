#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
}

namespace halvorn {

class CubicTrajectory;

/// Draws a line through a chain of things, or along a limb's curve, and turns each to the next, its
/// back where the chain bends to.
class LineChainRenderer : public Behaviour {
 public:
  std::vector<Ref<Transform>> links;
  Ref<CubicTrajectory> curve;  ///< in their place; may be none
  Ref<LineRenderer> line;      ///< may be none: then it only turns them
  bool drawing = true;
  bool orientLinks = true;    ///< each link looks at the next one
  bool flipLast = true;       ///< the last one looks on; otherwise somebody else turns it
  bool stretchLinks = false;  ///< each reaches to the next one as it did at first

  Ref<Transform> LastLink() const { return links.empty() ? nullptr : links.back(); }

  /// Each frame, too; whoever moves them in steps turns them there, or they would jerk.
  void OrientLinks();

 protected:
  void Awake() override;
  void LateUpdate() override;

 private:
  void Stretch(Vector3 (*placeOf)(const Transform&));
  Quaternion Rolled(Quaternion now, Quaternion goal, float seconds) const;

  bool isOriented_ = false;
  double orientedAt_ = 0;  ///< in a step or in a frame: together they take no more time
  std::vector<Vector3> positions_;
  std::vector<float> lengths_;  ///< metres from each link to the next one at first

  TYPE(LineChainRenderer, Behaviour)
};

}  // namespace halvorn
