/*
 * Turns the fields of colliders and the scale of their transforms into Bullet shapes. Each
 * MakeForm checks its numbers and gives a form, or an empty one where no shape can be made.
 * Changed marks a solid as unformed and tells PhysicsWorld. Triangle meshes are costly, so Scaled
 * shares one ScaledMesh among colliders with the same mesh and scale, and a reset hands sound ones
 * at full size on to `oldMeshes`. Prepare can build their trees in another thread beforehand;
 * Finish makes whoever needs one wait for it.
 */
#include "engine/physics/Collider.h"

#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/CollisionShapes/btHeightfieldTerrainShape.h>
#include <LinearMath/btConvexHullComputer.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <future>
#include <map>
#include <mutex>
#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/physics/Physics.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Transform.h"

namespace engine {

DESCRIBE(Collider, FIELDS(isTrigger_), STATICS(debugDrawing))
DESCRIBE(BoxCollider, FIELDS(center_, size_))
DESCRIBE(SphereCollider, FIELDS(center_, radius_))
DESCRIBE(CapsuleCollider, FIELDS(center_, radius_, height_, direction_))
DESCRIBE(MeshCollider, FIELDS(mesh_, convex_), MUST_HAVE(mesh_))
DESCRIBE(TerrainCollider, FIELDS(heights_, columns_, size_))
ENUM(CapsuleCollider::Axis, X, Y, Z)

namespace {

/// Thinner things than this have no extent.
constexpr float kThinnest = 1e-5f;

Vector3 Extent(const Transform& transform) {
  const Vector3 scale = transform.LossyScale();
  return {Mathf::Abs(scale.x), Mathf::Abs(scale.y), Mathf::Abs(scale.z)};
}

// The scale keeps its sign here, so on a mirrored object the shape moves to the other side: a
// center at x = 1 with scale -2 lies at -2.
btTransform At(Vector3 center, const Transform& transform) {
  return btTransform(btQuaternion::getIdentity(),
                     ToBullet(Vector3::Scale(center, transform.LossyScale())));
}

// One sum tests all three, since an infinity or NaN stays in it: even infinity minus infinity is
// NaN.
bool IsSound(Vector3 v) { return std::isfinite(v.x + v.y + v.z); }

Form LeftOut(const Collider& collider, std::string_view why) {
  Log::Error(Text(collider.Type().name, " is left out of the world: ", why), &collider);
  return {};
}

/// The triangles of a mesh at one scale, with all that Bullet reads of them.
struct ScaledMesh {
  // Bullet keeps bare pointers into these two arrays, so they must not change once Build has run.
  // What points to them is declared later and so destroyed first.
  std::vector<Vec> corners;
  std::vector<int> indices;
  std::unique_ptr<btTriangleIndexVertexArray> triangles;
  std::unique_ptr<btBvhTriangleMeshShape> shape;

  ScaledMesh(const Mesh& mesh, Vector3 scale) {
    corners.reserve(mesh.vertices.size());
    for (const Vector3& vertex : mesh.vertices)
      corners.push_back(ToBullet(Vector3::Scale(vertex, scale)));
    // An odd number of negative factors turns triangles inside out. Swapping two corners turns
    // them back: at scale (-1, 1, 1) the triangle 0, 1, 2 is kept as 0, 2, 1.
    const bool isMirrored = scale.x * scale.y * scale.z < 0;
    for (int part = 0; part < mesh.SubMeshCount(); ++part) {
      const auto& all = mesh.Triangles(part);
      indices.reserve(indices.size() + all.size());
      for (std::size_t i = 0; i + 2 < all.size(); i += 3)
        for (const std::size_t at : {i, i + (isMirrored ? 2 : 1), i + (isMirrored ? 1 : 2)})
          indices.push_back(static_cast<int>(all[at]));
    }
    const auto isCorner = [&](int i) {
      return i < static_cast<int>(corners.size()) && std::isfinite(corners[i].length2());
    };
    // Build and FindHull read the first corner without asking, so they may run only where
    // `isSound` is true.
    if (indices.empty() || !std::all_of(indices.begin(), indices.end(), isCorner)) return;
    isSound = true;
  }

