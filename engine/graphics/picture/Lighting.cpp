/*
 * Picks the lights that count for one picture, draws their shadow maps and hands both to the
 * shaders. The constructor sorts them into a sun, a fill light and a list of lamps by weight, and
 * deals out the shadow maps. After that the order matters: DrawSunShadows aims the sun's maps,
 * Publish sends what that worked out, DrawLampShadows stores a matrix for each map it draws, and
 * RecordLamps uses these to add lamp after lamp to what is already painted. The map textures
 * outlive the object and are shared between pictures.
 */
#include "engine/graphics/picture/Lighting.h"

#include <cmath>

#include "engine/base/Scratch.h"
#include "engine/base/Sort.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/picture/Pipeline.h"
#include "engine/graphics/surfaces/Palette.h"

namespace engine {
namespace {

constexpr int kBlock = 1;  // the binding of LightBlock in shaders/lighting.glsl
// Texels along each side of a map. AimSun moves the sun's maps in sixteenths of their width, 128
// whole texels here and 64 in the small ones, so sizes for the sun should stay divisible by 16.
constexpr int kSunMapSize = 2048, kLampMapSize = 512;
constexpr float kSunLift =
    0.115f;  // by which surfaces keep off their own shadow, of their distance
constexpr int kSmallSunMapSize = 1024;  // for pictures that are not the screen

Static<Ref<RenderTexture>> sunMap, smallSunMap, lampMap;

// Makes the texture on the first call and gives the same one ever after. Size and layers count
// only that first time, so each of the three must be asked for with the same numbers everywhere.
Ref<RenderTexture> Maps(Static<Ref<RenderTexture>>& kept, int size, int layers) {
  if (!*kept) {
    kept = Ref<RenderTexture>(new RenderTexture(size, size, 16, RenderTextureFormat::Depth));
    (*kept)->SetLayers(layers);
    // Sun and lamps are told apart by their number of layers alone, 4 against 16, so the two
    // constants must stay different.
    if (layers == Lighting::kSunMaps) (*kept)->wrapMode = TextureWrapMode::Repeat;
  }
  return kept;
}

Vector4 ToLight(Color color, float strength, float w) {
  const Color light = color.Linear() * strength;
  return {light.r, light.g, light.b, w};
}

/// The view of something that looks along `forward`.
Matrix4x4 ViewFrom(Vector3 position, Vector3 forward) {
  // LookRotation needs an up that isn't parallel to the way it looks: a lamp that shines straight
  // down has a y of -1, past 0.99, and takes Forward instead. The scale by -1 is there because a
  // view looks along its negative z.
  const Vector3 up = Mathf::Abs(forward.y) > 0.99f ? Vector3::Forward : Vector3::Up;
  return Matrix4x4::Scale({1, 1, -1}) *
         Matrix4x4::TRS(position, Quaternion::LookRotation(forward, up), Vector3::One).Inverse();
}

/// From a projection's -1 to 1 to a texture's 0 to 1.
Matrix4x4 ToTexture(const Matrix4x4& matrix) {
  return Matrix4x4::TRS({0.5f, 0.5f, 0.5f}, Quaternion::Identity, {0.5f, 0.5f, 0.5f}) * matrix;
}

}  // namespace

/// The box around all that a lamp lights.
static Bounds ReachOf(const Light& lamp, Vector3 position, Vector3 forward) {
  Bounds reach(position, Vector3::One * (lamp.range * 2));
  if (lamp.type == LightType::Spot && lamp.spotAngle < 120) {  // around its cone
    const Vector3 end = position + forward * lamp.range;
    const float radius = lamp.range * std::tan(lamp.spotAngle / 2 * Mathf::kDeg2Rad);
    // Half the size of the cone's round end along one axis. A lamp of range 10 and 90 degrees that
    // looks straight down has a radius of 10, so this gives 10 in x and z but 0 in y. Max guards
    // the root against a direction a hair longer than 1.
    const auto across = [radius](float along) {
      return radius * std::sqrt(Mathf::Max(1 - along * along, 0.0f));
    };
    reach = Bounds(end, Vector3(across(forward.x), across(forward.y), across(forward.z)) * 2);
    reach.Encapsulate(position);
  }
  if (const std::optional<Bounds> room = LampRoom::Around(position))
    reach.SetMinMax(Vector3::Max(reach.Min(), room->Min()), Vector3::Min(reach.Max(), room->Max()));
  return reach;
}

/// How much is left of a lamp that weighs little more than the first that is left out: so none
/// appears at once when others move away.
static float ShareOf(float weight, float limit) {
  // With a limit of 2, a weight of 2.2 gives (1.1 - 1) * 4 = 0.4, and from 2.5 on a lamp has its
  // full share. A limit of 0 means that nothing was left out.
  return limit > 0 ? Mathf::Clamp01((weight / limit - 1) * 4) : 1;
}

Lighting::Lighting(const Camera& camera, const Environment& environment)
    : camera_(camera), environment_(environment) {
  const std::array<Plane, 6> planes = camera.FrustumPlanes();
  const Vector3 eye = camera.transform->Position();
  for (Light* light : Light::All()) {
    const float strength = light->intensity * light->color.Grayscale();
    if (strength <= 0) continue;
    if (light->type == LightType::Directional) {
      AddSun(*light, strength);
      continue;
    }
    // It goes along with what carries it, or it would tremble on that and throw shaking shadows.
    const Matrix4x4 back = SmoothMotion::BackOf(*light->transform);
    const Vector3 position = back.MultiplyPoint3x4(light->transform->Position());
    const Vector3 forward = back.MultiplyVector(light->transform->Forward());
    const Bounds reach = ReachOf(*light, position, forward);
    // PublishLamp divides by the range, so none of 0 or less may get into the list. A lamp whose
    // reach is out of view would only take a place from others.
    if (light->range <= 0 || !Camera::TestPlanesAABB(planes, reach)) continue;
    const float distance = Mathf::Max(Vector3::Distance(eye, position), 1.0f);
    lamps_.push_back({light, position, forward, reach, strength * light->range / distance});
  }
  InsertionSort(lamps_, [](const Lamp& a, const Lamp& b) { return a.weight > b.weight; });
  if (lamps_.size() > kLamps) {
    // The heaviest of those left out sets the limit. It has to be read before resize drops it.
    const float limit = lamps_[kLamps].weight;
    lamps_.resize(kLamps);
    for (Lamp& lamp : lamps_) lamp.share = ShareOf(lamp.weight, limit);
  }
  if (*QualitySettings::shadows) HandOutMaps();
}

/// The two strongest count.
void Lighting::AddSun(Light& light, float strength) {
  // Strictly stronger, so of two equal suns the first one stays. With strengths 1, 3 and 2 in
  // turn, 3 pushes 1 down to the fill light, and 2 then takes that place from 1.
  const auto isStronger = [strength](const Light* other) {
    return !other || strength > other->intensity * other->color.Grayscale();
  };
  if (isStronger(sun_))
    fill_ = std::exchange(sun_, &light);
  else if (isStronger(fill_))
    fill_ = &light;
}

void Lighting::HandOutMaps() {
  if (sun_ && sun_->shadows != LightShadows::None) sunMaps_ = kSunMaps;
  int used = 0;
  float limit = 0;
  for (Lamp& lamp : lamps_) {
    if (lamp.light->shadows == LightShadows::None) continue;
    const int wanted = lamp.light->type == LightType::Point ? 6 : 1;
    // Stops at the first lamp that finds no room, even if a later spot would fit. Two point lights
    // and a spot take 13 maps; another point light would need 19 of 16, so its weight becomes the
    // limit by which the shadows of the others fade.
    if (used + wanted > kLampMaps) {
      limit = lamp.weight;
      break;
    }
    lamp.map = used;
    used += wanted;
  }
  for (Lamp& lamp : lamps_)
    if (lamp.map >= 0) lamp.shadow = lamp.light->shadowStrength * ShareOf(lamp.weight, limit);
}

Ref<RenderTexture> Lighting::SunMaps() const {
  // With maps of their own, cameras don't spoil those of the screen in each frame.
  return camera_.targetTexture ? Maps(smallSunMap, kSmallSunMapSize, kSunMaps)
                               : Maps(sunMap, kSunMapSize, kSunMaps);
}

int Lighting::FirstSunMap() const { return camera_.orthographic ? kSunMaps - 1 : 0; }

void Lighting::AimSun(std::span<const Subject> subjects) {
  // Seen from the sun, each map covers a square around the eye, so that turning changes nothing. It
  // moves in steps.
  const Matrix4x4 projection = camera_.projectionMatrix();
  const float far = Mathf::Min(*QualitySettings::shadowDistance, camera_.farClipPlane);
  // An orthographic camera also sees far to the sides: one over its projection's scale is half the
  // width and height of what it shows, and Magnitude carries that to the corner.
  const float across =
      camera_.orthographic ? Vector2(1 / projection(0, 0), 1 / projection(1, 1)).Magnitude() : 0;
  // Turned, so that edges of things that stand upright lie slantwise on the maps: their steps are
  // short then, and go away when the shader smooths them.
  sunView_ = Matrix4x4::TRS({}, Quaternion::Euler(0, 0, 32), Vector3::One) *
             ViewFrom({}, sun_->transform->Forward());
  sunEye_ = sunView_.MultiplyVector(camera_.transform->Position());

  // As deep as what may throw a shadow into the largest.
  const float most = std::sqrt(far * far + across * across);
  // In this view z grows towards the sun. So only this upper end is pushed out below, for things
  // between the sun and the picture whose shadows fall into it.
  float nearest = sunEye_.z - most, farthest = sunEye_.z + most;
  for (const Subject& subject : subjects) {
    if (subject.casts == ShadowCastingMode::Off) continue;
    const Vector3 at = sunView_.MultiplyVector(subject.bounds.center) - sunEye_;
    const float size = subject.bounds.extents.Magnitude();
    if (Mathf::Abs(at.x) < most + size && Mathf::Abs(at.y) < most + size)
      farthest = Mathf::Max(farthest, sunEye_.z + at.z + size);
  }
  constexpr float kDepthStep = 32;  // large, since all maps are drawn anew when it changes
  farthest = std::ceil(farthest / kDepthStep) * kDepthStep;
  nearest = std::floor(nearest / kDepthStep) * kDepthStep;

  // Each three times as wide as the one before, so that shadows look alike fine everywhere. Cameras
  // without perspective see everything equally fine.
  constexpr float kShares[] = {0.04f, 0.12f, 0.35f, 1};
  constexpr float kSteps = 16;  // in a map's width
  for (int i = FirstSunMap(); i < kSunMaps; ++i) {
    // The width has a step to spare, since the map stands on whole steps and the eye may be half a
    // step off its middle. With most = 100 the last one is ceil(212.5) = 213 wide in steps of
    // 13.3, and is sure to reach (213 - 13.3) / 2 = 99.8 around the eye.
    const float width = std::ceil(2 * most * kShares[i] * (1 + 1 / kSteps)), step = width / kSteps;
    sunReach_[i] = (width - step) / 2;
    sunProjection_[i] = Matrix4x4::Ortho(0, width, 0, width, -farthest, -nearest);
    // The lower corner, in widths of the map. In the example above, an eye at 30 is rounded to
    // step 2, which gives 2 / 16 - 0.5 = -0.375: the map runs from -80 to 133.
    sunCorner_[i] =
        Vector2(Mathf::Round(sunEye_.x / step), Mathf::Round(sunEye_.y / step)) / kSteps -
        Vector2::One * 0.5f;
  }
}

void Lighting::DrawMap(const ShadowMap& map, std::span<Subject> subjects, const Light& light,
                       ShadowMap::Fill fill) {
  const std::array<Plane, 6> planes = Camera::PlanesOf(map.ProjectionAt(map.corner) * map.view);
  static std::vector<const Subject*> casters;
  casters.clear();
  for (Subject& subject : subjects) {
    if (subject.casts == ShadowCastingMode::Off || !light.cullingMask.Contains(subject.layer))
      continue;
    if (!Camera::TestPlanesAABB(planes, subject.bounds)) continue;
    subject.Prepare(camera_);
    casters.push_back(&subject);
  }
  // In pictures that are not the screen, shadows may lag behind by a few frames.
  const bool mayLag = &light == sun_ && camera_.targetTexture;
  // Each of the four maps has its turn once in four frames: map 3 in frame 5, since 5 + 3 = 8
  // divides by 4, and map 2 in frame 6.
  map.Draw(casters, fill, mayLag && (Time::frameCount + map.layer) % kSunMaps != 0);
}

static void RunAdded(const Light& light, LightEvent event) {
  for (const CommandBuffer& buffer : Alive(light.CommandBuffers(event)))
    Device::Get().Execute(buffer);
}

void Lighting::DrawSunShadows(std::span<Subject> subjects, ShadowMap::Fill fill) {
  if (sunMaps_ == 0) return;
  AimSun(subjects);
  const Ref<RenderTexture> maps = SunMaps();
  for (int i = FirstSunMap(); i < kSunMaps; ++i)
    DrawMap({maps, i, sunView_, sunProjection_[i], sunCorner_[i]}, subjects, *sun_, fill);
  RunAdded(*sun_, LightEvent::AfterShadowMap);
  RunAdded(*sun_, LightEvent::AfterScreenspaceShadowMask);
}

void Lighting::DrawLampMaps(const Lamp& lamp, std::span<Subject> subjects, ShadowMap::Fill fill) {
  const Ref<RenderTexture> maps = Maps(lampMap, kLampMapSize, kLampMaps);
  const Light& light = *lamp.light;
  const bool isSpot = light.type == LightType::Spot;
  static constexpr Vector3 kSides[] = {Vector3::Right, Vector3::Left,    Vector3::Up,
                                       Vector3::Down,  Vector3::Forward, Vector3::Back};
  // The six sides of a point light would just meet at 90 degrees; with 91 they overlap at the
  // seams. A spot gets 2 degrees more than its cone, but no more than 170, since a perspective
  // can't open to 180. The far plane is kept beyond the near one.
  const Matrix4x4 projection = Matrix4x4::Perspective(
      isSpot ? Mathf::Min(light.spotAngle + 2, 170.0f) : 91, 1,
      Mathf::Max(light.shadowNearPlane, 0.01f), Mathf::Max(light.range, light.shadowNearPlane + 1));
  for (int side = 0; side < (isSpot ? 1 : 6); ++side) {
    const Matrix4x4 view = ViewFrom(lamp.position, isSpot ? lamp.forward : kSides[side]);
    // PublishLamp reads these from lamp.map on, so a lamp's maps must be drawn before it is
    // published.
    lampMatrices_[lamp.map + side] = ToTexture(projection * view);
    DrawMap({maps, lamp.map + side, view, projection}, subjects, light, fill);
  }
}

void Lighting::DrawLampShadows(std::span<Subject> subjects, ShadowMap::Fill fill) {
  for (const Lamp& lamp : lamps_) {
    if (lamp.map >= 0) DrawLampMaps(lamp, subjects, fill);
    if (lamp.light->CommandBuffers(LightEvent::AfterShadowMap).empty()) continue;
    Scratch<CommandBuffer> commands;
    PublishLamp(*commands, lamp);
    Device::Get().Execute(*commands);
    RunAdded(*lamp.light, LightEvent::AfterShadowMap);
  }
}

static void AddAmbient(const Environment& air, std::vector<Vector4>& block) {
  const float ambient = air.ambientIntensity;
  const bool flat = air.ambientMode == AmbientMode::Flat;
  block.push_back(ToLight(air.ambientSkyColor, ambient, 0));
  block.push_back(ToLight(flat ? air.ambientSkyColor : air.ambientEquatorColor, ambient, 0));
  block.push_back(ToLight(flat ? air.ambientSkyColor : air.ambientGroundColor, ambient, 0));
}

/// As a start, a change and how that bends on the way.
static void AddHazeColours(const Environment& air, std::vector<Vector4>& block) {
  constexpr std::size_t kStops = 5;
  const auto& haze = air.haze;
  const std::size_t stops = Mathf::Min(haze.size(), kStops);
  const auto color = [&haze](std::size_t i) { return Palette::Find(haze[i].color); };
  block.push_back(stops > 0 ? Vector4(color(0)) : Vector4());
  block.back().w = stops > 0 ? haze[stops - 1].distance : 0;
  Color before = Color::Clear;
  for (std::size_t i = 0; i + 1 < kStops; ++i) {
    if (i + 1 >= stops) {
      block.emplace_back();
      continue;
    }
    const float way = Mathf::Max(haze[i + 1].distance - haze[i].distance, 0.01f);
    // Red of 0, 0.5 and 0.5 at distances 0, 10 and 30 changes by 0.05 and then by 0, so the bends
    // are 0.05 and -0.05. Each times the way past its own stop adds up to the colour: at 20, 0.05
    // * 20 - 0.05 * 10 = 0.5.
    const Color change = (color(i + 1) - color(i)) / way, bend = change - before;
    block.push_back({bend.r, bend.g, bend.b, haze[i].distance});
    before = change;
  }
}

/// In the order in which shaders read them.
void Lighting::Publish(CommandBuffer& commands) const {
  const Environment& air = environment_;
  std::vector<Vector4>& block = commands.Block(kBlock);
  const Vector3 toSun = sun_ ? -sun_->transform->Forward() : Vector3::Up;
  block.push_back(Vector4(toSun, sun_ ? 1.0f : 0.0f));
  block.push_back(
      sun_ ? ToLight(sun_->color, sun_->intensity, sunMaps_ > 0 ? sun_->shadowStrength : 0)
           : Vector4());
  // AimSun gives all maps the same range of depth, so one row of depth serves the four.
  const Matrix4x4 depths = ToTexture(sunProjection_[kSunMaps - 1]) * sunView_;
  block.insert(block.end(), {sunView_.Row(0), sunView_.Row(1), depths.Row(2)});
  Vector4 scale;
  for (int i = 0; i < kSunMaps; ++i) (&scale.x)[i] = sunProjection_[i](0, 0) / 2;
  block.insert(block.end(), {{sunReach_[0], sunReach_[1], sunReach_[2], sunReach_[3]},
                             scale,
                             Vector4(sunEye_, sun_ ? sun_->shadowBias * kSunLift : 0)});

  AddAmbient(air, block);
  AddHazeColours(air, block);
  const bool clear = !camera_.useEnvironment || air.hazeDistance <= 0 || air.haze.empty();
  block.push_back({clear ? 0 : 1 / air.hazeDistance, air.hazeGround, air.hazeGlow,
                   air.sunBands > 0 ? 0.5f / air.sunBands : 0});
  block.push_back(Vector4(fill_ ? -fill_->transform->Forward() : Vector3(), air.sunBandShade));
  block.push_back(fill_ ? ToLight(fill_->color, fill_->intensity, 0) : Vector4());
  const bool hasBeams = sun_ && camera_.showsBeams && camera_.useEnvironment;
  block.push_back(hasBeams ? Vector4(Palette::Find(air.beamColor).Linear() * sun_->color.Linear() *
                                     (sun_->intensity * air.beams))
                           : Vector4());
  block.push_back(air.paper);
  commands.SetGlobalTexture("sunShadows", SunMaps());

  const Ref<Texture> cookie = sun_ ? sun_->cookie : nullptr;
  commands.Add(command::SetKeyword{"SUN_COOKIE", bool(cookie)});
  if (!cookie) return;
  commands.SetGlobalTexture("sunCookie", cookie);
  // Puts the sun's place in the middle of the cookie and divides by its size: with size 10, a
  // point 5 to the side lands at 0.5 + 0.5 = 1, the edge.
  const Matrix4x4 pose = Matrix4x4::TRS(sun_->transform->Position(), sun_->transform->Rotation(),
                                        Vector3::One * Mathf::Max(sun_->cookieSize, 0.01f));
  commands.SetGlobalMatrix("sunCookieMatrix",
                           Matrix4x4::Translate({0.5f, 0.5f, 0}) * pose.Inverse());
}

void Lighting::PublishLamp(CommandBuffer& commands, const Lamp& lamp) const {
  const Light& light = *lamp.light;
  const float outer = std::cos(light.spotAngle * Mathf::kDeg2Rad / 2);
  // The light falls off between 80 percent of the half angle and the rim. For 60 degrees the
  // cosines are 0.9135 and 0.866, so the slope sent below is 1 / 0.0475, about 21. Its floor of
  // 1e-4 serves cones so narrow that both are nearly 1.
  const float inner = std::cos(light.spotAngle * Mathf::kDeg2Rad / 2 * 0.8f);
  const bool isSpot = light.type == LightType::Spot;
  MaterialPropertyBlock& values = commands.Globals();
  values.SetVector("lampPlace", Vector4(lamp.position, isSpot ? 1.0f : 0.0f));
  values.SetVector("lampColor",
                   ToLight(light.color, light.intensity * lamp.share, 1 / light.range));
  values.SetVector("lampWay", Vector4(lamp.forward, outer));
  values.SetVector("lampShadow", {1 / Mathf::Max(inner - outer, 1e-4f),
                                  static_cast<float>(lamp.map), lamp.shadow, light.shadowBias});
  values.SetVector("lampLow", Vector4(lamp.reach.Min(), 0));
  values.SetVector("lampHigh", Vector4(lamp.reach.Max(), 0));
  if (lamp.map >= 0)
    values.SetMatrixArray(
        "lampMatrix",
        std::span(lampMatrices_).subspan(static_cast<std::size_t>(lamp.map), isSpot ? 1 : 6));
  commands.SetGlobalTexture("lampShadows", Maps(lampMap, kLampMapSize, kLampMaps));
  commands.Add(command::SetKeyword{"LAMP_SHADOWS", lamp.map >= 0});
}

void Lighting::RecordLamps(CommandBuffer& commands, const DrawList& things,
                           const Camera& camera) const {
  if (lamps_.empty()) return;
  const Matrix4x4 clip = camera.projectionMatrix() * camera.worldToCameraMatrix();
  const auto [width, height] = Pipeline::PictureSize(camera_);  // of all that draw there
  const Vector2 size(static_cast<float>(width), static_cast<float>(height));
  // Where a lamp has shone the picture has no alpha left, so that it doesn't shine there twice.
  Rect lit;
  const auto restoreAlpha = [&commands](const Rect& part) {
    commands.Add(command::SetClip{part});
    commands.Add(command::Clear{true, false, Color::White, 1, true});
  };
  for (const Lamp& lamp : lamps_) {
    const Light& light = *lamp.light;
    const bool isSpot = light.type == LightType::Spot;
    PublishLamp(commands, lamp);
    const bool hasCookie = isSpot && light.cookie;
    commands.Add(command::SetKeyword{"LAMP_COOKIE", hasCookie});
    if (hasCookie) {
      commands.SetGlobalTexture("lampCookie", light.cookie);
      commands.SetGlobalMatrix(
          "lampCookieMatrix",
          ToTexture(Matrix4x4::Perspective(light.spotAngle, 1, 0.1f, light.range) *
                    ViewFrom(lamp.position, lamp.forward)));
    }
    const Rect seen = Camera::RectOf(lamp.reach, clip, size, Rect({}, size));
    // Alpha can be gone only where an earlier lamp has shone. `lit` is one box around all of
    // those, so now and then alpha is restored where none was lost, which costs time but doesn't
    // change the light.
    if (seen.Overlaps(lit))
      restoreAlpha(
          Rect::MinMax(Vector2::Max(seen.Min(), lit.Min()), Vector2::Min(seen.Max(), lit.Max())));
    commands.Add(command::SetClip{seen});
    things.RecordLamp(commands, lamp.reach, light.cullingMask);
    lit = lit == Rect() ? seen
                        : Rect::MinMax(Vector2::Min(seen.Min(), lit.Min()),
                                       Vector2::Max(seen.Max(), lit.Max()));
  }
  if (camera_.targetTexture) restoreAlpha(lit);  // the screen needs none
  commands.Add(command::SetClip{});
}

}  // namespace engine
