/*
 * Brings meshes, skinned meshes and sprites into the form in which they are drawn. A MeshRenderer
 * shows the mesh it is given and makes a copy of its own when mesh() is asked for one to write to.
 * The skinned and the sprite renderer fill a private mesh in Prepare, so that must run before what
 * DrawnMesh returns is up to date. Skinning goes from the shared lists through blend shapes to
 * bones; a sprite becomes a rectangle of four corners.
 */
#include "engine/graphics/shapes/MeshRenderer.h"

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

DESCRIBE(MeshRenderer, FIELDS(mesh_))
DESCRIBE(SkinnedMeshRenderer, FIELDS(sharedMesh, bones, rootBone, blendShapeWeights_))
DESCRIBE(Sprite, FIELDS(texture, rect, pivot, pixelsPerUnit, border), MUST_HAVE(texture))
DESCRIBE(SpriteRenderer, FIELDS(sprite, color, flipX, flipY))

AT_START(Resources::Keep<Sprite>("shared", "sprite"));
AT_START(Resources::StandInFor<Sprite>([] {
  return Ref<Object>(Sprite::Create(Texture2D::Magenta(), {}, {0.5f, 0.5f}, 1));
}));

/// What has no material of its own isn't drawn.
static std::string WhyUnseen(const Component& component) {
  // Skinned meshes and sprites fail this cast and pass, as do disabled renderers. A mesh of 3
  // sub-meshes with 2 materials is reported; spare materials are not.
  const auto* shape = dynamic_cast<const MeshRenderer*>(&component);
  const Mesh* mesh = shape && shape->enabled() ? shape->DrawnMesh() : nullptr;
  if (!mesh || std::ssize(shape->sharedMaterials()) >= mesh->SubMeshCount()) return {};
  return Text("MeshRenderer needs a material for each slot of its mesh: ", mesh->SubMeshCount());
}
AT_START(AlsoCheck(&WhyUnseen));

void MeshRenderer::OnDestroy() {
  Renderer::OnDestroy();
  Destroy(ownMesh_);
}

// The owner mark tells a copy from a shared mesh. Once another mesh has been set the mark no
// longer fits, so the old copy is destroyed and a new one is made and marked.
Ref<Mesh> MeshRenderer::mesh() {
  if (mesh_ && mesh_->owner == Ref<Object>(this)) return mesh_;
  Destroy(ownMesh_);
  ownMesh_ = mesh_ ? Instantiate(mesh_) : Ref<Mesh>(new Mesh);
  ownMesh_->owner = this;
  return mesh_ = ownMesh_;
}

// A mesh_ taken over from another renderer may be that one's own copy; mesh() then makes a
// separate one, so that the two don't write to the same lists.
void MeshRenderer::OnFieldsChanged() {
  Renderer::OnFieldsChanged();
  if (mesh_ && mesh_->owner) mesh();  // as with materials
}

Bounds MeshRenderer::localBounds() const { return mesh_ ? mesh_->bounds : Bounds(); }

// ---- Skinned meshes

SkinnedMeshRenderer::SkinnedMeshRenderer() : baked_(std::make_unique<Mesh>()) {}
SkinnedMeshRenderer::~SkinnedMeshRenderer() = default;

int SkinnedMeshRenderer::FindBlendShape(std::string_view name) const {
  if (!sharedMesh) return -1;
  const auto& shapes = sharedMesh->blendShapes;
  for (std::size_t i = 0; i < shapes.size(); ++i)
    if (shapes[i].name == name) return static_cast<int>(i);
  return -1;
}

float SkinnedMeshRenderer::GetBlendShapeWeight(int index) const {
  // A negative index becomes a huge number here, so one comparison catches both ends.
  const auto place = static_cast<std::size_t>(index);
  return place < blendShapeWeights_.size() ? blendShapeWeights_[place] : 0;
}

