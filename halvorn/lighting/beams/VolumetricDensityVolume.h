#pragma once

#include <memory>
#include <vector>

#include "engine/base/Matrix4x4.h"
#include "engine/base/Shapes.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/space/LooseOctree.h"

namespace halvorn {

/// How thick the air is within a box, from place to place.
enum class DensityShape {
  Even,
  Soft,   ///< thins out towards all sides
  Layer,  ///< thins out upwards, as mist that lies on the ground
  Ball
};
enum class DensityBlend { Add, TakeAway };

/// A cube of dense air, as large as its object is scaled: mist and steam. Beams shine in it, and
/// the sun and the sky light it if the sun has a VolumetricLightRenderer.
class VolumetricDensityVolume : public Behaviour {
 public:
  DensityBlend blendMode = DensityBlend::Add;
  DensityShape shape = DensityShape::Soft;
  float density = 0.1f;  ///< share of the light that a metre takes; 0 for none

  const Bounds& Reach() const { return bounds_; }
  const Matrix4x4& WorldToLocal() const { return worldToLocal_; }

  void UpdateIfMoved();  ///< each frame, before anybody looks

  static const std::vector<VolumetricDensityVolume*>& All();
  /// Those that may be seen, sorted by shape.
  static void ListWithin(std::span<const Plane> planes, const Bounds& box,
                         std::vector<VolumetricDensityVolume*>& found);

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnDrawGizmos() override;

 private:
  using Tree = LooseOctree<VolumetricDensityVolume*>;
  static Tree& Octree();
  void UpdateBounds();

  std::shared_ptr<Tree::Entry> octreeEntry_;
  Bounds bounds_;
  Matrix4x4 worldToLocal_;
  std::uint32_t seenChange_ = 0;

  TYPE(VolumetricDensityVolume, Behaviour)
};

}  // namespace halvorn
