/*
 * Picks the lights that matter to one camera, draws their shadow maps and records what shaders
 * need to light with them. The constructor finds the sun, the fill light and the weightiest lamps,
 * and hands out map layers. DrawShadows aims and fills the maps, and leaves the matrices that
 * Publish and RecordLamps send, so it has to run before them. The map textures, and the note of
 * what each layer shows, are shared by all Lighting objects, which lets a map outlast the frame
 * that drew it.
 */
#include "engine/graphics/Lighting.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Palette.h"
#include "engine/graphics/Screen.h"

namespace engine {
namespace {

constexpr int kBlock = 1;  // the binding of LightBlock in shaders/lighting.glsl
constexpr int kSunMapSize = 2048, kLampMapSize = 512;
constexpr int kSmallSunMapSize = 1024;  // for pictures that are not the screen

Static<Ref<RenderTexture>> sunMap, smallSunMap, lampMap;

/// What a shadow map shows. As long as that stays it isn't drawn again.
struct Shown {
  Matrix4x4 view, projection;
  std::uint64_t casters = 0;
  bool operator==(const Shown&) const = default;
};
Static<std::map<std::pair<Handle, int>, Shown>> shown;  // by texture and layer

// Made at first use. Size and layers count only then; later calls return the kept texture as it
// is.
Ref<RenderTexture> Maps(Static<Ref<RenderTexture>>& kept, int size, int layers) {
  if (!*kept) {
    kept = Ref<RenderTexture>(new RenderTexture(size, size, 16, RenderTextureFormat::Depth));
    (*kept)->SetLayers(layers);
  }
  return kept;
}

// Made linear before it is scaled, so that twice the strength is twice the light. `w` has room for
// one more value of the caller's.
Vector4 ToLight(Color color, float strength, float w) {
  const Color light = color.Linear() * strength;
  return {light.r, light.g, light.b, w};
}

/// The view of something that looks along `forward`.
Matrix4x4 ViewFrom(Vector3 position, Vector3 forward) {
  // The up direction must not run along `forward`. For a lamp that points straight down forward.y
  // is -1, so the world's forward serves instead.
  const Vector3 up = Mathf::Abs(forward.y) > 0.99f ? Vector3::Forward : Vector3::Up;
  // The flipped z makes the view look along -z: seen from the origin along +z, a point 5 metres
  // ahead gets z = -5.
  return Matrix4x4::Scale({1, 1, -1}) *
         Matrix4x4::TRS(position, Quaternion::LookRotation(forward, up), Vector3::One).Inverse();
}

/// From a projection's -1 to 1 to a texture's 0 to 1.
Matrix4x4 ToTexture(const Matrix4x4& matrix) {
  // Halves and then shifts: -1 becomes 0, 0 becomes 0.5, and 1 stays 1.
  return Matrix4x4::TRS({0.5f, 0.5f, 0.5f}, Quaternion::Identity, {0.5f, 0.5f, 0.5f}) * matrix;
}

}  // namespace

Lighting::Lighting(const Camera& camera, const Environment& environment)
    : camera_(camera), environment_(environment) {
  const std::array<Plane, 6> planes = camera.FrustumPlanes();
  const Vector3 eye = camera.transform->Position();
  for (Light* light : Light::All()) {
    const float strength = light->intensity * light->color.Grayscale();
    if (strength <= 0) continue;
    if (light->type == LightType::Directional) {
      // An empty place loses to any light. Of two equal ones the light enabled first keeps its
      // place.
      const auto isStronger = [strength](const Light* other) {
        return !other || strength > other->intensity * other->color.Grayscale();
      };
      // A new sun pushes the old one down to fill. Strengths 1, 3, 2 in turn: 1 is the sun, 3
      // replaces it and 1 fills, then 2 beats 1 as fill.
      if (isStronger(sun_))
        fill_ = std::exchange(sun_, light);
      else if (isStronger(fill_))
        fill_ = light;
      continue;
    }
    const Vector3 position = light->transform->Position(), forward = light->transform->Forward();
    Bounds reach(position, Vector3::One * (light->range * 2));
    // From 120 degrees on, the cone's foot is wider than the lamp's range and its tangent grows
    // without bound, so the plain cube serves.
    if (light->type == LightType::Spot && light->spotAngle < 120) {  // the box around its cone
      const Vector3 end = position + forward * light->range;
      // At range 10 and 90 degrees the foot has radius 10 * tan(45°) = 10.
      const float radius = light->range * std::tan(light->spotAngle / 2 * Mathf::kDeg2Rad);
      const auto across = [radius](float along) {
        // Half the extent of a disc along one axis, where `along` is that axis' part of its
        // normal. Pointing straight down gives the full radius in x and z and 0 in y; taking in
        // the lamp's position then gives the box its height. The Max stops rounding from putting a
        // negative number under the root.
        return radius * std::sqrt(Mathf::Max(1 - along * along, 0.0f));
      };
      const Vector3 size(across(forward.x), across(forward.y), across(forward.z));
      reach = Bounds(end, size * 2);
      reach.Encapsulate(position);
    }
    // Turning away a range of 0 also keeps `1 / light.range` in RecordLamps finite.
    if (light->range <= 0 || !Camera::TestPlanesAABB(planes, reach)) continue;
    // At least 1, so that a lamp at the eye doesn't get a boundless weight. Strength 2 and range
    // 10 at 5 metres weigh 2 * 10 / 5 = 4.
    const float distance = Mathf::Max(Vector3::Distance(eye, position), 1.0f);
    lamps_.push_back({light, position, forward, reach, strength * light->range / distance});
  }
  // Stable, so that lamps of equal weight keep their order and the cut below doesn't swap them at
  // random.
  std::stable_sort(lamps_.begin(), lamps_.end(),
                   [](const Lamp& a, const Lamp& b) { return a.weight > b.weight; });
  if (lamps_.size() > kLamps) lamps_.resize(kLamps);

  if (!*QualitySettings::shadows) return;
  if (sun_ && sun_->shadows != LightShadows::None) sunMaps_ = kSunMaps;
  int free = 0;
  for (Lamp& lamp : lamps_) {
    // A point lamp needs six layers in a row, one for each side of a cube. The weightiest choose
    // first, but one that doesn't fit is passed over: with 3 layers left a point lamp gets none,
    // and a spot after it can still take one.
    const int wanted = lamp.light->type == LightType::Point ? 6 : 1;
    if (lamp.light->shadows == LightShadows::None || free + wanted > kLampMaps) continue;
    lamp.map = free;
    free += wanted;
  }
}

Ref<RenderTexture> Lighting::SunMaps() const {
  // With maps of their own, cameras don't spoil those of the screen in each frame.
  return camera_.targetTexture ? Maps(smallSunMap, kSmallSunMapSize, kSunMaps)
                               : Maps(sunMap, kSunMapSize, kSunMaps);
}

void Lighting::AimSun(std::span<const Subject> subjects) {
  // Each map covers a ball around a part of what the camera sees. It moves in large steps: shadows
  // keep their edges, and mostly the map of the last frame still serves.
  const Vector3 forward = sun_->transform->Forward(), eye = camera_.transform->Position(),
                look = camera_.transform->Forward();
  const float far = Mathf::Min(*QualitySettings::shadowDistance, camera_.farClipPlane);
  const Matrix4x4 projection = camera_.projectionMatrix();
  // In perspective these are half the view's width and height at distance 1, in an orthographic
  // view simply half its width and height.
  const float tanX = 1 / projection(0, 0), tanY = 1 / projection(1, 1);
  const float wide = camera_.orthographic ? 0 : tanX * tanX + tanY * tanY;
  // Each three times as far as the one before, so that shadows look alike fine everywhere.
  const float ends[] = {far * 0.04f, far * 0.12f, far * 0.35f, far};
  for (int i = 0; i < kSunMaps; ++i) {
    sunReach_[i] = ends[i];
    // The smallest ball around a slice of the view from `start` to `end`.
    const float start = i > 0 ? ends[i - 1] * 0.95f : camera_.nearClipPlane, end = ends[i];
    // The centre lies on the line of sight, as far from the near corners as from the far ones. For
    // a slice from 10 to 30 with `wide` 0.2 it is 40 * 1.2 / 2 = 24, and the radius is sqrt(6² +
    // 900 * 0.2) = 14.7. In a wide view that point would lie past `end`, where the far corners
    // alone decide. Slices overlap by 5 percent of the distance where they meet.
    float middle = Mathf::Min((start + end) * (1 + wide) / 2, end);
    float radius = std::sqrt((end - middle) * (end - middle) + end * end * wide);
    if (camera_.orthographic) {
      middle = (start + end) / 2;
      radius = std::sqrt(tanX * tanX + tanY * tanY + (end - start) * (end - start) / 4);
    }
    constexpr float kStep = 0.125f;  // of the radius
    // Whole metres, so that small changes of the view leave the radius alone: 14.7 * 1.125 = 16.5
    // becomes 17. The extra eighth makes room for the rounding of the centre, which can shift it
    // by up to 0.11 of the new radius.
    radius = std::ceil(radius * (1 + kStep));
    // The view only turns and has no position, so it changes only when the sun turns. Where the
    // ball lies goes into the projection.
    const Matrix4x4 turn = ViewFrom({}, forward);
    Vector3 center = turn.MultiplyVector(eye + look * middle);
    // The map spans two radii, so a step is a sixteenth of it: 128 texels of 2048, or 64 of 1024.
    const float step = radius * kStep;  // a whole number of texels
    for (float* place : {&center.x, &center.y, &center.z})
      *place = Mathf::Round(*place / step) * step;

    // As deep as what may throw a shadow into it.
    float nearest = center.z - radius, farthest = center.z + radius;
    for (const Subject& subject : subjects) {
      if (subject.casts == ShadowCastingMode::Off) continue;
      const Vector3 at = turn.MultiplyVector(subject.bounds.center);
      const float size = subject.bounds.extents.Magnitude();
      // Compared only across the light, since something far up towards the sun can still throw its
      // shadow into the ball.
      if (Mathf::Abs(at.x - center.x) > radius + size ||
          Mathf::Abs(at.y - center.y) > radius + size)
        continue;
      // Larger z is nearer to the sun. The range grows only that way, because what lies beyond the
      // ball throws no shadow into it.
      farthest = Mathf::Max(farthest, at.z + size);
    }
    farthest = std::ceil(farthest / 8) * 8;  // so that something small that moves changes nothing
    sunView_[i] = turn;
    // Depth runs against z, so the ends swap signs and places: z from -20 to 16 becomes near -16
    // and far 20.
    sunProjection_[i] = Matrix4x4::Ortho(center.x - radius, center.x + radius, center.y - radius,
                                         center.y + radius, -farthest, -nearest);
  }
}

void Lighting::DrawMap(Ref<RenderTexture> maps, int layer, const Matrix4x4& view,
                       const Matrix4x4& projection, std::span<const Subject> subjects,
                       const Light& light, void (*fill)(DrawList& list, const Subject& subject)) {
  const std::array<Plane, 6> planes = Camera::PlanesOf(projection * view);
  DrawList list;
  for (const Subject& subject : subjects) {
    if (subject.casts == ShadowCastingMode::Off || !light.cullingMask.Contains(subject.layer))
      continue;
    if (!Camera::TestPlanesAABB(planes, subject.bounds)) continue;
    if (subject.renderer) subject.renderer->Prepare(camera_);
    fill(list, subject);
  }
  // The fingerprint stands for everything that was listed above, so the map is compared without
  // drawing it.
  const Shown wanted{view, projection, list.Fingerprint()};
  Shown& last = (*shown)[{maps.Id(), layer}];
  CommandBuffer commands;
  // Recorded before it is known whether the map must be drawn, so that the layer is the active
  // target for added command buffers either way.
  commands.Add(command::SetTarget{{}, maps, layer});
  // Far from the eye, and in pictures that are not the screen, shadows may lag behind by a few
  // frames.
  const int pause = camera_.targetTexture ? kSunMaps : layer + 1;
  // On the screen layer 0 has a pause of 1 and doesn't wait, while layer 3 takes its turn in
  // frames 1, 5, 9. Waiting needs the same matrices, because the current ones are published and an
  // older map would not fit them. Lamps don't wait.
  const bool canWait = &light == sun_ && (Time::frameCount + layer) % pause != 0 &&
                       last.view == view && last.projection == projection;
  // A texture that isn't created holds no picture, whatever was noted for it.
  if ((last == wanted || canWait) && maps->IsCreated()) {
    Device::Get().Execute(commands);
    return;
  }
  // Noted only when drawn, so a layer that waited still differs at its next turn.
  last = wanted;
  commands.Add(command::Clear{false, true, {}, 1});
  commands.SetViewProjectionMatrices(view, projection);
  list.RecordDepth(commands, true);
  Device::Get().Execute(commands);
}

void Lighting::DrawShadows(std::span<const Subject> subjects,
                           void (*fill)(DrawList& list, const Subject& subject)) {
  const auto runAdded = [](const Light& light, LightEvent event) {
    // Walks a copy, so that the light's own list may change while the buffers run.
    for (const Ref<CommandBuffer>& buffer : std::vector(light.CommandBuffers(event)))
      if (buffer) Device::Get().Execute(*buffer);
  };
  if (sunMaps_ > 0) {
    // Sets the matrices that the loop below draws with.
    AimSun(subjects);
    const Ref<RenderTexture> maps = SunMaps();
    for (int i = 0; i < sunMaps_; ++i)
      DrawMap(maps, i, sunView_[i], sunProjection_[i], subjects, *sun_, fill);
    runAdded(*sun_, LightEvent::AfterShadowMap);
    runAdded(*sun_, LightEvent::AfterScreenspaceShadowMask);
  }
  for (const Lamp& lamp : lamps_) {
    if (lamp.map < 0) continue;
    const Ref<RenderTexture> maps = Maps(lampMap, kLampMapSize, kLampMaps);
    const Light& light = *lamp.light;
    const bool isSpot = light.type == LightType::Spot;
    static constexpr Vector3 kSides[] = {Vector3::Right, Vector3::Left,    Vector3::Up,
                                         Vector3::Down,  Vector3::Forward, Vector3::Back};
    // A side of a point lamp sees 91 degrees and not 90, so that neighbours overlap a little at
    // the seams. A spot gets 2 degrees more than its cone, up to 170, since a perspective breaks
    // down towards 180. The far plane stays beyond the near one: near 0.2 and range 0.5 give 1.2.
    const Matrix4x4 projection =
        Matrix4x4::Perspective(isSpot ? Mathf::Min(light.spotAngle + 2, 170.0f) : 91, 1,
                               Mathf::Max(light.shadowNearPlane, 0.01f),
                               Mathf::Max(light.range, light.shadowNearPlane + 1));
    for (int side = 0; side < (isSpot ? 1 : 6); ++side) {
      const Matrix4x4 view = ViewFrom(lamp.position, isSpot ? lamp.forward : kSides[side]);
      // Kept by layer, also when DrawMap finds the map still good: side 2 of a lamp whose layers
      // start at 3 goes to 5.
      lampMatrices_[lamp.map + side] = ToTexture(projection * view);
      DrawMap(maps, lamp.map + side, view, projection, subjects, light, fill);
    }
    runAdded(light, LightEvent::AfterShadowMap);
  }
}

void Lighting::Publish(CommandBuffer& commands) const {
  const Environment& air = environment_;
  std::vector<Vector4> block;
  const auto add = [&block](const Matrix4x4& matrix) {
    block.insert(block.end(), std::begin(matrix.columns), std::end(matrix.columns));
  };
  const Vector3 toSun = sun_ ? -sun_->transform->Forward() : Vector3::Up;
  block.push_back(Vector4(toSun, sun_ ? 1.0f : 0.0f));
  // The last number is the strength of the shadows, 0 when the sun has no maps.
  block.push_back(
      sun_ ? ToLight(sun_->color, sun_->intensity, sunMaps_ > 0 ? sun_->shadowStrength : 0)
           : Vector4());
  block.push_back({sunReach_[0], sunReach_[1], sunReach_[2], sunReach_[3]});
  for (int i = 0; i < kSunMaps; ++i) add(ToTexture(sunProjection_[i] * sunView_[i]));

  const float ambient = air.ambientIntensity;
  const bool flat = air.ambientMode == AmbientMode::Flat;
  block.push_back(ToLight(air.ambientSkyColor, ambient, 0));
  // Flat ambient light sends the sky's colour for all three directions.
  block.push_back(ToLight(flat ? air.ambientSkyColor : air.ambientEquatorColor, ambient, 0));
  block.push_back(ToLight(flat ? air.ambientSkyColor : air.ambientGroundColor, ambient, 0));

  // The haze's colours as a start and steps from one to the next.
  constexpr std::size_t kSteps = 5;
  const auto& haze = air.haze;
  const auto color = [&haze](std::size_t i) { return Palette::Find(haze[i].color); };
  block.push_back(haze.empty() ? Vector4() : Vector4(color(0)));
  float from[8] = {};
  // Each step holds the change of colour and one over its length: from distance 10 to 50 that is 1
  // / 40 = 0.025. The Max covers two entries at the same distance. Three entries fill two steps
  // and leave three at zero; entries past the sixth are not read.
  for (std::size_t i = 0; i < kSteps; ++i) {
    if (i + 1 < haze.size()) {
      const Color change = color(i + 1) - color(i);
      const float way = Mathf::Max(haze[i + 1].distance - haze[i].distance, 0.01f);
      block.push_back({change.r, change.g, change.b, 1 / way});
      from[i] = haze[i].distance;
    } else {
      block.emplace_back();
    }
  }
  block.push_back({from[0], from[1], from[2], from[3]});
  block.push_back({from[4], 0, 0, 0});
  const bool clear = !camera_.useEnvironment || air.hazeDistance <= 0 || haze.empty();
  // Sends 0 for no haze, which also avoids dividing by a distance of 0.
  block.push_back({clear ? 0 : 1 / air.hazeDistance, air.hazeGround, air.hazeGlow, 0});
  block.push_back(
      Vector4(fill_ ? -fill_->transform->Forward() : Vector3(), sun_ ? sun_->shadowBias : 0));
  block.push_back(fill_ ? ToLight(fill_->color, fill_->intensity, 0) : Vector4());
  commands.Add(command::SetBlock{kBlock, std::move(block)});
  commands.SetGlobalTexture("sunShadows", SunMaps());

  const Ref<Texture> cookie = sun_ ? sun_->cookie : nullptr;
  // Set before the return and also when false, so that a cookie of an earlier call doesn't stay
  // switched on.
  commands.Add(command::SetKeyword{"SUN_COOKIE", bool(cookie)});
  if (!cookie) return;
  commands.SetGlobalTexture("sunCookie", cookie);
  // The inverse measures from the sun's position in cookie sizes, and the shift puts the middle at
  // 0.5. With a size of 10, a point 5 metres to its right gets 0.5 + 0.5 = 1. A size of 0 would
  // have no inverse, hence the least of 0.01.
  const Matrix4x4 pose = Matrix4x4::TRS(sun_->transform->Position(), sun_->transform->Rotation(),
                                        Vector3::One * Mathf::Max(sun_->cookieSize, 0.01f));
  commands.SetGlobalMatrix("sunCookieMatrix",
                           Matrix4x4::Translate({0.5f, 0.5f, 0}) * pose.Inverse());
}

std::optional<Rect> Lighting::OnPicture(const Bounds& reach) const {
  const Matrix4x4 clip = camera_.projectionMatrix() * camera_.worldToCameraMatrix();
  // Each starts at the opposite edge, so that the corners can pull them apart.
  Vector2 low(1, 1), high(-1, -1);
  for (int i = 0; i < 8; ++i) {
    // The bits of i choose the signs: 5 gives 1, -1, 1.
    const Vector3 side(i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f);
    const Vector4 corner = clip * Vector4(reach.center + Vector3::Scale(reach.extents, side), 1);
    if (corner.w <= 0.01f) return {};  // partly behind the eye: it may be anywhere
    const Vector2 at(corner.x / corner.w, corner.y / corner.w);
    low = Vector2::Min(low, at);
    high = Vector2::Max(high, at);
  }
  const Vector2 size(static_cast<float>(camera_.pixelWidth()),
                     static_cast<float>(camera_.pixelHeight()));
  const auto pixel = [size](Vector2 at) {
    // From -1 to 1 into pixels: 0 on a picture 1920 wide is 960.
    return Vector2::Scale((at + Vector2::One) * 0.5f, size);
  };
  const Vector2 start = Vector2::Max(pixel(low), {});
  // One more pixel, so that one covered in part at the upper edge isn't lost. Both ends are cut to
  // the picture, and a box outside it can't give a negative size.
  const Vector2 end = Vector2::Min(pixel(high) + Vector2::One, size);
  return Rect(start, Vector2::Max(end - start, {}));
}

void Lighting::RecordLamps(CommandBuffer& commands, const DrawList& things) const {
  if (lamps_.empty()) return;
  commands.SetGlobalTexture("lampShadows", Maps(lampMap, kLampMapSize, kLampMaps));
  for (const Lamp& lamp : lamps_) {
    const Light& light = *lamp.light;
    const float outer = std::cos(light.spotAngle * Mathf::kDeg2Rad / 2);
    // The light fades between 0.8 of the half angle and all of it. For 60 degrees the cosines are
    // 0.914 at 24 and 0.866 at 30, so the factor sent below is 1 / 0.048, about 21. Its floor of
    // 1e-4 keeps very narrow cones from dividing by 0.
    const float inner = std::cos(light.spotAngle * Mathf::kDeg2Rad / 2 * 0.8f);
    const bool isSpot = light.type == LightType::Spot;
    const Vector4 values[] = {Vector4(lamp.position, isSpot ? 1.0f : 0.0f),
                              ToLight(light.color, light.intensity, 1 / light.range),
                              Vector4(lamp.forward, outer),
                              {1 / Mathf::Max(inner - outer, 1e-4f), static_cast<float>(lamp.map),
                               lamp.map < 0 ? 0 : light.shadowStrength, light.shadowBias}};
    commands.SetGlobalVectorArray("lamp", values);
    // Sends the layers of this lamp alone, from its first: one matrix for a spot, six for a point
    // lamp.
    if (lamp.map >= 0)
      commands.SetGlobalMatrixArray(
          "lampMatrix",
          std::span(lampMatrices_).subspan(static_cast<std::size_t>(lamp.map), isSpot ? 1 : 6));
    // Both keywords are set for each lamp, on or off, since the one before may have left them
    // otherwise.
    commands.Add(command::SetKeyword{"LAMP_SHADOWS", lamp.map >= 0});
    const bool hasCookie = isSpot && light.cookie;
    commands.Add(command::SetKeyword{"LAMP_COOKIE", hasCookie});
    if (hasCookie) {
      commands.SetGlobalTexture("lampCookie", light.cookie);
      commands.SetGlobalMatrix(
          "lampCookieMatrix",
          ToTexture(Matrix4x4::Perspective(light.spotAngle, 1, 0.1f, light.range) *
                    ViewFrom(lamp.position, lamp.forward)));
    }
    // Limits the work to the pixels that the lamp's box can cover. When OnPicture gives none, the
    // lamp is drawn without a limit.
    commands.Add(command::SetClip{OnPicture(lamp.reach)});
    things.RecordLamp(commands, lamp.reach, light.cullingMask);
  }
  // Lifts the last lamp's limit, or it would cut whatever is drawn next.
  commands.Add(command::SetClip{});
}

}  // namespace engine
