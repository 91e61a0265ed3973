/*
 * Lines, filled shapes and screen shapes are drawn through Gizmos. The unit shapes are built
 * around the origin, and their placed forms set the shared Gizmos matrix, draw the unit shape and
 * reset the matrix. Round shapes are made of straight pieces at equal steps of angle. The screen
 * shapes all come down to a strip of triangles between two rows of points. One helper apart from
 * the drawing clears the children of an object.
 */
#include "halvorn/animation/kit/KitDebugDraw.h"

#include <array>
#include <cmath>

#include "engine/graphics/Camera.h"
#include "engine/graphics/Gizmos.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/motion/TriangleListBuilder.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {
namespace {

constexpr float kRound = 2 * Mathf::kPi;

Vector2 Around(float angle, float radius) {
  return Vector2(std::cos(angle), std::sin(angle)) * radius;
}

/// Five points around the x axis, 0.1 away from it; the first one comes again.
std::array<Vector3, 6> Collar(float x) {
  std::array<Vector3, 6> points;
  for (int i = 0; i < 6; ++i) {
    const Vector2 at = Around(kRound * static_cast<float>(i) / 5, 0.1f);
    points[i] = {x, at.x, at.y};
  }
  return points;
}

template <class Draw>
void Place(Vector3 position, Quaternion rotation, Vector3 scale, Draw draw) {
  // This replaces the matrix a caller may have set and isn't combined with it. Afterwards it is
  // the identity, not the former one, so calls can't be nested.
  Gizmos::matrix = Matrix4x4::TRS(position, rotation, scale);
  draw();
  Gizmos::matrix = Matrix4x4::Identity;
}

template <class Draw>
void Stretch(Vector3 from, Vector3 to, Draw draw) {
  const Vector3 way = to - from;
  // The unit shapes are 1 long along x, so the distance serves as the scale. It holds for all
  // axes, so thickness grows too: an arrow 2 long has a collar 0.2 from its axis.
  Place(from, Quaternion::FromToRotation(Vector3::Right, way), Vector3::One * way.Magnitude(),
        draw);
}

}  // namespace

// ---- Lines -------------------------------------------------------------------------------------

void KitDebugDraw::DrawUnitArrow() {
  Gizmos::DrawLine(Vector3::Zero, Vector3::Right);
  const auto collar = Collar(0.8f);
  // Five sides need six points; the repeated one lets `i + 1` go without wrapping round.
  for (int i = 0; i < 5; ++i) {
    Gizmos::DrawLine(collar[i], Vector3::Right);
    Gizmos::DrawLine(collar[i], collar[i + 1]);
  }
}

void KitDebugDraw::DrawArrow(Vector3 from, Vector3 to) { Stretch(from, to, &DrawUnitArrow); }

void KitDebugDraw::DrawUnitBone() {
  Gizmos::DrawLine(Vector3::Zero, Vector3::Right);
  const auto collar = Collar(0.2f);
  for (int i = 0; i < 5; ++i) {
    Gizmos::DrawLine(Vector3::Zero, collar[i]);
    Gizmos::DrawLine(collar[i], Vector3::Right);
    Gizmos::DrawLine(collar[i], collar[i + 1]);
  }
}

void KitDebugDraw::DrawBone(Vector3 from, Vector3 to) { Stretch(from, to, &DrawUnitBone); }

void KitDebugDraw::DrawBone(Vector3 position, Quaternion rotation, float scale) {
  // Takes squared lengths from about 0.9 to 1.1. An all-zero quaternion is off by 1 and is left
  // out, and NaN fails the comparison as well.
  if (std::fabs(VectorOps::QuaternionSqrNorm(rotation) - 1) <= 0.1f)
    Place(position, rotation, Vector3::One * scale, &DrawUnitBone);
}

void KitDebugDraw::DrawUnitCylinder(int segments, float x0, float x1, float r0, float r1) {
  const auto at = [&](int i, float x, float radius) {
    const Vector2 side =
        Around(kRound * static_cast<float>(i) / static_cast<float>(segments), radius);
    return Vector3(x, side.x, side.y);
  };
  // Each turn draws a piece of both rims and one line joining them. The last piece ends at a full
  // turn, where the first began. With no segments the loop doesn't run, so nothing is divided by
  // 0.
  for (int i = 0; i < segments; ++i) {
    Gizmos::DrawLine(at(i, x1, r1), at(i + 1, x1, r1));
    Gizmos::DrawLine(at(i, x0, r0), at(i + 1, x0, r0));
    Gizmos::DrawLine(at(i, x1, r1), at(i, x0, r0));
  }
}

void KitDebugDraw::DrawCylinder(Vector3 position, Quaternion rotation, Vector3 scale, int segments,
                                float x0, float x1, float r0, float r1) {
  Place(position, rotation, scale, [&] { DrawUnitCylinder(segments, x0, x1, r0, r1); });
}

void KitDebugDraw::DrawCylinder(Vector3 position, Vector3 forward, Vector3 up, Vector3 scale,
                                int segments, float x0, float x1, float r0, float r1) {
  DrawCylinder(position, VectorOps::ProjectHelper(forward, up), scale, segments, x0, x1, r0, r1);
}

