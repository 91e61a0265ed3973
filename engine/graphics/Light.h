#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Shapes.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Layers.h"

namespace engine {

class CommandBuffer;
class Texture;

enum class LightType { Spot, Directional, Point };
enum class LightShadows { None, Hard };
enum class LightEvent {
  AfterShadowMap,             ///< the map is the active target; also of lamps that got none
  AfterScreenspaceShadowMask  ///< of a directional light: right after that
};

/// Lights what its rays reach. The strongest directional one is the sun, whose shadows reach
/// furthest; the next fills shadows and has none. Of the others a picture has room for the 32 that
/// matter most; what they cost is the room that they light on the screen.
class Light : public Behaviour {
 public:
  LightType type = LightType::Point;
  Color color = Color::White;
  float intensity = 1;
  float range = 10;      ///< metres; not for directional ones
  float spotAngle = 30;  ///< degrees, the whole cone
  LightShadows shadows = LightShadows::None;
  float shadowStrength = 1;  ///< 0 to 1
  float shadowBias = 0.05f;  ///< metres that shadows keep off what casts them
  float shadowNearPlane = 0.2f;
  Ref<Texture> cookie;    ///< held before a spot or directional light
  float cookieSize = 10;  ///< metres that a directional light's cookie spans
  LayerMask cullingMask = ~0u;

  void AddCommandBuffer(LightEvent event, Ref<CommandBuffer> buffer);
  void RemoveCommandBuffer(LightEvent event, Ref<CommandBuffer> buffer);
  const std::vector<Ref<CommandBuffer>>& CommandBuffers(LightEvent event) const {
    return buffers_[static_cast<std::size_t>(event)];
  }

  static const std::vector<Light*>& All();

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  std::array<std::vector<Ref<CommandBuffer>>, 2> buffers_;

  TYPE(Light, Behaviour)
};

/// The inside of a room, as a box along the world's axes. Lamps that stand in it light nothing
/// outside, so that none shines through its walls.
class LampRoom : public Behaviour {
 public:
  Vector3 center, size{64, 64, 64};

  /// The box that holds a place; none when no room does.
  static std::optional<Bounds> Around(Vector3 place);

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  TYPE(LampRoom, Behaviour)
};

}  // namespace engine
