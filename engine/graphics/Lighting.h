#pragma once

#include <span>
#include <vector>

#include "engine/graphics/DrawList.h"
#include "engine/graphics/Environment.h"
#include "engine/graphics/Light.h"

namespace engine {

class Camera;

/// The lights that matter to one camera, their shadow maps, and the numbers that shaders want to
/// know of them.
class Lighting {
 public:
  static constexpr int kLights = 32, kPerObject = 8;
  static constexpr int kSunMaps = 2;     ///< near and far
  static constexpr int kLightMaps = 16;  ///< one for a spot, six for a point light

  Lighting(const Camera& camera, const Environment& environment);

  /// The lights that reach a box, the strongest first, a byte each.
  void Choose(const Bounds& box, int layer, std::uint32_t lights[2]) const;

  /// Draws all shadow maps and runs what has been added to the lights.
  void DrawShadows(std::span<const Subject> subjects,
                   void (*fill)(DrawList& list, const Subject& subject));

  /// Publishes everything for the draws that follow.
  void Publish(CommandBuffer& commands) const;

  bool HasSun() const { return sun_ != nullptr; }
  bool SunHasShadows() const { return sunMaps_ > 0; }

 private:
  struct Local {
    Light* light;
    Vector3 position, forward;
    float weight;
    int map = -1;  ///< the first of its shadow maps
  };

  void AimSun(std::span<const Subject> subjects);
  void DrawMap(Ref<RenderTexture> maps, int layer, const Matrix4x4& view,
               const Matrix4x4& projection, std::span<const Subject> subjects, const Light& light,
               void (*fill)(DrawList& list, const Subject& subject));

  const Camera& camera_;
  const Environment& environment_;
  Light* sun_ = nullptr;
  int sunMaps_ = 0;
  float sunReach_[kSunMaps] = {};
  Matrix4x4 sunView_[kSunMaps], sunProjection_[kSunMaps];
  std::vector<Local> locals_;
  Matrix4x4 lightMatrices_[kLightMaps];
};

}  // namespace engine
