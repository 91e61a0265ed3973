#pragma once

#include "engine/base/AtStart.h"
#include "engine/graphics/Batch.h"
#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/Renderer.h"

namespace engine {

class Camera;

/// Drawing at once.
class Graphics {
 public:
  /// Runs recorded commands now.
  static void ExecuteCommandBuffer(const CommandBuffer& buffer);

  /// Copies a picture, or runs it through a material that finds it as "mainTexture"; pass -1 runs
  /// all passes. A target of none is the screen; source and target may be the same.
  static void Blit(Ref<Texture> source, Ref<RenderTexture> target, Ref<Material> material = {},
                   int pass = -1);
  /// Through one pass that reads the source at up to four places: it finds `offsets`, given in
  /// pixels, as "tapOffsets" in shares of the picture.
  static void BlitMultiTap(Ref<Texture> source, Ref<RenderTexture> target, Ref<Material> material,
                           std::span<const Vector2> offsets);
  static void SetRenderTarget(Ref<RenderTexture> target);

  /// Triangles in pixels; a target of none is the screen.
  static void Draw(const Batch& batch, Ref<RenderTexture> target = {});

  /// Shows a mesh in this frame only, as if an object had it; to all cameras or to one.
  static void DrawMesh(Ref<Mesh> mesh, const Matrix4x4& matrix, Ref<Material> material,
                       int layer = 0, Ref<Camera> camera = {}, int subMesh = 0,
                       const MaterialPropertyBlock* properties = nullptr,
                       ShadowCastingMode castShadows = ShadowCastingMode::On,
                       bool receiveShadows = true);

  /// A line in the world, over everything; it lasts for this frame or for `duration` seconds.
  static void DrawLine(Vector3 from, Vector3 to, Color color = Color::White, float duration = 0);
  static void DrawBox(const Bounds& box, Color color = Color::White, float duration = 0);

  /// What comes after the cameras: filled shapes of Gizmos, then canvases, and OnGUI before and
  /// after them. Called by AT_START.
  enum Overlay { kGizmos, kBehind, kCanvas, kGui, kOverlays };
  static void OnOverlay(Overlay overlay, void (*draw)());

  /// Shows the frame: all cameras, then the overlays. Done by Frame when a screen is open.
  static void DrawFrame();

  /// Everything that was drawn in the last frame, when `keepRecord` is on.
  static inline bool keepRecord = false;
  static const CommandBuffer& Record();
  static void Write(const Command& command);  ///< into the record
};

/// What the machine can do.
struct SystemInfo {
  static bool SupportsComputeShaders();
  static int GetGraphicsShaderLevel();  ///< 50 with compute shaders
  static bool SupportsRenderTextureFormat(RenderTextureFormat format);
};

}  // namespace engine
