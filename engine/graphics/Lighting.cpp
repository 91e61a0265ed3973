#include "engine/graphics/Lighting.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/base/Static.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Palette.h"
#include "engine/graphics/Screen.h"

namespace engine {
namespace {

constexpr int kBlock = 1;  // the binding of LightBlock in shaders/lighting.glsl
constexpr int kSunMapSize = 2048, kLightMapSize = 512;

Static<Ref<RenderTexture>> sunMap, lightMap;

/// What a shadow map shows. As long as that stays it isn't drawn again.
struct Shown {
  Matrix4x4 view, projection;
  std::uint64_t casters = 0;
  bool operator==(const Shown&) const = default;
};
Static<std::map<std::pair<Handle, int>, Shown>> shown;  // by texture and layer

Ref<RenderTexture> Maps(Static<Ref<RenderTexture>>& kept, int size, int layers) {
  if (!*kept) {
    kept = Ref<RenderTexture>(new RenderTexture(size, size, 16, RenderTextureFormat::Depth));
    (*kept)->SetLayers(layers);
  }
  return kept;
}

Vector4 ToLight(Color color, float strength, float w) {
  const Color light = color.Linear() * strength;
  return {light.r, light.g, light.b, w};
}

/// The view of something that looks along `forward`.
Matrix4x4 ViewFrom(Vector3 position, Vector3 forward) {
  const Vector3 up = Mathf::Abs(forward.y) > 0.99f ? Vector3::Forward : Vector3::Up;
  return Matrix4x4::Scale({1, 1, -1}) *
         Matrix4x4::TRS(position, Quaternion::LookRotation(forward, up), Vector3::One).Inverse();
}

/// From a projection's -1 to 1 to a texture's 0 to 1.
Matrix4x4 ToTexture(const Matrix4x4& matrix) {
  return Matrix4x4::TRS({0.5f, 0.5f, 0.5f}, Quaternion::Identity, {0.5f, 0.5f, 0.5f}) * matrix;
}

std::array<Plane, 6> PlanesOf(const Matrix4x4& clip) {
  std::array<Plane, 6> planes;
  for (int i = 0; i < 6; ++i) {
    const Vector4 side = clip.Row(3) + clip.Row(i / 2) * (i % 2 == 0 ? 1.0f : -1.0f);
    planes[static_cast<std::size_t>(i)].normal = Vector3(side);
    planes[static_cast<std::size_t>(i)].distance = side.w;
  }
  return planes;
}

}  // namespace

Lighting::Lighting(const Camera& camera, const Environment& environment)
    : camera_(camera), environment_(environment) {
  const std::array<Plane, 6> planes = camera.FrustumPlanes();
  const Vector3 eye = camera.transform->Position();
  for (Light* light : Light::All()) {
    if (light->intensity <= 0 || light->color.MaxComponent() <= 0) continue;
    if (light->type == LightType::Directional) {
      const auto strength = [](const Light& l) { return l.intensity * l.color.Grayscale(); };
      if (!sun_ || strength(*light) > strength(*sun_)) std::swap(sun_, light);
      if (!light) continue;
      locals_.push_back({light, {}, light->transform->Forward(), 1e9f});  // a second sun
      continue;
    }
    const Vector3 position = light->transform->Position();
    const Vector3 size = Vector3::One * (light->range * 2);
    if (light->range <= 0 || !Camera::TestPlanesAABB(planes, Bounds(position, size))) continue;
    const float distance = Mathf::Max(Vector3::Distance(eye, position), 1.0f);
    locals_.push_back({light, position, light->transform->Forward(),
                       light->intensity * light->color.MaxComponent() * light->range / distance});
  }
  std::stable_sort(locals_.begin(), locals_.end(),
                   [](const Local& a, const Local& b) { return a.weight > b.weight; });
  if (locals_.size() > kLights) locals_.resize(kLights);

  int free = 0;
  for (Local& local : locals_) {
    if (local.light->shadows == LightShadows::None || !QualitySettings::shadows) continue;
    if (local.light->type == LightType::Directional) continue;
    const int wanted = local.light->type == LightType::Point ? 6 : 1;
    if (free + wanted > kLightMaps) continue;
    local.map = free;
    free += wanted;
  }
  if (sun_ && sun_->shadows != LightShadows::None && QualitySettings::shadows) sunMaps_ = kSunMaps;
}

void Lighting::Choose(const Bounds& box, int layer, std::uint32_t lights[2]) const {
  struct Choice {
    int index;
    float strength;
  };
  Choice chosen[kPerObject];
  int count = 0;
  for (std::size_t i = 0; i < locals_.size(); ++i) {
    const Light& light = *locals_[i].light;
    if (!light.cullingMask.Contains(layer)) continue;
    float strength = 1e9f;
    if (light.type != LightType::Directional) {
      const float square = box.SqrDistance(locals_[i].position);
      if (square >= light.range * light.range) continue;
      strength = light.intensity * (1 - std::sqrt(square) / light.range);
    }
    int place = count < kPerObject ? count++ : kPerObject;
    for (; place > 0 && chosen[place - 1].strength < strength; --place)
      if (place < kPerObject) chosen[place] = chosen[place - 1];
    if (place < kPerObject) chosen[place] = {static_cast<int>(i), strength};
  }
  for (int i = 0; i < count; ++i) {
    const int shift = i % 4 * 8;
    lights[i / 4] =
        (lights[i / 4] & ~(0xffu << shift)) | static_cast<std::uint32_t>(chosen[i].index) << shift;
  }
}

void Lighting::AimSun(std::span<const Subject> subjects) {
  // Each map covers a ball around a part of what the camera sees. It moves in large steps: shadows
  // keep their edges, and mostly the map of the last frame still serves.
  const Vector3 forward = sun_->transform->Forward(), eye = camera_.transform->Position(),
                look = camera_.transform->Forward();
  const float far = Mathf::Min(*QualitySettings::shadowDistance, camera_.farClipPlane);
  const Matrix4x4 projection = camera_.projectionMatrix();
  const float tanX = 1 / projection(0, 0), tanY = 1 / projection(1, 1);
  const float wide = camera_.orthographic ? 0 : tanX * tanX + tanY * tanY;
  const float starts[] = {camera_.nearClipPlane, far * 0.2f}, ends[] = {far * 0.22f, far};
  for (int i = 0; i < kSunMaps; ++i) {
    sunReach_[i] = ends[i];
    // The smallest ball around a slice of the view from `start` to `end`.
    const float start = starts[i], end = ends[i];
    float middle = Mathf::Min((start + end) * (1 + wide) / 2, end);
    float radius = std::sqrt((end - middle) * (end - middle) + end * end * wide);
    if (camera_.orthographic) {
      middle = (start + end) / 2;
      radius = std::sqrt(tanX * tanX + tanY * tanY + (end - start) * (end - start) / 4);
    }
    constexpr float kStep = 0.125f;  // of the radius
    radius = std::ceil(radius * (1 + kStep));
    const Matrix4x4 turn = ViewFrom({}, forward);
    Vector3 center = turn.MultiplyVector(eye + look * middle);
    const float step = radius * kStep;  // a whole number of texels
    for (float* place : {&center.x, &center.y, &center.z})
      *place = Mathf::Round(*place / step) * step;

    // As deep as what may throw a shadow into it.
    float nearest = center.z - radius, farthest = center.z + radius;
    for (const Subject& subject : subjects) {
      if (subject.casts == ShadowCastingMode::Off) continue;
      const Vector3 at = turn.MultiplyVector(subject.bounds.center);
      const float size = subject.bounds.extents.Magnitude();
      if (Mathf::Abs(at.x - center.x) > radius + size ||
          Mathf::Abs(at.y - center.y) > radius + size)
        continue;
      farthest = Mathf::Max(farthest, at.z + size);
    }
    farthest = std::ceil(farthest / 8) * 8;  // so that something small that moves changes nothing
    sunView_[i] = turn;
    sunProjection_[i] = Matrix4x4::Ortho(center.x - radius, center.x + radius, center.y - radius,
                                         center.y + radius, -farthest, -nearest);
  }
}

void Lighting::DrawMap(Ref<RenderTexture> maps, int layer, const Matrix4x4& view,
                       const Matrix4x4& projection, std::span<const Subject> subjects,
                       const Light& light, void (*fill)(DrawList& list, const Subject& subject)) {
  const std::array<Plane, 6> planes = PlanesOf(projection * view);
  DrawList list;
  for (const Subject& subject : subjects) {
    if (subject.casts == ShadowCastingMode::Off || !light.cullingMask.Contains(subject.layer))
      continue;
    if (Camera::TestPlanesAABB(planes, subject.bounds)) fill(list, subject);
  }
  const Shown wanted{view, projection, list.Fingerprint()};
  Shown& last = (*shown)[{maps.Id(), layer}];
  CommandBuffer commands;
  commands.Add(command::SetTarget{{}, maps, layer});
  if (last == wanted && maps->IsCreated()) {
    Device::Get().Execute(commands);
    return;
  }
  last = wanted;
  commands.Add(command::Clear{false, true, {}, 1});
  commands.SetViewProjectionMatrices(view, projection);
  list.RecordDepth(commands, true);
  Device::Get().Execute(commands);
}

void Lighting::DrawShadows(std::span<const Subject> subjects,
                           void (*fill)(DrawList& list, const Subject& subject)) {
  const auto runAdded = [](const Light& light, LightEvent event) {
    for (const Ref<CommandBuffer>& buffer : std::vector(light.CommandBuffers(event)))
      if (buffer) Device::Get().Execute(*buffer);
  };
  if (sunMaps_ > 0) {
    AimSun(subjects);
    const Ref<RenderTexture> maps = Maps(sunMap, kSunMapSize, kSunMaps);
    for (int i = 0; i < sunMaps_; ++i)
      DrawMap(maps, i, sunView_[i], sunProjection_[i], subjects, *sun_, fill);
    runAdded(*sun_, LightEvent::AfterShadowMap);
    runAdded(*sun_, LightEvent::AfterScreenspaceShadowMask);
  }
  for (const Local& local : locals_) {
    if (local.map < 0) continue;
    const Ref<RenderTexture> maps = Maps(lightMap, kLightMapSize, kLightMaps);
    const Light& light = *local.light;
    const bool isSpot = light.type == LightType::Spot;
    static constexpr Vector3 kSides[] = {Vector3::Right, Vector3::Left,    Vector3::Up,
                                         Vector3::Down,  Vector3::Forward, Vector3::Back};
    const Matrix4x4 projection =
        Matrix4x4::Perspective(isSpot ? Mathf::Min(light.spotAngle + 2, 170.0f) : 91, 1,
                               Mathf::Max(light.shadowNearPlane, 0.01f),
                               Mathf::Max(light.range, light.shadowNearPlane + 1));
    for (int side = 0; side < (isSpot ? 1 : 6); ++side) {
      const Matrix4x4 view = ViewFrom(local.position, isSpot ? local.forward : kSides[side]);
      lightMatrices_[local.map + side] = ToTexture(projection * view);
      DrawMap(maps, local.map + side, view, projection, subjects, light, fill);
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
  block.push_back(sun_ ? ToLight(sun_->color, sun_->intensity, 0) : Vector4());
  block.push_back({sunMaps_ > 0 ? sun_->shadowStrength : 0, sunReach_[0], sunReach_[1],
                   sunMaps_ > 0 ? sun_->shadowBias : 0});
  for (int i = 0; i < kSunMaps; ++i) add(ToTexture(sunProjection_[i] * sunView_[i]));

  const float ambient = air.ambientIntensity;
  const bool flat = air.ambientMode == AmbientMode::Flat;
  block.push_back(ToLight(air.ambientSkyColor, ambient, 0));
  block.push_back(ToLight(flat ? air.ambientSkyColor : air.ambientEquatorColor, ambient, 0));
  block.push_back(ToLight(flat ? air.ambientSkyColor : air.ambientGroundColor, ambient, 0));

  // The haze's colours as a start and steps from one to the next.
  constexpr std::size_t kSteps = 5;
  const auto& haze = air.haze;
  const auto color = [&haze](std::size_t i) { return Palette::Find(haze[i].color); };
  block.push_back(haze.empty() ? Vector4() : Vector4(color(0)));
  float from[8] = {};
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
  const bool clear = !camera_.useEnvironment || air.hazeDistance <= 0 || air.haze.empty();
  block.push_back({clear ? 0 : 1 / air.hazeDistance, air.hazeGround, air.hazeGlow, 0});

  for (std::size_t i = 0; i < kLights; ++i) {
    if (i >= locals_.size()) {
      block.resize(block.size() + 4);
      continue;
    }
    const Local& local = locals_[i];
    const Light& light = *local.light;
    const float outer = std::cos(light.spotAngle * Mathf::kDeg2Rad / 2);
    const float inner = std::cos(light.spotAngle * Mathf::kDeg2Rad / 2 * 0.8f);
    block.push_back(Vector4(local.position, static_cast<float>(light.type)));
    block.push_back(ToLight(light.color, light.intensity, 1 / Mathf::Max(light.range, 0.01f)));
    block.push_back(Vector4(local.forward, outer));
    block.push_back({1 / Mathf::Max(inner - outer, 1e-4f), static_cast<float>(local.map),
                     light.shadowStrength, light.shadowBias});
  }
  for (const Matrix4x4& matrix : lightMatrices_) add(matrix);
  commands.Add(command::SetBlock{kBlock, std::move(block)});

  const bool lampShadows = std::any_of(locals_.begin(), locals_.end(),
                                       [](const Local& local) { return local.map >= 0; });
  commands.Add(command::SetKeyword{"LAMP_SHADOWS", lampShadows});
  commands.SetGlobalTexture("sunShadows", Maps(sunMap, kSunMapSize, kSunMaps));
  commands.SetGlobalTexture("lightShadows", Maps(lightMap, kLightMapSize, kLightMaps));

  // Cookies: one before the sun, one before the strongest spot light that has one.
  Ref<Texture> sunCookie = sun_ ? sun_->cookie : nullptr, spotCookie;
  float spotIndex = -1;
  Matrix4x4 spotMatrix;
  for (std::size_t i = 0; i < locals_.size() && spotIndex < 0; ++i) {
    const Light& light = *locals_[i].light;
    if (light.type != LightType::Spot || !light.cookie) continue;
    spotCookie = light.cookie;
    spotIndex = static_cast<float>(i);
    spotMatrix = ToTexture(Matrix4x4::Perspective(light.spotAngle, 1, 0.1f, light.range) *
                           ViewFrom(locals_[i].position, locals_[i].forward));
  }
  commands.Add(command::SetKeyword{"COOKIES", sunCookie || spotCookie});
  if (!sunCookie && !spotCookie) return;
  commands.SetGlobalTexture("sunCookie", sunCookie ? sunCookie : Texture2D::White());
  commands.SetGlobalTexture("spotCookie", spotCookie ? spotCookie : Texture2D::White());
  commands.SetGlobalFloat("spotCookieLight", spotIndex);
  commands.SetGlobalMatrix("spotCookieMatrix", spotMatrix);
  if (sun_) {
    const Matrix4x4 view = Matrix4x4::TRS(sun_->transform->Position(), sun_->transform->Rotation(),
                                          Vector3::One * Mathf::Max(sun_->cookieSize, 0.01f))
                               .Inverse();
    commands.SetGlobalMatrix("sunCookieMatrix", Matrix4x4::Translate({0.5f, 0.5f, 0}) * view);
  }
}

}  // namespace engine
