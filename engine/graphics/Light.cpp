/*
 * Keeps lists of the enabled lights and lamp rooms, which join in OnEnable and leave in OnDisable.
 * The lists hold plain pointers and own nothing. Other code reads the lights through All and asks
 * LampRoom::Around for the box about a place.
 */
#include "engine/graphics/Light.h"

#include <algorithm>

#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"

namespace engine {

ENUM(LightType, Spot, Directional, Point)
ENUM(LightShadows, None, Hard)
DESCRIBE(Light, FIELDS(type, color, intensity, range, spotAngle, shadows, shadowStrength,
                       shadowBias, shadowNearPlane, cookie, cookieSize, cullingMask))
DESCRIBE(LampRoom, FIELDS(center, size))

static std::vector<Light*> enabledLights;
static std::vector<LampRoom*> rooms;

const std::vector<Light*>& Light::All() { return enabledLights; }
void Light::OnEnable() { enabledLights.push_back(this); }
void Light::OnDisable() { std::erase(enabledLights, this); }

void Light::AddCommandBuffer(LightEvent event, Ref<CommandBuffer> buffer) {
  buffers_[static_cast<std::size_t>(event)].push_back(buffer);
}
void Light::RemoveCommandBuffer(LightEvent event, Ref<CommandBuffer> buffer) {
  // Takes out every entry of this buffer, also when it was added twice.
  std::erase(buffers_[static_cast<std::size_t>(event)], buffer);
}

void LampRoom::OnEnable() { rooms.push_back(this); }
void LampRoom::OnDisable() { std::erase(rooms, this); }

std::optional<Bounds> LampRoom::Around(Vector3 place) {
  // Where rooms overlap, the one enabled first wins.
  for (const LampRoom* room : rooms) {
    Bounds box = Transformed({room->center, room->size}, room->transform->LocalToWorld());
    if (!box.Contains(place)) continue;
    // Grown after the test, so the margin doesn't let a room claim places outside it.
    box.Expand(0.1f);  // with the faces that lie on it
    return box;
  }
  return {};
}

}  // namespace engine
