#pragma once

#include "engine/graphics/CommandBuffer.h"

namespace engine {

/// Drawing by hand, a vertex at a time, with the pass that Material::SetPass has prepared. Quads
/// are four vertices in a row. It goes where pictures go at that moment: inside OnPostRender what
/// the camera draws into, after Graphics::SetRenderTarget that texture.
class GL {
 public:
  enum Mode { Lines = 1, Triangles = 4, Quads = 7 };

  static void PushMatrix();
  static void PopMatrix();
  static void LoadIdentity();
  /// 0 to 1 across the target, from the bottom left.
  static void LoadOrtho();
  static void LoadProjectionMatrix(const Matrix4x4& matrix);

  static void Begin(Mode mode);
  static void Color(engine::Color color) { color_ = color; }
  static void TexCoord2(float u, float v) { uv_ = {u, v}; }
  static void Vertex3(float x, float y, float z) { Vertex({x, y, z}); }
  static void Vertex(Vector3 position);
  static void End();

  /// Points are in the world of such a camera from here on.
  static void SetCamera(const Matrix4x4& view, const Matrix4x4& projection);
  static void Clear(bool depth, bool color, engine::Color background);

  static bool SetPass(const Material& material, int pass);
  /// With the prepared pass, at once.
  static void DrawMeshNow(Ref<Mesh> mesh, const Matrix4x4& matrix, int subMesh = 0);
  static void DrawProceduralIndirect(MeshTopology topology, Ref<ComputeBuffer> arguments);

 private:
  static inline engine::Color color_ = engine::Color::White;
  static inline Vector2 uv_;
};

}  // namespace engine
