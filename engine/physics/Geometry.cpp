/*
 * Cuts collision shapes into convex pieces, and measures or sweeps bodies against them. A Gatherer
 * walks a Bullet shape and hands its boxes, hulls, triangles and round parts to a visitor. From
 * there the kind of body decides: round ones go through Nearest, which Sweep asks again at each
 * step along the way, while flat-sided ones are compared by their Spans along the directions that
 * EachSeparation offers. Both routes answer with a Touch whose normal points from the piece to the
 * body. Calls share no state but Seams, which is filled once.
 */
#include "engine/physics/Geometry.h"

#include <BulletCollision/CollisionDispatch/btInternalEdgeUtility.h>
#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/CollisionShapes/btHeightfieldTerrainShape.h>
#include <BulletCollision/CollisionShapes/btPolyhedralConvexShape.h>

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

// Means "no touch here" as a distance, since it loses against real ones when the nearest is
// sought. Negated, it starts the searches for a greatest value.
constexpr float kNever = 1e9f;

// ---- Distances from an axis --------------------------------------------------------------------

Touch Apart(const Vec& onAxis, const Vec& onPiece) {
  const Vec apart = onAxis - onPiece;
  const float distance = apart.length();
  // Points that coincide give no direction; kUp keeps the normal at unit length where a division
  // by zero would spoil it.
  return {distance, distance > 0 ? apart / distance : kUp, onPiece};
}

// Nearest points of two segments: solves for the place on the axis as if both lines were endless,
// clamps it, finds the best place on the other line for it, then corrects the first to match.
Touch NearLine(const Axis& axis, const Vec& p, const Vec& q) {
  const Vec line = q - p, apart = axis.foot - p;
  const float aa = axis.length.length2(), ll = line.length2(), al = line.dot(axis.length);
  const float la = line.dot(apart), ya = axis.length.dot(apart), det = aa * ll - al * al;
  // A segment of no length, such as the axis of a sphere, has b = 0 and stays at its start.
  const auto share = [](float a, float b) { return b > 0 ? std::clamp(a / b, 0.f, 1.f) : 0.f; };
  // For parallel lines det is about zero and any start is as good, so the foot is taken.
  const float first = det > 1e-9f * aa * ll ? share(al * la - ya * ll, det) : 0;
  const float onLine = share(al * first + la, ll), onAxis = share(al * onLine - ya, aa);
  return Apart(axis.foot + axis.length * onAxis, p + line * onLine);
}

bool IsAbove(const Piece& t, const Vec& on, float slack = 0) {
  const auto isLeft = [&](const Vec& p, const Vec& q) {
    // The product is the edge's length times the distance from it, so slack counts in edge
    // lengths: 1e-5 lets a point lie 0.02 mm outside an edge of 2 m.
    return (q - p).cross(on - p).dot(t.face) >= -slack * (q - p).length2();
  };
  return isLeft(t.a, t.b) && isLeft(t.b, t.c) && isLeft(t.c, t.a);
}

Touch NearTriangle(const Axis& axis, const Piece& t) {
  const float foot = t.face.dot(axis.foot - t.a), top = foot + t.face.dot(axis.length);
  if (t.isSkin && foot <= 0 && top <= 0) return {kNever};  // the core knows more
  const bool crosses = foot * top < 0, footFirst = std::fabs(foot) <= std::fabs(top);
  const float least = footFirst ? std::fabs(foot) : std::fabs(top);
  // Where the axis is nearest to the plane, as a share of its length: heights of 3 and -1 cross it
  // at 3 / 4, otherwise the end with the smaller height is taken.
  const float nearest = crosses ? foot / (foot - top) : footFirst ? 0 : 1;
  const Vec end = axis.foot + axis.length * nearest;
  // Above the face, the way straight down to it is the shortest.
  const Vec on = end - t.face * t.face.dot(end - t.a);
  if (IsAbove(t, on)) {
    if (!crosses) return Apart(end, on);
    if (t.isSkin) return {std::min(foot, top), t.face, on};
    // Pushes out the shorter part: with the foot at -0.2 and the top at 1.8 the depth is 0.2,
    // towards the top's side.
    return {-least, (footFirst ? top : foot) > 0 ? t.face : -t.face, on};  // pierced
  }
  return std::min({NearLine(axis, t.a, t.b), NearLine(axis, t.b, t.c), NearLine(axis, t.c, t.a)});
}