void SkinnedMeshRenderer::SetBlendShapeWeight(int index, float weight) {
  const auto place = static_cast<std::size_t>(index);
  if (!sharedMesh || place >= sharedMesh->blendShapes.size()) return;
  if (place >= blendShapeWeights_.size()) blendShapeWeights_.resize(place + 1);
  blendShapeWeights_[place] = weight;
}

Bounds SkinnedMeshRenderer::localBounds() const {
  if (!sharedMesh) return {};
  Bounds box = sharedMesh->bounds;
  if (rootBone) box.center += transform->InverseTransformPoint(rootBone->Position());
  box.extents = box.extents * 1.5f;  // limbs reach beyond the pose it was drawn in
  return box;
}

void SkinnedMeshRenderer::BakeMesh(Mesh& baked) const {
  baked.uv = sharedMesh->uv;
  baked.uv2 = sharedMesh->uv2;
  baked.colors = sharedMesh->colors;
  baked.subMeshes = sharedMesh->subMeshes;
  Bend(baked);
}

// Starts from the shared lists each time, or the offsets would pile up from frame to frame. Blend
// shapes come before bones because their offsets belong to the unbent mesh and must be turned
// along with it.
void SkinnedMeshRenderer::Bend(Mesh& baked) const {
  baked.vertices = sharedMesh->vertices;
  baked.normals = sharedMesh->normals;
  AddBlendShapes(baked);
  FollowBones(baked);
  baked.Changed();
}

void SkinnedMeshRenderer::AddBlendShapes(Mesh& baked) const {
  for (std::size_t shape = 0; shape < sharedMesh->blendShapes.size(); ++shape) {
    const float weight = GetBlendShapeWeight(static_cast<int>(shape)) / 100;
    if (weight == 0) continue;
    const BlendShape& offsets = sharedMesh->blendShapes[shape];
    for (std::size_t i = 0; i < offsets.vertices.size() && i < baked.vertices.size(); ++i)
      baked.vertices[i] += offsets.vertices[i] * weight;
    for (std::size_t i = 0; i < offsets.normals.size() && i < baked.normals.size(); ++i)
      baked.normals[i] += offsets.normals[i] * weight;
  }
}

/// What a vertex is moved by; all zeros when no bone holds it.
static Matrix4x4 MixPoses(const BoneWeight& weights, const std::vector<Matrix4x4>& poses) {
  Matrix4x4 pose{};
  for (int k = 0; k < 4; ++k) {
    const auto bone = static_cast<std::size_t>(weights.bones[k]);
    if (weights.weights[k] == 0 || bone >= poses.size()) continue;
    for (int column = 0; column < 4; ++column)
      pose.columns[column] += poses[bone].columns[column] * weights.weights[k];
  }
  return pose;
}

void SkinnedMeshRenderer::FollowBones(Mesh& baked) const {
  const Mesh& mesh = *sharedMesh;
  if (mesh.bindposes.empty()) return;
  const Matrix4x4 toLocal = transform->WorldToLocal();
  std::vector<Matrix4x4> poses(mesh.bindposes.size(), Matrix4x4::Identity);
  // Read from right to left: from the mesh into the bone, out to the world, back into this object.
  // A missing bone leaves the identity, which keeps its vertices in place.
  for (std::size_t i = 0; i < poses.size() && i < bones.size(); ++i)
    if (bones[i]) poses[i] = toLocal * bones[i]->LocalToWorld() * mesh.bindposes[i];

  for (std::size_t i = 0; i < mesh.boneWeights.size() && i < baked.vertices.size(); ++i) {
    const Matrix4x4 pose = MixPoses(mesh.boneWeights[i], poses);
    // This element adds up the weights that counted, such as 0.75 + 0.25 = 1, since each pose has
    // 1 there.
    if (pose(3, 3) == 0) continue;  // stays where it is
    baked.vertices[i] = pose.MultiplyPoint3x4(baked.vertices[i]);
    if (i < baked.normals.size())
      baked.normals[i] = pose.MultiplyVector(baked.normals[i]).Normalized();
  }
}

