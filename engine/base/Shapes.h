#pragma once

#include "engine/base/Vector.h"

namespace engine {

struct Ray {
  Vector3 origin;
  Vector3 direction = Vector3::Forward;  ///< of length 1

  Ray() = default;
  Ray(Vector3 origin, Vector3 direction) : origin(origin), direction(direction.Normalized()) {}
  constexpr Vector3 GetPoint(float distance) const { return origin + direction * distance; }
};

/// All points with Dot(normal, point) + distance = 0.
struct Plane {
  Vector3 normal = Vector3::Up;  ///< of length 1
  float distance = 0;

  Plane() = default;
  Plane(Vector3 normal, float distance) : normal(normal.Normalized()), distance(distance) {}
  Plane(Vector3 normal, Vector3 point)
      : normal(normal.Normalized()), distance(-Vector3::Dot(this->normal, point)) {}
  /// Seen from the front the three points go round clockwise.
  Plane(Vector3 a, Vector3 b, Vector3 c) : Plane(Vector3::Cross(b - a, c - a), a) {}

  constexpr float GetDistanceToPoint(Vector3 point) const {  ///< negative behind
    return Vector3::Dot(normal, point) + distance;
  }
  /// Whether the ray hits, from either side. `enter` is how far along it; negative when the plane
  /// lies behind the ray, 0 when they are parallel.
  bool Raycast(const Ray& ray, float& enter) const {
    const float approach = -Vector3::Dot(ray.direction, normal);
    enter = Mathf::Abs(approach) < 1e-6f ? 0 : GetDistanceToPoint(ray.origin) / approach;
    return enter > 0;
  }
};

/// A box along the axes.
struct Bounds {
  Vector3 center;
  Vector3 extents;  ///< half the size

  constexpr Bounds() = default;
  constexpr Bounds(Vector3 center, Vector3 size) : center(center), extents(size * 0.5f) {}
  static constexpr Bounds MinMax(Vector3 min, Vector3 max) {
    return {(min + max) * 0.5f, max - min};
  }

  constexpr Vector3 Min() const { return center - extents; }
  constexpr Vector3 Max() const { return center + extents; }
  constexpr Vector3 Size() const { return extents * 2; }
  /// One of eight: bits 0 to 2 of the number stand for its far sides along x, y and z.
  constexpr Vector3 Corner(int number) const {
    return center + Vector3::Scale(extents, {number & 1 ? 1.f : -1.f, number & 2 ? 1.f : -1.f,
                                             number & 4 ? 1.f : -1.f});
  }
  constexpr void SetSize(Vector3 size) { extents = size * 0.5f; }
  constexpr void SetMinMax(Vector3 min, Vector3 max) { *this = MinMax(min, max); }

  constexpr void Encapsulate(Vector3 point) {
    SetMinMax(Vector3::Min(Min(), point), Vector3::Max(Max(), point));
  }
  constexpr void Encapsulate(const Bounds& other) {
    SetMinMax(Vector3::Min(Min(), other.Min()), Vector3::Max(Max(), other.Max()));
  }
  constexpr void Expand(Vector3 size) { extents += size * 0.5f; }
  constexpr void Expand(float size) { Expand(Vector3(size, size, size)); }

  constexpr bool Contains(Vector3 point) const {
    const Vector3 way = point - center;
    return Mathf::Abs(way.x) <= extents.x && Mathf::Abs(way.y) <= extents.y &&
           Mathf::Abs(way.z) <= extents.z;
  }
  constexpr bool Intersects(const Bounds& other) const {  ///< touching counts
    return Bounds(center, (extents + other.extents) * 2).Contains(other.center);
  }
  constexpr Vector3 ClosestPoint(Vector3 point) const {
    return Vector3::Min(Vector3::Max(point, Min()), Max());
  }
  /// `distance` is where the ray enters; negative when it starts inside.
  bool IntersectRay(const Ray& ray, float& distance) const;
  bool IntersectRay(const Ray& ray) const {
    float distance;
    return IntersectRay(ray, distance);
  }

  constexpr bool operator==(const Bounds&) const = default;
};

struct Rect {
  float x = 0, y = 0, width = 0, height = 0;

  constexpr Rect() = default;
  constexpr Rect(float x, float y, float width, float height)
      : x(x), y(y), width(width), height(height) {}
  constexpr Rect(Vector2 position, Vector2 size) : Rect(position.x, position.y, size.x, size.y) {}
  static constexpr Rect MinMax(Vector2 min, Vector2 max) { return {min, max - min}; }

  constexpr Vector2 Min() const { return {x, y}; }
  constexpr Vector2 Max() const { return {x + width, y + height}; }
  constexpr Vector2 Size() const { return {width, height}; }
  constexpr Vector2 Center() const { return {x + width / 2, y + height / 2}; }

  constexpr bool Contains(Vector2 p) const {  ///< lower edges belong to it, upper ones don't
    return p.x >= x && p.x < x + width && p.y >= y && p.y < y + height;
  }
  constexpr bool Overlaps(const Rect& other) const {  ///< touching doesn't count
    return other.x < x + width && x < other.x + other.width && other.y < y + height &&
           y < other.y + other.height;
  }

  constexpr bool operator==(const Rect&) const = default;
};

}  // namespace engine