  /// Builds the search tree, in whichever thread comes first. It takes a millisecond for a thousand
  /// triangles.
  void Finish() {
    // Threads that come second wait here until the tree stands, so `shape` and `isClosed` can be
    // read afterwards. For an unsound mesh `shape` stays null.
    if (isSound) std::call_once(finished_, [this] { Build(); });
  }

  /// The hull around it; none if that is flat.
  const btConvexHullShape* Hull() {
    // That there is no hull is remembered, too, so a flat mesh isn't searched again. Unlike Finish
    // this has no lock: only one thread at a time may call it.
    if (!std::exchange(hasHull_, true)) hull_ = FindHull();
    return hull_.get();
  }

  bool isSound = false, isClosed = false;
  Seams seams;  ///< needed as soon as a body touches one

 private:
  std::once_flag finished_;
  bool hasHull_ = false;
  std::unique_ptr<btConvexHullShape> hull_;

  std::unique_ptr<btConvexHullShape> FindHull() const {
    btConvexHullComputer hull;
    hull.compute(corners[0].m_floats, sizeof(Vec), static_cast<int>(corners.size()), 0, 0);
    auto found = std::make_unique<btConvexHullShape>();
    for (int i = 0; i < hull.vertices.size(); ++i) found->addPoint(hull.vertices[i], false);
    const bool isFlat = hull.vertices.size() < 4 || !found->initializePolyhedralFeatures() ||
                        found->getConvexPolyhedron()->m_faces.size() < 4;
    return isFlat ? nullptr : std::move(found);
  }

  void Build() {
    triangles = std::make_unique<btTriangleIndexVertexArray>(indices.size() / 3, indices.data(),
                                                             3 * sizeof(int), corners.size(),
                                                             corners[0].m_floats, sizeof(Vec));
    Vec low = corners[indices[0]], high = low;
    for (const int i : indices) low.setMin(corners[i]), high.setMax(corners[i]);
    triangles->setPremadeAabb(low, high);  // each shape would look for it anew, six times
    shape = std::make_unique<btBvhTriangleMeshShape>(triangles.get(), true);
    isClosed = FindClosed();
  }