// Works in the box's own space, where the nearest point is a clamp for each coordinate. A vector
// times the matrix turns by the inverse, and the matrix times a vector turns back.
Touch NearBox(const Axis& axis, const Piece& box) {
  const btMatrix3x3& turn = box.pose.getBasis();
  const Vec foot = (axis.foot - box.pose.getOrigin()) * turn, way = axis.length * turn;
  const auto onBox = [&](Vec p) {
    for (int i = 0; i < 3; ++i) p[i] = std::clamp(p[i], -box.half[i], box.half[i]);
    return p;
  };
  // The slope of the squared distance along the axis only rises: find where it is zero.
  const auto slope = [&](float t) { return way.dot(foot + way * t - onBox(foot + way * t)); };
  // If the distance already rises at the foot or still falls at the top, from equals to and the
  // loop is skipped. Otherwise 24 halvings narrow the place to about 6e-8 of the axis.
  float to = slope(0) >= 0 ? 0 : 1, from = slope(1) <= 0 ? to : 0;
  for (int i = 0; i < 24 && from < to; ++i) {
    const float middle = (from + to) / 2;
    (slope(middle) < 0 ? from : to) = middle;
  }
  const Vec at = foot + way * to;
  Touch near = Apart(at, onBox(at));
  if (near.distance < 1e-6f) {  // inside: out through the face with the shortest way
    near.distance = -kNever;
    for (int i = 0; i < 6; ++i) {
      const float sign = i < 3 ? 1 : -1, p = sign * foot[i % 3], q = p + sign * way[i % 3];
      // The deeper end counts, so that the whole axis gets out. With a half size of 1 and an axis
      // from x = -0.2 to 0.5 the way out is 1.2 through +x and 1.5 through -x, so -1.2 is kept.
      if (std::min(p, q) - box.half[i % 3] <= near.distance) continue;
      near.distance = std::min(p, q) - box.half[i % 3];
      near.normal = kZero;
      near.normal[i % 3] = sign;
    }
  }
  return {near.distance, turn * near.normal, box.pose * near.point};
}

Vec NormalOf(const btFace& face) { return {face.m_plane[0], face.m_plane[1], face.m_plane[2]}; }

/// Inside a hull the way out leads through the nearest face; outside, its triangles answer.
Touch NearCore(const Axis& axis, const Piece& core) {
  const btMatrix3x3& turn = core.pose.getBasis();
  const Vec foot = (axis.foot - core.pose.getOrigin()) * turn, top = foot + axis.length * turn;
  Touch near{-kNever};
  float from = 0, to = 1;  // what part of the axis is inside
  for (int i = 0; i < core.hull->m_faces.size(); ++i) {
    const btFace& face = core.hull->m_faces[i];
    const Vec normal = NormalOf(face);
    const float a = normal.dot(foot) + face.m_plane[3], b = normal.dot(top) + face.m_plane[3];
    const float distance = std::min(a, b);
    if (distance >= 0) return {kNever};
    // Cuts off the part in front of this face: a = 1 and b = -3 cross the plane at 1 / 4, so the
    // inside begins at 0.25. When nothing is left the axis misses the hull, even if it dips behind
    // each plane somewhere.
    if (a > 0) from = std::max(from, a / (a - b));
    if (b > 0) to = std::min(to, a / (a - b));
    if (from >= to) return {kNever};
    if (distance <= near.distance) continue;
    near.distance = distance;
    near.normal = turn * normal;
    near.point = core.pose * ((a < b ? foot : top) - normal * distance);
  }
  return near;
}

// ---- Pieces ------------------------------------------------------------------------------------

class Gatherer : public btTriangleCallback {
 public:
  // Keeps the visitor by reference, so it must not outlive the call that made it. It serves one
  // shape, because isSkin_ and goesOn_ are not set back.
  Gatherer(const Solid* solid, const Box& space, const Vec& way, const PieceVisit& visit)
      : solid_(solid), space_(space), whole_(space.Along(way)), way_(way), visit_(visit) {}

