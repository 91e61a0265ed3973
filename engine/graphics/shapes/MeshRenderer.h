#pragma once

#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Texture.h"

namespace engine {

/// Where an object's shape is found: GetComponent<MeshFilter>() gives its MeshRenderer, which is
/// one.
class MeshFilter {
 public:
  /// Shared with all that show it.
  Ref<Mesh> sharedMesh() const { return mesh_; }
  void SetSharedMesh(Ref<Mesh> mesh) { mesh_ = mesh; }
  /// Its own, copied from the shared one when first asked for; empty when there was none.
  virtual Ref<Mesh> mesh() = 0;

 protected:
  virtual ~MeshFilter() = default;

  Ref<Mesh> mesh_;
};

/// Shows a mesh, with one material for each of its sub-meshes.
class MeshRenderer : public Renderer, public MeshFilter {
 public:
  Ref<Mesh> mesh() override;
  Bounds localBounds() const override;
  const Mesh* DrawnMesh() const override { return mesh_.Get(); }

 protected:
  void OnDestroy() override;
  void OnFieldsChanged() override;

 private:
  Ref<Mesh> ownMesh_;

  TYPE(MeshRenderer, Renderer)
};

/// Shows a mesh that bones bend and blend shapes change.
class SkinnedMeshRenderer : public Renderer {
 public:
  Ref<Mesh> sharedMesh;
  std::vector<Ref<Transform>> bones;  ///< as the mesh's bind poses are listed
  Ref<Transform> rootBone;            ///< the bounds move along with it; may be none

  int FindBlendShape(std::string_view name) const;  ///< -1 when there is none
  /// 0 to 100; others exaggerate.
  float GetBlendShapeWeight(int index) const;
  void SetBlendShapeWeight(int index, float weight);

  /// Writes the mesh as it is bent now, in the space of this object.
  void BakeMesh(Mesh& baked) const;

  Bounds localBounds() const override;
  void Prepare(const Camera& camera) override;
  const Mesh* DrawnMesh() const override { return sharedMesh ? baked_.get() : nullptr; }
  Bounds DrawnBounds() const override { return Transformed(baked_->bounds, DrawnMatrix()); }

  SkinnedMeshRenderer();
  ~SkinnedMeshRenderer() override;

 private:
  void Bend(Mesh& baked) const;  ///< writes vertices and normals alone
  void AddBlendShapes(Mesh& baked) const;
  void FollowBones(Mesh& baked) const;

  std::vector<float> blendShapeWeights_;
  std::unique_ptr<Mesh> baked_;
  std::pair<Ref<Mesh>, std::uint32_t> bakedFrom_;  ///< the mesh and its version
  int bakedFrame_ = -1;

  TYPE(SkinnedMeshRenderer, Renderer)
};

/// A picture, or a part of one, in the world.
class Sprite : public Asset {
 public:
  Ref<Texture2D> texture;
  Rect rect;                  ///< in pixels from the bottom left; empty for the whole texture
  Vector2 pivot{0.5f, 0.5f};  ///< 0 to 1; lies at the object's position
  float pixelsPerUnit = 100;
  Vector4 border;  ///< left, bottom, right, top: pixels that don't stretch in canvases

  /// The part of the texture, 0 to 1.
  Rect UvRect() const;
  Vector2 SizeInPixels() const;

  static Ref<Sprite> Create(Ref<Texture2D> texture, Rect rect, Vector2 pivot,
                            float pixelsPerUnit = 100);

  TYPE(Sprite, Asset)
};

class SpriteRenderer : public Renderer {
 public:
  Ref<Sprite> sprite;
  Color color = Color::White;
  bool flipX = false, flipY = false;

  Bounds localBounds() const override;
  void Prepare(const Camera& camera) override;
  const Mesh* DrawnMesh() const override { return sprite ? mesh_.get() : nullptr; }

  SpriteRenderer();
  ~SpriteRenderer() override;

 private:
  std::unique_ptr<Mesh> mesh_;

  TYPE(SpriteRenderer, Renderer)
};

}  // namespace engine
