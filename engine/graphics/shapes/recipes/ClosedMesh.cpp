/*
 * Builds solids as lists of flat triangles: Slab gives an outline depth, Lathe turns a profile
 * round the y axis, and Sweep moves a section along a path, which SmoothPath can round off first.
 * Their faces go through AddTriangle, which also notes whether a face belongs to a bevel. Slab
 * takes its bevels from MakeBevel, the other two from CutCorners. Append then puts one solid into
 * another under a matrix.
 */
#include "engine/graphics/shapes/recipes/ClosedMesh.h"

#include <algorithm>
#include <stdexcept>

namespace engine {

// A triangle with two equal corners has no area and is left out, so callers may pass quads that
// shrink to a triangle at one end.
void AddTriangle(ClosedMesh& solid, Vector3 a, Vector3 b, Vector3 c, Vector3 normal, bool bevel) {
  const ExactlyEqual equal;
  if (!equal(a, b) && !equal(b, c) && !equal(c, a)) solid.push_back({{a, b, c}, normal, bevel});
}

namespace {

// The lower limit keeps a zero vector zero instead of dividing by zero.
Vector3 Unit(Vector3 vector) { return vector / Mathf::Max(vector.Magnitude(), 1e-20f); }

void AddFace(ClosedMesh& solid, Vector3 a, Vector3 b, Vector3 c, bool bevel) {
  AddTriangle(solid, a, b, c, Unit(Vector3::Cross(b - a, c - a)), bevel);
}

void AddQuad(ClosedMesh& solid, Vector3 a, Vector3 b, Vector3 c, Vector3 d, bool bevel = false) {
  // The diagonals give both halves one normal, even if the quad is slightly bent or one of its
  // sides has shrunk to a point.
  const Vector3 normal = Unit(Vector3::Cross(c - a, d - b));
  AddTriangle(solid, a, b, c, normal, bevel);
  AddTriangle(solid, a, c, d, normal, bevel);
}

/// A line whose sharp corners are cut off; a piece runs from its point to the next one's. The ends
/// of an open line stay.
struct Piece {
  Vector2 point;
  bool bevel;
};
std::vector<Piece> CutCorners(const Loop& loop, float width, bool open) {
  std::vector<Piece> pieces;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const Vector2 before = loop[i] - loop[(i + loop.size() - 1) % loop.size()];
    const Vector2 after = loop[(i + 1) % loop.size()] - loop[i];
    const bool isEnd = open && (i == 0 || i + 1 == loop.size());
    if (width <= 0 || isEnd || !IsSharp(before, after)) {
      pieces.push_back({loop[i], false});
      continue;
    }
    const float turn = Vector2::Angle(before, after) * Mathf::kDeg2Rad;
    // At a right angle tan(45°) is 1, so a width of 0.1 cuts 0.1 off both sides. The limit of 0.45
    // below keeps two cuts on one side from meeting: a side 0.2 long loses at most 0.09 at each
    // end.
    const float reach = width * std::tan(turn / 2);
    pieces.push_back(
        {loop[i] - before.Normalized() * Mathf::Min(reach, before.Magnitude() * 0.45f), true});
    pieces.push_back(
        {loop[i] + after.Normalized() * Mathf::Min(reach, after.Magnitude() * 0.45f), false});
  }
  return pieces;
}

}  // namespace