  void Add(const btCollisionShape& shape, const btTransform& pose) {
    Piece piece{Piece::kRound, solid_, pose};
    shape.getAabb(pose, piece.bounds.low, piece.bounds.high);
    if (!piece.bounds.Meets(whole_)) return;
    pose_ = pose;
    if (shape.isConcave()) {
      AddTriangles(shape);
    } else if (shape.getShapeType() == BOX_SHAPE_PROXYTYPE) {
      piece.kind = Piece::kBox;  // "without margin" a box is smaller on each side
      piece.half = static_cast<const btBoxShape&>(shape).getHalfExtentsWithMargin();
      Visit(piece);
    } else if (shape.isPolyhedral()) {
      piece.kind = Piece::kCore;
      // A box is polyhedral too, which is why it is asked for first. Bullet has no polyhedron to
      // give until initializePolyhedralFeatures has run on the shape, and its faces are read just
      // below.
      piece.hull = static_cast<const btPolyhedralConvexShape&>(shape).getConvexPolyhedron();
      Visit(piece);
      // Set only after the core has gone out. The faces follow as fans around their first corner:
      // one with four corners becomes 0 1 2 and 0 2 3.
      isSkin_ = true;
      const auto& corners = piece.hull->m_vertices;
      for (int f = 0; f < piece.hull->m_faces.size(); ++f) {
        const auto& at = piece.hull->m_faces[f].m_indices;
        for (int i = 2; i < at.size(); ++i)
          AddTriangle(corners[at[0]], corners[at[i - 1]], corners[at[i]],
                      NormalOf(piece.hull->m_faces[f]));
      }
    } else {  // sphere or capsule: all margin around a point or a line
      // Stays zero for a sphere, so both ends of its axis fall on the centre.
      Vec half = kZero;
      if (shape.getShapeType() == CAPSULE_SHAPE_PROXYTYPE) {
        const auto& capsule = static_cast<const btCapsuleShape&>(shape);
        half[capsule.getUpAxis()] = capsule.getHalfHeight();
      }
      piece.radius = shape.getMargin();
      piece.a = pose * -half;
      piece.b = pose * half;
      Visit(piece);
    }
  }

  // Bullet calls this in the shape's own space. The normal's length is twice the triangle's area;
  // AddTriangle brings it to one and drops triangles with next to no area.
  void processTriangle(Vec* corners, int, int) override {
    const Vec normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
    AddTriangle(corners[0], corners[1], corners[2], normal);
  }

 private:
  void AddTriangles(const btCollisionShape& shape) {
    const btTransform inverse = pose_.inverse();
    const Vec way = inverse.getBasis() * way_;
    Box local;
    btTransformAabb(space_.low, space_.high, 0, inverse, local.low, local.high);
    if (shape.getShapeType() == TRIANGLE_MESH_SHAPE_PROXYTYPE && way.length2() > 1) {
      // A long way through a big mesh: only what lies along it.
      const Vec center = (local.low + local.high) / 2, half = (local.high - local.low) / 2;
      auto& mesh =
          const_cast<btBvhTriangleMeshShape&>(static_cast<const btBvhTriangleMeshShape&>(shape));
      mesh.performConvexcast(this, center, center + way, -half, half);
      return;
    }
    // On a short way one box around start and end costs little. Concave shapes other than a
    // triangle mesh come here at any length. Bullet may report more than was asked for, so
    // AddTriangle tests against whole_ again.
    const Box whole = local.Along(way);
    static_cast<const btConcaveShape&>(shape).processAllTriangles(this, whole.low, whole.high);
  }

  void AddTriangle(const Vec& p, const Vec& q, const Vec& r, const Vec& normal) {
    // The callback has no way to tell Bullet to stop, so further triangles are ignored here once
    // the visitor has had enough.
    if (!goesOn_) return;
    const Vec a = pose_ * p, b = pose_ * q, c = pose_ * r;
    Box bounds{a, a};
    for (const Vec& corner : {b, c}) {
      bounds.low.setMin(corner);
      bounds.high.setMax(corner);
    }
    const float size = normal.length();
    if (size < 1e-8f || !bounds.Meets(whole_)) return;
    const Vec face = pose_.getBasis() * normal / size;
    // IsAbove needs corners that run anticlockwise as seen from the face's side. If they run the
    // other way round the given normal, b and c change places.
    const bool isTurned = (b - a).cross(c - a).dot(face) < 0;
    Visit({Piece::kTriangle, solid_, pose_, bounds, a, isTurned ? c : b, isTurned ? b : c, face,
           kZero, 0, isSkin_, nullptr});
  }

  void Visit(const Piece& piece) { goesOn_ = goesOn_ && visit_(piece); }

  const Solid* solid_;
  const Box space_, whole_;
  const Vec way_;
  const PieceVisit& visit_;
  btTransform pose_;
  bool isSkin_ = false, goesOn_ = true;
};

// ---- Flat-sided bodies -------------------------------------------------------------------------

