/*
 * Finds where a ray enters a box by narrowing its stretch to what lies between the two faces on
 * each axis.
 */
#include "engine/base/Shapes.h"

namespace engine {

bool Bounds::IntersectRay(const Ray& ray, float& distance) const {
  float enter = -Mathf::kInfinity, leave = Mathf::kInfinity;
  auto cut = [&](float start, float speed, float low, float high) {
    // A ray parallel to these faces would divide by zero; it passes only if it starts between
    // them.
    if (speed == 0) return low <= start && start <= high;
    const float a = (low - start) / speed, b = (high - start) / speed;
    enter = Mathf::Max(enter, Mathf::Min(a, b));
    leave = Mathf::Min(leave, Mathf::Max(a, b));
    return true;
  };
  const Vector3 min = Min(), max = Max();
  // A negative `leave` puts the whole box behind the ray.
  const bool meets = cut(ray.origin.x, ray.direction.x, min.x, max.x) &&
                     cut(ray.origin.y, ray.direction.y, min.y, max.y) &&
                     cut(ray.origin.z, ray.direction.z, min.z, max.z) && enter <= leave &&
                     leave >= 0;
  distance = meets ? enter : 0;
  return meets;
}

}  // namespace engine
