#pragma once

#include <span>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
}

namespace halvorn {

/// Draws lines over the picture of its camera, each for one frame. Points are parts of the picture,
/// from the lower left.
class ScreenLineDrawer : public Behaviour {
 public:
  void AddLine(Vector2 from, Vector2 to, Color colour);
  void AddThickLine(Vector2 from, Vector2 to, Color colour);  ///< as thick as the player wants
  /// Both lines at a right angle, joined.
  void AddCorner(Vector2 from, Vector2 corner, Vector2 to, Color colour, bool isThick);

 protected:
  void Start() override;
  void OnPostRender() override;

 private:
  /// What has one colour is drawn at once.
  struct Batch {
    Color colour;
    std::vector<Vector2> points;  ///< four for each line
  };
  void Add(std::span<const Vector2> points, Color colour, bool isThick);

  std::vector<Batch> batches_;
  int frame_ = 0;  ///< that they belong to
  Ref<Material> material_;

  TYPE(ScreenLineDrawer, Behaviour)
};

}  // namespace halvorn
