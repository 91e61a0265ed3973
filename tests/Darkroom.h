/*
 * Renders a tiny world offscreen for tests and reads single pixels of the result. The constructor
 * opens the screen and puts a plain environment in use, so that a pixel depends on little more
 * than material, lights and camera. A test then adds a camera, shapes and lights, and calls Draw,
 * which steps the world before it reads; At reads a picture that is already there.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/graphics/surfaces/Shader.h"

namespace engine {

inline Ref<Shader> MakeShader(std::string_view text) {
  auto* shader = new Shader;
  shader->SetPath("shaders/made-here");
  shader->Parse(std::string(text));
  return shader;
}

/// A small world in plain light, and what a camera sees of it. Without OpenGL its tests are left
/// out.
class Darkroom : public testing::Test {
 public:
  static constexpr int kSize = 64;  ///< pixels, each way

 protected:
  Darkroom() {
    Screen::OpenOffscreen(kSize, kSize);
    auto* air = new Environment;  // plain light: no haze, glow or film
    air->hazeDistance = air->beams = air->bloom = air->occlusion = air->lift = air->vignette = 0;
    air->contrast = air->sunBands = 0;
    air->ambientMode = AmbientMode::Flat;
    air->ambientSkyColor = Color::White;
    air->ambientIntensity = 0.1f;
    air->antialiasing = false;
    Environment::Use(air);
  }
  ~Darkroom() override { Screen::Close(); }
  // Skipping here, and not in the constructor, keeps the test's body from running at all.
  void SetUp() override {
    if (Device::Get().IsIdle()) GTEST_SKIP() << "no OpenGL here";
  }

  Ref<Camera> AddCamera(Vector3 position = {0, 0, -3}) {
    const Ref<Camera> camera = world.Create<Camera>(position);
    camera->gameObject->tag = "MainCamera";
    camera->clearFlags = CameraClearFlags::SolidColor;
    camera->backgroundColor = Color::Black;
    return camera;
  }
  Ref<MeshRenderer> Add(PrimitiveType shape, Vector3 position, Color color) {
    const Ref<MeshRenderer> renderer = world.Create<MeshRenderer>(position);
    renderer->SetSharedMesh(Mesh::Primitive(shape));
    auto* material = new Material("lit");
    material->SetColor(color);
    renderer->SetMaterial(material);
    return renderer;
  }
  Ref<Light> AddSun(Vector3 degrees) {
    const Ref<Light> sun = world.Create<Light>();
    sun->type = LightType::Directional;
    sun->transform->SetEulerAngles(degrees);
    return sun;
  }
  Color32 Draw(int x, int y) {
    world.Step();
    return At(x, y);
  }
  // Pixels lie row after row, kSize to a row: (10, 2) is number 2 * 64 + 10 = 138. A picture given
  // here must be kSize wide too, and x and y below kSize, as nothing checks them.
  static Color32 At(int x, int y, Ref<RenderTexture> picture = {}) {
    return Screen::ReadPixels(picture)[static_cast<std::size_t>(y * kSize + x)];
  }

  World world;
};

}  // namespace engine
