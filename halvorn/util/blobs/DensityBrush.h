#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ShapeDensityGenerator;

/// Fills a part of the volume above it when it starts. Moved later, it changes nothing.
class DensityBrush : public Behaviour {
 public:
  Ref<ShapeDensityGenerator> generator;  ///< found here or above when empty
  float falloff = 0.2f;                  ///< from its surface inwards, in its own space
  bool subtract = false;                 ///< carves instead

  float Sign() const { return subtract ? -1.0f : 1.0f; }

 protected:
  void Start() override;
  virtual void Apply() = 0;
  /// Green is the shape; the surface that it leaves, as far as its falloff goes, is white, or red
  /// where it carves.
  void OnDrawGizmos() override;
  virtual void DrawShape(float smaller) const = 0;

  TYPE(DensityBrush, Behaviour)
};

class BoxDensityBrush : public DensityBrush {
 public:
  Vector3 halfExtents = Vector3::One;

 protected:
  void Apply() override;
  void DrawShape(float smaller) const override;

  TYPE(BoxDensityBrush, DensityBrush)
};

class SphereDensityBrush : public DensityBrush {
 public:
  float radius = 1;

 protected:
  void Apply() override;
  void DrawShape(float smaller) const override;

  TYPE(SphereDensityBrush, DensityBrush)
};

}  // namespace halvorn
