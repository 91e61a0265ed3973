/*
 * Moves a hit from a collider to the mesh that is drawn there. At keeps the collider's own point
 * if IsFelt says so; otherwise Find tries every triangle of the solid meshes below the object with
 * Meet and keeps the nearest. If none is met, the result is a default SeenSurface.
 */
#include "halvorn/util/objects/SeenSurface.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/ForEachBelow.h"

namespace halvorn {

/// Static ones are hidden where the whole room is drawn as one.
static bool IsSolid(const MeshRenderer& part) {
  return part.DrawnMesh() && part.shadowCastingMode != ShadowCastingMode::Off &&
         (part.enabled() || part.gameObject->isStatic);
}

bool SeenSurface::IsFelt(const Collider& collider) {
  const auto* shape = dynamic_cast<const MeshCollider*>(&collider);
  // A mesh collider that isn't convex is taken to follow the shape closely enough. Other colliders
  // count as felt only if no solid mesh lies below them.
  if (shape && !shape->IsConvex()) return true;
  bool isSeen = false;
  ForEachBelow<MeshRenderer>(*collider.gameObject,
                             [&](const MeshRenderer& part) { isSeen |= IsSolid(part); });
  return !isSeen;
}

SeenSurface SeenSurface::At(const Collider& touched, Vector3 point, Vector3 normal, Vector3 way) {
  constexpr float kBefore = 0.5f, kBehind = 1.5f;  // metres
  if (IsFelt(touched)) return {point, normal, touched.transform};
  const Vector3 ahead = way.Normalized();
  // The search covers 2 metres, from 0.5 before the touched point to 1.5 behind it. The point
  // itself lies at 0.25 of the way.
  return Find(*touched.gameObject, point - ahead * kBefore, ahead * (kBefore + kBehind));
}

/// How far along the way, 0 to 1, it passes through a triangle; more than 1 if it doesn't.
static float Meet(Vector3 from, Vector3 way, Vector3 a, Vector3 ab, Vector3 ac) {
  // The Möller-Trumbore test. `facing` is near 0 for a triangle parallel to the way or without
  // area; its sign cancels out in the divisions, so both sides count. `u` and `v` place the point
  // within the triangle.
  const Vector3 p = Vector3::Cross(way, ac);
  const float facing = Vector3::Dot(ab, p);
  if (Mathf::Abs(facing) < 1e-9f) return 2;
  const Vector3 start = from - a, q = Vector3::Cross(start, ab);
  const float u = Vector3::Dot(start, p) / facing, v = Vector3::Dot(way, q) / facing;
  const float part = Vector3::Dot(ac, q) / facing;
  return u >= 0 && v >= 0 && u + v <= 1 && part >= 0 ? part : 2;
}

SeenSurface SeenSurface::Find(const GameObject& thing, Vector3 from, Vector3 way) {
  SeenSurface seen;
  // Starting at 1 leaves out what lies at or beyond the end of the way, and also the 2 with which
  // Meet says no.
  float nearest = 1;
  const Bounds reached =
      Bounds::MinMax(Vector3::Min(from, from + way), Vector3::Max(from, from + way));
  ForEachBelow<MeshRenderer>(thing, [&](const MeshRenderer& part) {
    if (!IsSolid(part) || !part.bounds().Intersects(reached)) return;
    const Transform& own = *part.transform;
    // The way is brought into the mesh's space once, instead of every vertex into the world. It
    // isn't normalized, so a fraction of it means the same in both spaces and parts of different
    // scale can be compared.
    const Vector3 start = own.InverseTransformPoint(from);
    const Vector3 ahead = own.InverseTransformPoint(from + way) - start;
    const Mesh& mesh = *part.DrawnMesh();
    for (int subMesh = 0; subMesh < mesh.SubMeshCount(); ++subMesh) {
      const auto& indices = mesh.Triangles(subMesh);
      for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const Vector3 a = mesh.vertices[indices[i]];
        const Vector3 ab = mesh.vertices[indices[i + 1]] - a,
                      ac = mesh.vertices[indices[i + 2]] - a;
        const float met = Meet(start, ahead, a, ab, ac);
        if (met >= nearest) continue;
        nearest = met;
        // Made from edges already in world space, so that it stays upright on the face under
        // uneven scaling.
        const Vector3 normal =
            Vector3::Cross(own.TransformVector(ab), own.TransformVector(ac)).Normalized();
        // The normal is turned against the way, whichever side of the triangle was met.
        seen = {from + way * met, Vector3::Dot(normal, way) < 0 ? normal : -normal, part.transform};
      }
    }
  });
  return seen;
}

}  // namespace halvorn
