#include "engine/graphics/Light.h"

#include <algorithm>

#include "engine/scene/Describe.h"

namespace engine {

ENUM(LightType, Spot, Directional, Point)
ENUM(LightShadows, None, Hard)
DESCRIBE(Light, FIELDS(type, color, intensity, range, spotAngle, shadows, shadowStrength,
                       shadowBias, shadowNearPlane, cookie, cookieSize, cullingMask))

static std::vector<Light*> enabledOnes;

const std::vector<Light*>& Light::All() { return enabledOnes; }
void Light::OnEnable() { enabledOnes.push_back(this); }
void Light::OnDisable() { std::erase(enabledOnes, this); }

void Light::AddCommandBuffer(LightEvent event, Ref<CommandBuffer> buffer) {
  buffers_[static_cast<std::size_t>(event)].push_back(buffer);
}
void Light::RemoveCommandBuffer(LightEvent event, Ref<CommandBuffer> buffer) {
  std::erase(buffers_[static_cast<std::size_t>(event)], buffer);
}

}  // namespace engine
