#pragma once

#include <span>
#include <vector>

#include "engine/base/Scratch.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/graphics/picture/ShadowMap.h"

namespace engine {

class Camera;

/// The lights that matter to one picture, and their shadow maps.
class Lighting {
 public:
  static constexpr int kLamps = 32;
  static constexpr int kSunMaps = 4;    ///< from near to far
  static constexpr int kLampMaps = 16;  ///< one for a spot, six for a point light

  Lighting(const Camera& camera, const Environment& environment);

  // They draw shadow maps and run what has been added to the lights. Buffers of lamps find sun, air
  // and their own lamp in lighting.glsl.
  void DrawSunShadows(std::span<Subject> subjects, ShadowMap::Fill fill);
  void DrawLampShadows(std::span<Subject> subjects, ShadowMap::Fill fill);

  /// Publishes sun, sky and air for the draws that follow; comes after the sun's shadows.
  void Publish(CommandBuffer& commands) const;
  /// Adds the light of each lamp to things that a camera has drawn, where it reaches on the
  /// picture.
  void RecordLamps(CommandBuffer& commands, const DrawList& things, const Camera& camera) const;

 private:
  struct Lamp {
    Light* light;
    Vector3 position, forward;
    Bounds reach;
    float weight;
    float share = 1;   ///< of its strength
    int map = -1;      ///< the first of its shadow maps
    float shadow = 0;  ///< how strong that is
  };

  void AddSun(Light& light, float strength);
  void HandOutMaps();
  Ref<RenderTexture> SunMaps() const;
  int FirstSunMap() const;
  void DrawLampMaps(const Lamp& lamp, std::span<Subject> subjects, ShadowMap::Fill fill);
  void PublishLamp(CommandBuffer& commands, const Lamp& lamp) const;
  void AimSun(std::span<const Subject> subjects);
  void DrawMap(const ShadowMap& map, std::span<Subject> subjects, const Light& light,
               ShadowMap::Fill fill);

  const Camera& camera_;
  const Environment& environment_;
  Light* sun_ = nullptr;
  Light* fill_ = nullptr;  ///< a second sun, without shadows
  int sunMaps_ = 0;
  Matrix4x4 sunView_, sunProjection_[kSunMaps];
  Vector3 sunEye_;  ///< the camera as the sun sees it
  Vector2 sunCorner_[kSunMaps];
  float sunReach_[kSunMaps] = {};  ///< of each map, from there
  Scratch<std::vector<Lamp>> lampList_;
  std::vector<Lamp>& lamps_ = *lampList_;
  Matrix4x4 lampMatrices_[kLampMaps];
};

}  // namespace engine