ClosedMesh Slab(const Contour& shape, float depth, float bevel) {
  if (depth <= bevel * 2) throw std::invalid_argument("the bevel is as deep as the part");
  const float front = -depth / 2, back = depth / 2;
  const auto at = [](Vector2 point, float z) { return Vector3(point, z); };

  ClosedMesh solid;
  Contour face;
  // Outlines run counter-clockwise and holes clockwise: an edge towards +x gets a wall that faces
  // -y, which is outside at the bottom of an outline.
  for (const Loop& loop : shape) {
    if (bevel <= 0) {
      for (std::size_t i = 0; i < loop.size(); ++i) {
        const Vector2 start = loop[i], end = loop[(i + 1) % loop.size()];
        AddQuad(solid, at(start, front), at(end, front), at(end, back), at(start, back));
      }
      face.push_back(loop);
      continue;
    }
    const Bevel cut = MakeBevel(loop, bevel);
    const float nearBevel = front + bevel, farBevel = back - bevel;
    for (std::size_t i = 0; i < cut.sides.size(); ++i) {
      const auto& [start, end, cutBefore] = cut.sides[i];
      const Vector2 from = cut.inner[i], to = cut.inner[(i + 1) % cut.inner.size()];
      AddQuad(solid, at(from, front), at(to, front), at(end, nearBevel), at(start, nearBevel),
              true);
      AddQuad(solid, at(start, nearBevel), at(end, nearBevel), at(end, farBevel),
              at(start, farBevel));
      AddQuad(solid, at(start, farBevel), at(end, farBevel), at(to, back), at(from, back), true);
      // Where the corner itself is cut, a gap is left between the last side's end and this start.
      // A triangle, a quad and a triangle close it from front to back.
      if (!cutBefore) continue;
      const Vector2 last = cut.sides[(i + cut.sides.size() - 1) % cut.sides.size()].end;
      AddFace(solid, at(from, front), at(start, nearBevel), at(last, nearBevel), true);
      AddQuad(solid, at(last, nearBevel), at(start, nearBevel), at(start, farBevel),
              at(last, farBevel), true);
      AddFace(solid, at(last, farBevel), at(start, farBevel), at(from, back), true);
    }
    face.push_back(cut.inner);
  }
  const std::vector<Vector2> fill = Fill(face);
  // Holes count as negative: an outline of 4 with a hole of 1 leaves 3. If the triangles cover
  // only 2.9, the difference of 0.1 is above 0.029 and the shape is refused.
  float area = 0, filled = 0;
  for (const Loop& loop : face) area += SignedArea(loop);
  for (std::size_t i = 0; i < fill.size(); i += 3) {
    const Vector2 a = fill[i], b = fill[i + 1], c = fill[i + 2];
    filled += SignedArea({a, b, c});
    AddTriangle(solid, at(a, front), at(c, front), at(b, front), Vector3::Back, false);
    AddTriangle(solid, at(a, back), at(b, back), at(c, back), Vector3::Forward, false);
  }
  // Where the bevel of a hole meets that of an edge, the hole would be shut.
  constexpr float kSlip = 0.01f;
  if (bevel > 0 && Mathf::Abs(filled - area) > kSlip * filled)
    throw std::invalid_argument("the bevel is too wide for its hole");
  return solid;
}

ClosedMesh Lathe(const Loop& profile, int sides, float bevel, float from, float to) {
  if (profile.size() < 2) throw std::invalid_argument("a lathe needs two points or more");
  Loop loop = profile;  // from axis to axis, or round the section of a ring
  const bool isRing = loop.front() == loop.back();
  // Ends away from the axis are joined to it, which makes the flat caps. A ring closes upon itself
  // and needs none.
  if (!isRing && loop.front().x > 0) loop.insert(loop.begin(), {0, loop.front().y});
  if (!isRing && loop.back().x > 0) loop.push_back({0, loop.back().y});
  if (SignedArea(loop) < 0) std::ranges::reverse(loop);  // or it would be inside out
  const std::vector<Piece> pieces = CutCorners(loop, bevel, true);

  const bool isWhole = to - from >= 360;
  // Keeps the sides about as wide as on a whole turn: 10 sides over 90 degrees give 2.5, rounded
  // up to 3.
  if (!isWhole) sides = Mathf::Max(static_cast<int>(std::ceil(sides * (to - from) / 360)), 1);
  // On a whole turn the half step puts the middle of a flat side on the x axis when sides is even,
  // and the remainder makes the last side end on the very points where the first began.
  const auto at = [&](Vector2 point, int side) {
    const float angle =
        isWhole ? (side % sides + 0.5f) * 2 * Mathf::kPi / sides
                : Mathf::Lerp(from, to, static_cast<float>(side) / sides) * Mathf::kDeg2Rad;
    return Vector3(std::cos(angle) * point.x, point.y, std::sin(angle) * point.x);
  };
  ClosedMesh solid;
  for (std::size_t i = 0; i + 1 < pieces.size(); ++i)
    for (int side = 0; side < sides; ++side)
      AddQuad(solid, at(pieces[i].point, side), at(pieces[i + 1].point, side),
              at(pieces[i + 1].point, side + 1), at(pieces[i].point, side + 1), pieces[i].bevel);
  if (isWhole) return solid;
  Loop section;
  for (const Piece& piece : pieces)
    if (section.empty() || !(section.back() == piece.point)) section.push_back(piece.point);
  // A ring's last point repeats its first, which the filling mustn't get twice.
  if (section.front() == section.back()) section.pop_back();
  const std::vector<Vector2> fill = Fill({section});
  for (std::size_t i = 0; i < fill.size(); i += 3) {
    // The two cut faces look away from each other, hence the opposite order of corners.
    AddFace(solid, at(fill[i], 0), at(fill[i + 2], 0), at(fill[i + 1], 0), false);
    AddFace(solid, at(fill[i], sides), at(fill[i + 1], sides), at(fill[i + 2], sides), false);
  }
  return solid;
}