/// Corners, and the directions of faces and edges, of a flat-sided piece.
class Facets {
 public:
  // Keeps references into the piece, which must outlive it. Round pieces do not belong here:
  // Between and SweepBox deal with them first.
  explicit Facets(const Piece& piece) : piece_(piece), turn_(piece.pose.getBasis()) {
    if (piece.hull) {
      corners = piece.hull->m_vertices.size();
      normals = piece.hull->m_faces.size();
      edges = piece.hull->m_uniqueEdges.size();
    } else if (piece.kind == Piece::kBox) {
      corners = 8;
    } else {
      normals = 1;
    }
  }

  // A box keeps three normals, not six, because opposite faces share a direction and Span gives
  // both ends along it.
  int corners = 3, normals = 3, edges = 3;

  Vec Corner(int i) const {
    if (piece_.hull) return piece_.pose * piece_.hull->m_vertices[i];
    if (piece_.kind == Piece::kTriangle) return i == 0 ? piece_.a : i == 1 ? piece_.b : piece_.c;
    return piece_.Corner(i);
  }
  Vec Normal(int i) const {
    if (piece_.hull) return turn_ * NormalOf(piece_.hull->m_faces[i]);
    return piece_.kind == Piece::kTriangle ? piece_.face : turn_.getColumn(i);
  }
  // Not always of unit length: for a triangle these are its whole sides. EachSeparation allows for
  // that.
  Vec Edge(int i) const {
    if (piece_.hull) return turn_ * piece_.hull->m_uniqueEdges[i];
    if (piece_.kind == Piece::kBox) return turn_.getColumn(i);
    return Corner((i + 1) % 3) - Corner(i);
  }

  /// From where to where it reaches along a direction.
  std::pair<float, float> Span(const Vec& along) const {
    if (piece_.kind == Piece::kTriangle)
      return std::minmax({along.dot(piece_.a), along.dot(piece_.b), along.dot(piece_.c)});
    const float middle = along.dot(piece_.pose.getOrigin());
    const Vec inside = along * turn_;  // as the piece itself sees it
    if (piece_.kind == Piece::kBox) {
      // The corner farthest along has each coordinate's sign in its favour: half sizes (1, 2, 3)
      // along (0.6, 0.8, 0) reach 0.6 + 1.6 = 2.2.
      const float reach = inside.absolute().dot(piece_.half);
      return {middle - reach, middle + reach};
    }
    float least = kNever, most = -kNever;
    for (int i = 0; i < corners; ++i) {
      const float at = inside.dot(piece_.hull->m_vertices[i]);
      least = std::min(least, at);
      most = std::max(most, at);
    }
    return {middle + least, middle + most};
  }

  Vec Middle() const {
    Vec sum = kZero;
    for (int i = 0; i < corners; ++i) sum += Corner(i);
    return sum / float(corners);
  }

 private:
  const Piece& piece_;
  const btMatrix3x3& turn_;
};

/// Two flat-sided bodies are apart when they are so along a normal of one of them or along a
/// direction at right angles to an edge of each. Calls `visit` with each such direction, as long as
/// it gives true.
template <class Visit>
void EachSeparation(const Facets& a, const Facets& b, Visit visit) {
  for (int i = 0; i < b.normals; ++i)  // first: a triangle's one settles most cases
    if (!visit(b.Normal(i))) return;
  for (int i = 0; i < a.normals; ++i)
    if (!visit(a.Normal(i))) return;
  for (int i = 0; i < a.edges; ++i)
    for (int j = 0; j < b.edges; ++j) {
      const Vec p = a.Edge(i), q = b.Edge(j);
      const Vec across = p.cross(q);
      const float length = across.length();
      // Edges within about 1e-4 radians of parallel give no usable direction. Two boxes come to 3
      // + 3 + 9 directions at most.
      if (length > 1e-4f * p.length() * q.length() && !visit(across / length)) return;
    }
}

}  // namespace

void Seams::Find(btBvhTriangleMeshShape& shape) {
  // Threads that come second wait until the map is complete. The shape keeps a pointer to it, so
  // this object must live as long as the shape uses it, and it serves one shape only: a later call
  // with another does nothing.
  std::call_once(found_, [&] {
    shape.setTriangleInfoMap(nullptr);  // Bullet takes one that is there for finished
    btGenerateInternalEdgeInfo(&shape, this);
  });
}

void VisitPieces(const Solid* solid, const btCollisionShape& shape, const btTransform& pose,
                 const Box& space, const Vec& way, const PieceVisit& visit) {
  Gatherer(solid, space, way, visit).Add(shape, pose);
}

