// Small pictures, checked by a few pixels.
#include "engine/base/Log.h"
#include "engine/graphics/FirstSights.h"
#include "engine/graphics/Graphics.h"
#include "engine/graphics/Immediate.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/gl/Resources.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/Terrain.h"
#include "engine/graphics/surfaces/ComputeShader.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "tests/Darkroom.h"

namespace engine {
namespace {

using Pictures = Darkroom;

TEST_F(Pictures, ShowsALitCube) {
  AddCamera();
  AddSun({0, 0, 0});
  const Ref<MeshRenderer> cube = Add(PrimitiveType::Cube, {}, Color::Red);
  const Color32 front = Draw(32, 32);
  EXPECT_GT(front.r, 200);
  EXPECT_LT(front.g, 60);
  EXPECT_EQ(At(2, 2), Color32(0, 0, 0));
  cube->transform->Rotate({0, 180, 0});  // all sides of a cube are alike
  EXPECT_EQ(Draw(32, 32), front);
  // A negative scale reverses the turning of the triangles. If culling did not allow for that, the
  // far inner sides would show instead of the front.
  cube->transform->SetLocalScale({-1, 1, 1});
  EXPECT_EQ(Draw(32, 32), front);
  MaterialPropertyBlock own;
  own.SetColor("color", Color::Green);
  cube->SetPropertyBlock(own);
  EXPECT_GT(Draw(32, 32).g, 200);
  cube->transform->SetPosition({0, 0, -10});  // behind the eye
  EXPECT_EQ(Draw(32, 32), Color32(0, 0, 0));
}

/// Grown shapes have such places, where they are thin.
TEST_F(Pictures, ShowWhatLooksNowhereAsIfItLookedUp) {
  AddCamera();
  // The light comes straight down, so a surface is bright only if its normal counts as pointing
  // up.
  AddSun({90, 0, 0});
  const Ref<Mesh> mesh = Add(PrimitiveType::Cube, {}, Color::Red)->mesh();
  // A zero normal has no direction, and normalizing it divides by zero, which could spread through
  // the lighting as not-a-number.
  std::ranges::fill(mesh->normals, Vector3::Zero);
  mesh->Changed();
  const Color32 front = Draw(32, 32);
  EXPECT_GT(front.r, 200);
  EXPECT_LT(front.g, 60);
}

/// Also those of what is no brighter than the red wall behind it, and on maps.
TEST_F(Pictures, SoftenTheStepsOfSlantedEdges) {
  Environment::Get()->antialiasing = true;
  const Ref<Camera> camera = AddCamera();
  const auto add = [this](Vector3 place, Color color) {
    const Ref<MeshRenderer> sheet = Add(PrimitiveType::Quad, place, color);
    sheet->SetMaterial(new Material("unlit"));
    sheet->material()->SetColor(color);
    sheet->transform->SetLocalScale({10, 20, 1});
    return sheet;
  };
  add({0, 0, 1}, {0.94f, 0.22f, 0.29f});
  const Color brown(0.75f, 0.45f, 0.41f), violet(0.61f, 0.38f, 0.46f), cyan(0, 0.76f, 0.85f);
  for (const auto& [color, isMap] :
       {std::pair(brown, false), {violet, false}, {cyan, false}, {cyan, true}}) {
    camera->useEnvironment = !isMap;
    const Ref<MeshRenderer> post = add({-5, 0, 0}, color);
    // The post is 10 wide around x = -5, so its right edge passes through the middle of the
    // picture, leaning by 5 degrees. Over 64 rows it moves by 64 * tan 5° = 5.6 pixels, which
    // makes several steps to soften.
    post->transform->SetEulerAngles({0, 0, 5});
    const int left = Draw(2, 32).g, right = At(61, 32).g;
    // Left is the post and right is the wall, so this needs posts with more green than the wall's
    // 0.22.
    const auto isBetween = [&](Color32 it) { return it.g > right + 4 && it.g < left - 4; };
    EXPECT_GT(std::ranges::count_if(Screen::ReadPixels(), isBetween), 30);
    EXPECT_EQ(At(2, 32).a, 255);  // pages show some of them over others
    Object::DestroyImmediate(post->gameObject);
  }
}

/// These are half soft where each step ends.
TEST_F(Pictures, SoftenTheStepsOfShadows) {
  Environment::Get()->antialiasing = true;
  AddCamera({0, 4, 0})->transform->SetEulerAngles({90, 0, 0});  // looks down
  AddSun({90, 0, 0})->shadows = LightShadows::Hard;
  Add(PrimitiveType::Plane, {}, Color::White);
  const Ref<MeshRenderer> roof = Add(PrimitiveType::Cube, {-5, 2, 0}, Color::White);
  roof->shadowCastingMode = ShadowCastingMode::ShadowsOnly;
  roof->transform->SetLocalScale({10, 1, 20});
  // The roof's edge runs near the middle, turned by 4 degrees: from row to row the shadow's border
  // moves by tan 4° = 0.07 pixel.
  roof->transform->SetEulerAngles({0, 4, 0});

  Draw(32, 32);
  const auto lightOfRow = [](int y) {
    int light = 0;
    for (int x = 0; x < 64; ++x) light += At(x, y).r;
    return light;
  };
  // With soft steps the sum of a row changes a little at a time. A hard step would take one pixel
  // from shadow to full light at once, far more than 25.
  for (int y = 1; y < 64; ++y) EXPECT_NEAR(lightOfRow(y), lightOfRow(y - 1), 25) << y;
}

TEST_F(Pictures, AreReadyBeforeSomebodyLooks) {
  const Ref<MeshRenderer> cube = Add(PrimitiveType::Cube, {}, Color::Red);
  const Ref<Mesh> mesh = cube->mesh();  // its own, which nobody has drawn
  const Ref<Shader> shader =
      MakeShader("#pass\nout vec4 result;\nvoid main() { result = vec4(1); }");
  cube->SetMaterial(new Material(shader));
  EXPECT_FALSE(mesh->device || shader->device);
  // No frame runs between this call and the check: the work has to be done by the time the
  // coroutine first gives up control.
  cube->StartCoroutine(PrepareFirstSights());
  EXPECT_TRUE(mesh->device && shader->device);
}

TEST_F(Pictures, LeavesOutWhatFliesThroughTheEye) {
  AddCamera({});
  const Ref<MeshRenderer> blade = Add(PrimitiveType::Cube, {0, 0, 0.3f}, Color::White);
  // Turned by 45 degrees, half the length counts 0.71 times towards the eye. At length 1 the blade
  // reaches 0.35 back from its place at 0.3 and so behind the eye; at 0.4 it reaches 0.14 and
  // stays in front. At length 4 it passes the eye too but is too large to be left out.
  blade->transform->SetEulerAngles({0, 45, 0});
  const auto drawn = [&](Vector3 size) {
    blade->transform->SetLocalScale(size);
    return Draw(32, 32).r > 0;
  };
  EXPECT_FALSE(drawn({1, 0.1f, 0.05f}));
  EXPECT_TRUE(drawn({0.4f, 0.1f, 0.05f})) << "it is beyond";
  EXPECT_TRUE(drawn({4, 0.1f, 0.05f})) << "as large as this, it is a part of the place";
}

TEST_F(Pictures, ThrowsShadows) {
  AddCamera({0, 4, 0})->transform->SetEulerAngles({90, 0, 0});  // looks down
  const Ref<Light> sun = AddSun({90, 0, 0});
  sun->shadows = LightShadows::Hard;
  Add(PrimitiveType::Plane, {}, Color::White);
  const Ref<MeshRenderer> roof = Add(PrimitiveType::Cube, {0, 2, 0}, Color::White);
  roof->shadowCastingMode = ShadowCastingMode::ShadowsOnly;
  const Ref<MeshRenderer> other = Add(PrimitiveType::Cube, {1, 2, 0}, Color::White);
  other->shadowCastingMode = ShadowCastingMode::ShadowsOnly;

  EXPECT_LT(Draw(32, 32).r, 150);
  EXPECT_GT(At(4, 4).r, 220);
  roof->transform->SetPosition({30, 2, 0});
  EXPECT_GT(Draw(32, 32).r, 220);
  EXPECT_LT(At(48, 32).r, 150);  // the other one's stays where it is
  other->transform->SetPosition({-30, 2, 0});

  // The sheet lies above the camera at y = 4, so it acts on the picture by its shadow alone.
  const Ref<MeshRenderer> sheet = Add(PrimitiveType::Plane, {0, 5, 0}, Color::White);
  sheet->transform->SetEulerAngles({180, 0, 0});  // its back to the sun
  EXPECT_GT(Draw(32, 32).r, 220);
  // By default the side turned from the sun is culled in the shadow map too; this draws both.
  sheet->shadowCastingMode = ShadowCastingMode::TwoSided;
  EXPECT_LT(Draw(32, 32).r, 150);
  Object::DestroyImmediate(sheet->gameObject);

  // The same from a lamp below the roof's new place.
  sun->SetEnabled(false);
  const Ref<Light> lamp = world.Create<Light>({0, 3, 0});
  lamp->intensity = 3;
  lamp->shadows = LightShadows::Hard;
  EXPECT_GT(Draw(32, 32).r, 200);
  roof->transform->SetPosition({0, 1.5f, 0});
  EXPECT_LT(Draw(32, 32).r, 150);
}

TEST_F(Pictures, ThrowsOtherShadowsWhenThingsChangeWhereTheyAre) {
  AddCamera({0, 4, 0})->transform->SetEulerAngles({90, 0, 0});
  AddSun({90, 0, 0})->shadows = LightShadows::Hard;
  Add(PrimitiveType::Plane, {}, Color::White);
  const Ref<MeshRenderer> roof = Add(PrimitiveType::Plane, {0, 5, 0}, Color::White);
  roof->transform->SetEulerAngles({180, 0, 0});  // its back to the sun
  EXPECT_GT(Draw(32, 32).r, 220);
  // The mode of the renderer stays the same; here cull=off in the shader lets the back throw a
  // shadow.
  roof->SetMaterial(new Material(MakeShader(R"(#include "surface.glsl"
#pass cull=off
void main() { result = vec4(1); }
)")));
  EXPECT_LT(Draw(32, 32).r, 150);

  // A shader with a depth pass of its own decides there what throws shadows, here by cull=off and
  // by dropping points. With hole at 0 no uv.x lies below it, so the whole sheet remains.
  roof->SetMaterial(new Material(MakeShader(R"(#include "surface.glsl"
uniform float hole = 0;
#pass
void main() { result = vec4(1); }
#pass depth cull=off
void main() { if (surface.uv.x < hole) discard; }
)")));
  EXPECT_LT(Draw(32, 32).r, 150);
  // Nothing has moved, yet the shadow has to be drawn anew because a value its depth pass reads
  // has changed. At 1 practically the whole sheet is dropped.
  roof->sharedMaterial()->SetFloat("hole", 1);
  EXPECT_GT(Draw(32, 32).r, 220);
}

TEST_F(Pictures, ThrowsTheSameShadowsWhereverTheEyeHasBeen) {
  const Ref<Camera> camera = AddCamera();
  camera->transform->SetEulerAngles({90, 0, 0});
  const Ref<Light> sun = AddSun({40, 30, 0});
  sun->shadows = LightShadows::Hard;
  Add(PrimitiveType::Plane, {}, Color::White)->transform->SetLocalScale({20, 1, 20});
  for (int i = 0; i < 60; ++i)
    Add(PrimitiveType::Cube, {static_cast<float>(i % 8 * 3 - 10), 0.5f, static_cast<float>(i - 30)},
        Color::White);
  for (int i = 0; i < 100; ++i) {
    // The eye goes from (-25, 15, 12) to about (4.7, 15, 2.1) in a hundred frames, so that faults
    // in shadow maps kept from earlier places would show.
    camera->transform->SetPosition(
        {static_cast<float>(i) * 0.3f - 25, 15, 12 - static_cast<float>(i) * 0.1f});
    world.Step();
  }
  for (int i = 0; i < 4; ++i) world.Step();  // distant ones may lag behind
  const std::vector<Color32> walked = Screen::ReadPixels();

  sun->transform->SetEulerAngles({45, 0, 0});  // all maps are drawn anew
  world.Step();
  sun->transform->SetEulerAngles({40, 30, 0});
  world.Step();
  // Compared exactly: what was kept on the way must not differ by one pixel from what is drawn
  // anew.
  EXPECT_EQ(Screen::ReadPixels(), walked);
  // Two pictures without shadows would be equal as well, so enough dark pixels have to be in view.
  EXPECT_GT(
      std::count_if(walked.begin(), walked.end(), [](Color32 pixel) { return pixel.r < 150; }),
      200);
}

TEST_F(Pictures, KeepsTheLightOfLampsInTheirRoomAndOnWhatIsSeen) {
  AddCamera({0, 4, 0})->transform->SetEulerAngles({90, 0, 0});
  Add(PrimitiveType::Plane, {}, Color::White);
  const Color32 unlit = Draw(50, 32);
  world.Create<Light>({0, 1, 0})->range = 3;
  const Color32 lit = Draw(32, 32);
  EXPECT_GT(lit.r, 150);
  // A second surface at the same depth must not receive the light on top of that of the first.
  Add(PrimitiveType::Plane, {}, Color::White);  // in the same plane
  EXPECT_EQ(Draw(32, 32), lit);
  EXPECT_GT(At(50, 32).r, unlit.r + 30);
  // The room reaches 1 to either side of the middle, so it cuts off the light at pixel 50 although
  // the range of 3 goes further.
  world.Create<LampRoom>()->size = {2, 4, 2};
  EXPECT_EQ(Draw(32, 32), lit);
  EXPECT_EQ(At(50, 32), unlit);
  // Black gives nothing back. Light that was meant for the white plane 2 mm below would show here.
  Add(PrimitiveType::Plane, {0, 0.002f, 0}, Color::Black);
  EXPECT_LT(Draw(32, 32).r, 30);
}

TEST_F(Pictures, LampsAddUpWhereTheyOverlap) {
  AddCamera({0, 4, 0})->transform->SetEulerAngles({90, 0, 0});
  Add(PrimitiveType::Plane, {}, Color::White);
  for (const Color color : {Color::Red, Color::Green, Color::Blue}) {
    const Ref<Light> lamp = world.Create<Light>({0, 1, 0});
    lamp->color = color;
    lamp->range = 3;
  }
  const Color32 middle = Draw(32, 32);
  EXPECT_GT(std::min({middle.r, middle.g, middle.b}), 100);
}

// Counts the cameras that draw. It stands outside the test since Bind takes the function as a
// template argument, which leaves no room for a captured variable.
static int timesDrawn = 0;
static void CountDrawn(Ref<Camera>) { ++timesDrawn; }

TEST_F(Pictures, CamerasDrawWhatTheirMaskNamesOverEachOther) {
  const Ref<Camera> first = AddCamera();
  AddSun({0, 0, 0});
  // Bit 5 stands for layer 5: the first camera sees everything except it, the second nothing else.
  first->cullingMask = ~(1u << 5);
  Add(PrimitiveType::Quad, {}, Color::Red);
  Add(PrimitiveType::Quad, {0, 0, 5}, Color::Green)->gameObject->layer = 5;  // behind the red one
  EXPECT_GT(Draw(32, 32).r, 200);

  const Ref<Camera> second = world.Create<Camera>({0, 0, -3});
  second->cullingMask = 1u << 5;
  // Clearing the depth alone keeps the red picture and still lets the farther green quad be drawn
  // over it.
  second->clearFlags = CameraClearFlags::Depth;
  second->depth = 1;
  const Color32 over = Draw(32, 32);
  EXPECT_GT(over.g, 200);
  EXPECT_LT(over.r, 100);
  EXPECT_GT(At(25, 32).r, 200);  // the red one is larger

  auto* map = new RenderTexture(kSize, kSize);
  second->targetTexture = map;
  second->clearFlags = CameraClearFlags::SolidColor;
  second->backgroundColor = Color::Blue;
  EXPECT_GT(Draw(32, 32).r, 200);
  EXPECT_GT(At(32, 32, map).g, 200);
  EXPECT_GT(At(2, 2, map).b, 200);

  second->targetTexture = nullptr;  // hides the whole first picture, which nobody draws then
  Camera::onPreCull->Add(Bind<&CountDrawn>());
  timesDrawn = 0;
  EXPECT_GT(Draw(32, 32).g, 200);
  EXPECT_EQ(timesDrawn, 1);
}

TEST_F(Pictures, KeepsSeeThroughThingsInOrder) {
  AddCamera();
  const auto add = [this](Vector3 position, Color color) {
    const Ref<MeshRenderer> pane = Add(PrimitiveType::Quad, position, Color::White);
    pane->SetMaterial(new Material("unlit"));
    pane->sharedMaterial()->SetColor(color);
    return pane;
  };
  // Stands outside the picture, so it can change the result by nothing but its place in the order
  // of drawing.
  const Ref<MeshRenderer> other = add({9, 0, 0}, Color::Blue);
  add({}, Color::Red);
  add({}, Color::Green);
  const Color32 before = Draw(32, 32);
  other->SetEnabled(false);  // two at one place don't mind
  // Red and green lie at the same depth; which of them wins must not depend on how many others are
  // sorted along with them.
  EXPECT_EQ(Draw(32, 32), before);
}

TEST_F(Pictures, DrawsWithAnotherShaderOverWhatIsThere) {
  const Ref<Camera> camera = AddCamera();
  camera->targetTexture = new RenderTexture(kSize, kSize);
  // Without clearing, the blue put there by hand has to survive beside the quad.
  camera->clearFlags = CameraClearFlags::Nothing;
  Add(PrimitiveType::Quad, {}, Color::Red);
  Graphics::SetRenderTarget(camera->targetTexture);
  GL::Clear(true, true, Color::Blue);
  camera->RenderWithShader(MakeShader(R"(#include "surface.glsl"
#pass
void main() { result = vec4(0, 1, 0, 1); }
)"));
  EXPECT_EQ(At(32, 32, camera->targetTexture), Color32(Color::Green));
  EXPECT_EQ(At(2, 2, camera->targetTexture), Color32(Color::Blue));
}

TEST_F(Pictures, BlitsOntoItself) {
  Ref<RenderTexture> picture = new RenderTexture(kSize, kSize);
  CommandBuffer commands;
  commands.SetRenderTarget(picture);
  commands.ClearRenderTarget(false, true, Color(0.5f, 0.25f, 0, 1));
  Graphics::ExecuteCommandBuffer(commands);
  Material swap(MakeShader(R"(#include "effect.glsl"
#pass
void main() { result = texture(mainTexture, uv).bgra; }
)"));
  // OpenGL leaves it undefined to read a texture while drawing into it, so the result is right
  // only if source and target are kept apart meanwhile. Swapping red and blue makes (128, 64, 0)
  // into (0, 64, 128), and a second time back again.
  Graphics::Blit(picture, picture, &swap);
  EXPECT_EQ(At(10, 10, picture), Color32(0, 64, 128));
  Graphics::Blit(picture, picture, &swap);
  EXPECT_EQ(At(10, 10, picture), Color32(128, 64, 0));
}

/// Of large numbers cards know the sine only roughly.
TEST_F(Pictures, SwingByShortTimesAfterHoursOfPlay) {
  // Five hours and an eighth of a second. The shader has to receive a time wrapped by a period
  // that divides 18000 s, so that 0.125 remains: 0.125 * 255 = 31.9, rounded to 32. The full
  // number would be cut off at 1 and give 255.
  Time::exactTime = 18000.125;
  const Ref<RenderTexture> picture = new RenderTexture(kSize, kSize);
  Material clock(MakeShader(R"(#include "effect.glsl"
#pass
void main() { result = vec4(time.x); }
)"));
  CommandBuffer commands;
  commands.SetViewProjectionMatrices(Matrix4x4::Identity, Matrix4x4::Identity);
  commands.Blit({}, picture, &clock);
  Graphics::ExecuteCommandBuffer(commands);
  EXPECT_EQ(At(10, 10, picture).r, 32);
}

TEST_F(Pictures, ShowWhereThingsAreHoweverManyCameBefore) {
  const Ref<RenderTexture> picture = new RenderTexture(kSize, kSize);
  auto plain = std::make_shared<MaterialState>();
  plain->shader = MakeShader(R"(#include "surface.glsl"
#pass cull=off depth=off
void main() { result = vec4(1); }
)");
  command::Draw draw;
  draw.mesh = Mesh::Primitive(PrimitiveType::Quad);
  draw.material = plain;
  CommandBuffer commands;
  // Each round puts 100,000 instances before the one that counts. That one changes sides, so data
  // left from the round before, or a wrong offset, shows on the wrong half.
  for (int round = 0; round < 4; ++round) {
    commands.SetRenderTarget(picture);
    commands.ClearRenderTarget(false, true, Color::Black);
    commands.SetViewProjectionMatrices(Matrix4x4::Identity, Matrix4x4::Identity);
    draw.instances = command::Instances(std::make_shared<command::Instances::List>());
    for (int i = 0; i < 100'000; ++i)
      draw.instances.Add(command::Instance(Matrix4x4::Translate({9, 9, 0})));  // beside the picture
    const bool isRight = round % 2;
    // With identity matrices the picture spans -1 to 1. The quad of width 1 at 0.5 covers 0 to 1,
    // pixels 32 to 63, with 48 near its middle.
    draw.instances.Add(command::Instance(Matrix4x4::Translate({isRight ? 0.5f : -0.5f, 0, 0})));
    commands.Add(draw);
    Graphics::ExecuteCommandBuffer(commands);
    commands.Clear();
    EXPECT_EQ(At(isRight ? 48 : 16, 32, picture), Color32(Color::White)) << round;
    EXPECT_EQ(At(isRight ? 16 : 48, 32, picture), Color32(Color::Black)) << round;
  }
}

TEST_F(Pictures, DrawsByHand) {
  Graphics::SetRenderTarget({});
  GL::Clear(true, true, Color::Black);
  const Material colored("colored");
  ASSERT_TRUE(colored.SetPass(0));
  GL::PushMatrix();
  // From here corners count from 0 to 1 across the screen, so the square of 0.5 covers pixels 0 to
  // 31.
  GL::LoadOrtho();
  GL::Begin(GL::Quads);
  GL::Color(Color::Yellow);
  for (const Vector2 corner :
       {Vector2(0, 0), Vector2(0.5f, 0), Vector2(0.5f, 0.5f), Vector2(0, 0.5f)})
    GL::Vertex(Vector3(corner));
  GL::End();
  GL::PopMatrix();
  EXPECT_EQ(At(10, 10), Color32(Color::Yellow));
  EXPECT_EQ(At(50, 10), Color32(Color::Black));

  // An effect reads the picture where the corners say: here upside down.
  Ref<RenderTexture> picture = new RenderTexture(kSize, kSize);
  Graphics::Blit(Screen::Picture(), picture);
  Graphics::SetRenderTarget({});
  Material effect("copy");
  effect.SetMainTexture(picture);
  ASSERT_TRUE(effect.SetPass(0));
  GL::PushMatrix();
  GL::LoadOrtho();
  GL::Begin(GL::Quads);
  for (const Vector2 corner : {Vector2(0, 0), Vector2(0, 1), Vector2(1, 1), Vector2(1, 0)}) {
    // 1 - y turns the picture over: the yellow at row 10 comes out near row 53, and row 50 still
    // lies within it.
    GL::TexCoord2(corner.x, 1 - corner.y);
    GL::Vertex3(corner.x, corner.y, 0.1f);
  }
  GL::End();
  GL::PopMatrix();
  EXPECT_EQ(At(10, 50), Color32(Color::Yellow));
  EXPECT_EQ(At(10, 10), Color32(Color::Black));

  Batch batch;
  // The rectangle goes from 40 to 64, and the clip ends it at 60: pixel 62 stays black.
  batch.SetClip(Rect(0, 0, 60, 64));
  batch.AddRect({40, 0, 24, 10}, {0, 0, 1, 1}, Color::Cyan);
  Graphics::Draw(batch);
  EXPECT_EQ(At(50, 5), Color32(Color::Cyan));
  EXPECT_EQ(At(62, 5), Color32(Color::Black));
  EXPECT_EQ(At(50, 15), Color32(Color::Black));
}

// Settings for an effect that turns colours round, with its renderer registered below. An amount
// of 1 gives 1 - colour, and 0 leaves the colour as it is, since abs(0 - c) is c.
class Negative : public PostProcessEffectSettings {
 public:
  FloatParameter amount = 1.f;
  TYPE(Negative, PostProcessEffectSettings)
};
DESCRIBE(Negative, FIELDS(amount))

class NegativeRenderer : public PostProcessEffectRenderer {
  void Render(PostProcessContext& context) override {
    Material sheet(MakeShader(R"(#include "effect.glsl"
uniform float amount = 0;
#pass
void main() { result = vec4(abs(amount - texture(mainTexture, uv).rgb), 1); }
)"));
    sheet.SetFloat("amount", static_cast<Negative*>(settings)->amount);
    context.BlitFullscreenTriangle(context.source, context.destination, sheet);
  }
};
AT_START(PostProcessEffectRenderer::For<Negative, NegativeRenderer>());

/// Leaves the picture as it is by writing nothing.
class Idler : public Behaviour {
 public:
  // Shows that the effect was asked at all, as the picture does not tell.
  int calls = 0;

 protected:
  void OnRenderImage(RenderTexture&, RenderTexture*) override { ++calls; }
  TYPE(Idler, Behaviour)
};
DESCRIBE(Idler)

/// Turns the colours of the screen round.
class Inverter : public Behaviour, public OnFinishedPicture {
 public:
  Ref<Material> material = new Material(MakeShader(R"(
      #include "effect.glsl"
      #pass
      void main() { result = vec4(1 - texture(mainTexture, uv).rgb, 1); })"));

 protected:
  void OnRenderImage(RenderTexture& source, RenderTexture* destination) override {
    Graphics::Blit(&source, destination, material);
  }
  TYPE(Inverter, Behaviour)
};
DESCRIBE(Inverter)

TEST_F(Pictures, IsTouchedUpWhenItIsFinished) {
  const Ref<Camera> camera = AddCamera();
  AddSun({0, 0, 0});
  Add(PrimitiveType::Quad, {}, {0.5f, 0.2f, 0.1f});
  for (const float width : {1.f, 0.5f}) {  // of the screen
    camera->rect = {0, 0, width, 1};
    const int x = static_cast<int>(kSize * width / 2);
    const Color32 before = Draw(x, 32), beside = At(kSize - 1, 32);
    const auto inverter = camera->gameObject->AddComponent<Inverter>();
    const Color32 after = Draw(x, 32);
    EXPECT_NEAR(after.r, 255 - before.r, 1);
    EXPECT_NEAR(after.g, 255 - before.g, 1);
    // At full width the last column belongs to the camera and is inverted too; at half width it
    // must stay as it was.
    if (width < 1) {
      EXPECT_EQ(At(kSize - 1, 32), beside);
    }
    Object::DestroyImmediate(inverter);
  }
}

TEST_F(Pictures, IsDrawnSmallerAndFillsTheScreenAllTheSame) {
  const Ref<Camera> camera = AddCamera();
  AddSun({0, 0, 0});
  Add(PrimitiveType::Quad, {}, {0.5f, 0.2f, 0.1f});
  const Ref<Light> lamp = world.Create<Light>({0, 0, -1});  // lights only its own part of a picture
  lamp->range = 3;
  camera->rect = {0.5f, 0, 0.5f, 1};
  const Color32 before = Draw(48, 32), edge = At(kSize - 1, kSize - 1), beside = At(8, 32);
  QualitySettings::renderScale = 0.5f;
  EXPECT_NEAR(Draw(48, 32).r, before.r, 1);
  EXPECT_EQ(At(kSize - 1, kSize - 1), edge);
  EXPECT_EQ(At(8, 32), beside);
  // The camera's part is 32 by 64, and half of that is 16 by 32: a quarter and a half of kSize. A
  // sheet of this size and format that has been written to must be the one the camera gave back.
  const auto sheet =
      RenderTexture::GetTemporary(kSize / 4, kSize / 2, 0, Screen::Picture()->format());
  EXPECT_GT(sheet->writes, 0u) << "Each frame takes a new sheet and keeps it";
}

TEST_F(Pictures, GlowsAsFarInEachSize) {
  const Ref<Camera> camera = AddCamera();
  AddSun({0, 0, 0})->intensity = 4;
  Add(PrimitiveType::Quad, {}, Color::White);
  Environment::Get()->bloom = 1;
  const auto beside = [&](int size) {  // a twentieth of the picture from what is bright
    camera->targetTexture = new RenderTexture(size, size, 24);
    world.Step();
    const auto pixels = Screen::ReadPixels(camera->targetTexture);
    // The pixels lie row by row: for 720 this is row 360, column 216. Both grow with the size, so
    // the same point of the picture is read.
    return pixels[static_cast<std::size_t>(size * (size / 2) + size * 3 / 10)].r;
  };
  const int usual = beside(720);
  EXPECT_GT(usual, 20);
  for (const int size : {360, 1000, 1440}) EXPECT_NEAR(beside(size), usual, 3) << size;
}

TEST_F(Pictures, PassesThroughEffects) {
  const Ref<Camera> camera = AddCamera();
  AddSun({0, 0, 0});
  Add(PrimitiveType::Quad, {}, Color::Red);
  const Ref<Idler> idler = camera->gameObject->AddComponent<Idler>();
  const Color32 before = Draw(32, 32);
  EXPECT_GT(before.r, 200);
  EXPECT_EQ(idler->calls, 1);

  camera->gameObject->AddComponent<PostProcessLayer>();
  const Ref<PostProcessVolume> volume = world.Create<PostProcessVolume>();
  const auto grading = volume->profile()->AddSettings<ColorGrading>();
  grading->saturation.value = -100;  // not overridden: nothing happens
  EXPECT_EQ(Draw(32, 32), before);
  grading->saturation.overrideState = true;
  const Color32 grey = Draw(32, 32);
  EXPECT_NEAR(grey.r, grey.g, 3);
  // A weight of 0 must equal no effect at all, even though the value is still overridden.
  volume->weight = 0;
  EXPECT_EQ(Draw(32, 32), before);

  volume->weight = 1;
  volume->isGlobal = false;
  const auto place = volume->gameObject->AddComponent<SphereCollider>();  // 2.5 m from the eye
  EXPECT_EQ(Draw(32, 32), before);
  // At 2.5 m out of 5 m the effect works at about half strength, so green lies clearly between the
  // plain and the grey picture.
  volume->blendDistance = 5;
  const int half = Draw(32, 32).g;
  EXPECT_GT(half, before.g + 20);
  EXPECT_LT(half, grey.g - 20);
  // A local volume without a working collider has no extent, so it must do nothing.
  place->SetEnabled(false);
  EXPECT_EQ(Draw(32, 32), before);
  volume->isGlobal = true;

  grading->active = false;
  volume->profile()->AddSettings<Negative>();
  EXPECT_NEAR(Draw(32, 32).r, 255 - before.r, 2);
}

TEST_F(Pictures, RunsWhatWasAddedToLightsAndCameras) {
  const Ref<Camera> camera = AddCamera();
  const Ref<Light> lamp = world.Create<Light>({0, 0, -4});
  lamp->type = LightType::Spot;
  lamp->shadows = LightShadows::Hard;
  Add(PrimitiveType::Quad, {}, Color::Red);

  // The lamp's shadow map is caught while it is there, and shown over the whole picture.
  CommandBuffer capture, show;
  // Active is looked up when the buffer runs. After the shadow map that is the map itself, which
  // then goes by the name caught.
  capture.SetGlobalTexture("caught", RenderTarget::Active);
  lamp->AddCommandBuffer(LightEvent::AfterShadowMap, &capture);
  Material material(MakeShader(R"(#include "effect.glsl"
uniform sampler2D caught;
#pass
void main() { result = vec4(0, texture(caught, uv).r < 1 ? 1 : 0, 1, 1); }
)"));
  // Blue appears everywhere as a sign that the effect ran. Green appears where the depth in the
  // map is below 1, that is where something stands before the far end.
  show.Blit({}, RenderTarget::Camera, &material);
  camera->AddCommandBuffer(CameraEvent::AfterForwardOpaque, &show);
  const Color32 middle = Draw(32, 32);  // where the quad stands before the lamp
  EXPECT_GT(middle.g, 200);
  EXPECT_GT(middle.b, 200);
  EXPECT_EQ(At(2, 2).g, 0);

  camera->RemoveCommandBuffer(CameraEvent::AfterForwardOpaque, &show);
  EXPECT_EQ(Draw(2, 2), Color32(0, 0, 0));
}

TEST_F(Pictures, ComputesInBuffers) {
  ComputeBuffer numbers(8, sizeof(float)), arguments(1, 16, ComputeBufferType::IndirectArguments);
  numbers.SetData(std::vector<float>{1, 2, 3, 4, 5, 6, 7, 8});
  // The counter is a separate number beside the elements, reached in the shader by the buffer's
  // name with Count added; it must start at 0.
  numbers.SetCounterValue(0);
  ComputeShader shader;
  shader.SetShader(MakeShader(R"(
layout(local_size_x = 1) in;
layout(std430) buffer numbers { float number[]; };
layout(std430) buffer numbersCount { uint large; };
uniform float factor = 1;
#kernel Double
void main() {
  number[gl_GlobalInvocationID.x] *= factor;
  if (number[gl_GlobalInvocationID.x] > 10) atomicAdd(large, 1u);
}
)"));
  const int kernel = shader.FindKernel("Double");
  ASSERT_EQ(kernel, 0);
  shader.SetBuffer("numbers", &numbers);
  shader.SetFloat("factor", 2);
  // Eight groups of one call each: every number is handled once, at its own index.
  shader.Dispatch(kernel, 8, 1, 1);
  std::vector<float> result(8);
  numbers.GetData(result);
  EXPECT_EQ(result, (std::vector<float>{2, 4, 6, 8, 10, 12, 14, 16}));

  // Offset 4 is in bytes and means the second int. The doubled numbers above 10 are 12, 14 and 16,
  // while 10 itself does not count.
  ComputeBuffer::CopyCount(numbers, arguments, 4);
  std::vector<int> counts(4);
  arguments.GetData(counts);
  EXPECT_EQ(counts[1], 3);  // of those above 10
}

TEST_F(Pictures, EveryShaderCompilesForSoftwareAndForHardware) {
  LogCapture log;
  for (const bool isSoftware : {true, false}) {
    Screen::Close();
    Screen::OpenOffscreen(kSize, kSize);
    DeviceShader::handsUniformsOn = isSoftware;
    EXPECT_EQ(Shader::WarmupAllShaders(), 0);
  }
  // A mere warning that mentions a shader must not slip by either.
  for (const LogCapture::Line& line : log.Lines())
    EXPECT_EQ(line.text.find("shader"), std::string::npos) << line.text;
}

TEST_F(Pictures, NamesTheFaultOfAShaderAndDrawsLoudly) {
  LogCapture log;
  AddCamera();
  // The text starts with a line break, so the wrong name stands on its fourth line. The include
  // must not shift this number in the message.
  Add(PrimitiveType::Quad, {}, Color::Red)->sharedMaterial()->SetShader(MakeShader(R"(
#include "surface.glsl"
#pass
void main() { result = colour; }
)"));
  // Instead of vanishing, what cannot be drawn appears in magenta: much red and blue, little
  // green.
  const Color32 loud = Draw(32, 32);
  EXPECT_GT(loud.r, 200);
  EXPECT_LT(loud.g, 60);
  EXPECT_GT(loud.b, 200);
  EXPECT_TRUE(log.Contains("shaders/made-here.shader:4: error: `colour' undeclared"));
}

TEST(Record, HoldsTheCommandsOfAFrameWithoutADevice) {
  World world;
  Screen::OpenNull(Pictures::kSize, Pictures::kSize);
  Graphics::keepRecord = true;
  world.Create<Camera>({0, 0, -5});
  const Ref<Mesh> cube = Mesh::Primitive(PrimitiveType::Cube);
  Ref<Material> material = new Material("lit");
  for (int i = 0; i < 10; ++i) {
    const auto renderer = world.Create<MeshRenderer>({static_cast<float>(i % 3), 0, 0});
    renderer->SetSharedMesh(cube);
    renderer->SetMaterial(material);
  }
  world.Step();
  int draws = 0;
  for (const Command& command : Graphics::Record().Commands()) {
    const auto* draw = std::get_if<command::Draw>(&command);
    // Other commands are passed over. Comparing with Snapshot relies on an unchanged material
    // handing out the same state again.
    if (!draw || draw->material != material->Snapshot()) continue;
    ++draws;
    EXPECT_EQ(draw->instances.size(), 10u);
  }
  EXPECT_EQ(draws, 1);  // all at once
  // The switch is static and would stay on for later tests.
  Graphics::keepRecord = false;
  Screen::Close();
}

// Destroys the camera in the middle of its own drawing. The depth below 0 marks the one meant, so
// the camera beside it is spared.
void Fell(Ref<Camera> camera) {
  if (camera->depth < 0) Object::DestroyImmediate(camera->gameObject);
}
void Tear(Ref<Camera> camera) {
  if (camera->depth < 0) Object::DestroyImmediate(camera->targetTexture);
}

TEST(Camera, MayBeDestroyedWhileItDraws) {
  World world;
  Screen::OpenNull(Pictures::kSize, Pictures::kSize);
  const auto other = world.Create<Camera>();
  other->targetTexture = new RenderTexture(Pictures::kSize, Pictures::kSize);
  // The victim gets a negative depth so that it draws first and the other camera still has its
  // turn. The hook is cleared after one step, so the three runs do not mix.
  const auto drawWhile = [&](auto& told, Delegate<void(Ref<Camera>)> does) {
    const auto camera = world.Create<Camera>();
    camera->targetTexture = new RenderTexture(Pictures::kSize, Pictures::kSize);
    camera->depth = -1;
    told->Add(does);
    const std::uint64_t writes = other->targetTexture->writes;
    world.Step();
    told->Clear();
    EXPECT_FALSE(camera && camera->targetTexture);
    EXPECT_GT(other->targetTexture->writes, writes);
  };
  LogCapture log;
  drawWhile(Camera::onPreRender, Bind<&Fell>());
  drawWhile(Camera::onPostRender, Bind<&Fell>());
  EXPECT_TRUE(log.Lines().empty());
  drawWhile(Camera::onPreRender, Bind<&Tear>());
  Screen::Close();
}

TEST(CommandBuffer, KeepsMaterialsAsTheyWereWhenRecorded) {
  World world;
  Ref<Material> material = new Material("lit");
  CommandBuffer commands;
  const auto recorded = [&](std::size_t index) {
    return std::get<command::Draw>(commands.Commands()[index])
        .material->values.GetFloat("emission");
  };
  material->SetFloat("emission", 1);
  commands.DrawMesh(Mesh::Primitive(PrimitiveType::Quad), Matrix4x4::Identity, material, 0, 0);
  // The same material changes between two commands; each command must keep the value of its own
  // moment.
  material->SetFloat("emission", 2);
  commands.DrawMesh(Mesh::Primitive(PrimitiveType::Quad), Matrix4x4::Identity, material, 0, 0);
  EXPECT_EQ(recorded(0), 1);
  EXPECT_EQ(recorded(1), 2);
}

TEST(MaterialPropertyBlock, KeepsValuesApartWhenTheirSizesChange) {
  MaterialPropertyBlock block;
  block.SetFloat("a", 1);
  block.SetVector("b", Vector4(1, 2, 3, 4));
  // The value a grows from one number to three and later shrinks again, and b shrinks from four to
  // one. If they are stored in one row, a neighbour could be overwritten or read at an old place.
  block.SetFloatArray("a", std::vector<float>{5, 6, 7});
  block.SetMatrix("c", Matrix4x4::Identity);
  block.SetFloat("b", 8);
  block.SetFloat("a", 9);
  EXPECT_EQ(block.GetFloat("a"), 9);
  EXPECT_EQ(block.GetFloat("b"), 8);
  EXPECT_EQ(block.GetMatrix("c"), Matrix4x4::Identity);
  EXPECT_FALSE(block.Has("d"));
}

TEST(Renderer, CopiesMaterialsOnFirstUse) {
  World world;
  Ref<Material> shared = new Material("lit");
  shared->SetName("stone");
  shared->SetFloat("emission", 1);
  const auto a = world.Create<MeshRenderer>(), b = world.Create<MeshRenderer>();
  a->SetMaterial(shared);
  b->SetMaterial(shared);
  // The first call makes a copy for this renderer, later ones return it. sharedMaterial() looks
  // without copying.
  const Ref<Material> own = a->material();
  EXPECT_NE(own, shared);
  EXPECT_EQ(own, a->material());
  EXPECT_EQ(own->Name(), "stone");
  own->SetFloat("emission", 3);
  EXPECT_EQ(shared->GetFloat("emission"), 1);
  EXPECT_EQ(b->sharedMaterial(), shared);
  a->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  a->mesh()->SetName("dented");
  const Ref<MeshRenderer> copy = Object::Instantiate(a);
  // The original goes together with what it owned, so the copy must have brought along its own
  // material and mesh.
  Object::DestroyImmediate(a->gameObject);
  world.Step();
  EXPECT_EQ(copy->sharedMaterial()->GetFloat("emission"), 3);
  EXPECT_EQ(copy->sharedMesh()->Name(), "dented");

  EXPECT_TRUE(shared->HasProperty("emission"));
  EXPECT_FALSE(shared->HasProperty("emision"));
}

TEST(Terrain, KeepsItsShapeWhenItIsCopied) {
  World world;
  const auto object = world.Create("Ground");
  // Switched off until the heights are set, so that the terrain starts out with them.
  object->SetActive(false);
  const auto ground = object->AddComponent<Terrain>();
  ground->heights = {0, 0, 1, 1};
  object->SetActive(true);
  const Ref<MeshRenderer> seen = ground->GetComponent<MeshRenderer>();
  const Ref<Terrain> copy = Object::Instantiate(ground);
  world.Step();
  EXPECT_EQ(seen->localBounds().Max(), Vector3(100, 10, 100));
  EXPECT_NE(copy->GetComponent<MeshRenderer>()->sharedMesh(), seen->sharedMesh());
}

TEST(Renderer, KnowsWhetherItIsInViewWithoutAScreen) {
  World world;
  const auto camera = world.Create<Camera>({0, 0, -5});
  const auto cube = world.Create<MeshRenderer>();
  cube->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  EXPECT_TRUE(cube->isVisible());
  // Turned about, the camera has the cube behind it. The answer has to come without a picture
  // having been drawn.
  camera->transform->SetEulerAngles({0, 180, 0});
  EXPECT_FALSE(cube->isVisible());
}

TEST(SkinnedMeshRenderer, BendsWithItsBonesAndBlendShapes) {
  World world;
  const auto skin = world.Create<SkinnedMeshRenderer>({0, 1, 0});
  const auto bone = world.Create("Bone", {0, 1, 0});
  Ref<Mesh> mesh = new Mesh;
  mesh->vertices = {{1, 0, 0}, {2, 0, 0}};
  mesh->boneWeights = {{{0}, {0}}, {{0}, {1}}};  // the bone holds only the second
  mesh->bindposes = {Matrix4x4::Identity};
  mesh->blendShapes = {{"long", {{}, {1, 0, 0}}, {}}};
  skin->sharedMesh = mesh;
  skin->bones = {bone->transform};
  // 50 means half of the shape, which brings the second vertex from x = 2 to 2.5. The bone then
  // turns this by 90 degrees to (0, 2.5, 0). Skin and bone both stand at (0, 1, 0), so their
  // places cancel out.
  skin->SetBlendShapeWeight(skin->FindBlendShape("long"), 50);
  bone->transform->SetEulerAngles({0, 0, 90});

  Mesh baked;
  skin->BakeMesh(baked);
  EXPECT_EQ(baked.vertices[0], Vector3(1, 0, 0));
  EXPECT_LT(Vector3::Distance(baked.vertices[1], {0, 2.5f, 0}), 1e-5f);

  const auto camera = world.Create<Camera>();
  // Prepared once before the colours exist, so that the second call has to renew a mesh it has
  // already made.
  skin->Prepare(*camera);
  mesh->colors = {{1, 2, 3}, {4, 5, 6}};
  mesh->Changed();
  world.Step();
  skin->Prepare(*camera);
  EXPECT_EQ(skin->DrawnMesh()->colors, mesh->colors);
}

TEST(LineRenderer, KeepsItsWidthAroundCornersAndWhereItCloses) {
  World world;
  const auto camera = world.Create<Camera>({0, 0, -100});
  const auto line = world.Create<LineRenderer>();
  line->SetPositions({{-1, -1, 0}, {-1, 1, 0}, {1, 1, 0}, {1, -1, 0}});
  line->loop = true;
  line->startWidth = line->endWidth = 0.2f;
  line->Prepare(*camera);
  const std::vector<Vector3>& corners = line->DrawnMesh()->vertices;
  // Two corners for each of the four points, and the first two again to close the loop: (4 + 1) *
  // 2 = 10.
  ASSERT_EQ(corners.size(), 10u);
  // Half the width is 0.1, so x lies at 0.9 or 1.1. A corner pushed out along its diagonal by 0.1
  // alone would give 0.07 in x and make the line thinner there.
  for (const Vector3 corner : corners)
    EXPECT_NEAR(Mathf::Abs(Mathf::Abs(corner.x) - 1), 0.1f, 0.001f);
  EXPECT_EQ(corners[0], corners[8]);
  EXPECT_EQ(corners[1], corners[9]);
}

TEST_F(Pictures, ShowLinesWholeHoweverThinTheyAre) {
  AddCamera({0, 0, -20});
  const auto line = world.Create<LineRenderer>();
  line->SetMaterial(new Material("unlit"));
  line->SetPositions({{-9, -1, 0}, {9, 1, 0}});
  line->startWidth = line->endWidth = 0.06f;  // a sixth of a pixel
  Draw(0, 0);
  // These columns keep clear of the line's two ends. Each must have a lit pixel, so no gaps, yet
  // none as bright as a wide line.
  for (int x = 12; x < 52; ++x) {
    int light = 0;
    for (int y = 0; y < kSize; ++y) light = std::max<int>(light, At(x, y).r);
    EXPECT_GT(light, 60) << x;
    EXPECT_LT(light, 180) << "fainter than a wide one, at " << x;
  }
}

TEST(SmoothMotion, ShowsThingsFromAPoolWhereTheyAre) {
  World world;
  const auto shot = world.Create("Shot");
  shot->AddComponent<SmoothMotion>();
  const auto body = shot->AddComponent<MeshRenderer>();
  const auto trail = shot->AddComponent<TrailRenderer>();
  world.Run(0.1f);
  // A pool takes things back and hands them out elsewhere. What was remembered from before has to
  // be dropped, or the next short step would show the shot somewhere between 0 and 100 and draw a
  // trail across.
  shot->SetActive(false);
  shot->SetActive(true);
  shot->transform->SetPosition({100, 0, 0});
  world.Step(0.005f);
  EXPECT_EQ(body->DrawnMatrix().Position(), Vector3(100, 0, 0));
  EXPECT_EQ(trail->positionCount(), 1);
}

struct Turner : Behaviour {
  float degrees = 6;  // in each step
  void FixedUpdate() override { transform->Rotate({0, degrees, 0}); }
  TYPE(Turner, Behaviour)
};
DESCRIBE(Turner)

static void ExpectToGlide(World& world, const MeshRenderer& seen, float step) {
  world.Run(0.1f);
  for (int frame = 0; frame < 40; ++frame) {
    const Vector3 before = seen.DrawnMatrix().Position();
    world.Step(0.005f);  // a quarter of one of physics
    // Four frames share one step. Without smoothing three of them would stand still and the fourth
    // would take the whole step; both miss a quarter by far more than the tolerance.
    EXPECT_NEAR(Vector3::Distance(before, seen.DrawnMatrix().Position()), step / 4, step / 35);
  }
}

TEST(SmoothMotion, GlidesAlsoOnWhatTurnsInSteps) {
  World world;
  const auto wheel = world.Create<Turner>();
  const auto rim = world.Create("Rim", {1, 0, 0});
  rim->transform->SetParent(wheel->transform);
  rim->AddComponent<SmoothMotion>();
  // 6 degrees at a distance of 1 are 0.105 in each step. The wheel itself has no smoothing; the
  // rim has to glide by its own.
  ExpectToGlide(world, *rim->AddComponent<MeshRenderer>(), 0.105f);
}

TEST(SmoothMotion, GlidesHoweverSlowlyItTurns) {
  World world;
  const auto turret = world.Create<Turner>();
  // 0.1 degrees hardly change the turret's rotation, but at 20 away they move the end by 0.035 in
  // each step. Here the smoothing sits on the turret, and the child without one must follow.
  turret->degrees = 0.1f;
  turret->gameObject->AddComponent<SmoothMotion>();
  const auto end = world.Create("End of its barrel", {20, 0, 0});
  end->transform->SetParent(turret->transform);
  ExpectToGlide(world, *end->AddComponent<MeshRenderer>(), 0.035f);
}

struct Riser : Behaviour {
  void FixedUpdate() override { transform->Translate({0, 0.02f, 0}); }
  TYPE(Riser, Behaviour)
};
DESCRIBE(Riser)

struct Spinner : Behaviour {
  // Turns in frames: 300 * 0.005 = 1.5 degrees in each of those below, which at a distance of 1
  // makes a way of 0.0262.
  void Update() override { transform->Rotate({0, 300 * Time::deltaTime, 0}); }
  TYPE(Spinner, Behaviour)
};
DESCRIBE(Spinner)

/// Or it would be ahead and behind by turns.
TEST(SmoothMotion, KeepsUpWithWhatTurnsInFramesOnWhatMovesInSteps) {
  World world;
  const auto lift = world.Create("Lift");
  lift->AddComponent<Riser>();
  lift->AddComponent<SmoothMotion>();
  const auto wheel = world.Create("Wheel");
  wheel->AddComponent<Spinner>();
  wheel->transform->SetParent(lift->transform);
  const auto lamp = world.Create("Lamp", {1, 0, 0});
  lamp->transform->SetParent(wheel->transform);
  lamp->AddComponent<SmoothMotion>()->turnsOnly = true;
  const auto seen = lamp->AddComponent<MeshRenderer>();
  world.Run(0.1f);
  for (int frame = 0; frame < 40; ++frame) {
    const Vector3 before = seen->DrawnMatrix().Position();
    world.Step(0.005f);
    // Height comes from the lift's steps and the way around from the wheel's frames, so they are
    // checked apart.
    const Vector3 step = seen->DrawnMatrix().Position() - before;
    EXPECT_NEAR(step.y, 0.005f, 0.0005f);
    EXPECT_NEAR(Vector2(step.x, step.z).Magnitude(), 0.0262f, 0.0005f);
  }
}

/// Or what sticks in a lid that rests would tremble while the eye under it moves.
TEST(SmoothMotion, KnowsWhereThingsAreSeenWhoseOwnIsSwitchedOff) {
  World world;
  const auto lift = world.Create("Lift");
  lift->AddComponent<Riser>();
  lift->AddComponent<SmoothMotion>();
  const auto lid = world.Create("Lid", {1, 0, 0});
  lid->transform->SetParent(lift->transform);
  lid->AddComponent<SmoothMotion>()->SetEnabled(false);
  const auto seen = lid->AddComponent<MeshRenderer>();
  for (int frame = 0; frame < 9; ++frame) {
    world.Step(0.005f);
    // The place worked out from the transform has to agree with the one drawn, also between steps:
    // nine frames cover more than two.
    const Vector3 place = SmoothMotion::SeenPlace(*lid->transform);
    EXPECT_NEAR(place.y, seen->DrawnMatrix().Position().y, 1e-4f);
  }
}

struct Wagon : Behaviour {
  void FixedUpdate() override { transform->Translate({0.1f, 0, 0}); }
  TYPE(Wagon, Behaviour)
};
DESCRIBE(Wagon)

TEST_F(Pictures, LampsGlideWithWhatCarriesThem) {
  AddCamera({0, 4, 0})->transform->SetEulerAngles({90, 0, 0});
  Add(PrimitiveType::Plane, {}, Color::White);
  const Ref<Wagon> wagon = world.Create<Wagon>({-0.6f, 0.3f, 0});
  wagon->gameObject->AddComponent<SmoothMotion>();
  const Ref<Light> lamp = world.Create<Light>({-0.6f, 0.3f, 0});
  lamp->transform->SetParent(wagon->transform);
  lamp->range = 1;
  // The lamp starts at -0.6, is near -0.4 after these two steps and near 0 after the 16 frames, so
  // the middle grows brighter all the while.
  world.Run(0.04f);
  for (int frame = 0; frame < 16; ++frame) {  // four to a step
    const Color32 before = At(32, 32);
    world.Step(0.005f);
    // A lamp that jumped with the steps would leave three of four frames unchanged.
    EXPECT_GT(At(32, 32).r, before.r) << frame;
  }
}

// Only rows that have changed are taken to the device.
TEST_F(Pictures, ShowWhatWasPaintedSinceTheyWereDrawn) {
  const Ref<Texture2D> paint = new Texture2D(8, 8);
  const Ref<RenderTexture> copy = RenderTexture::GetTemporary(8, 8);
  const auto shown = [&] {
    paint->Apply();
    Graphics::Blit(paint, copy);
    return Screen::ReadPixels(copy);
  };
  std::vector<Color32> wanted(64, Color32(0, 0, 255, 255));
  paint->SetPixels32(wanted);
  EXPECT_EQ(shown(), wanted);
  // Column 2 of row 3, the last column of row 4, and the first and last pixel of the whole: the
  // ends are where a range of changed rows is easily one short.
  for (const int place : {2 + 3 * 8, 7 + 4 * 8, 0, 63}) {
    wanted[place] = Color32(255, 0, 0, 255);
    paint->SetPixel(place % 8, place / 8, Color::Red);
    EXPECT_EQ(shown(), wanted) << place;
  }
  wanted.assign(64, Color32(0, 255, 0, 255));
  paint->SetPixels32(wanted);
  EXPECT_EQ(shown(), wanted);
  RenderTexture::ReleaseTemporary(copy);
}

TEST(Texture, PacksOthersSideBySide) {
  World world;
  std::vector<Ref<Texture2D>> sources;
  for (int i = 0; i < 10; ++i) {
    sources.push_back(new Texture2D(20 + i, 40 - i));
    sources.back()->SetPixel(0, 0, Color(static_cast<float>(i) / 10, 0, 0));
  }
  Texture2D atlas;
  const std::vector<Rect> places = atlas.PackTextures(sources, 2);
  for (std::size_t i = 0; i < places.size(); ++i) {
    // Places are fractions of the atlas; the width serves for both directions, so this takes the
    // atlas to be square.
    const Vector2 corner = places[i].Min() * static_cast<float>(atlas.width());
    EXPECT_EQ(atlas.GetPixel(Mathf::RoundToInt(corner.x), Mathf::RoundToInt(corner.y)),
              sources[i]->GetPixel(0, 0));
    for (std::size_t k = 0; k < i; ++k) EXPECT_FALSE(places[i].Overlaps(places[k]));
  }
}

TEST(Camera, FindsPointsOnTheScreenAndBack) {
  World world;
  const Ref<Camera> camera = world.Create<Camera>({1, 2, 3});
  camera->transform->SetEulerAngles({10, 50, 0});
  const Vector3 point = camera->transform->TransformPoint({0.5f, -0.25f, 4});
  const Vector3 screen = camera->WorldToScreenPoint(point);
  // z holds the distance ahead. The middle is at (640, 360), so a point half a unit to the right
  // and a quarter down has to lie right of it and below.
  EXPECT_NEAR(screen.z, 4, 1e-4);
  EXPECT_GT(screen.x, 640);
  EXPECT_LT(screen.y, 360);  // from the bottom
  EXPECT_LT(Vector3::Distance(camera->ScreenToWorldPoint(screen), point), 1e-3f);
  const Ray ray = camera->ScreenPointToRay(screen);
  EXPECT_LT(Vector3::Angle(ray.direction, point - ray.origin), 0.05f);
  // One to the right but 4 behind: dividing by the negative depth turns the side round, so it
  // appears left of the middle.
  const Vector3 behind =
      camera->WorldToViewportPoint(camera->transform->TransformPoint({1, 0, -4}));
  EXPECT_LT(behind.z, 0);
  EXPECT_LT(behind.x, 0.5f);  // mirrored
}

}  // namespace
}  // namespace engine
