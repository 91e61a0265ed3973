#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Listeners.h"
#include "engine/base/Matrix4x4.h"
#include "engine/base/Shapes.h"
#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Layers.h"

namespace engine {

class CommandBuffer;
class RenderTexture;
class Shader;

enum class CameraClearFlags {
  Skybox,  ///< the haze of the environment, or its sky
  SolidColor,
  Depth,  ///< keeps the picture of the camera before, and draws over it
  Nothing
};

/// What a camera keeps for effects; they only ever add to it.
struct DepthTextureMode {
  enum : int { None = 0, Depth = 1, DepthNormals = 2, MotionVectors = 4 };
};

/// For components with OnRenderImage that change the colours of the screen, as grain and filters
/// do, and not the light before them.
struct OnFinishedPicture {
  virtual ~OnFinishedPicture() = default;
};

/// The moments of a camera's picture at which command buffers can run, in their order.
enum class CameraEvent {
  BeforeDepthTexture,
  AfterDepthTexture,
  BeforeDepthNormalsTexture,
  AfterDepthNormalsTexture,
  BeforeLighting,  ///< after all shadow maps
  AfterLighting,
  BeforeForwardOpaque,
  AfterForwardOpaque,
  BeforeSkybox,
  AfterSkybox,
  BeforeForwardAlpha,
  AfterForwardAlpha,
  BeforeImageEffects,
  AfterImageEffects,
  AfterEverything
};

/// An eye: draws what it sees to the screen or into a texture. Several draw in order of depth.
class Camera : public Behaviour {
 public:
  float fieldOfView = 60;  ///< degrees from bottom to top
  float nearClipPlane = 0.1f, farClipPlane = 500;
  bool orthographic = false;
  float orthographicSize = 5;  ///< half the height of what it sees, in metres
  float depth = 0;             ///< higher ones draw later
  LayerMask cullingMask = ~0u;
  CameraClearFlags clearFlags = CameraClearFlags::Skybox;
  Color backgroundColor = {0.1f, 0.05f, 0.2f};
  Rect rect{0, 0, 1, 1};             ///< the part of the screen it fills, 0 to 1
  Ref<RenderTexture> targetTexture;  ///< none for the screen
  int depthTextureMode = DepthTextureMode::None;
  bool allowHDR = true;        ///< off: no light brighter than white, no glow
  bool useEnvironment = true;  ///< off: no haze, beams, tone curve or vignette, as maps want it
  bool showsBeams = true;      ///< of sunlight in the air

  /// The enabled one tagged MainCamera that awoke first; may be none.
  static Ref<Camera> main();
  static std::vector<Ref<Camera>> AllCameras();  ///< enabled ones in the order they draw

  int pixelWidth() const;
  int pixelHeight() const;
  float aspect() const;
  void SetAspect(float aspect) { aspect_ = aspect; }  ///< 0 for the picture's own

  Matrix4x4 projectionMatrix() const;
  Matrix4x4 worldToCameraMatrix() const;

  // Screen points are pixels from the bottom left, viewport points 0 to 1; z is the distance along
  // the view. Behind the camera z is negative and x and y are mirrored.
  Vector3 WorldToScreenPoint(Vector3 point) const;
  Vector3 WorldToViewportPoint(Vector3 point) const;
  Vector3 ScreenToWorldPoint(Vector3 point) const;
  Vector3 ViewportToWorldPoint(Vector3 point) const;
  Vector3 ScreenToViewportPoint(Vector3 point) const;
  Ray ScreenPointToRay(Vector3 point) const;
  Ray ViewportPointToRay(Vector3 point) const;

  /// Left, right, bottom, top, near, far; their fronts look inwards.
  std::array<Plane, 6> FrustumPlanes() const;
  static std::array<Plane, 6> PlanesOf(const Matrix4x4& viewProjection);
  /// Whether a box lies at least partly in front of all planes.
  static bool TestPlanesAABB(const std::array<Plane, 6>& planes, const Bounds& box);
  /// The pixels within a part of a picture that a box can touch; all when it is partly behind the
  /// eye.
  static Rect RectOf(const Bounds& box, const Matrix4x4& viewProjection, Vector2 size,
                     const Rect& within);

  void AddCommandBuffer(CameraEvent event, Ref<CommandBuffer> buffer);
  void RemoveCommandBuffer(CameraEvent event, Ref<CommandBuffer> buffer);
  const std::vector<Ref<CommandBuffer>>& CommandBuffers(CameraEvent event) const {
    return buffers_[static_cast<std::size_t>(event)];
  }

  /// Draws now, into its target.
  void Render();
  /// Draws all solid things with one shader, as maps of depth or objects need it.
  void RenderWithShader(Ref<Shader> shader);
  void CopyFrom(const Camera& other);

  /// Shows the world from elsewhere on the screen, for whoever builds it: where to, and degrees to
  /// the right and down. Nothing else notices. Until LookFromPlayer.
  static void LookFrom(float x, float y, float z, float yaw, float pitch);
  static void LookFromPlayer();

  /// Lets all components draw their Gizmos: `drawGizmos on` in the console.
  static inline Static<bool> drawGizmos;

  // Told before and after any camera draws.
  static inline Static<Listeners<Ref<Camera>>> onPreCull;
  static inline Static<Listeners<Ref<Camera>>> onPreRender;
  static inline Static<Listeners<Ref<Camera>>> onPostRender;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class Pipeline;
  struct Viewpoint {
    Vector3 position;
    Quaternion rotation;
  };
  static inline Static<std::optional<Viewpoint>> viewpoint_;

  static constexpr std::size_t kEvents = static_cast<std::size_t>(CameraEvent::AfterEverything) + 1;

  float aspect_ = 0;
  std::array<std::vector<Ref<CommandBuffer>>, kEvents> buffers_;

  TYPE(Camera, Behaviour)
};

}  // namespace engine
