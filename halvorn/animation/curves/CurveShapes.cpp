/*
 * Gives a curve a body on top of the points and rotations of CurveChain: either a tube mesh or a
 * prefab set at each point. Rebuild makes what depends on the number of points, sides and caps,
 * and KitUpdate then refills positions only when HasMoved says so. For the tube both must keep to
 * one vertex order: the rings along the curve, then the start cap, then the end cap.
 */
#include "halvorn/animation/curves/CurveShapes.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/KitDebugDraw.h"

namespace halvorn {

DESCRIBE(TubeMeshChain,
         FIELDS(ringSides, radius, recalculateNormals, capStart, capEnd, taper, endRadius))
DESCRIBE(SegmentObjectChain, FIELDS(segmentPrefab, positionOffset, eulerAngles, segmentScale),
         MUST_HAVE(segmentPrefab))

// ---- A tube ------------------------------------------------------------------------------------

/// Nobody could tell more sides apart.
static int SidesOf(int wish) { return std::clamp(wish, 3, 64); }

// Makes only the triangles; the vertices they point at come from KitUpdate. Another ringSides,
// capStart, capEnd or number of points needs a new Rebuild, or indices and vertices no longer
// match.
void TubeMeshChain::Rebuild() {
  CurveChain::Rebuild();
  if (!mesh_) mesh_ = new Mesh;
  if (const auto renderer = GetComponent<MeshRenderer>()) renderer->SetSharedMesh(mesh_);
  const auto sides = static_cast<std::uint32_t>(SidesOf(ringSides));
  const auto rings = static_cast<std::uint32_t>(points.size());
  std::vector<std::uint32_t> triangles;
  for (std::uint32_t ring = 0; ring + 1 < rings; ++ring)
    for (std::uint32_t side = 0; side < sides; ++side) {
      // The modulo closes the tube: with 5 sides, side 4 is joined to side 0. Ring 2 then starts
      // at vertex 10.
      const std::uint32_t next = (side + 1) % sides, here = ring * sides, there = here + sides;
      triangles.insert(triangles.end(), {side + here, side + there, next + here,  //
                                         side + there, next + there, next + here});
    }
  std::uint32_t middle = sides * rings;  // of a cap; its own ring follows
  for (const bool atEnd : {false, true}) {
    if (!(atEnd ? capEnd : capStart)) continue;
    for (std::uint32_t side = 0; side < sides; ++side) {
      const std::uint32_t a = middle + 1 + side, b = middle + 1 + (side + 1) % sides;
      // The two caps wind opposite ways, so that they face away from each other. With 5 sides and
      // 3 points the rings take vertices 0 to 14, a start cap 15 to 20 and an end cap 21 to 26.
      triangles.insert(triangles.end(), {middle, atEnd ? b : a, atEnd ? a : b});
    }
    middle += sides + 1;
  }
  mesh_->Clear();
  mesh_->SetTriangles(std::move(triangles));
}

// Rebuild made this mesh with new and keeps using the same one, so it goes with the component.
void TubeMeshChain::OnDestroy() { Destroy(mesh_); }

Vector3 TubeMeshChain::RadiusOffset(Vector3 direction, int point) const {
  // Needs at least two points, as it divides by their number less one. Of 5 points, number 2 has t
  // = 0.5, so a taper from 0.5 to 0 leaves a radius of 0.25 there.
  const float t = static_cast<float>(point) / static_cast<float>(points.size() - 1);
  return direction * (taper ? Mathf::Lerp(radius, endRadius, t) : radius);
}

void TubeMeshChain::Add(Vector3 position, Vector3 normal, Vector2 uv) {
  mesh_->vertices.push_back(toLocal_.MultiplyPoint3x4(position));
  // A scaled matrix changes the length of a normal, so it is made 1 again.
  mesh_->normals.push_back(toLocal_.MultiplyVector(normal).Normalized());
  mesh_->uv.push_back(uv);
}

void TubeMeshChain::AddRing(int point) {
  const int sides = SidesOf(ringSides);
  for (int side = 0; side < sides; ++side) {
    const float share = static_cast<float>(side) / static_cast<float>(sides);
    const float angle = 2 * Mathf::kPi * share;
    // The x axis of a ring runs along the curve, so its circle lies in y and z.
    const Vector3 out = rings_[point] * Vector3(0, std::sin(angle), std::cos(angle));
    Add(points[point] + RadiusOffset(out, point), out,
        {static_cast<float>(point) / static_cast<float>(points.size() - 1), share});
  }
}

void TubeMeshChain::AddCap(int point, Vector3 normal, float u) {
  // The centre has to come before its ring: Rebuild counts on middle and middle + 1 + side.
  Add(points[point], normal, {u, 0});
  AddRing(point);
}

/// What is round needs no roll: between rings that are turned against each other it would be as
/// thin as a thread. An end that keeps no direction lies across the curve.
void TubeMeshChain::TurnRings() {
  const std::size_t last = points.size() - 1;
  rings_ = rotations;
  for (std::size_t i = 0; i <= last; ++i) {
    const bool isFree = (i == 0 && startTangentLength == 0) || (i == last && endTangentLength == 0);
    const std::size_t next = std::max<std::size_t>(i, 1);
    const Vector3 way = isFree ? points[next] - points[next - 1] : rotations[i] * Vector3::Right;
    const Quaternion& before = rings_[next - 1];
    // Takes over the ring before and turns it just as far as the new direction asks, so no roll
    // builds up between neighbours. This relies on going from the start to the end, as each ring
    // needs the finished one before it.
    rings_[i] = Quaternion::FromToRotation(before * Vector3::Right, way) * before;
  }
}

void TubeMeshChain::KitUpdate(float dt) {
  CurveChain::KitUpdate(dt);
  if (!HasMoved()) return;
  TurnRings();
  // Taken anew for each refill, as this object may have moved along with the curve.
  toLocal_ = transform->WorldToLocal();
  mesh_->vertices.clear();
  mesh_->normals.clear();
  mesh_->uv.clear();
  const int last = static_cast<int>(points.size()) - 1;
  for (int point = 0; point <= last; ++point) AddRing(point);
  if (capStart) AddCap(0, rings_[0] * Vector3::Left, 0);
  if (capEnd) AddCap(last, rings_[last] * Vector3::Right, 1);
  if (recalculateNormals) mesh_->RecalculateNormals();
  mesh_->Changed();
}

// ---- A row of things ---------------------------------------------------------------------------

void SegmentObjectChain::Rebuild() {
  CurveChain::Rebuild();
  KitDebugDraw::DestroyChildren(gameObject);
  if (!segmentPrefab) return;
  // Each copy would fill itself with further copies in its own Rebuild. The old children are
  // already gone here, so the row stays empty.
  if (segmentPrefab->GetComponentInChildren<SegmentObjectChain>(true))
    return Log::Error("A row can't be made of rows: there would be no end to them", this);
  for (std::size_t i = 0; i < points.size(); ++i) Instantiate(segmentPrefab, transform);
}

void SegmentObjectChain::KitUpdate(float dt) {
  CurveChain::KitUpdate(dt);
  if (!HasMoved()) return;
  const Quaternion turn = Quaternion::Euler(eulerAngles);
  // There are fewer children than points when Rebuild stopped early.
  const int count = std::min(transform->ChildCount(), static_cast<int>(points.size()));
  for (int i = 0; i < count; ++i) {
    const Ref<Transform> segment = transform->GetChild(i);
    // The extra turn is applied first, in the segment's own space, and PositionFor gets the
    // result. With eulerAngles of (0, 0, 90) an offset of (1, 0, 0) therefore points along the y
    // of the curve's point.
    const Quaternion rotation = rotations[i] * turn;
    segment->SetPositionAndRotation(PositionFor(points[i], rotation), RotationFor(rotation, i));
    segment->SetLocalScale(ScaleFor(i));
  }
}

}  // namespace halvorn
