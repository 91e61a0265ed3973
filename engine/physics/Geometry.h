// For engine/physics alone: shapes as convex pieces, and how a moving body meets them.
//
// One idea carries it: the distance from a moving convex body to a convex piece is a convex
// function of the way. So a sweep is Newton's method on distances and never overshoots, and a body
// that begins to leave a piece never meets it again.
#pragma once

#include <BulletCollision/CollisionShapes/btTriangleInfoMap.h>
#include <btBulletCollisionCommon.h>

#include <functional>
#include <mutex>
#include <vector>

#include "engine/base/Quaternion.h"

class btConvexPolyhedron;

namespace engine {

struct Solid;

using Vec = btVector3;
inline const Vec kUp(0, 1, 0), kZero(0, 0, 0);

inline Vec ToBullet(Vector3 v) { return {v.x, v.y, v.z}; }
inline btQuaternion ToBullet(Quaternion q) {
  q = q.Normalized();
  return {q.x, q.y, q.z, q.w};
}
inline btTransform ToBullet(Vector3 position, Quaternion rotation) {
  return btTransform(ToBullet(rotation), ToBullet(position));
}
inline Vector3 FromBullet(const Vec& v) { return {v.x(), v.y(), v.z()}; }
inline Quaternion FromBullet(const btQuaternion& q) { return {q.x(), q.y(), q.z(), q.w()}; }

/// How the triangles of a mesh meet, so that bodies slide over the seams in a plane. It takes long
/// to find, and is found once, in whichever thread comes first.
struct Seams : btTriangleInfoMap {
  void Find(btBvhTriangleMeshShape& shape);

 private:
  std::once_flag found_;
};

struct Box {
  Vec low, high;

  static Box Around(const Vec& center, const Vec& half) { return {center - half, center + half}; }
  Box Grown(float by) const { return {low - Vec(by, by, by), high + Vec(by, by, by)}; }
  Box Along(const Vec& way) const {
    Box box = *this;
    box.low.setMin(low + way);
    box.high.setMax(high + way);
    return box;
  }
  bool Meets(const Box& other) const {
    return TestAabbAgainstAabb2(low, high, other.low, other.high);
  }
};

/// The line inside a round body, from the centre of one end to that of the other; a point for a
/// sphere. The radius comes beside it.
struct Axis {
  Vec foot, length;

  Vec Top() const { return foot + length; }
  Axis At(const Vec& way) const { return {foot + way, length}; }
  Box Bounds(float radius) const { return Box{foot, foot}.Along(length).Grown(radius); }
};

/// Where a body and a piece come nearest. The normal points from the piece to the body; the
/// distance is negative inside.
struct Touch {
  float distance = 0;
  Vec normal = kUp, point = kZero;
  const Solid* solid = nullptr;
  float time = 1;  ///< of a sweep: how many ways until they touch

  bool operator<(const Touch& other) const { return distance < other.distance; }
};

/// One convex piece of a shape.
struct Piece {
  enum Kind {
    kTriangle,
    kBox,
    kRound,
    kCore  ///< the inside of a hull, whose faces are triangles beside it
  };

  Kind kind;
  const Solid* solid;
  btTransform pose;
  Box bounds = {kZero, kZero};
  Vec a = kZero, b = kZero, c = kZero;       ///< triangle: corners; round: a and b end its axis
  Vec face = kZero;                          ///< triangle: unit normal
  Vec half = kZero;                          ///< box
  float radius = 0;                          ///< round
  bool isSkin = false;                       ///< triangle: has nothing but inside behind it
  const btConvexPolyhedron* hull = nullptr;  ///< core

  /// Of a box: bits 0 to 2 of the number stand for its far sides along x, y and z.
  Vec Corner(int number) const {
    return pose * Vec(number & 1 ? half.x() : -half.x(), number & 2 ? half.y() : -half.y(),
                      number & 4 ? half.z() : -half.z());
  }
};

using PieceVisit = std::function<bool(const Piece&)>;

/// Calls `visit` with the pieces of a shape that lie in `space`, or that `space` meets on its way,
/// as long as it gives true.
void VisitPieces(const Solid* solid, const btCollisionShape& shape, const btTransform& pose,
                 const Box& space, const Vec& way, const PieceVisit& visit);

/// Appends all of them.
void AddPieces(const Solid* solid, const btCollisionShape& shape, const btTransform& pose,
               const Box& space, const Vec& way, std::vector<Piece>& pieces);

Touch Nearest(const Axis& axis, const Piece& piece);

/// Whether a round body can't come near the piece, at little cost.
bool IsFar(const Piece& piece, const Axis& axis, const Vec& way, float radius);

/// The first touch on `way` before `first.time`, which it then replaces. A body that begins inside
/// meets the piece at once, unless it is leaving.
bool Sweep(const Piece& piece, const Axis& axis, float radius, const Vec& way, Touch& first);

/// How far two pieces are apart, as seen from `body`; exact only when they touch.
Touch Between(const Piece& body, const Piece& piece);

/// The same as Sweep for a box, which must begin outside.
bool SweepBox(const Piece& piece, const Piece& box, const Vec& way, Touch& first);

/// The normal of the face that a body going `way` has touched, also where it has met an edge.
Vec FaceBehind(const Piece& piece, const Touch& touch, const Vec& way);

}  // namespace engine
