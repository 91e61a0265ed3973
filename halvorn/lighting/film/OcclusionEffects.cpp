/*
 * Both effects draw the darkness of creases into a scratch picture, soften it with Blur and lay it
 * over the source with the kOver pass. They share the pass numbers and the names "creases" and
 * "darkTexture", because the second takes the shader that is named after the first. A change to
 * either side of that agreement has to suit both.
 */
#include "halvorn/lighting/film/OcclusionEffects.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(DepthObscuranceEffect, FIELDS(strength, radius, blurPasses, blurSpacing, downsampleShift))
DESCRIBE(DepthNormalsOcclusionEffect, FIELDS(radius, sampleQuality, occlusionStrength, blurSize,
                                             downsampleFactor, attenuation, minDepth))

struct OcclusionPass {
  // Passes 0 to 2 are the normals kind at rising sampleQuality, which is added to kByNormals, so
  // kByDepth has to stay at 3.
  enum { kByNormals, kByDepth = 3, kBlur, kOver };
};

void DepthObscuranceEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                   Material& material) {
  // The shift becomes a divisor from 1 to 16: a shift of 2 gives 1 << 2 = 4.
  const Scratch dark(*source, 1 << Mathf::Clamp(downsampleShift, 0, 4));
  material.SetVector("creases", {Mathf::Max(radius, 0.01f), strength * 2, 1, 0});
  Graphics::Blit(source, dark, &material, OcclusionPass::kByDepth);
  // The spacing goes by the source's height, not the scratch picture's: 1.25 at 1080 lines is 5 /
  // 1080 at any downsampleShift.
  for (int i = 0; i < Mathf::Min(blurPasses, kMostBlurs); ++i)
    Blur(dark, material, OcclusionPass::kBlur,
         blurSpacing * 4 / static_cast<float>(source->height()));
  material.SetTexture("darkTexture", dark);
  Graphics::Blit(source, target, &material, OcclusionPass::kOver);
}

Ref<Shader> DepthNormalsOcclusionEffect::FindShader() const {
  return Shader::Find("effects/DepthObscuranceEffect");
}

void DepthNormalsOcclusionEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                         Material& material) {
  // The limits are written back into the fields, while sampleQuality is limited only where it
  // picks the pass.
  radius = Mathf::Clamp(radius, 0.05f, 1.0f);
  occlusionStrength = Mathf::Clamp(occlusionStrength, 0.5f, 4.0f);
  blurSize = Mathf::Clamp(blurSize, 0, 4);
  downsampleFactor = Mathf::Clamp(downsampleFactor, 1, 6);
  attenuation = Mathf::Clamp(attenuation, 0.2f, 2.0f);
  minDepth = Mathf::Clamp(minDepth, 1e-5f, 0.5f);

  const Scratch dark(*source, downsampleFactor);
  material.SetVector("creases", {radius, occlusionStrength, attenuation, minDepth});
  Graphics::Blit(source, dark, &material,
                 OcclusionPass::kByNormals + Mathf::Clamp(sampleQuality, 0, 2));
  if (blurSize > 0)
    Blur(dark, material, OcclusionPass::kBlur,
         static_cast<float>(blurSize) * 3 / static_cast<float>(source->height()));
  material.SetTexture("darkTexture", dark);
  Graphics::Blit(source, target, &material, OcclusionPass::kOver);
}

}  // namespace halvorn
