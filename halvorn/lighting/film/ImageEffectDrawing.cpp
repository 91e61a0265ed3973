/*
 * Copies the picture, then draws a texture over it: once as a plane before the camera, and if
 * wanted again in a corner. Both ways set up their own matrices and share DrawQuad, which runs
 * through all passes of the material.
 */
#include "halvorn/lighting/film/ImageEffectDrawing.h"

#include <cmath>

#include "engine/graphics/Immediate.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ImageEffectDrawing, FIELDS(texture, distance, cornerSize))

/// One quad in each pass, the texture's upper edge at `y2`.
static void DrawQuad(Material& material, float x1, float x2, float y1, float y2, float z) {
  for (int pass = 0; pass < material.passCount(); ++pass) {
    GL::SetPass(material, pass);
    GL::Begin(GL::Quads);
    for (const auto& [u, v] : {Vector2(0, 0), Vector2(1, 0), Vector2(1, 1), Vector2(0, 1)}) {
      GL::TexCoord2(u, v);
      GL::Vertex3(u == 0 ? x1 : x2, v == 0 ? y1 : y2, z);
    }
    GL::End();
  }
}

void ImageEffectDrawing::DrawCameraPlane(float distance, Ref<Texture> source,
                                         Ref<RenderTexture> destination, Material& material,
                                         const Camera& camera) {
  // Half the height of the view at that distance: 60 degrees at 30 metres give about 17.3, so the
  // quad just fills the picture.
  const float up = std::tan(camera.fieldOfView / 2 * Mathf::kDeg2Rad) * distance;
  const float right = up * camera.aspect();
  material.SetMainTexture(source);
  Graphics::SetRenderTarget(destination);
  GL::PushMatrix();
  // With no view matrix the camera sits at the origin and looks along negative z, hence -distance
  // below.
  GL::LoadIdentity();
  GL::LoadProjectionMatrix(camera.projectionMatrix());
  DrawQuad(material, -right, right, -up, up, -distance);
  GL::PopMatrix();
}

void ImageEffectDrawing::DrawRect(float x1, float x2, float y1, float y2, Ref<Texture> source,
                                  Ref<RenderTexture> destination, Material& material) {
  material.SetMainTexture(source);
  Graphics::SetRenderTarget(destination);
  GL::PushMatrix();
  GL::LoadOrtho();
  DrawQuad(material, x1, x2, y1, y2, 0.1f);
  GL::PopMatrix();
}

void ImageEffectDrawing::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                Material& material) {
  // Must come first, as the quads are drawn onto the target.
  Graphics::Blit(source, target);
  if (!texture) return;
  material.SetFloat("nearest", distance);
  DrawCameraPlane(distance, texture, target, material, *GetComponent<Camera>());
  if (cornerSize <= 0) return;
  // Nothing is nearer than 0, so the small one isn't covered. A cornerSize of 0.25 fills 0.75 to 1
  // across and 0 to 0.25 up, at the bottom right.
  material.SetFloat("nearest", 0);
  DrawRect(1 - cornerSize, 1, 0, cornerSize, texture, target, material);
}

}  // namespace halvorn
