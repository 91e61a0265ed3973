#include "engine/physics/OnTriangles.h"

#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btPolyhedralContactClipping.h>

#include <algorithm>
#include <cmath>

#include "engine/physics/Solid.h"

namespace engine {
namespace {

struct Span {
  btScalar low, high;
  void Add(btScalar value) { low = std::min(low, value), high = std::max(high, value); }
};

template <class Points>
Span Along(const Vec& axis, const Points& points, int count) {
  Span span{axis.dot(points[0]), axis.dot(points[0])};
  for (int i = 1; i < count; ++i) span.Add(axis.dot(points[i]));
  return span;
}

/// The direction in which the two are furthest apart, or else overlap least.
struct Gap {
  btScalar width = -BT_LARGE_FLOAT;  ///< below 0 they overlap
  Vec away = kZero;                  ///< from the triangle to the hull
};

/// Faces count for more than edges, or bodies would stumble where triangles meet.
constexpr btScalar kPreferred = 0.005f;

/// Whether one of its corners has got through the triangle, rather than past its rim. Triangles may
/// be thinner than it has sunk in, and their rims mean nothing on a level floor.
bool IsPierced(const btConvexPolyhedron& hull, const Vec (&corners)[3], const Vec& front) {
  constexpr btScalar kThrough = 4;  // times as deep as it is from the rim
  const btScalar turn = front.dot((corners[1] - corners[0]).cross(corners[2] - corners[0]));
  for (int i = 0; i < hull.m_vertices.size(); ++i) {
    const Vec& corner = hull.m_vertices[i];
    const btScalar depth = front.dot(corners[0] - corner);
    if (depth <= 0) continue;
    btScalar inside = BT_LARGE_FLOAT;
    for (int k = 0; k < 3; ++k) {
      const Vec rim = (corners[(k + 1) % 3] - corners[k]).normalized();
      const btScalar room = front.dot(rim.cross(corner - corners[k]));
      inside = std::min(inside, turn > 0 ? room : -room);
    }
    if (inside * kThrough > depth) return true;
  }
  return false;
}

/// All in the hull's own space. Stops as soon as they are further apart than `far`. What has got
/// into something closed is never pushed further in.
Gap Between(const btConvexPolyhedron& hull, const Vec (&corners)[3], bool isClosed, btScalar far) {
  Gap gap;
  Vec front = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
  if (front.fuzzyZero()) return {BT_LARGE_FLOAT};
  front.normalize();
  // What is open has no back.
  if (!isClosed && front.dot(hull.m_localCenter - corners[0]) < 0) front = -front;
  const Span own = Along(front, hull.m_vertices, hull.m_vertices.size());
  const btScalar height = front.dot(corners[0]), above = own.low - height;
  // Of what lies before it something looks out. Else it only lies on the other side, on something
  // thin.
  if (above > far || own.high - height < (own.high - own.low) / 4) return {BT_LARGE_FLOAT};

  const auto widen = [&](btScalar width, const Vec& away, btScalar least) {
    if (width <= gap.width + least) return;
    if (width <= far && away.dot(front) < -0.5f) return;
    gap = {width, away};
  };
  for (int i = 0; i < hull.m_faces.size() && gap.width <= far; ++i) {
    const btScalar* plane = hull.m_faces[i].m_plane;
    const Vec out(plane[0], plane[1], plane[2]);
    widen(Along(out, corners, 3).low + plane[3], -out, 0);
  }
  if (gap.width > far) return gap;
  widen(above, front, -kPreferred);
  // What lies on its face, as nearly all do, needs no more.
  for (int i = 0; i < hull.m_uniqueEdges.size() && gap.width < -kPreferred; ++i)
    for (int k = 0; k < 3; ++k) {
      Vec axis = hull.m_uniqueEdges[i].cross((corners[(k + 1) % 3] - corners[k]).normalized());
      if (axis.length2() <= 1e-4f) continue;
      axis.normalize();
      const Span one = Along(axis, hull.m_vertices, hull.m_vertices.size());
      const Span other = Along(axis, corners, 3);
      widen(one.low - other.high, axis, kPreferred);
      widen(other.low - one.high, -axis, kPreferred);
    }
  if (gap.width <= 0 && gap.away.dot(front) < 0.99f && IsPierced(hull, corners, front))
    return {above, front};
  return gap;
}

/// One box serves for all, as working out the faces of each would take longer than all the rest.
const btConvexPolyhedron& HullOf(const btCollisionShape& shape) {
  if (shape.getShapeType() != BOX_SHAPE_PROXYTYPE)
    return *static_cast<const btPolyhedralConvexShape&>(shape).getConvexPolyhedron();
  static btConvexPolyhedron box = [] {
    btBoxShape cube({1, 1, 1});
    cube.initializePolyhedralFeatures();
    return *cube.getConvexPolyhedron();
  }();
  const Vec half = static_cast<const btBoxShape&>(shape).getHalfExtentsWithMargin();
  for (int i = 0; i < box.m_vertices.size(); ++i)
    for (int k = 0; k < 3; ++k) box.m_vertices[i][k] = std::copysign(half[k], box.m_vertices[i][k]);
  for (int i = 0; i < box.m_faces.size(); ++i) {
    btScalar* plane = box.m_faces[i].m_plane;
    plane[3] = -half.dot(Vec(plane[0], plane[1], plane[2]).absolute());
  }
  return box;
}

}  // namespace

btCollisionAlgorithm* OnTriangles::Maker::CreateCollisionAlgorithm(
    btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper*,
    const btCollisionObjectWrapper*) {
  return new (info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(OnTriangles)))
      OnTriangles(info);
}

void OnTriangles::processCollision(const btCollisionObjectWrapper* body,
                                   const btCollisionObjectWrapper* triangle,
                                   const btDispatcherInfo&, btManifoldResult* result) {
  const btConvexPolyhedron& hull = HullOf(*body->getCollisionShape());
  const Vec* corners =
      static_cast<const btTriangleShape*>(triangle->getCollisionShape())->m_vertices1;
  const btTransform& pose = body->getWorldTransform();
  const btTransform seen = pose.inverseTimes(triangle->getWorldTransform());
  const btScalar far = result->getPersistentManifold()->getContactBreakingThreshold();
  const auto& surface =
      *static_cast<const Solid*>(triangle->m_parent->getCollisionShape()->getUserPointer());
  const Gap gap = Between(hull, {seen * corners[0], seen * corners[1], seen * corners[2]},
                          surface.form.isClosed, far);
  if (gap.width > far) return;

  static btVertexArray face, cut;
  face.resize(0);
  for (int i = 0; i < 3; ++i) face.push_back(triangle->getWorldTransform() * corners[i]);
  btPolyhedralContactClipping::clipFaceAgainstHull(pose.getBasis() * gap.away, hull, pose, face,
                                                   cut, gap.width - far, far, *result);
}

}  // namespace engine
