/*
 * Collects the bones placed by hand below rootBone, has VoxelMeshBuilder grow a mesh from them and
 * swaps the result in for the last one. Generate runs the whole exchange and calls Build, which
 * the skinned kind answers with a tree of nodes and the static kind with a flat set of pieces.
 * Both express positions through PlaceOf. The objects made for a mesh are tracked in
 * createdObjects_, so that the next successful run, or a failed one, can clear away just its
 * share.
 */
#include "halvorn/util/blobs/BlobMeshGenerator.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Log.h"
#include "engine/graphics/Gizmos.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {

DESCRIBE(BlobBone, FIELDS(radius, negative))
DESCRIBE(BlobJoint)
DESCRIBE(BlobMeshGenerator,
         FIELDS(boneRoot, rootBone, piecePrefab, useCustomBounds, createdObjects_))
DESCRIBE(SkinnedBlobMeshGenerator, FIELDS(skinnedRenderer))
DESCRIBE(StaticBlobMeshGenerator, FIELDS(meshFilter))

void BlobMeshGenerator::Generate() {
  // The old objects are set aside but not destroyed yet, since they are needed again if the build
  // fails.
  const std::vector<Ref<GameObject>> before = std::exchange(createdObjects_, {});
  const BlobBuild built =
      Build({.surface = GetSurface(),
             .voxelSize = VoxelSize(),
             .autoVoxelSize = autoVoxelSize,
             .quality = quality,
             .customBounds = useCustomBounds ? std::optional(bounds) : std::nullopt,
             .piecePrefab = piecePrefab});
  // Old and new objects both hang below boneRoot at this point, so all of them are gathered first
  // and the old ones are then taken out of the list.
  RememberCreated();
  std::erase_if(createdObjects_, [&](const auto& it) { return std::ranges::count(before, it); });
  lastError_ = built.error.empty() ? "" : "No blob mesh: " + built.error;
  if (!lastError_.empty()) {  // the last one stays, and so do its bones
    Log::Error(lastError_, this);
    Destroy(built.mesh);
    // Destroys what the failed build left behind and puts the old list back, so that the next run
    // still knows which objects to replace.
    DestroyAll(std::exchange(createdObjects_, before));
    return;
  }
  DestroyAll(before);
  Show(built.mesh);
}

Vector3 BlobMeshGenerator::PlaceOf(const Transform& bone, const Transform& renderer) const {
  // The offset is taken from this generator and converted as a vector, so the renderer's turning
  // counts but its own position doesn't: with the generator at (10, 0, 0) and the bone at (12, 0,
  // 0), it is (2, 0, 0) that gets converted.
  return renderer.InverseTransformVector(bone.Position() - transform->Position());
}

void BlobMeshGenerator::DestroyAll(const std::vector<Ref<GameObject>>& objects) {
  for (GameObject& object : Alive(objects)) {
    // Children are let go first, so that destroying an object doesn't take along any that hang on
    // it; those in the list have their own turn.
    object.transform->DetachChildren();
    Destroy(&object);
  }
}

void BlobMeshGenerator::RememberCreated() {
  // The lambda is handed itself to recurse, which needs the return type spelled out. Parents come
  // before their children in the list.
  const auto remember = [this](const auto& again, const Transform& parent) -> void {
    for (Transform* child : parent.Children()) {
      createdObjects_.push_back(child->gameObject);
      again(again, *child);
    }
  };
  remember(remember, *boneRoot);
}

void BlobMeshGenerator::OnDrawGizmos() {
  if (!useCustomBounds) return;
  Gizmos::matrix = transform->LocalToWorld();
  Gizmos::DrawWireCube(bounds.center, bounds.Size());
}

