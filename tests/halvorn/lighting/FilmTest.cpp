/*
 * Checks the camera's picture effects by what they do to rendered pixels. Most tests put a small
 * scene before a camera, add an effect by its type name with values from JSON, step the world so
 * that a picture is drawn, and reduce the pixels to one number to compare with a plain picture.
 * Effects stay on the camera until they are destroyed, so tests that try several in turn remove
 * one before they add the next. Later tests cover effects that ViewEffects lends to a camera, and
 * the last ones check meshes, grain tiles and colour strips, mostly without looking at pixels.
 */
#include <cmath>

#include "engine/base/Text.h"
#include "engine/graphics/FirstSights.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"
#include "halvorn/Layers.h"
#include "halvorn/lighting/film/BlurEffects.h"
#include "halvorn/lighting/film/ColourCurvesEffect.h"
#include "halvorn/lighting/film/ContrastEffects.h"
#include "halvorn/lighting/film/CustomScreenEffect.h"
#include "halvorn/lighting/film/DepthOfFieldEffects.h"
#include "halvorn/lighting/film/FilmGrainEffect.h"
#include "halvorn/lighting/film/SpriteMeshes.h"
#include "halvorn/lighting/film/ViewEffects.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "tests/Darkroom.h"

namespace halvorn {
namespace {

using Sheet = std::vector<Color32>;
constexpr int kSize = Darkroom::kSize;

// What can be said of a whole picture, each as a number from 0 to 255.

float Mean(const Sheet& sheet, float (*of)(const Sheet& sheet, int x, int y)) {
  float sum = 0;
  // Starts at 1 because some measures look at the pixel before in x and y. The sum is still
  // divided by all pixels, so results are slightly low, but by the same factor for all pictures,
  // which leaves comparisons intact.
  for (int y = 1; y < kSize; ++y)
    for (int x = 1; x < kSize; ++x) sum += of(sheet, x, y);
  return sum / (kSize * kSize);
}
// A plain mean of the channels, not weighted for the eye: pure red and pure blue are equally
// bright here.
float Grey(Color32 color) { return static_cast<float>(color.r + color.g + color.b) / 3; }
// No bounds are checked, and the line length is taken as kSize, so sheets read from a target of
// another size must not come here.
Color32 At(const Sheet& sheet, int x, int y) {
  return sheet[static_cast<std::size_t>(y * kSize + x)];
}

float Brightness(const Sheet& sheet) {
  return Mean(sheet, [](const Sheet& s, int x, int y) { return Grey(At(s, x, y)); });
}
// The spread between the strongest and weakest channel: any grey gives 0, (200, 50, 50) gives 150.
float Colours(const Sheet& sheet) {
  return Mean(sheet, [](const Sheet& s, int x, int y) {
    const Color32 c = At(s, x, y);
    return static_cast<float>(std::max({c.r, c.g, c.b}) - std::min({c.r, c.g, c.b}));
  });
}
// Neutral pictures give about 128. Halving the gap between red and blue keeps the number within
// about 0 to 255.
float Warmth(const Sheet& sheet) {
  return 128 + Mean(sheet, [](const Sheet& s, int x, int y) {
           return static_cast<float>(At(s, x, y).r - At(s, x, y).b) / 2;
         });
}
// Adds up the steps from the pixel before in x and in y, without squares, so that fine noise of
// small steps counts in full.
float Roughness(const Sheet& sheet) {
  return Mean(sheet, [](const Sheet& s, int x, int y) {
    const float own = Grey(At(s, x, y));
    return std::abs(own - Grey(At(s, x - 1, y))) + std::abs(own - Grey(At(s, x, y - 1)));
  });
}
/// Sharp ones count more than soft ones.
float Edges(const Sheet& sheet) {
  // Squares make the difference: one step of 64 counts 64 * 64 / 32 = 128, while the same rise
  // spread over two steps of 32 counts only 64. A blur thus lowers the number although the total
  // rise stays.
  return Mean(sheet, [](const Sheet& s, int x, int y) {
    const float across = Grey(At(s, x, y)) - Grey(At(s, x - 1, y));
    const float up = Grey(At(s, x, y)) - Grey(At(s, x, y - 1));
    return (across * across + up * up) / 32;
  });
}
// Takes just two opposite corners, a few pixels in from the border, so an effect must reach both
// to change the number fully.
float Corners(const Sheet& sheet) {
  return (Grey(At(sheet, 3, 3)) + Grey(At(sheet, kSize - 4, kSize - 4))) / 2;
}
/// How far to the right what is bright lies.
float Lean(const Sheet& sheet) {
  // The weight is x times y, so height counts as well as width: a pixel at (30, 30) counts once,
  // one at (15, 30) half. Swirls and bulges move light between such places without making the
  // picture brighter.
  return Mean(sheet, [](const Sheet& s, int x, int y) { return Grey(At(s, x, y)) * x * y / 900; });
}

/// A white square, a red one before it and a blue wall far behind.
class Film : public Darkroom {
 protected:
  Film() {
    camera = AddCamera();
    AddSun({20, 20, 0});
    Add(PrimitiveType::Quad, {0.2f, 0.1f, 0}, Color::White);
    Add(PrimitiveType::Quad, {-0.5f, -0.3f, -1}, Color(0.8f, 0.1f, 0.1f));
    Add(PrimitiveType::Quad, {0, 0, 40}, Color(0.2f, 0.3f, 0.7f))
        ->transform->SetLocalScale({90, 90, 1});
  }
  // The step draws the picture and also lets time pass, so two calls in a row show two different
  // moments to effects that move or remember.
  Sheet Show() {
    world.Step();
    return Screen::ReadPixels();
  }
  // The name must belong to a known type derived from ImageEffectBase: neither the lookup nor the
  // cast is checked. Values are read in before the next step, so the first picture already has
  // them.
  Ref<ImageEffectBase> AddEffect(std::string_view name, std::string_view values) {
    const Ref<Component> effect = camera->gameObject->AddComponent(*TypeInfo::Find(name));
    ReadJsonText(values, *effect);
    return static_cast<ImageEffectBase*>(effect.Get());
  }

