#pragma once

#include <vector>

#include "engine/base/Matrix4x4.h"
#include "engine/graphics/shapes/recipes/Contour.h"

namespace engine {

struct Triangle {
  Vector3 corners[3];  ///< clockwise, seen from outside
  Vector3 normal;
  bool bevel = false;
  Vector3 beside{};    ///< of treads and risers: where the other ones look to
  bool isRim = false;  ///< of a thin sheet, whose faces look to `beside` and away from it
};

/// The closed surface of a body. Every function here that makes one keeps to that.
using ClosedMesh = std::vector<Triangle>;

/// Leaves out what has no area.
void AddTriangle(ClosedMesh& solid, Vector3 a, Vector3 b, Vector3 c, Vector3 normal, bool bevel);

/// An outline with a thickness, half of it on each side of z = 0.
ClosedMesh Slab(const Contour& shape, float depth, float bevel = 0);

/// A profile of (radius, height), from the bottom up, turned about the y axis, or a part of the
/// way.
ClosedMesh Lathe(const Loop& profile, int sides, float bevel = 0, float from = 0, float to = 360);

/// A section (x to the right, y up) drawn along a path; at the end it is `taper` times as large.
ClosedMesh Sweep(const Loop& section, const std::vector<Vector3>& path, float taper = 1,
                 float bevel = 0);

/// A curve through all points, with so many pieces from one to the next.
std::vector<Vector3> SmoothPath(const std::vector<Vector3>& points, int pieces);

/// Also mirrors, when the matrix does.
void Append(ClosedMesh& to, const ClosedMesh& from, const Matrix4x4& matrix);

}  // namespace engine