void KitDebugDraw::DrawCircle(Vector3 position, Quaternion rotation, float radius, int segments) {
  // The radius goes into the shape and the scale stays at 1.
  Place(position, rotation, Vector3::One, [&] { DrawUnitEllipse(segments, radius, radius); });
}

void KitDebugDraw::DrawUnitEllipse(int segments, float radiusX, float radiusZ) {
  const auto at = [&](int i) {
    const Vector2 side = Around(kRound * static_cast<float>(i) / static_cast<float>(segments), 1);
    // A unit circle is stretched along each axis, so the steps are equal in angle before
    // stretching, not in length along the rim.
    return Vector3(side.x * radiusX, 0, side.y * radiusZ);
  };
  for (int i = 0; i < segments; ++i) Gizmos::DrawLine(at(i), at(i + 1));
}

void KitDebugDraw::DrawArc(Vector3 position, Quaternion rotation, int segments, float radius,
                           float from, float to) {
  Place(position, rotation, Vector3::One, [&] { DrawUnitArc(segments, radius, from, to); });
}

/// On an arc in the xz plane.
static Vector3 OnArc(int i, int segments, float radius, float from, float to) {
  // The casts keep this from being a whole-number division. From 0 to pi in 4 segments, `i` = 1
  // gives a quarter, which is 45 degrees.
  const float share = static_cast<float>(i) / static_cast<float>(segments);
  const Vector2 at = Around(Mathf::LerpUnclamped(from, to, share), radius);
  return {at.x, 0, at.y};
}

void KitDebugDraw::DrawUnitArc(int segments, float radius, float from, float to) {
  // The ends aren't joined: 4 segments use 5 points, from `from` to `to`.
  for (int i = 0; i < segments; ++i)
    Gizmos::DrawLine(OnArc(i, segments, radius, from, to),
                     OnArc(i + 1, segments, radius, from, to));
}

// ---- Filled shapes -----------------------------------------------------------------------------

void KitDebugDraw::DrawFilledSector(int segments, float radius, float from, float to) {
  // Every triangle has its tip at the origin and its far side on the arc.
  TriangleListBuilder fan;
  for (int i = 0; i < segments; ++i)
    fan.AddTriangle(Vector3::Zero, OnArc(i, segments, radius, from, to),
                    OnArc(i + 1, segments, radius, from, to), Vector3::Up);
  const Ref<Mesh> mesh = fan.ToMesh();
  Gizmos::DrawMesh(*mesh);
  // The mesh serves for this one drawing; left alone, each call would leave another behind.
  Object::DestroyImmediate(mesh);
}

void KitDebugDraw::DrawScreenDisc(Vector2 center, float radius) {
  // A disc is a ring whose second radius is 0, so one of the two triangles in each piece shrinks
  // to nothing.
  DrawScreenRing(center, radius, 0, 10);
}

void KitDebugDraw::DrawScreenRing(Vector2 center, float radiusA, float radiusB, int segments) {
  DrawScreenArc(center, radiusA, radiusB, segments, 0, kRound);
}

void KitDebugDraw::DrawScreenArc(Vector2 center, float radiusA, float radiusB, int segments,
                                 float from, float to) {
  std::vector<Vector2> a, b;
  // The test of `segments` keeps the division below from meeting 0; both rows then stay empty and
  // the strip draws nothing. Otherwise each gets one point more than there are segments.
  for (int i = 0; segments > 0 && i <= segments; ++i) {
    const float angle =
        Mathf::LerpUnclamped(from, to, static_cast<float>(i) / static_cast<float>(segments));
    a.push_back(center + Around(angle, radiusA));
    b.push_back(center + Around(angle, radiusB));
  }
  DrawScreenStrip(a, b);
}

void KitDebugDraw::DrawScreenLine(Vector2 from, Vector2 to, float width) {
  const Vector2 way = (to - from).Normalized() * (width / 2);
  // The way turned by a quarter. From (0, 0) to (10, 0) with width 4, `way` is (2, 0) and this is
  // (0, 2), so the edges lie at 2 and -2.
  const Vector2 aside{-way.y, way.x};
  DrawScreenStrip({from + aside, to + aside}, {from - aside, to - aside});
}

void KitDebugDraw::DrawScreenStrip(const std::vector<Vector2>& a, const std::vector<Vector2>& b) {
  if (!Camera::main()) return;
  // Adding on the left matters: the sizes are unsigned, and 0 - 1 would become a huge number. If
  // the rows differ in length, the shorter one decides.
  for (std::size_t i = 0; i + 1 < std::min(a.size(), b.size()); ++i) {
    // Each four-sided piece is cut along the line from `a[i + 1]` to `b[i]`, which both triangles
    // share.
    Gizmos::DrawScreenTriangle(a[i + 1], a[i], b[i]);
    Gizmos::DrawScreenTriangle(b[i + 1], b[i], a[i + 1]);
  }
}

// ---- Objects -----------------------------------------------------------------------------------

void KitDebugDraw::DestroyChildren(Ref<GameObject> root, bool keep) {
  if (!root || keep) return;
  // The children are listed first, because destroying one at once changes the list that is being
  // walked.
  std::vector<Ref<GameObject>> children;
  for (const Transform* child : root->transform->Children()) children.push_back(child->gameObject);
  for (const Ref<GameObject>& child : children) Object::DestroyImmediate(child);
}

}  // namespace halvorn
