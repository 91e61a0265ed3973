#pragma once

#include <vector>

#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"

namespace engine {

/// Turns cameras into commands: what they see, how it is lit, and the film it is caught on.
class Pipeline {
 public:
  /// Every enabled camera, in order of depth; `over` draws afterwards what is seen from there, too.
  static void RenderAll(void (*over)() = [] {});
  /// Cameras that draw over each other into one picture. A replacement shader draws everything, and
  /// the environment is left out.
  static void Render(const std::vector<Ref<Camera>>& cameras, Ref<Shader> replacement = {});
  /// Camera::AllCameras, into an empty list.
  static void ListCameras(std::vector<Ref<Camera>>& cameras);
  /// In how many pixels a camera's part of the screen is drawn; see QualitySettings::renderScale.
  static Vector2Int PictureSize(const Camera& camera);

  /// Something that is shown in this frame only (Graphics::DrawMesh).
  struct Guest {
    Ref<Mesh> mesh;
    int subMesh;
    Matrix4x4 matrix;
    std::shared_ptr<const MaterialState> material;
    std::shared_ptr<const MaterialPropertyBlock> properties;
    int queue, layer;
    Ref<Camera> camera;
    ShadowCastingMode castShadows;
    bool receiveShadows;
  };
  static void Invite(Guest guest);
  static void ForgetGuests();

 private:
  static void RenderPictures();
};

}  // namespace engine