void AddPieces(const Solid* solid, const btCollisionShape& shape, const btTransform& pose,
               const Box& space, const Vec& way, std::vector<Piece>& pieces) {
  VisitPieces(solid, shape, pose, space, way, [&](const Piece& piece) {
    pieces.push_back(piece);
    return true;
  });
}

// Takes off the piece's radius, which is zero for flat-sided kinds, and moves the point from its
// axis to its surface. The body's own radius is left to the caller, as in Sweep and Between.
Touch Nearest(const Axis& axis, const Piece& piece) {
  Touch near = piece.kind == Piece::kTriangle ? NearTriangle(axis, piece)
               : piece.kind == Piece::kBox    ? NearBox(axis, piece)
               : piece.kind == Piece::kCore   ? NearCore(axis, piece)
                                              : NearLine(axis, piece.a, piece.b);
  near.distance -= piece.radius;
  near.point += near.normal * piece.radius;
  near.solid = piece.solid;
  return near;
}

bool IsFar(const Piece& piece, const Axis& axis, const Vec& way, float radius) {
  if (!piece.bounds.Meets(axis.Bounds(radius).Along(way))) return true;
  const float a = piece.face.dot(axis.foot - piece.a), b = a + piece.face.dot(axis.length);
  const float moved = piece.face.dot(way);  // all zero but for triangles
  // The heights of both ends, before and after the way. With a radius of 0.5, ends at 3 and 4 that
  // move by -2 come down to 1 and 2, so the triangle is out of reach. Other kinds get four zeros
  // and are judged by bounds alone.
  const auto [least, most] = std::minmax({a, b, a + moved, b + moved});
  return least > radius || most < -radius;
}

// Since a hit must come before first.time, passing the same Touch from piece to piece leaves the
// earliest one in it.
bool Sweep(const Piece& piece, const Axis& axis, float radius, const Vec& way, Touch& first) {
  const float speed = way.length();
  if (piece.kind == Piece::kTriangle && radius == 0) {  // a ray: no thickness to stop Newton
    const float closing = -piece.face.dot(way);
    // A height of 3 closing at 6 per way is met at 0.5. A ray along the plane gets -1 and is
    // refused below; one from behind does hit, with the normal turned against it.
    const float time = closing != 0 ? piece.face.dot(axis.foot - piece.a) / closing : -1;
    const Vec at = axis.foot + way * time;
    if (time < 0 || time >= first.time || !IsAbove(piece, at, 1e-5f)) return false;
    first = {0, closing > 0 ? piece.face : -piece.face, at, piece.solid, time};
    return true;
  }
  float time = 0;
  for (int i = 0; i < 64 && time < first.time; ++i) {
    Touch near = Nearest(axis.At(way * time), piece);
    near.time = time;
    const float closing = -near.normal.dot(way), room = near.distance - radius;
    if (closing <= 1e-6f) return false;  // passing or leaving, also when it began inside
    // The tolerance grows with the distance covered, as rounding does.
    if (room <= 1e-5f + 1e-6f * time * speed) return first = near, true;
    // Steps as far as the present closing speed needs: a sphere of radius 0.5 at height 2.5, going
    // down 4, has room 2 and lands at 0.5. The least step keeps time moving when room is tiny. An
    // answer of kNever leaps past first.time.
    time += std::max(room / closing, 1e-7f);
  }
  return false;
}

Touch Between(const Piece& body, const Piece& piece) {
  if (body.kind == Piece::kRound) {
    Touch near = Nearest({body.a, body.b - body.a}, piece);
    near.distance -= body.radius;
    return near;
  }
  if (piece.kind == Piece::kRound) {
    // Roles are swapped here, so the normal is turned back to point at the body. The point lies on
    // the body's surface, not on the piece's.
    Touch near = Nearest({piece.a, piece.b - piece.a}, body);
    near.distance -= piece.radius;
    near.normal = -near.normal;
    near.solid = piece.solid;
    return near;
  }
  constexpr float kApart = 0.1f;  // metres; nobody asks how much farther it is
  const Facets a(body), b(piece);
  Touch near{-kNever};
  EachSeparation(a, b, [&](const Vec& along) {
    const auto [lowA, highA] = a.Span(along);
    const auto [lowB, highB] = b.Span(along);
    const float above = lowA - highB, below = lowB - highA;
    // The greatest gap wins; if all are negative, that is the shallowest overlap. Spans of 1 to 3
    // for the body and 0 to 1.2 for the piece give above = -0.2 and below = -3, so the way out is
    // 0.2 along `along`.
    if (std::max(above, below) <= near.distance) return true;
    near.distance = std::max(above, below);
    near.normal = above > below ? along : -along;
    return near.distance < kApart;
  });
  // No true contact point: from the body's middle it goes along the normal, half way to the level
  // of the piece's middle.
  near.point = a.Middle() - near.normal * near.normal.dot(a.Middle() - b.Middle()) / 2;
  near.solid = piece.solid;
  return near;
}

