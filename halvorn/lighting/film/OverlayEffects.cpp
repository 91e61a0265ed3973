/*
 * Effects that mix a texture into the picture hand it to the material anew for each draw. The
 * overlay draws by itself, with a pass of its choice, while the other two only fill in SetValues
 * for their base class.
 */
#include "halvorn/lighting/film/OverlayEffects.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PlainShaderEffect)
DESCRIBE(OverlayTextureEffect, FIELDS(blendPass, overlayStrength, overlayTexture),
         MUST_HAVE(overlayTexture))
DESCRIBE(TextureAmountEffect, FIELDS(amountTexture), MUST_HAVE(amountTexture))
DESCRIBE(ColourRampEffect, FIELDS(rampTexture), MUST_HAVE(rampTexture))

void OverlayTextureEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                  Material& material) {
  material.SetTexture("overTexture", overlayTexture);
  material.SetFloat("strength", overlayStrength);
  // The number is the shader's pass, so the passes there keep the order of the field's list; 7
  // draws as 4.
  Graphics::Blit(source, target, &material, Mathf::Clamp(blendPass, 0, 4));
}

void TextureAmountEffect::SetValues(Material& material, const RenderTexture&) {
  material.SetTexture("overTexture", amountTexture);
}

void ColourRampEffect::SetValues(Material& material, const RenderTexture&) {
  material.SetTexture("rampTexture", rampTexture);
}

}  // namespace halvorn
