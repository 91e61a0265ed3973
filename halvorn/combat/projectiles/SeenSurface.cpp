/*
 * Finds the place on the drawn mesh that belongs to a touch on a simpler collider. At returns the
 * touch unchanged where collider and picture agree. Otherwise it gathers the drawn triangles near
 * the touch into a SeenShape and follows the way through them to the first one met. The result is
 * false as a bool if the way passes the thing by.
 */
#include "halvorn/combat/projectiles/SeenSurface.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/ForEachBelow.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

/// Static ones are hidden where the whole room is drawn as one.
static bool IsSolid(const MeshRenderer& part) {
  return part.DrawnMesh() && part.shadowCastingMode != ShadowCastingMode::Off &&
         (part.enabled() || part.gameObject->isStatic);
}

/// A shot that sticks in a thing is no part of it: it ends before, and would take along what is on
/// it.
static bool IsShotIn(const GameObject& thing, const MeshRenderer& part) {
  const auto shot = part.GetComponentInParent<Projectile>();
  return shot && FrameworkUtility::IsDescendantOf(shot->transform, thing.transform);
}

bool SeenSurface::IsFelt(const Collider& collider) {
  // A mesh collider that isn't convex is taken to follow the picture, so its renderers needn't be
  // searched.
  const auto* shape = dynamic_cast<const MeshCollider*>(&collider);
  if (shape && !shape->IsConvex()) return true;
  bool isSeen = false;
  ForEachBelow<MeshRenderer>(*collider.gameObject, [&](const MeshRenderer& part) {
    isSeen = isSeen || (IsSolid(part) && !IsShotIn(*collider.gameObject, part));
  });
  return !isSeen;
}

SeenSurface SeenSurface::At(const Collider& touched, Vector3 point, Vector3 normal, Vector3 way) {
  constexpr float kBefore = 0.5f, kBehind = 1.5f;  // metres
  if (IsFelt(touched)) return {point, normal, touched.transform};
  const Vector3 ahead = way.Normalized();
  // The search starts half a metre before the touch and ends 1.5 metres behind it. On this stretch
  // of 2 metres the touched point lies at 0.25.
  const Vector3 from = point - ahead * kBefore, to = point + ahead * kBehind;
  const auto around = Bounds::MinMax(Vector3::Min(from, to), Vector3::Max(from, to));
  return SeenShape(*touched.gameObject, around).Find(from, to - from);
}

/// How far along the way, 0 to 1, it passes through the triangle; more than 1 if it doesn't.
static float Meet(Vector3 from, Vector3 way, const SeenShape::Triangle& triangle) {
  const Vector3 p = Vector3::Cross(way, triangle.toThird);
  const float facing = Vector3::Dot(triangle.toSecond, p);
  // The way runs alongside the triangle, or the triangle has no area; dividing would give
  // nonsense. The 2 stands for a miss, as Find takes only what is below 1.
  if (Mathf::Abs(facing) < 1e-9f) return 2;
  const Vector3 start = from - triangle.first, q = Vector3::Cross(start, triangle.toSecond);
  const float u = Vector3::Dot(start, p) / facing, v = Vector3::Dot(way, q) / facing;
  const float part = Vector3::Dot(triangle.toThird, q) / facing;
  // u and v are the shares of the two edges, and within the triangle neither is negative and their
  // sum is at most 1. The sign of facing isn't asked, so a triangle is met from behind too.
  return u >= 0 && v >= 0 && u + v <= 1 && part >= 0 ? part : 2;
}

SeenShape::SeenShape(const GameObject& thing, const Bounds& around) {
  ForEachBelow<MeshRenderer>(thing, [&](const MeshRenderer& part) {
    if (!IsSolid(part) || !part.bounds().Intersects(around) || IsShotIn(thing, part)) return;
    const Transform& place = *part.transform;
    // The box is brought into the space of the mesh, so that only triangles close to it have to be
    // turned into world space. It may grow by that, which lets in a few too many but loses none.
    const Bounds box = Transformed(around, place.WorldToLocal());
    const Mesh& mesh = *part.DrawnMesh();
    for (int subMesh = 0; subMesh < mesh.SubMeshCount(); ++subMesh) {
      const auto& indices = mesh.Triangles(subMesh);
      for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const Vector3 a = mesh.vertices[indices[i]], b = mesh.vertices[indices[i + 1]],
                      c = mesh.vertices[indices[i + 2]];
        const Vector3 least = Vector3::Min(a, Vector3::Min(b, c)),
                      most = Vector3::Max(a, Vector3::Max(b, c));
        if (Bounds::MinMax(least, most).Intersects(box))
          triangles_.push_back({place.TransformPoint(a), place.TransformVector(b - a),
                                place.TransformVector(c - a), part.transform});
      }
    }
  });
}

SeenSurface SeenShape::Find(Vector3 from, Vector3 way) const {
  SeenSurface seen;
  // Beginning at 1 leaves out misses and whatever lies at or beyond the end of the way. Of two at
  // the same distance the first stays.
  float nearest = 1;
  for (const Triangle& triangle : triangles_) {
    const float met = Meet(from, way, triangle);
    if (met >= nearest) continue;
    nearest = met;
    // The normal is turned against the way, whichever way round the corners run.
    const Vector3 normal = Vector3::Cross(triangle.toSecond, triangle.toThird).Normalized();
    seen = {from + way * met, Vector3::Dot(normal, way) < 0 ? normal : -normal, triangle.on};
  }
  return seen;
}

}  // namespace halvorn