bool SweepBox(const Piece& piece, const Piece& box, const Vec& way, Touch& first) {
  if (piece.kind == Piece::kRound) {  // the other way round it is a round body that meets a box
    Touch touch;
    touch.time = first.time;
    if (!Sweep(box, {piece.a, piece.b - piece.a}, piece.radius, -way, touch)) return false;
    // Sweep found the point on the box where it stood at the start; this carries it along to the
    // moment of touch.
    touch.point += way * touch.time;
    touch.normal = -touch.normal;
    touch.solid = piece.solid;
    first = touch;
    return true;
  }
  const Facets a(box), b(piece);
  // The box overlaps the piece while it does so along all directions at once: from the latest
  // start to the earliest end. Beginning with first.time as the end rules out later hits.
  float enter = -kNever, leave = first.time;
  Vec normal = -way.normalized();
  EachSeparation(a, b, [&](const Vec& along) {
    const auto [lowA, highA] = a.Span(along);
    const auto [lowB, highB] = b.Span(along);
    const float speed = along.dot(way);
    if (std::fabs(speed) < 1e-9f) {
      if (lowA >= highB || lowB >= highA) leave = -kNever;
      return enter < leave;
    }
    // A box spanning 0 to 1 that moves 4 towards a piece at 3 to 4 begins to overlap at (3 - 1) /
    // 4 = 0.5 and ends at (4 - 0) / 4 = 1.
    const float from = speed > 0 ? (lowB - highA) / speed : (highB - lowA) / speed;
    const float to = speed > 0 ? (highB - lowA) / speed : (lowB - highA) / speed;
    leave = std::min(leave, to);
    if (from > enter) {
      enter = from;
      normal = speed > 0 ? -along : along;
    }
    return enter < leave;
  });
  // A start clearly before zero means that they overlapped already, which is no hit; a tiny one is
  // rounding and counts as zero.
  if (enter >= leave || enter < -1e-4f) return false;
  const float time = std::max(enter, 0.f);
  // The corner of the box that reaches farthest towards the piece, or the piece's own.
  const auto farthest = [&](const Facets& facets, const Vec& along) {
    Vec sum = kZero;
    int count = 0;
    const float most = facets.Span(along).second;
    // Averages the corners that are level to within 1e-4: one for a corner, two for an edge, four
    // for a box's face.
    for (int i = 0; i < facets.corners; ++i)
      if (along.dot(facets.Corner(i)) > most - 1e-4f) sum += facets.Corner(i), ++count;
    return std::pair(Vec(sum / float(count)), count);
  };
  const auto [onBox, boxCorners] = farthest(a, -normal);
  const auto [onPiece, pieceCorners] = farthest(b, normal);
  // The side with fewer corners is the smaller contact and tells the place better: a box's corner
  // on a triangle counts 1 against 3. The box's point must move with it; the piece stands still.
  first = {0, normal, boxCorners <= pieceCorners ? onBox + way * time : onPiece, piece.solid, time};
  return true;
}

Vec FaceBehind(const Piece& piece, const Touch& touch, const Vec& way) {
  if (piece.kind == Piece::kTriangle) return piece.face;
  if (piece.kind != Piece::kBox) return touch.normal;
  const btMatrix3x3& turn = piece.pose.getBasis();
  const Vec on = (touch.point - piece.pose.getOrigin()) * turn, going = way * turn;
  Vec normal = touch.normal;
  float most = 0;
  for (int i = 0; i < 3; ++i) {
    const float sign = on[i] < 0 ? -1 : 1, against = -sign * going[i];
    // Passes over sides that the point does not lie on. At an edge two remain, and the one that
    // the way runs against most wins: going (0, -3, -1) onto the edge between +y and +z gives +y.
    // If none qualifies, the touch's normal stays.
    if (std::fabs(on[i]) < piece.half[i] - 1e-3f || against <= most) continue;
    most = against;
    normal = turn.getColumn(i) * sign;
  }
  return normal;
}

}  // namespace engine
