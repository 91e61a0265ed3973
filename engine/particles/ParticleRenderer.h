#pragma once

#include <memory>

#include "engine/graphics/Renderer.h"

namespace engine {

class ParticleSystem;

enum class ParticleRenderMode {
  Billboard,  ///< a square that faces the camera
  Stretch,    ///< one drawn out along the way it flies
  Mesh,       ///< a shape that tumbles
};

/// Shows the particles of the ParticleSystem beside it, in the colours they have at the moment.
class ParticleRenderer : public Renderer {
 public:
  ParticleRenderMode renderMode = ParticleRenderMode::Billboard;
  float lengthScale = 1;        ///< Stretch: length against size
  float velocityScale = 0.05f;  ///< Stretch: metres longer for each metre a second
  Ref<Mesh> mesh;
  float mostPerMetre = 0;  ///< Mesh: no larger for each metre from the eye; 0 for no limit
  bool facesEye = false;   ///< Mesh: as a ring must, or it is a line from the side

  Bounds localBounds() const override;
  void Prepare(const Camera& camera) override;
  const Mesh* DrawnMesh() const override;
  const Matrix4x4& DrawnMatrix() const override { return Matrix4x4::Identity; }

  ParticleRenderer();
  ~ParticleRenderer() override;

 private:
  struct Look;
  Matrix4x4 ShownFrom(const ParticleSystem& system) const;
  void DrawSquares(const ParticleSystem& system, const Camera& camera);
  void DrawMeshes(const ParticleSystem& system, Vector3 eye);

  std::unique_ptr<Mesh> drawn_;
  mutable Bounds bounds_;
  mutable int boundsFrame_ = -1;

  TYPE(ParticleRenderer, Renderer)
};

}  // namespace engine