/// As large as a ball would be that grows alone, and a blue bone from the one that it hangs on.
void BlobBone::OnDrawGizmos() {
  const auto generator = HierarchyUtility::FindInSelfOrParents<BlobMeshGenerator>(transform);
  if (Weight() == 0 || (generator && generator->rootBone == Ref<BlobBone>(this))) return;
  Gizmos::color = negative ? Color::Red : Color::White;
  Gizmos::matrix = transform->LocalToWorld();
  // With an isoLevel of 0.25 a radius of 2 is drawn as 2 * (1 - 0.5) = 1.
  Gizmos::DrawWireSphere(Vector3::Zero,
                         generator ? radius * (1 - std::sqrt(generator->isoLevel)) : radius);

  const auto above = transform->Parent() ? transform->Parent()->GetComponent<BlobBone>() : nullptr;
  if (!above || above->Weight() == 0 || !dynamic_cast<SkinnedBlobMeshGenerator*>(generator.Get()))
    return;
  const Vector3 from = above->transform->Position(), way = transform->Position() - from;
  // Two bones in the same place give no direction to look along.
  if (way == Vector3::Zero) return;
  Gizmos::color = Color::Blue;
  // This space has its origin at the upper bone and reaches this one at Forward, so the lines
  // below are in parts of the bone's length: a bone 3 long gets a cross 0.6 wide at its start,
  // from which the lines run to its tip.
  Gizmos::matrix =
      Matrix4x4::TRS(from, Quaternion::LookRotation(way), Vector3::One * way.Magnitude());
  constexpr float kThick = 0.1f;
  for (const Vector3 side : {Vector3::Right, Vector3::Up}) {
    Gizmos::DrawLine(side * kThick, side * -kThick);
    Gizmos::DrawLine(side * kThick, Vector3::Forward);
    Gizmos::DrawLine(side * -kThick, Vector3::Forward);
  }
}

void BlobMeshGenerator::OnGUI() {
  if (!lastError_.empty()) GUI::Label({10, 10, 800, 60}, lastError_);
}

// ---- Skinned

BlobBuild SkinnedBlobMeshGenerator::Build(const BlobSettings& settings) {
  rootNode_ = std::make_unique<BlobBoneNode>();
  rootNode_->name = rootBone->Name();
  rootNode_->radius = rootBone->radius;
  rootNode_->weight = rootBone->Weight();
  rootNode_->position = PlaceOf(*rootBone->transform, *skinnedRenderer->transform);
  GatherBones(*rootBone->transform, *rootNode_);

  BlobBuild built = VoxelMeshBuilder::BuildSkinned(*rootNode_, boneRoot, settings);
  // Leaves before the renderer is touched, so the mesh it still shows keeps the bones that belong
  // to it.
  if (!built.error.empty()) return built;
  built.mesh->bounds = Bounds(Vector3::Zero, {500, 500, 500});  // wherever its bones take it
  built.mesh->Changed(true);
  skinnedRenderer->bones = built.bones;
  skinnedRenderer->rootBone = boneRoot;
  return built;
}

void SkinnedBlobMeshGenerator::GatherBones(const Transform& from, BlobBoneNode& node) const {
  for (const Transform* child : from.Children()) {
    const Ref<BlobBone> bone = child->GetComponent<BlobBone>();
    // Skips everything further down as well. A BlobJoint is a BlobBone and gets a node of weight
    // 0, so the bones below it are reached.
    if (!bone) continue;
    const Vector3 place = PlaceOf(*child, *skinnedRenderer->transform);
    // A factor of 0 never counts as crowding, so there is a node even where two bones coincide.
    const Ref<BlobBoneNode> next = node.AddChild(place, bone->radius, 0);
    next->name = child->Name();
    next->weight = bone->Weight();
    GatherBones(*child, *next);
  }
}

Ref<Mesh> SkinnedBlobMeshGenerator::SharedMesh() const { return skinnedRenderer->sharedMesh; }
void SkinnedBlobMeshGenerator::SetSharedMesh(Ref<Mesh> mesh) { skinnedRenderer->sharedMesh = mesh; }

// ---- Static

BlobBuild StaticBlobMeshGenerator::Build(const BlobSettings& settings) {
  pieces_.Clear();
  GatherPieces(*rootBone->transform);
  return VoxelMeshBuilder::BuildStatic(pieces_, boneRoot, settings);
}

void StaticBlobMeshGenerator::GatherPieces(const Transform& from) {
  for (const Transform* child : from.Children()) {
    // An object without a BlobBone adds no piece, but the search goes on below it, unlike in
    // GatherBones. The factor of 0 again makes sure that there is a piece to give the weight to.
    if (const Ref<BlobBone> bone = child->GetComponent<BlobBone>())
      pieces_.AddPiece(PlaceOf(*child, *meshFilter->transform), 0, bone->radius, child->Name())
          ->weight = bone->Weight();
    GatherPieces(*child);
  }
}

Ref<Mesh> StaticBlobMeshGenerator::SharedMesh() const { return meshFilter->sharedMesh(); }
void StaticBlobMeshGenerator::SetSharedMesh(Ref<Mesh> mesh) { meshFilter->SetSharedMesh(mesh); }

}  // namespace halvorn