ClosedMesh Sweep(const Loop& section, const std::vector<Vector3>& path, float taper, float bevel) {
  if (path.size() < 2) throw std::invalid_argument("a path needs two points or more");
  const std::vector<Piece> pieces = CutCorners(section, bevel, false);
  const std::size_t last = path.size() - 1;

  std::vector<std::vector<Vector3>> rings;
  Vector3 forward = (path[1] - path[0]).Normalized();
  Quaternion turn = Quaternion::LookRotation(forward);
  for (std::size_t i = 0; i <= last; ++i) {
    // The mean of the ways in and out, so that a ring halves the bend. At either end one of the
    // two is zero and the other decides.
    const Vector3 way = ((path[i] - path[i > 0 ? i - 1 : 0]).Normalized() +
                         (path[Mathf::Min(i + 1, last)] - path[i]).Normalized())
                            .Normalized();
    // Turning on from the previous ring by the shortest way keeps the section from spinning about
    // the path.
    turn = Quaternion::FromToRotation(forward, way) * turn;
    forward = way;
    // Goes by the number of points, not by length: a taper of 0.5 over 3 points gives 1, 0.75 and
    // 0.5.
    const float size = Mathf::LerpUnclamped(1, taper, static_cast<float>(i) / last);
    std::vector<Vector3>& ring = rings.emplace_back();
    for (const Piece& piece : pieces) ring.push_back(path[i] + turn * Vector3(piece.point * size));
  }

  ClosedMesh solid;
  for (std::size_t i = 0; i < last; ++i)
    for (std::size_t k = 0; k < pieces.size(); ++k) {
      const std::size_t next = (k + 1) % pieces.size();
      AddQuad(solid, rings[i][k], rings[i][next], rings[i + 1][next], rings[i + 1][k],
              pieces[k].bevel);
    }
  // The ends are fans around corner 0, which suits sections where that corner sees all the others,
  // as in convex ones.
  for (std::size_t k = 1; k + 1 < pieces.size(); ++k) {
    AddFace(solid, rings[0][0], rings[0][k + 1], rings[0][k], false);
    AddFace(solid, rings[last][0], rings[last][k], rings[last][k + 1], false);
  }
  return solid;
}

std::vector<Vector3> SmoothPath(const std::vector<Vector3>& points, int pieces) {
  std::vector<Vector3> path;
  const int last = static_cast<int>(points.size()) - 1;
  for (int i = 0; i < last; ++i) {
    const Vector3 a = points[i], b = points[i + 1];
    // A Catmull-Rom curve needs a neighbour on both sides; at the ends it is mirrored, so 0 and 1
    // get -1 before them.
    const Vector3 before = i > 0 ? points[i - 1] : a * 2 - b;
    const Vector3 after = i + 1 < last ? points[i + 2] : b * 2 - a;
    for (int piece = 0; piece < pieces; ++piece) {
      const float t = static_cast<float>(piece) / pieces;
      path.push_back((a * 2 + (b - before) * t + (before * 2 - a * 5 + b * 4 - after) * (t * t) +
                      (a * 3 - before - b * 3 + after) * (t * t * t)) /
                     2);
    }
  }
  // Each stretch leaves out its end, so this point is added once: 3 points in 4 pieces give 9.
  if (last >= 0) path.push_back(points.back());
  return path;
}

void Append(ClosedMesh& to, const ClosedMesh& from, const Matrix4x4& matrix) {
  const Vector3 x(matrix.columns[0]), y(matrix.columns[1]), z(matrix.columns[2]);
  // Negative when the matrix mirrors, as a scale of (-1, 1, 1) does. Two corners are then swapped,
  // or the faces would turn inside out.
  const float side = Vector3::Dot(Vector3::Cross(x, y), z) < 0 ? -1.0f : 1.0f;
  for (Triangle triangle : from) {
    for (Vector3& corner : triangle.corners) corner = matrix.MultiplyPoint3x4(corner);
    if (side < 0) std::swap(triangle.corners[1], triangle.corners[2]);
    // Cross products need no division by the determinant. Stretching x by 2 turns the direction
    // (1, 1, 0) into (1, 2, 0), still upright on its face.
    for (Vector3* normal : {&triangle.normal, &triangle.beside})  // by the inverse, transposed
      *normal = Unit((Vector3::Cross(y, z) * normal->x + Vector3::Cross(z, x) * normal->y +
                      Vector3::Cross(x, y) * normal->z) *
                     side);
    to.push_back(triangle);
  }
}

}  // namespace engine
