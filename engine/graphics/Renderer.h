#pragma once

#include <memory>
#include <vector>

#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"

namespace engine {

class Camera;

enum class ShadowCastingMode { Off, On, TwoSided, ShadowsOnly };

/// The box around a box that a matrix has moved, turned and scaled.
Bounds Transformed(const Bounds& box, const Matrix4x4& matrix);

/// Base of everything that is seen in the world.
class Renderer : public Behaviour {
 public:
  ShadowCastingMode shadowCastingMode = ShadowCastingMode::On;
  bool receiveShadows = true;
  int sortingOrder = 0;  ///< among see-through things: higher ones are drawn later

  /// Its own materials, copied from the shared ones when first asked for. Copies keep the name.
  Ref<Material> material();
  std::vector<Ref<Material>> materials();
  /// Those that it shares with others; writing to one changes it everywhere.
  Ref<Material> sharedMaterial() const { return materials_.empty() ? nullptr : materials_[0]; }
  const std::vector<Ref<Material>>& sharedMaterials() const { return materials_; }
  void SetMaterial(Ref<Material> material);
  void SetMaterials(std::vector<Ref<Material>> materials);

  /// Values that hold for this renderer alone and beat those of its materials.
  void SetPropertyBlock(const MaterialPropertyBlock& block);
  void GetPropertyBlock(MaterialPropertyBlock& block) const;

  virtual Bounds localBounds() const = 0;
  Bounds bounds() const;  ///< in the world
  /// Whether it stands in the view of a camera, hidden or not; also when nothing is drawn.
  bool isVisible() const;

  /// Brings what it draws up to date; asked when a camera sees it.
  virtual void Prepare(const Camera& /*camera*/) {}
  /// The sub-meshes to draw, one for each material.
  virtual const Mesh* DrawnMesh() const = 0;
  virtual const Matrix4x4& DrawnMatrix() const;
  /// The box around that, once it has been prepared.
  virtual Bounds DrawnBounds() const { return bounds(); }
  /// For this frame, there instead of where it is.
  void DrawAt(const Matrix4x4& place);

  // For those who draw.
  const std::shared_ptr<const MaterialPropertyBlock>& Block() const { return block_; }
  static const std::vector<Renderer*>& All();

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
  void OnFieldsChanged() override;

 private:
  Ref<Material> Own(std::size_t index);

  Ref<Material> material_;  ///< in data: short for a list of one
  std::vector<Ref<Material>> materials_;
  std::vector<Ref<Material>> own_;  ///< copies it has made
  std::shared_ptr<const MaterialPropertyBlock> block_;
  std::size_t index_ = 0;  ///< in All()
  Matrix4x4 place_;        ///< of DrawAt,
  int placedFrame_ = -1;   ///< in that frame

  TYPE(Renderer, Behaviour)
};

}  // namespace engine