  Ref<Camera> camera;
};

// The mean change in grey for each pixel. Both sheets must have the same size. A change of hue
// that keeps the mean, such as red to an equally strong blue, gives 0.
float Difference(const Sheet& a, const Sheet& b) {
  float sum = 0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += std::abs(Grey(a[i]) - Grey(b[i]));
  return sum / static_cast<float>(a.size());
}

// One trial of an effect. Tests that compare whole pictures leave out the last two members, so
// those must not be used there.
struct Row {
  const char* effect;
  const char* values;
  float (*what)(const Sheet&) = nullptr;
  int change = 0;  ///< 1 for more of it, -1 for less
};
// Effects appear more than once to reach their different modes. The row with a thousand million
// blur iterations can finish only if the effect limits them itself. The test of changing picture
// sizes goes through these rows too, so a new one is tried there as well.
const Row kRows[] = {
    {"ColourCurvesEffect", R"({ "saturation": 0 })", Colours, -1},
    {"ColourLookupEffect", R"({ "lookupStrip": "film/slow" })", Warmth, -1},
    {"ColourRampEffect", R"({ "rampTexture": "film/ramp" })", Warmth, 1},
    {"ToneMapEffect", R"({ "mapType": 0, "exposure": 0.5 })", Brightness, -1},
    {"ToneMapEffect", R"({ "mapType": 1, "responseCurve": [[0, 0], [4, 1]] })", Brightness, -1},
    {"ToneMapEffect", R"({ "mapType": 5, "middleGrey": 0.05 })", Brightness, -1},
    {"ExposureAdaptationEffect", R"({ "adaptationHigh": 0.9 })", Brightness, 1},
    {"LocalContrastEffect", "{}", Edges, 1},
    {"PlainShaderEffect", "{}", Warmth, 1},
    {"MultiModeFilterEffect", R"({ "variant": "PresetB" })", Colours, -1},
    {"FilmGrainEffect", R"({ "grainStrength": 1 })", Roughness, 1},
    {"FilmGrainEffect", R"({ "grainStrength": 1, "softness": 0.5 })", Roughness, 1},
    {"FilmGrainEffect", R"({ "grainStrength": 1, "useComputeGrain": true })", Roughness, 1},
    {"ScratchGrainEffect", "{}", Roughness, 1},
    {"OverlayTextureEffect", R"({ "blendPass": 4, "overlayTexture": "film/glass" })", Corners, 1},
    {"TextureAmountEffect", R"({ "amountTexture": "film/glass" })", Corners, 1},
    {"VignetteAberrationEffect", R"({ "vignetteStrength": 0.5 })", Corners, -1},
    {"FisheyeEffect", R"({ "strengthX": 1, "strengthY": 1 })", Lean, 1},
    {"SwirlEffect", R"({ "distortionAngle": 180 })", Lean, -1},
    {"WhirlEffect", R"({ "distortionAngle": 180 })", Lean, -1},
    {"EffectPackTwoValueEffect", R"({ "firstValue": 1 })", Roughness, 1},
    {"BloomEffect", R"({ "threshold": 0.3, "intensity": 1 })", Brightness, 1},
    {"BloomEffect", R"({ "intensity": 1, "flareIntensity": 2, "flareMode": "Both" })", Brightness,
     1},
    {"LensBloomEffect", R"({ "threshold": 0.3, "flaresEnabled": true })", Brightness, 1},
    {"FastBloomEffect", R"({ "intensity": 1 })", Brightness, 1},
    {"SunShaftEffect", R"({ "useDepth": false, "brightnessThreshold": "#404040" })", Brightness, 1},
    {"FastBlurEffect", "{}", Edges, -1},
    {"FastBlurEffect", R"({ "blurIterations": 1000000000 })", Edges, -1},
    {"TapBlurEffect", "{}", Edges, -1},
    {"TiltBlurEffect", R"({ "focusArea": 9 })", Edges, -1},
    {"TiltBlurEffect", R"({ "focusArea": 9, "irisMode": 1, "downsampleShift": 1 })", Edges, -1},
    {"CameraMotionBlurEffect", R"({ "mode": "CameraMotion", "preview": true })", Edges, -1},
    {"CameraMotionBlurEffect", R"({ "preview": true, "velocityScale": 2 })", Edges, -1},
    {"BokehDepthOfFieldEffect",
     R"({ "focusDistance": 40, "blurForeground": true, "aperture": 1, "maxBlurSize": 20 })", Edges,
     -1},
    {"BokehDepthOfFieldEffect",
     R"({ "focusDistance": 1, "blurMode": "Spots", "bokehParamZ": 0.1, "bokehFactor": 0.01 })",
     Brightness, 1},
    {"QuadBokehDepthOfFieldEffect", R"({ "focusDistance": 1, "maxSpread": 9 })", Edges, -1},
    {"QuadBokehDepthOfFieldEffect",
     R"({ "useBokeh": true, "bokehTargets": 2, "bokehDivider": 0, "bokehStrength": 1 })",
     Brightness, 1},
    {"GlobalFogEffect", R"({ "distanceFog": false, "fogHeight": 5, "heightDensity": 90 })", Edges,
     -1},
    {"EdgeDetectionEffect", R"({ "edgeMode": 0 })", Brightness, -1},
    {"EdgeDetectionEffect", R"({ "edgeMode": 2 })", Brightness, -1},
    {"DepthContourEffect", R"({ "intensity": 2, "blurSpread": 9 })", Brightness, -1},
    {"DepthObscuranceEffect", R"({ "radius": 2, "strength": 4 })", Brightness, -1},
    {"DepthNormalsOcclusionEffect", R"({ "radius": 1, "occlusionStrength": 4 })", Brightness, -1},
};

// Takes each row at full, partial and no strength against one plain picture taken at the start.
// That works only if an effect leaves nothing behind on the camera when it is destroyed.
TEST_F(Film, EachEffectChangesWhatItShould) {
  LogCapture log;
  const Sheet plain = Show();
  for (const Row& row : kRows) {
    SCOPED_TRACE(Text(row.effect, " ", row.values));
    const auto effect = AddEffect(row.effect, row.values);
    effect->amount = 1;
    const Sheet whole = Show();
    // The sign of change turns a wanted fall into a gain: from 90 to 80 with -1 gives 10. A move
    // of less than half a level, or in the wrong direction, fails.
    EXPECT_GT((row.what(whole) - row.what(plain)) * row.change, 0.5f);
    effect->amount = 0.3f;
    // Amount must blend and not merely switch: if full strength changes the picture by 10, then
    // 0.3 must change it by less than 7.
    EXPECT_LT(Difference(Show(), plain), Difference(whole, plain) * 0.7f);
    effect->amount = 0;
    EXPECT_LT(Difference(Show(), plain), 0.01f);
    Object::DestroyImmediate(effect);
  }
  // The message is built only when the check fails, so the first line is not asked for when the
  // log is empty.
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;
}

// Sets a value under a name that the shader given to it in the test below lacks, to see how the
// mistake is reported.
struct MisspeltEffect : SingleShaderEffectBase {
  void SetValues(Material& material, const RenderTexture&) override {
    material.SetFloat("bned", 1);
  }
  TYPE(MisspeltEffect, SingleShaderEffectBase)
};
DESCRIBE(MisspeltEffect)

TEST_F(Film, TellsOnceOfAValueThatItsShaderDoesNotHave) {
  LogCapture log;
  camera->gameObject->AddComponent<MisspeltEffect>()->effectShader =
      Shader::Find("effects/FisheyeEffect");
  // The second picture is the point: the same wrong name is set again and must not add another
  // line.
  Show(), Show();
  EXPECT_EQ(log.Lines().size(), 1u);
}

/// In the Kiln all haze is as orange as a trail elsewhere; in others, far walls look nearly as the
/// trails there.
TEST_F(Film, KeepsWhatLeadsOnInEachPlaceAlone) {
  constexpr std::pair<const char*, const char*> kFarWalls[] = {
      {"", "haze2"}, {"ochre", "haze2"}, {"violet", "#E478C0"}, {"ash", "#D8906C"}};
  // Large and nearer than the rest of the scene, it hides all that the fixture put there. The
  // unlit material keeps the sun from changing the colour under test.
  const Ref<MeshRenderer> surface = Add(PrimitiveType::Quad, {0, 0, -1.5f}, Color::White);
  surface->transform->SetLocalScale({90, 90, 1});
  surface->SetMaterial(new Material("unlit"));
  AddEffect("MultiModeFilterEffect", R"({ "variant": "PresetB" })");
  // Gives quad and background the same colour, so one call serves both directions: ahead it
  // measures the near surface, and with the camera turned round just the empty distance.
  const auto colours = [&](Color color) {
    surface->material()->SetColor(color);
    camera->backgroundColor = color;
    return Colours(Show());
  };
  for (const auto& [place, wall] : kFarWalls) {
    // The key must be set before the colours are looked up, since the same name may stand for
    // another colour in another place.
    Palette::UseKey(place, camera);
    // Undoes the half turn that the place before left behind.
    camera->transform->SetEulerAngles(Vector3::Zero);
    // The trail must keep a spread of over 50 between its channels while the wall falls below 20,
    // so the filter has to tell the two hues apart and not just fade everything.
    EXPECT_GT(colours(Palette::Find("path")), 50) << place;
    EXPECT_LT(colours(Palette::Find(wall)), 20) << place;
    camera->transform->SetEulerAngles({0, 180, 0});
    EXPECT_LT(colours(Palette::Find("path")), 20) << "far off all is in its haze, " << place;
  }
}

// Three effects lack the texture they need, and the swirl has a radius of zero. They must pass the
// picture through unchanged, not blacken it or divide by nothing.
TEST_F(Film, LeavesThePictureAloneWithoutATextureOrASize) {
  const Sheet plain = Show();
  for (const Row& row : std::initializer_list<Row>{
           {"OverlayTextureEffect", R"({ "amount": 1 })"},
           {"TextureAmountEffect", R"({ "amount": 1 })"},
           {"ColourRampEffect", R"({ "amount": 1 })"},
           {"SwirlEffect", R"({ "distortionRadius": [0, 0] })"},
       }) {
    const auto effect = AddEffect(row.effect, row.values);
    EXPECT_LT(Difference(Show(), plain), 0.01f) << row.effect;
    Object::DestroyImmediate(effect);
  }
}

TEST_F(Film, AreAsStrongInALargeWindow) {
  // How much the effect changes a picture of the given height. The plain picture is taken anew at
  // that size, as sheets can be compared only pixel by pixel.
  const auto strength = [&](const Row& row, int height) {
    camera->targetTexture = new RenderTexture(height / 2, height, 24);
    world.Step();
    const Sheet plain = Screen::ReadPixels(camera->targetTexture);
    const auto effect = AddEffect(row.effect, row.values);
    world.Step();
    const float difference = Difference(Screen::ReadPixels(camera->targetTexture), plain);
    Object::DestroyImmediate(effect);
    return difference;
  };
  for (const Row& row : std::initializer_list<Row>{
           {"FastBloomEffect", R"({ "blurIterations": 4 })"},
           {"VignetteAberrationEffect", R"({ "vignetteStrength": 0 })"},
           {"LocalContrastEffect", R"({ "intensity": 1 })"},
           {"EdgeDetectionEffect", R"({ "edgeMode": 2 })"},
           {"MultiModeFilterEffect", R"({ "variant": "TwoPass" })"},
           {"BokehDepthOfFieldEffect",
            R"({ "focusDistance": 1, "blurMode": "Spots", "bokehParamZ": 0.1 })"},
           {"CameraMotionBlurEffect", R"({ "preview": true, "mode": "VelocityBlur" })"}}) {
    const float usual = strength(row, 720);
    // Without this an effect that does nothing would pass, being equally weak in both sizes.
    EXPECT_GT(usual, 0.05f) << row.effect;
    // If the usual change is 2, the one at twice the height must lie between 1.7 and 2.3. A blur
    // or outline with a fixed width in pixels would shrink against the picture and fall out of
    // this range.
    EXPECT_NEAR(strength(row, 1440), usual, 0.15f * usual) << row.effect;
  }
}

TEST_F(Film, BendsNoMoreInAWideWindow) {
  constexpr int kHeight = 72, kWidth = 128;
  // Cuts the middle 128 columns from a picture of any width: at 256 each line starts at column 64.
  // As the height stays the same, the cut shows the same part of the scene, and only the effect
  // can make it differ.
  const auto middle = [&](int width) {
    camera->targetTexture = new RenderTexture(width, kHeight, 24);
    world.Step();
    const Sheet whole = Screen::ReadPixels(camera->targetTexture);
    Sheet part;
    for (int y = 0; y < kHeight; ++y) {
      const auto row = whole.begin() + y * width + (width - kWidth) / 2;
      part.insert(part.end(), row, row + kWidth);
    }
    return part;
  };
  const Sheet plain = middle(kWidth);
  for (const Row& row : std::initializer_list<Row>{
           {"FisheyeEffect", R"({ "strengthX": 1, "strengthY": 0 })"},
           {"SwirlEffect", R"({ "distortionAngle": 90 })"},
           {"EffectPackTwoValueEffect", R"({ "firstValue": 1, "secondValue": 0 })"}}) {
    const auto effect = AddEffect(row.effect, row.values);
    const Sheet usual = middle(kWidth);
    // Widening the window may alter the middle by less than 0.7 of what the effect itself does to
    // it. An effect that does nothing fails too, since 0 is not below 0.
    EXPECT_LT(Difference(middle(2 * kWidth), usual), 0.7f * Difference(usual, plain)) << row.effect;
    Object::DestroyImmediate(effect);
  }
}

TEST_F(Darkroom, KeepsTheGlowOfSmallThingsAsTheyMove) {
  const Ref<Camera> camera = AddCamera();
  const Ref<MeshRenderer> spark = Add(PrimitiveType::Quad, {}, Color::White);
  spark->SetMaterial(new Material("unlit"));
  // The size of one picture pixel in the world, at the spark's distance of 3 from the camera. With
  // a field of view of 90 degrees it would be 6 / kSize.
  const float pixel = 2 * 3 * std::tan(camera->fieldOfView / 2 * Mathf::kDeg2Rad) / kSize;
  spark->transform->SetLocalScale(Vector3::One * (3 * pixel));
  for (const auto& [effect, values] :
       {std::pair{"FastBloomEffect", R"({ "blurSize": 9 })"},
        {"BloomEffect", R"({ "blurSpread": 9 })"},
        {"FastBlurEffect", R"({ "downsample": 2, "blurSize": 60 })"},
        {"SunShaftEffect", R"({ "useDepth": false, "resolutionLevel": 0 })"},
        {"QuadBokehDepthOfFieldEffect", R"({ "focusDistance": 0.5 })"}}) {
    const Ref<Component> shown = camera->gameObject->AddComponent(*TypeInfo::Find(effect));
    ReadJsonText(values, *shown);
    float least = 255, most = 0;
    for (int i = 0; i < 8; ++i) {
      // Moves one pixel to the side each time and one up every second time, as i / 2 is a whole
      // division: i = 5 gives (5.5, 2.5). The spark so falls differently on the coarse pixels of
      // shrunken pictures, where careless sampling would miss it at some places and make the glow
      // flicker.
      spark->transform->SetPosition(Vector3(i + 0.5f, i / 2 + 0.5f, 0) * pixel);
      world.Step();
      const float light = Brightness(Screen::ReadPixels());
      least = std::min(least, light);
      most = std::max(most, light);
    }
    // The spark itself covers the same area at all eight places, so greater swings come from the
    // effect. A picture that stays black fails as well.
    EXPECT_LT(most, least * 1.2f) << effect;
    Object::DestroyImmediate(shown);
  }
}

TEST_F(Darkroom, MakesSpotsOfPointsAndNotOfEdges) {
  const Ref<Camera> camera = AddCamera();
  camera->targetTexture = new RenderTexture(256, 256, 24);
  const Ref<MeshRenderer> thing = Add(PrimitiveType::Quad, {}, Color::White);
  thing->SetMaterial(new Material("unlit"));
  const auto lens = camera->gameObject->AddComponent<BokehDepthOfFieldEffect>();
  ReadJsonText(R"({ "focusDistance": 0.5, "maxBlurSize": 4 })", *lens);
  // What Spots adds to the plain Disc blur for a quad of this size. Both pictures are out of focus
  // alike, so their blur cancels out and the spots remain.
  const auto added = [&](float size) {
    thing->transform->SetLocalScale(Vector3::One * size);
    Sheet sheets[2];
    for (const bool spots : {false, true}) {
      lens->blurMode = spots ? DepthBlurMode::Spots : DepthBlurMode::Disc;
      world.Step();
      // The flag serves as index: 0 holds the disc picture, 1 the one with spots.
      sheets[spots] = Screen::ReadPixels(camera->targetTexture);
    }
    return Difference(sheets[0], sheets[1]);
  };
  // The small quad is a point of light and must get spots; the large one has only edges and an
  // even middle, which must not.
  EXPECT_GT(added(0.05f), 0.2f);
  EXPECT_LT(added(1.5f), 0.2f);
}

TEST_F(Darkroom, BlursSoftlyHoweverFar) {
  constexpr int kLarge = 256;
  const Ref<Camera> camera = AddCamera();
  camera->targetTexture = new RenderTexture(kLarge, kLarge, 24);
  const Ref<MeshRenderer> bar = Add(PrimitiveType::Quad, {}, Color::White);
  bar->SetMaterial(new Material("unlit"));
  bar->transform->SetLocalScale({0.05f, 4, 1});
  ReadJsonText(R"({ "blurSize": 20, "blurIterations": 1 })",
               *camera->gameObject->AddComponent<FastBlurEffect>());
  world.Step();
  const Sheet sheet = Screen::ReadPixels(camera->targetTexture);
  // Reads the middle line, across the upright bar. One channel is enough, as the bar is white.
  const auto at = [&](int x) { return sheet[static_cast<std::size_t>(kLarge / 2 * kLarge + x)].g; };
  // Makes sure that some light is left, or a black line would pass the next check.
  EXPECT_GT(at(kLarge / 2), 5);
  // Going right from the bar, light may only fall or stay. Samples set too far apart would show as
  // copies of the bar, where it rises again.
  for (int x = kLarge / 2 + 2; x < kLarge; ++x) EXPECT_LE(at(x), at(x - 1)) << x;  // no echoes
}

TEST_F(Film, GetsEyesUsedToTheWholePictureOfAnySize) {
  AddEffect("ExposureAdaptationEffect",
            R"({ "adaptationRate": 1, "adaptationLow": 0.1, "adaptationHigh": 0.9 })");
  const auto brightness = [&](int size) {
    camera->targetTexture = new RenderTexture(size, size, 24);
    world.Step();
    const Sheet sheet = Screen::ReadPixels(camera->targetTexture);
    // The distance from a sheet of default pixels serves as brightness here, because Brightness
    // counts on lines of kSize and these pictures have other sizes.
    return Difference(sheet, Sheet(sheet.size()));
  };
  const float usual = brightness(256);
  // The sizes are not powers of two, unlike 256. If shrinking the picture to a single brightness
  // left out a margin, the exposure would shift by more than the 5 percent allowed.
  for (const int size : {100, 180, 300}) EXPECT_NEAR(brightness(size), usual, usual * 0.05f);
}

TEST_F(Film, BlursNothingThatIsToStaySharp) {
  const Sheet plain = Show();
  const auto blur =
      AddEffect("CameraMotionBlurEffect", R"({ "preview": true, "velocityScale": 2 })");
  // Shows first that the blur works at all; otherwise the check after the exclusion would prove
  // nothing.
  EXPECT_GT(Difference(Show(), plain), 1);
  ReadJsonText(R"({ "excludedLayers": ["Default"] })", *blur);
  EXPECT_LT(Difference(Show(), plain), 0.01f);
}

TEST_F(Film, BlursMotionAsLongAtAnyFrameRate) {
  AddEffect("CameraMotionBlurEffect", R"({ "mode": "VelocityBlur", "maxVelocity": 30 })");
  const Vector3 home = camera->transform->Position();
  const auto blur = [&](float frame) {
    constexpr float kSpeed = 5;  // metres a second
    // Three frames at even speed, the last at home whatever the frame length, so there is motion
    // before the frame that is read. At 60 frames a second the camera moves 5 / 60, about 0.083 m,
    // each time.
    for (int left = 2; left >= 0; --left) {
      camera->transform->SetPosition(home + Vector3::Left * (left * frame * kSpeed));
      world.Step(frame);
    }
    const Sheet moving = Screen::ReadPixels();
    // One more step without motion gives the sharp picture from the same spot, so the difference
    // is the blur alone.
    world.Step(frame);
    return Difference(moving, Screen::ReadPixels());
  };
  const float usual = blur(1 / 60.f);
  EXPECT_GT(usual, 0.3f);
  // The camera covers twice the way in a frame at 30 a second and a quarter of it at 240, yet the
  // blur must stay within a tenth. It has to follow speed, not the distance moved in one frame.
  for (const float rate : {30.f, 240.f}) EXPECT_NEAR(blur(1 / rate), usual, usual * 0.1f) << rate;
}

TEST_F(Film, KnowsDistancesAfterWhatDrawsByHand) {
  AddEffect("DepthContourEffect", R"({ "intensity": 2, "blurSpread": 9 })");
  const Sheet alone = Show();
  const auto contour = camera->GetComponent<DepthContourEffect>();
  Object::DestroyImmediate(contour);
  // With no strength this changes nothing to be seen, but it still draws. It is added before the
  // contour, whose picture must match the one it made alone and so depends on distances that
  // survive that drawing.
  AddEffect("SunShaftEffect", R"({ "shaftStrength": 0 })");
  AddEffect("DepthContourEffect", R"({ "intensity": 2, "blurSpread": 9 })");
  EXPECT_LT(Difference(Show(), alone), 0.01f);
}

TEST_F(Darkroom, OutlinesWhatIsSeenAndNotWhatWeaponsHide) {
  constexpr int kHeld = 7;
  const auto addWhite = [&](Vector3 place, float size) {
    const auto quad = Add(PrimitiveType::Quad, place, Color::White);
    quad->transform->SetLocalScale(Vector3::One * size);
    return quad->gameObject;
  };
  AddSun({});
  addWhite({0, 0, 0}, 1);
  addWhite({8, 0, 17}, 4);  // 20 m away
  addWhite({0, 0, 37}, 90);
  addWhite({-0.5f, 0, -2}, 1)->layer = kHeld;  // the left half of the picture
  const Ref<Camera> eye = AddCamera(), hands = AddCamera();
  // The two masks share no layer: the eye leaves out what is held, and the second camera draws
  // nothing else.
  eye->cullingMask = ~(1u << kHeld);
  hands->cullingMask = 1u << kHeld;
  hands->depth = 1;
  // Only distances are cleared, so the world's colours stay and what is held is drawn over them.
  // The cameras also differ in their near planes, so the same stored depth means another distance
  // for each.
  hands->clearFlags = CameraClearFlags::Depth;
  hands->nearClipPlane = eye->nearClipPlane / 10;
  eye->gameObject->AddComponent<PostProcessLayer>();
  const auto pen =
      world.Create<PostProcessVolume>()->profile()->AddSettings<CustomScreenEffectSettings>();
  // Everything but the outlines is turned off, so dark pixels in the middle line can come from
  // nothing else.
  for (auto* none : {&pen->hatching, &pen->washed, &pen->wobble, &pen->fadeRest}) none->Override(0);

  world.Step();
  const auto darkest = [](int from, int to) {
    float least = 255;
    for (int x = from; x < to; ++x) least = std::min(least, Grey(At(x, kSize / 2)));
    return least;
  };
  // The near quad has an edge on each side. The left one lies behind the held quad and must not
  // show through, while its counterpart on the right must be drawn.
  EXPECT_GT(darkest(0, 30), 220) << "there an edge is behind what is held";
  EXPECT_LT(darkest(38, 44), 100) << "there it is seen";
  EXPECT_GT(darkest(46, kSize), 220) << "beyond 10 m nothing is drawn";
}

TEST_F(Film, KeepsNoPictureOfTheOldSize) {
  LogCapture log;
  const auto trail = AddEffect("AccumulationBlurEffect", R"({ "blurAmount": 0.92 })");
  camera->backgroundColor = Color::White;
  Show();
  camera->rect = {0, 0, 0.5f, 0.5f};
  // A trail mixes in the picture before, which here had another size. With the amount at 0 the
  // next picture is free of it, so equality proves that nothing old was mixed into this one.
  const Sheet small = Show();  // begins anew
  trail->amount = 0;
  EXPECT_LT(Difference(Show(), small), 0.01f);
  for (const Row& row : kRows) {
    const auto effect = AddEffect(row.effect, row.values);
    // Shrinks the view under a living effect, down to a fiftieth of the screen, where repeated
    // halving leaves hardly a pixel. Results are not compared; the log must stay empty.
    for (const float size : {1.f, 0.3f, 0.02f}) {
      camera->rect = {0, 0, size, size};
      Show();
    }
    Object::DestroyImmediate(effect);
  }
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;
}

TEST_F(Film, LeavesTrailsAsSoftAtAnyFrameRate) {
  // Runs one second whatever the rate: 30 frames of 1/30 or 120 of 1/120, so trails have had the
  // same time to build up.
  const auto settled = [&](int rate) {
    const auto trail = AddEffect("AccumulationBlurEffect", R"({ "extraBlur": true })");
    for (int frame = 0; frame < rate; ++frame) world.Step(1 / static_cast<float>(rate));
    const Sheet picture = Screen::ReadPixels();
    Object::DestroyImmediate(trail);
    return picture;
  };
  const Sheet plain = Show(), slow = settled(30);
  // Four times the frames may change the result by less than a quarter of what the trail does at
  // all. A share mixed in anew per frame, without regard to its length, would drift apart.
  EXPECT_LT(Difference(settled(120), slow), Difference(slow, plain) / 4);
}

TEST_F(Film, GoesOnWhileTimeStands) {
  Time::timeScale = 0;
  const auto trail = AddEffect("AccumulationBlurEffect", "{}");
  Show();
  // Moving gives the trail an old picture to forget. It must do so within the second that follows
  // although game time is stopped, which means that it counts real time.
  camera->transform->Translate({0.3f, 0, 0});
  world.Run(1);
  const Sheet settled = Show();
  Object::DestroyImmediate(trail);
  EXPECT_LT(Difference(Show(), settled), 0.1f);

  // Without grain, and with scratches of fixed strength and no jitter, what changes between the
  // two pictures is the passing of time.
  AddEffect("ScratchGrainEffect", R"({ "grainMin": 0, "grainMax": 0, "scratchMin": 1,
                                       "scratchMax": 1, "scratchJitter": 0 })");
  const Sheet first = Show();
  world.Run(0.5f);
  EXPECT_GT(Difference(Show(), first), 0.1f);
}

TEST_F(Film, LendsEffectsOnlyToWhoIsNear) {
  const auto place = world.Create<DepthContourEffect>({0, 0, 2});
  const auto view = place->gameObject->AddComponent<ViewEffects>();
  view->radius = 10;
  view->fadeTime = 0;
  place->intensity = 0.7f;
  world.Step();
  // This is the camera's own component, made for it from the one at the place; the two are
  // different objects.
  const auto lent = camera->GetComponent<DepthContourEffect>();
  ASSERT_TRUE(lent);
  EXPECT_EQ(lent->intensity, 0.7f);
  // Strength falls evenly with distance: 1 - 5 / 10 = 0.5. The fade time of zero lets it take hold
  // at once.
  EXPECT_NEAR(lent->amount, 0.5f, 0.01f);  // 5 m away

  // Now 32 m away and beyond the radius of 10. The effect must leave the camera and also withdraw
  // its request for a depth texture, which costs an extra drawing.
  camera->transform->SetPosition({0, 0, -30});
  world.Step();
  EXPECT_FALSE(camera->GetComponent<DepthContourEffect>());
  EXPECT_EQ(camera->depthTextureMode, DepthTextureMode::None);

  // Without a radius distance no longer counts: the effect waits for Play and then lasts for the
  // play time, so it is gone after 0.6 seconds.
  view->radius = 0;
  view->playTime = 0.5f;
  world.Step();
  EXPECT_FALSE(camera->GetComponent<DepthContourEffect>());
  view->Play();
  world.Step();
  EXPECT_TRUE(camera->GetComponent<DepthContourEffect>());
  world.Run(0.6f);
  EXPECT_FALSE(camera->GetComponent<DepthContourEffect>());
}

TEST_F(Film, IsReadyBeforeAClosedPageShowsIt) {
  const auto grain = world.Create<ScratchGrainEffect>();
  grain->gameObject->AddComponent<ViewEffects>();
  grain->gameObject->SetActive(false);
  grain->scratchTexture = new Texture2D(4, 4);
  // No step of the world follows, so the texture must be on the device by the time the coroutine
  // first pauses. The object is inactive, so a search of active ones alone would miss it.
  camera->StartCoroutine(PrepareFirstSights());
  EXPECT_TRUE(grain->scratchTexture->device);
}

// The lent effect must outlive its lender for the fade time and then go by itself, or the camera
// would keep it for good.
TEST_F(Film, LetsEffectsFadeWhoseLenderIsGone) {
  const auto place = world.Create<DepthContourEffect>({0, 0, -3});
  place->gameObject->AddComponent<ViewEffects>()->fadeTime = 0.5f;
  world.Run(0.6f);
  const auto lent = camera->GetComponent<DepthContourEffect>();
  ASSERT_TRUE(lent);
  Object::Destroy(place->gameObject);
  world.Run(0.25f);
  ASSERT_TRUE(lent);
  // Half of the fade time has passed: 1 - 0.25 / 0.5 = 0.5. Another 0.3 seconds goes past the end,
  // and the reference then turns false as its component is destroyed.
  EXPECT_NEAR(lent->amount, 0.5f, 0.05f);
  world.Run(0.3f);
  EXPECT_FALSE(lent);
  EXPECT_EQ(camera->depthTextureMode, DepthTextureMode::None);
}

TEST_F(Film, BlindsWithEachBlast) {
  world.Create<ObjectPool>();
  const auto flash = Resources::Load<GameObject>("gadgets/devices/blinded");
  // The second round matters: the pool may hand out the same object again, whose timers must start
  // anew. Each round ends with the object inactive and the effect off the camera.
  for (const int blast : {1, 2}) {
    const auto object = ObjectPool::Spawn(flash);
    world.Run(0.25f);
    const auto lent = camera->GetComponent<AccumulationBlurEffect>();
    ASSERT_TRUE(lent) << "blast " << blast;
    EXPECT_GT(lent->amount, 0.8f);
    world.Run(1);
    EXPECT_FALSE(lent || object->activeSelf());
  }
}

TEST_F(Film, BlindsNobodyBehindAWall) {
  world.Create<ObjectPool>();
  // A collider without anything to see, between the camera at -3 and the blast at 4. It has to be
  // on the solid layer to count as cover.
  const auto wall = world.Create<BoxCollider>({0, 0, 2});
  wall->gameObject->layer = Layer::Solid;
  wall->SetSize({9, 9, 0.4f});
  ObjectPool::SpawnAt(Resources::Load<GameObject>("gadgets/devices/blinded"), {0, 0, 4}, {});
  world.Run(0.25f);
  EXPECT_FALSE(camera->GetComponent<AccumulationBlurEffect>());
}

// Two places with the same effect must share one component on the camera, at the strength of the
// stronger one, and not add up.
TEST_F(Film, LendsEffectsOfOneKindOnce) {
  const auto put = [&](float z) {
    const auto place = world.Create<DepthContourEffect>({0, 0, z});
    const auto view = place->gameObject->AddComponent<ViewEffects>();
    view->radius = 10;
    view->fadeTime = 0;
    return place;
  };
  put(-1);
  const auto near = put(-2);
  world.Run(0.1f);
  ASSERT_EQ(camera->GetComponents<DepthContourEffect>().size(), 1u);
  // The nearer place is 1 m away and gives 0.9, the other 2 m and 0.8. Once the nearer is switched
  // off, the other must take over.
  EXPECT_NEAR(camera->GetComponent<DepthContourEffect>()->amount, 0.9f, 0.01f);
  near->gameObject->SetActive(false);
  world.Run(0.1f);
  ASSERT_EQ(camera->GetComponents<DepthContourEffect>().size(), 1u);
  EXPECT_NEAR(camera->GetComponent<DepthContourEffect>()->amount, 0.8f, 0.01f);
  // One lender's end must not withdraw the depth texture that the remaining effect still needs.
  EXPECT_NE(camera->depthTextureMode, DepthTextureMode::None);
}

TEST(SpriteMeshCache, HasASpriteForEachCell) {
  World world;
  const auto& meshes = QuadMeshCache::GetMeshes(160, 90);
  ASSERT_EQ(meshes.size(), 2u);
  EXPECT_EQ(meshes[0]->vertices.size(), 10833u * 4);
  // Each cell has its own four vertices, and what does not fit into the first mesh goes into a
  // second: 14400 - 10833 = 3567 sprites.
  EXPECT_EQ(meshes[1]->vertices.size(), (160u * 90 - 10833) * 4);
  const Ref<Mesh> first = meshes[0];
  EXPECT_EQ(QuadMeshCache::GetMeshes(160, 90)[0], first);
  // The number of cells is the same but they lie elsewhere, so the meshes must be built anew. The
  // old ones go with the next step, so nobody may hold on to them across a change of size.
  EXPECT_EQ(QuadMeshCache::GetMeshes(90, 160).size(), 2u);  // as many, elsewhere
  world.Step();
  EXPECT_FALSE(first);
  EXPECT_TRUE(QuadMeshCache::GetMeshes(0, 90).empty());
  EXPECT_EQ(TriangleMeshCache::GetMeshes(160, 90).size(), 1u);
}

TEST(FilmGrainEffect, CoversAnyPictureWithTiles) {
  World world;
  Mesh grid;
  RandomStream random;
  const Texture2D noise(251, 251);
  FilmGrainEffect::BuildGrainGrid(grid, RenderTexture(1920, 1080), noise, random);
  // Tiles are 64 pixels wide and high: 1920 / 64 = 30 across, and 1080 / 64 = 16.9 is rounded up
  // to 17, so the last row reaches over the border and leaves no gap.
  EXPECT_EQ(grid.vertices.size(), 30u * 17 * 4);
  FilmGrainEffect::BuildGrainGrid(grid, RenderTexture(1910, 1070), noise, random);
  // When the width is no multiple of 64, tiles keep their size in pixels and are not stretched to
  // fit: the first ends at 64 / 1910 of the width.
  EXPECT_FLOAT_EQ(grid.vertices[1].x, 64 / 1910.f);
}

TEST_F(Film, LooksColoursUpWhereItWasLastTold) {
  const auto lookup = camera->gameObject->AddComponent<ColourLookupEffect>();
  const auto slow = Resources::Load<Texture2D>("film/slow");
  lookup->lookupStrip = slow;
  // Called after the strip is set but before any picture, this later order must win, so the
  // picture must not load the strip over it.
  lookup->SetIdentityLookup();
  Show();
  EXPECT_EQ(lookup->sourceName, "") << "a call counts before the first picture, too";
  // Setting another strip and then the first again counts as a new order, so the first must be
  // converted although it was set before.
  lookup->lookupStrip = new Texture2D(16, 4);
  Show();
  lookup->lookupStrip = slow;
  Show();
  EXPECT_EQ(lookup->sourceName, slow->Path());
  // Taking the strip away must also clear the name, or the effect would claim a source that it no
  // longer uses.
  lookup->lookupStrip = {};
  Show();
  EXPECT_EQ(lookup->sourceName, "");
}

TEST(ColourLookupEffect, RefusesStripsThatAreNoCube) {
  World world;
  LogCapture log;
  const auto lookup = world.Create<ColourLookupEffect>();
  // A strip holds a cube as slices side by side, so its width must be its height squared: 16 * 16
  // = 256. With a height of 15 that fails, and the refusal must also drop the name of the good
  // strip before it and warn once.
  lookup->ConvertStrip(new Texture2D(256, 16), "good");
  EXPECT_EQ(lookup->sourceName, "good");
  lookup->ConvertStrip(new Texture2D(256, 15), "bad");
  EXPECT_EQ(lookup->sourceName, "");
  EXPECT_EQ(log.Count(LogLevel::Warning), 1);
}

}  // namespace
}  // namespace halvorn