void SkinnedMeshRenderer::Prepare(const Camera&) {
  // However many cameras ask, the mesh is bent once a frame. The frame is noted only when there is
  // a mesh, so one set later in the same frame is still baked.
  if (!sharedMesh || bakedFrame_ == Time::frameCount) return;
  bakedFrame_ = Time::frameCount;
  const std::pair source{sharedMesh, sharedMesh->Version()};
  // The exchange stores the new source and hands back the old one. The same mesh at the same
  // version needs only new vertices and normals; otherwise the other lists are copied as well.
  if (std::exchange(bakedFrom_, source) == source)
    Bend(*baked_);
  else
    BakeMesh(*baked_);
}

// ---- Sprites

Rect Sprite::UvRect() const {
  // 32 pixels at x 64 of a texture 256 wide give x 0.25 and width 0.125.
  if (!texture || rect.width <= 0 || texture->width() == 0) return {0, 0, 1, 1};
  const auto width = static_cast<float>(texture->width());
  const auto height = static_cast<float>(texture->height());
  return {rect.x / width, rect.y / height, rect.width / width, rect.height / height};
}

Vector2 Sprite::SizeInPixels() const {
  if (rect.width > 0) return rect.Size();
  return texture
             ? Vector2(static_cast<float>(texture->width()), static_cast<float>(texture->height()))
             : Vector2();
}

Ref<Sprite> Sprite::Create(Ref<Texture2D> texture, Rect rect, Vector2 pivot, float pixelsPerUnit) {
  auto* sprite = new Sprite;
  sprite->texture = texture;
  sprite->rect = rect;
  sprite->pivot = pivot;
  sprite->pixelsPerUnit = pixelsPerUnit;
  return sprite;
}

SpriteRenderer::SpriteRenderer() : mesh_(std::make_unique<Mesh>()) {
  shadowCastingMode = ShadowCastingMode::Off;
}
SpriteRenderer::~SpriteRenderer() = default;

Bounds SpriteRenderer::localBounds() const {
  if (!sprite) return {};
  // 200 by 100 pixels at 100 per unit make 2 by 1 units; a pivot of (0.5, 0) then puts the corners
  // at (-1, 0) and (1, 1).
  const Vector2 size = sprite->SizeInPixels() / sprite->pixelsPerUnit;
  const Vector2 low{-sprite->pivot.x * size.x, -sprite->pivot.y * size.y};
  return Bounds::MinMax(Vector3(low), Vector3(low + size));
}

void SpriteRenderer::Prepare(const Camera&) {
  if (!sprite) return;
  if (!sharedMaterial()) SetMaterial(Resources::Load<Material>("sprite"));
  const Bounds box = localBounds();
  const Vector3 low = box.Min(), high = box.Max();
  Rect uv = sprite->UvRect();
  // Starts at the far edge and runs backwards: {0, 0, 1, 1} becomes {1, 0, -1, 1}. The corners
  // don't move, so the pivot isn't mirrored.
  if (flipX) uv = {uv.x + uv.width, uv.y, -uv.width, uv.height};
  if (flipY) uv = {uv.x, uv.y + uv.height, uv.width, -uv.height};
  mesh_->vertices = {low, {low.x, high.y}, high, {high.x, low.y}};
  mesh_->uv = {uv.Min(), {uv.x, uv.y + uv.height}, uv.Max(), {uv.x + uv.width, uv.y}};
  mesh_->colors.assign(4, color);
  if (mesh_->subMeshes.empty()) mesh_->SetTriangles({0, 1, 2, 0, 2, 3});
  mesh_->Changed();
  MaterialPropertyBlock block;
  GetPropertyBlock(block);
  block.SetTexture("mainTexture", sprite->texture);
  SetPropertyBlock(block);
}

}  // namespace engine
