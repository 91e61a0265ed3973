/*
 * Draws fog by distance and by height in one pass, or copies the picture when both are off.
 */
#include "halvorn/lighting/film/GlobalFogEffect.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(GlobalFogEffect, FIELDS(distanceFog, farPixelFlag, fogModeFlag, heightFog, fogHeight,
                                 surface, heightDensity, startDistance))

void GlobalFogEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                             Material& material) {
  if (!distanceFog && !heightFog) return Graphics::Blit(source, target);
  if (surface) fogHeight = surface->Position().y;  // it stays there while it fades without that
  // A kind that is switched off is passed as 0, so one pass serves all cases. A heightDensity of 2
  // becomes 0.02 per metre.
  material.SetVector("fog", {fogHeight, heightFog ? heightDensity / 100 : 0,
                             Mathf::Max(startDistance, 0.0f), distanceFog ? 1.0f : 0.0f});
  material.SetVector("flags", {farPixelFlag ? 1.0f : 0.0f, fogModeFlag ? 1.0f : 0.0f, 0, 0});
  Graphics::Blit(source, target, &material);
}

}  // namespace halvorn