  /// Whether each edge is passed as often one way as the other way. Corners in the same place are
  /// one, so edges go by their places: each way there adds what the way back takes away.
  bool FindClosed() const {
    std::vector<std::uint64_t> places;
    for (const Vec& corner : corners) places.push_back(VectorHash()(FromBullet(corner)));
    const auto pass = [](std::uint64_t from, std::uint64_t to) {  // no two sums of these are alike
      const std::uint64_t edge = (from ^ from >> 29) * 0xbf58476d1ce4e5b9 + to;
      return (edge ^ edge >> 32) * (edge | 1);
    };
    // Two neighbours pass their edge as a to b and as b to a: one adds pass(a, b) - pass(b, a),
    // the other the opposite, which makes 0. An edge of just one triangle leaves a rest. Unsigned
    // sums wrap round, so overflow does no harm.
    std::uint64_t open = 0;
    for (std::size_t i = 0; i < indices.size(); ++i) {
      const auto a = places[indices[i]], b = places[indices[i % 3 == 2 ? i - 2 : i + 1]];
      open += pass(a, b) - pass(b, a);
    }
    return open == 0;
  }
};

using ScaledMeshes =
    std::map<std::tuple<Handle, std::uint32_t, float, float, float>, std::shared_ptr<ScaledMesh>>;
ScaledMeshes scaledMeshes;

/// Those of games that are over, by their number of corners: the next game in this process, such as
/// another test, has the same rooms.
std::unordered_multimap<std::size_t, std::shared_ptr<ScaledMesh>> oldMeshes;

bool IsAtFullSize(const ScaledMeshes::value_type& entry) {
  const auto& [id, version, x, y, z] = entry.first;
  return Vector3(x, y, z) == Vector3::One;
}

// Making one only copies corners and indices; the costly tree waits for Finish. So a new one is
// made just to compare, and dropped if an old one, perhaps with its tree built, is the same.
std::shared_ptr<ScaledMesh> OldOrNew(const Mesh& mesh, Vector3 scale) {
  const auto made = std::make_shared<ScaledMesh>(mesh, scale);
  const auto [first, last] = oldMeshes.equal_range(made->corners.size());
  const auto same = std::find_if(first, last, [&](const auto& old) {
    return old.second->corners == made->corners && old.second->indices == made->indices;
  });
  return same == last ? made : same->second;
}

AT_START(Frame::On(Frame::kReset, [] {
  for (const auto& entry : scaledMeshes) {
    const auto& mesh = entry.second;
    // What OldOrNew took from `oldMeshes` is still in there, so it must not go in twice.
    const auto [first, last] = oldMeshes.equal_range(mesh->corners.size());
    if (mesh->isSound && IsAtFullSize(entry) &&
        std::none_of(first, last, [&](const auto& old) { return old.second == mesh; }))
      oldMeshes.emplace(mesh->corners.size(), mesh);
  }
  scaledMeshes.clear();
}));

/// Colliders with the same mesh and scale share the search tree over it, which takes long to build.
/// At full size it is kept as long as the mesh, for those that come back with the next level.
std::shared_ptr<ScaledMesh> Scaled(const Mesh& mesh, Vector3 scale) {
  std::shared_ptr<ScaledMesh>& known =
      scaledMeshes[{mesh.Id(), mesh.ShapeVersion(), scale.x, scale.y, scale.z}];
  if (known) return known;
  // `scaled` is a second owner, not a reference. Without it a freshly made entry would have a use
  // count of 1 and, unless at full size, be erased just below.
  const auto scaled = known = OldOrNew(mesh, scale);
  std::erase_if(scaledMeshes, [](const auto& entry) {
    const auto mesh = Ref<Mesh>::From(std::get<0>(entry.first));
    const bool mayComeBack =
        mesh && mesh->ShapeVersion() == std::get<1>(entry.first) && IsAtFullSize(entry);
    return entry.second.use_count() == 1 && !mayComeBack;
  });
  return scaled;
}

/// What stretches in each frame, such as long legs, has no time to have its hull found anew.
std::shared_ptr<btConvexHullShape> Stretched(const btConvexHullShape& hull, const Vec& scale) {
  // A stretched hull is the hull of its stretched corners, with the same faces, so only places and
  // planes need new numbers. No axis of the scale may be 0, which MakeForm sees to.
  const auto shape = std::make_shared<btConvexHullShape>();
  for (int i = 0; i < hull.getNumPoints(); ++i)
    shape->addPoint(hull.getUnscaledPoints()[i] * scale, false);
  shape->recalcLocalAabb();
  shape->setMargin(0.005f);

  btConvexPolyhedron solid = *hull.getConvexPolyhedron();
  for (int i = 0; i < solid.m_vertices.size(); ++i) solid.m_vertices[i] *= scale;
  for (int i = 0; i < solid.m_uniqueEdges.size(); ++i)
    solid.m_uniqueEdges[i] = (solid.m_uniqueEdges[i] * scale).normalized();
  solid.m_localCenter *= scale;
  solid.m_extents *= scale.absolute();
  solid.m_radius = BT_LARGE_FLOAT;
  for (int i = 0; i < solid.m_faces.size(); ++i) {
    btFace& face = solid.m_faces[i];
    // Normals are divided by the scale, not multiplied. At scale (2, 1, 1) a face along (1, -1, 0)
    // with normal (1, 1, 0) comes to run along (2, -1, 0): (0.5, 1, 0) is square to that, (2, 1,
    // 0) isn't.
    const Vec normal = Vec(face.m_plane[0], face.m_plane[1], face.m_plane[2]) / scale;
    const btScalar length = normal.length();
    for (int axis = 0; axis < 3; ++axis) face.m_plane[axis] = normal[axis] / length;
    // Dividing the normal by the scale makes up for the stretched places, so the plane's offset
    // stays and only shares the division by the length.
    face.m_plane[3] /= length;
    const btScalar depth = normal.dot(solid.m_localCenter) / length + face.m_plane[3];
    solid.m_radius = std::min(solid.m_radius, std::fabs(depth));
    if (scale.x() * scale.y() * scale.z() < 0)
      std::reverse(&face.m_indices[0], &face.m_indices[0] + face.m_indices.size());
  }
  shape->setPolyhedralFeatures(solid);
  return shape;
}

}  // namespace

// ---- Every collider ----------------------------------------------------------------------------

Collider::~Collider() { delete solid_; }

void Collider::OnEnable() { PhysicsWorld::Get().Enter(*this); }
void Collider::OnDisable() { PhysicsWorld::Get().Leave(*this); }

void Collider::Changed() {
  if (!solid_) return;
  solid_->isFormed = false;
  PhysicsWorld::Get().Changed(*this);
}

void Collider::SetTrigger(bool trigger) {
  if (isTrigger_ == trigger) return;
  isTrigger_ = trigger;
  // The shape stays as it is, so `isFormed` isn't cleared as in Changed.
  if (solid_) PhysicsWorld::Get().Changed(*this);
}

Bounds Collider::WorldBounds() const {
  const Solid& solid = PhysicsWorld::Shaped(*this);
  if (!solid.form.shape) return {transform->Position(), Vector3::Zero};
  Vec low, high;
  solid.form.shape->getAabb(solid.PoseAt(transform->Position(), transform->Rotation()), low, high);
  return Bounds::MinMax(FromBullet(low), FromBullet(high));
}

Vector3 Collider::ClosestPoint(Vector3 point) const {
  return Physics::ClosestPoint(point, *this, transform->Position(), transform->Rotation());
}

Ref<Rigidbody> Collider::AttachedRigidbody() const { return PhysicsWorld::RigidbodyOf(*this); }

// ---- Shapes ------------------------------------------------------------------------------------

Form BoxCollider::MakeForm() const {
  const Vector3 half = Vector3::Scale(size_, Extent(*transform)) / 2;
  const float least = std::min({Mathf::Abs(half.x), Mathf::Abs(half.y), Mathf::Abs(half.z)});
  if (!IsSound(half) || !IsSound(center_)) return LeftOut(*this, "its size is no number");
  if (least < kThinnest) return LeftOut(*this, "it has no extent");
  return {std::make_shared<btBoxShape>(ToBullet(half).absolute()), At(center_, *transform)};
}

Form SphereCollider::MakeForm() const {
  const Vector3 extent = Extent(*transform);
  // A sphere can't become an ellipsoid, so the longest axis decides: radius 0.5 at scale (1, 3, 2)
  // gives 1.5.
  const float radius = radius_ * std::max({extent.x, extent.y, extent.z});
  if (!std::isfinite(radius) || !IsSound(center_)) return LeftOut(*this, "its size is no number");
  if (radius < kThinnest) return LeftOut(*this, "it has no extent");
  return {std::make_shared<btSphereShape>(radius), At(center_, *transform)};
}

Form CapsuleCollider::MakeForm() const {
  const Vec extent = ToBullet(Extent(*transform));
  const int up = static_cast<int>(direction_);
  const float radius = radius_ * std::max(extent[(up + 1) % 3], extent[(up + 2) % 3]);
  // Bullet wants the length between the centers of the round ends: height 2 and radius 0.5 at
  // scale 1 give 1. What is lower than it is wide becomes a sphere.
  const float length = std::max(0.f, height_ * extent[up] - 2 * radius);
  if (!std::isfinite(radius + length) || !IsSound(center_))
    return LeftOut(*this, "its size is no number");
  if (radius < kThinnest) return LeftOut(*this, "it has no extent");
  std::shared_ptr<btCollisionShape> shape;
  if (up == 0) shape = std::make_shared<btCapsuleShapeX>(radius, length);
  if (up == 1) shape = std::make_shared<btCapsuleShape>(radius, length);
  if (up == 2) shape = std::make_shared<btCapsuleShapeZ>(radius, length);
  return {shape, At(center_, *transform)};
}

Form MeshCollider::MakeForm() const {
  const Mesh* mesh = mesh_.Get();
  if (!mesh) return {};  // it may get one later
  const Vector3 extent = Extent(*transform);
  if (std::min({extent.x, extent.y, extent.z}) < kThinnest)
    return LeftOut(*this, "it has no extent");
  const Vector3 scale = transform->LossyScale();
  // Convex colliders ask at scale one, so all sizes share one hull that Stretched then fits. Other
  // meshes have the scale in their corners and need a tree for each.
  const auto scaled = Scaled(*mesh, convex_ ? Vector3::One : scale);
  if (!scaled->isSound) return LeftOut(*this, "its mesh has no sound triangles");
  if (!convex_) {
    scaled->Finish();
    // Bullet hangs the owner on the shape, so each collider needs one; the tree is shared.
    const std::shared_ptr<btBvhTriangleMeshShape> shape(
        new btBvhTriangleMeshShape(scaled->triangles.get(), true, false),
        [scaled](btBvhTriangleMeshShape* shape) { delete shape; });
    // The shape doesn't own the tree or the seams; the deleter above holds `scaled`, so they last
    // as long as the shape.
    shape->setOptimizedBvh(scaled->shape->getOptimizedBvh());
    shape->setTriangleInfoMap(&scaled->seams);
    return {shape, btTransform::getIdentity(), scaled->isClosed};
  }
  const btConvexHullShape* hull = scaled->Hull();
  if (!hull) return LeftOut(*this, "its hull is flat");
  return {Stretched(*hull, ToBullet(scale))};
}

/// What prepares shapes beside the game. A copy of this process has no such threads, so none stays
/// when a game is over.
static std::vector<std::future<void>> works;
// Clearing waits for work that still runs, as the destructor of a future from std::async does.
AT_START(Frame::On(Frame::kReset, [] { works.clear(); }));

// Scaled is called in the caller's thread, as its map has no lock; only the meshes go over to the
// other. Being held there, they can't be erased by Scaled meanwhile.
void MeshCollider::Prepare(const GameObject& prefab) {
  std::vector<std::shared_ptr<ScaledMesh>> meshes;
  for (const Ref<MeshCollider> collider : prefab.GetComponentsInChildren<MeshCollider>(true))
    if (const Mesh* mesh = collider->mesh_.Get(); mesh && !collider->convex_)
      meshes.push_back(Scaled(*mesh, collider->transform->LossyScale()));
  // Waiting 0 seconds only asks. Erasing work that still runs would hold up the caller until it is
  // done.
  std::erase_if(works, [](const std::future<void>& work) {
    return work.wait_for(std::chrono::seconds(0)) != std::future_status::timeout;
  });
  // Where no thread is to be had, nothing is prepared.
  works.push_back(std::async([meshes = std::move(meshes)] {
    // All trees come before the first seams: a MakeForm may be waiting in Finish for a tree, and
    // Find needs the finished shape.
    for (const auto& mesh : meshes) mesh->Finish();
    for (const auto& mesh : meshes)
      if (mesh->isSound) mesh->seams.Find(*mesh->shape);
  }));
}

void TerrainCollider::SetHeights(std::vector<float> heights, int columns, Vector3 size) {
  heights_ = std::move(heights);
  columns_ = columns;
  size_ = size;
  Changed();
}

Form TerrainCollider::MakeForm() const {
  if (heights_.empty()) return {};  // it may get some later
  const int rows = columns_ > 0 ? static_cast<int>(heights_.size()) / columns_ : 0;
  // The division drops a rest: 10 heights in 4 columns give 2 rows, and 2 * 4 isn't 10, so they
  // are refused.
  if (columns_ < 2 || rows < 2 || rows * columns_ != static_cast<int>(heights_.size()))
    return LeftOut(*this, "its heights don't fill a grid");
  if (!IsSound(size_) || std::min({size_.x, size_.y, size_.z}) < kThinnest)
    return LeftOut(*this, "it has no extent");
  if (!std::all_of(heights_.begin(), heights_.end(), [](float h) { return std::isfinite(h); }))
    return LeftOut(*this, "a height is no number");
  const auto [low, high] = std::minmax_element(heights_.begin(), heights_.end());
  // Bullet keeps only a pointer to the heights. The deleter holds this copy as long as the shape
  // lives, so SetHeights may replace `heights_` meanwhile.
  const auto heights = std::make_shared<std::vector<float>>(heights_);
  const std::shared_ptr<btHeightfieldTerrainShape> shape(
      new btHeightfieldTerrainShape(columns_, rows, heights->data(), *low, *high, 1, false),
      [heights](btHeightfieldTerrainShape* shape) { delete shape; });
  // Between 11 columns lie 10 cells, so a `size_.x` of 20 makes each 2 wide.
  shape->setLocalScaling(Vec(size_.x / (columns_ - 1), size_.y, size_.z / (rows - 1)));
  // Bullet puts the middle of the box around it at the origin.
  const Vec middle(size_.x / 2, (*low + *high) / 2 * size_.y, size_.z / 2);
  // This puts height 0 at the object's own level: heights from 0.2 to 0.6 with a `size_.y` of 10
  // reach from 2 to 6, and the middle is at 4.
  return {shape, btTransform(btQuaternion::getIdentity(), middle), true};
}

}  // namespace engine
