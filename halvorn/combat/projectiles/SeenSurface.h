#pragma once

#include "engine/base/Shapes.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class Collider;
}

namespace halvorn {

/// A place on what one sees of a thing. Many are felt as a ball or a box, which lies before that.
struct SeenSurface {
  Vector3 point, normal;
  Ref<Transform> on;  ///< the part that is there; none where one sees past the thing

  explicit operator bool() const { return bool(on); }

  /// Whether it is felt where it is seen: walls are, and so is what nobody sees.
  static bool IsFelt(const Collider& collider);
  /// What is seen where somebody has touched it on his way.
  static SeenSurface At(const Collider& touched, Vector3 point, Vector3 normal, Vector3 way);
};

/// What one sees of a thing and of what is below it, as far as it reaches into a box. Light, ink
/// and signs, which throw no shadow, are nothing.
class SeenShape {
 public:
  SeenShape(const GameObject& thing, const Bounds& around);
  /// What one meets first along a way within the box.
  SeenSurface Find(Vector3 from, Vector3 way) const;

  struct Triangle {
    Vector3 first, toSecond, toThird;
    Ref<Transform> on;
  };

 private:
  std::vector<Triangle> triangles_;
};

}  // namespace halvorn
