#pragma once

#include <memory>
#include <string>
#include <vector>

#include "halvorn/util/blobs/BlobPiece.h"
#include "halvorn/util/blobs/VoxelMeshGenerator.h"

namespace engine {
class MeshRenderer;
class SkinnedMeshRenderer;
}  // namespace engine

namespace halvorn {

/// A ball of a blob, placed by hand.
class BlobBone : public Behaviour {
 public:
  float radius = 1;
  bool negative = false;  ///< takes away from the others

  virtual float Weight() const { return negative ? -1.0f : 1.0f; }

 protected:
  void OnDrawGizmos() override;

  TYPE(BlobBone, Behaviour)
};

/// A bone without a ball.
class BlobJoint : public BlobBone {
 public:
  float Weight() const override { return 0; }

  TYPE(BlobJoint, BlobBone)
};

/// Grows one smooth skin around the balls below `rootBone`, when it starts and when it is told to.
class BlobMeshGenerator : public VoxelMeshGenerator {
 public:
  Ref<Transform> boneRoot;  ///< Stands where the renderer does. All below it is replaced each time
  Ref<BlobBone> rootBone;
  Ref<BlobPieceLink> piecePrefab;  ///< copied for each ball; may be none
  bool useCustomBounds = false;    ///< grows only within `bounds`, and is open where they cut it

  void Generate() override;
  /// Why there is no new mesh; empty when there is one.
  const std::string& LastError() const { return lastError_; }

 protected:
  void Start() override { Generate(); }
  void OnGUI() override;
  void OnDrawGizmos() override;

  virtual BlobBuild Build(const BlobSettings& settings) = 0;
  /// Where a bone is in the space of whoever shows the mesh.
  Vector3 PlaceOf(const Transform& bone, const Transform& renderer) const;

 private:
  static void DestroyAll(const std::vector<Ref<GameObject>>& objects);
  void RememberCreated();

  std::string lastError_;
  std::vector<Ref<GameObject>> createdObjects_;  ///< a copy of a grown one replaces its own

  TYPE(BlobMeshGenerator, VoxelMeshGenerator)
};

/// A blob that moves with its bones. What hangs on an object without a BlobBone is left out.
class SkinnedBlobMeshGenerator : public BlobMeshGenerator {
 public:
  Ref<SkinnedMeshRenderer> skinnedRenderer;

  /// The bones of the last mesh; none before the first.
  const BlobBoneNode* RootNode() const { return rootNode_.get(); }

  Ref<Mesh> SharedMesh() const override;
  void SetSharedMesh(Ref<Mesh> mesh) override;

 private:
  BlobBuild Build(const BlobSettings& settings) override;
  void GatherBones(const Transform& from, BlobBoneNode& node) const;

  std::unique_ptr<BlobBoneNode> rootNode_;

  TYPE(SkinnedBlobMeshGenerator, BlobMeshGenerator)
};

/// A blob that stays as it is. The root bone itself is no part of it.
class StaticBlobMeshGenerator : public BlobMeshGenerator {
 public:
  Ref<MeshRenderer> meshFilter;

  /// The balls of the last mesh.
  const BlobPieceSet& Pieces() const { return pieces_; }

  Ref<Mesh> SharedMesh() const override;
  void SetSharedMesh(Ref<Mesh> mesh) override;

 private:
  BlobBuild Build(const BlobSettings& settings) override;
  void GatherPieces(const Transform& from);

  BlobPieceSet pieces_;

  TYPE(StaticBlobMeshGenerator, BlobMeshGenerator)
};

}  // namespace halvorn
