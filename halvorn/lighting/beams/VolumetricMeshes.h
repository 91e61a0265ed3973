#pragma once

#include "engine/graphics/shapes/Mesh.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The shapes that hold the light of lamps.
struct VolumetricMeshes {
  /// With its tip at the origin and its base at z = 1: around a circle of half a metre, or within
  /// it when `circumscribed`.
  static Ref<Mesh> CreatePyramidMesh(int sides, bool circumscribed);
  /// Of even triangles, each divided in four as often as told.
  static Ref<Mesh> CreateSphereMesh(int subdivisions, float radius);

  static Ref<Mesh> CreateQuadMesh();  ///< over the whole picture, for shaders of effects

  static Ref<Mesh> Quad();   ///< that one
  static Ref<Mesh> Spot();   ///< holds a cone of length 1 and width 1
  static Ref<Mesh> Point();  ///< holds a ball of width 1
};

}  // namespace halvorn
