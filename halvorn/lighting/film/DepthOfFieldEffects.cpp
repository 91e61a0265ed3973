/*
 * Softens the picture by distance from a focus, in two ways that share lens values and pass
 * numbers. Both Renders work out focus and slopes, pass them to SetLens and let SpreadNear prepare
 * the foreground; with showFocus they then draw the focus and stop. Otherwise they make a focused
 * copy, blur it and lay it over the source in kOver. Bright points go another way: the first
 * effect takes them out before the blur and draws them after it, the second adds sprites made from
 * a copy kept from before the blur.
 */
#include "halvorn/lighting/film/DepthOfFieldEffects.h"

#include "engine/graphics/Immediate.h"
#include "engine/graphics/surfaces/ComputeShader.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/lighting/film/SpriteMeshes.h"

namespace halvorn {

ENUM(DepthBlurMode, Disc, Spots)
DESCRIBE(LensEffect)
DESCRIBE(BokehDepthOfFieldEffect,
         FIELDS(showFocus, focusDistance, focusZone, aperture, focusTarget, maxBlurSize,
                fullResolution, blurMode, sampleQuality, blurForeground, foregroundSpread,
                bokehTexture, bokehParamX, bokehParamY, bokehParamZ, bokehFactor))
DESCRIBE(QuadBokehDepthOfFieldEffect,
         FIELDS(passQuality, sizeMode, simpleMode, focusDistance, falloffScale, manualFocusDistance,
                nearFalloff, farFalloff, focusTarget, focusZone, blurIterations, maxSpread,
                foregroundWidening, showFocus, useBokeh, bokehTargets, bokehTexture, bokehSize,
                bokehStrength, bokehContrastLimit, bokehBrightnessLimit, bokehDivider))

struct FocusPass {
  // Both effects draw with these numbers, so the order must be that of the shader's passes. The
  // first three must stay at 0 to 2, as sampleQuality is used as a pass number.
  enum {
    kFewLooks,
    kLooks,
    kManyLooks,
    kFocus,
    kNear,
    kBlur,
    kAlong,
    kTakePoints,
    kSpots,
    kSprites,
    kOver,
    kShowFocus
  };
};

float LensEffect::FocusOn(Ref<Transform> target, float distance) const {
  if (target)
    distance = Vector3::Dot(target->Position() - transform->Position(), transform->Forward());
  return Mathf::Max(distance, 0.1f);
}

void LensEffect::SetLens(Material& material, const Lens& lens, float blurSize) {
  material.SetVector("lens", {lens.focus, lens.zone, lens.nearSlope, lens.farSlope});
  material.SetFloat("size", blurSize);
}

// Falls with the number of pixels, so that the sum of all lights stays alike. A half-size picture
// of a source with the usual height gives 1; at twice that height there are four times the pixels,
// and each counts a quarter.
float LensEffect::LightOfEach(const RenderTexture& picture, int divisor) {
  const float usual = kUsualHeight / static_cast<float>(divisor * picture.height());
  return usual * usual;
}

// Sets "widens" in either case, since the material would otherwise keep the value of an earlier
// call. Without reach it leaves `near` undrawn and "nearTexture" as it was.
void LensEffect::SpreadNear(Ref<RenderTexture> source, Ref<RenderTexture> near, Material& material,
                            float reach) {
  material.SetFloat("widens", reach > 0 ? 1 : 0);
  if (reach <= 0) return;
  Graphics::Blit(source, near, &material, FocusPass::kNear);
  Blur(near, material, FocusPass::kBlur, reach);
  material.SetTexture("nearTexture", near);
}

// ---- Discs and spots ---------------------------------------------------------------------------

void BokehDepthOfFieldEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                     Material& material) {
  // The limits are written back into the fields, so values out of range don't survive a frame.
  focusZone = Mathf::Clamp(focusZone, 0.0f, 2.0f);
  aperture = Mathf::Clamp01(aperture);
  maxBlurSize = Mathf::Max(maxBlurSize, 0.1f);
  const float size = maxBlurSize / 200;
  // Grows from 0 at aperture 0 over 2 at 0.5 to 1998 at 1, where the floor of 0.001 prevents a
  // division by zero.
  const float slope = 2 / Mathf::Max(1 - aperture, 0.001f) - 2;
  SetLens(material,
          {FocusOn(focusTarget, focusDistance), focusZone, blurForeground ? slope : 0, slope},
          size);
  const Scratch near(*source, 4);
  SpreadNear(source, near, material, blurForeground ? size * foregroundSpread * 2 : 0);
  if (showFocus) return Graphics::Blit(source, target, &material, FocusPass::kShowFocus);

  const int divisor = fullResolution ? 1 : 2;
  const Scratch focused(*source, divisor), soft(*source, divisor);
  Graphics::Blit(source, focused, &material, FocusPass::kFocus);
  const bool hasSpots = blurMode == DepthBlurMode::Spots && computeSupported;
  // Points must be out before the blur, or they would be smeared as well as drawn as spots; the
  // spots come after it, so that their shape stays crisp.
  if (hasSpots) TakePoints(focused, material);
  Graphics::Blit(focused, soft, &material, Mathf::Clamp(sampleQuality, 0, 2));
  if (hasSpots) DrawSpots(soft, material);
  material.SetTexture("softTexture", soft);
  Graphics::Blit(source, target, &material, FocusPass::kOver);
}

// Moves bright points from the picture into pointBuffer_, which DrawSpots reads later in the same
// frame. Just pointBuffer_ is tested, so both buffers must be made and released together. The
// buffer has room for kMost points.
void BokehDepthOfFieldEffect::TakePoints(Ref<RenderTexture> half, Material& material) {
  constexpr int kMost = 90000, kFloats = 7;  // place, size, colour, turn
  if (!pointBuffer_) {
    pointBuffer_ = new ComputeBuffer(kMost, kFloats * sizeof(float), ComputeBufferType::Append);
    argsBuffer_ = new ComputeBuffer(1, 4 * sizeof(int), ComputeBufferType::IndirectArguments);
  }
  const Scratch around(*half, 4), rest(*half);
  Graphics::Blit(half, around);
  Blur(around, material, FocusPass::kBlur, 0.02f);
  // Without this, points of the last frame would still be counted.
  pointBuffer_->SetCounterValue(0);
  material.SetBuffer("points", pointBuffer_);
  material.SetTexture("softTexture", around);
  material.SetVector("pointLimits",
                     {bokehParamX, bokehParamY, Mathf::Clamp(bokehParamZ, 0.005f, 4.0f),
                      bokehFactor * LightOfEach(*half, 2)});
  // The pass reads the picture, so it draws what is left into another one, which is then copied
  // back.
  Graphics::Blit(half, rest, &material, FocusPass::kTakePoints);
  Graphics::Blit(rest, half);
}

void BokehDepthOfFieldEffect::DrawSpots(Ref<RenderTexture> half, Material& material) {
  // The four numbers are vertices, instances and the two starts. CopyCount then writes the number
  // of points over the second, four bytes in, so it must come after SetData.
  argsBuffer_->SetData(std::vector<int>{6, 0, 0, 0});  // two triangles for each
  ComputeBuffer::CopyCount(*pointBuffer_, *argsBuffer_, sizeof(int));
  if (!bokehTexture) bokehTexture = Resources::Load<Texture2D>("film/disc");
  material.SetTexture("spotTexture", bokehTexture);
  Graphics::SetRenderTarget(half);
  GL::SetPass(material, FocusPass::kSpots);
  GL::DrawProceduralIndirect(MeshTopology::Triangles, argsBuffer_);
}

void BokehDepthOfFieldEffect::OnDisable() {
  // The fields are emptied, so TakePoints makes new buffers when the effect is used again.
  Destroy(std::exchange(pointBuffer_, nullptr));
  Destroy(std::exchange(argsBuffer_, nullptr));
}

// ---- Sprites -----------------------------------------------------------------------------------

Ref<Shader> QuadBokehDepthOfFieldEffect::FindShader() const {
  // Shares the shader of the other effect, which is why FocusPass holds for both.
  return Shader::Find("effects/BokehDepthOfFieldEffect");
}

void QuadBokehDepthOfFieldEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                         Material& material) {
  falloffScale = Mathf::Max(falloffScale, 0.1f);
  const float focus = FocusOn(focusTarget, simpleMode ? focusDistance : manualFocusDistance);
  const float nearSlope = simpleMode ? 1 / falloffScale : nearFalloff;
  const float farSlope = simpleMode ? 1 / falloffScale : farFalloff;
  // Tests the second bit: 1 gives no sprites, 2 and 3 do.
  const bool hasSprites = useBokeh && bokehTargets & 2;
  const float spread = maxSpread * 4 / 512;
  // The zone comes in metres and is halved for the two sides, then made a share of the focus: 2
  // metres at a focus of 10 give 0.1.
  SetLens(material,
          {focus, focusZone / 2 / focus, passQuality > 1 ? nearSlope * foregroundWidening : 0,
           farSlope},
          spread);
  const Scratch near(*source, 4);
  SpreadNear(source, near, material, passQuality > 1 ? spread * 2 : 0);
  if (showFocus) return Graphics::Blit(source, target, &material, FocusPass::kShowFocus);

  // By `sizeMode`: half or quarter of the size, and half of that.
  const int divisor = (sizeMode >= 3 ? 2 : 1) * (sizeMode == 2 || sizeMode == 4 ? 2 : 1);
  // Size modes 0 and 1 give a divisor of 1, modes 2 and 3 give 2, and 4 gives 4. Just the last
  // makes `soft` smaller than `half`.
  const Scratch half(*source, Mathf::Min(divisor, 2)), soft(*source, divisor);
  Graphics::Blit(source, half, &material, FocusPass::kFocus);
  Graphics::Blit(half, soft);  // at once, a pixel of a quarter would miss most small lights
  // Kept from before the blur, which overwrites `soft`; sprites need the small lights still sharp.
  const Scratch sharp(*soft);
  if (hasSprites) Graphics::Blit(soft, sharp);
  HexagonBlur(soft, material);
  if (hasSprites) {
    material.SetTexture("focusedTexture", sharp);
    AddSprites(soft, Mathf::Max(bokehDivider, 1) * 2, material);
  }
  material.SetTexture("softTexture", soft);
  Graphics::Blit(source, target, &material, FocusPass::kOver);
}

/// Along three axes, as often as wanted.
void QuadBokehDepthOfFieldEffect::HexagonBlur(Ref<RenderTexture> picture,
                                              Material& material) const {
  // The axes stand at 90, 30 and -30 degrees, 0.866 being the cosine of 30. Dividing by the aspect
  // makes the reach equal in both directions. The upright axis comes twice to make four passes, so
  // each pair ends with the result back in `picture`.
  const Scratch other(*picture);
  const float across = maxSpread * 4 / 512 / AspectOf(*picture), up = maxSpread * 4 / 512;
  const Vector4 ways[] = {{0, up, 0, 0},
                          {across * 0.866f, up / 2, 0, 0},
                          {across * 0.866f, -up / 2, 0, 0},
                          {0, up, 0, 0}};
  for (int i = 0; i < Mathf::Clamp(blurIterations, 1, 5); ++i)
    for (int side = 0; side < 4; side += 2) {
      material.SetVector("blurReach", ways[side]);
      Graphics::Blit(picture, other, &material, FocusPass::kAlong);
      material.SetVector("blurReach", ways[side + 1]);
      Graphics::Blit(other, picture, &material, FocusPass::kAlong);
    }
}

void QuadBokehDepthOfFieldEffect::AddSprites(Ref<RenderTexture> picture, int divisor,
                                             Material& material) const {
  const Ref<Texture2D> sprite =
      bokehTexture ? bokehTexture : Resources::Load<Texture2D>("film/disc");
  material.SetTexture("spotTexture", sprite);
  material.SetTexture("softTexture", picture);
  material.SetVector("sprites",
                     {bokehContrastLimit, bokehBrightnessLimit, bokehSize * maxSpread * 2 / 512,
                      bokehStrength * LightOfEach(*picture, 4)});
  const Scratch spots(*picture);  // what they are made from must not change meanwhile
  Graphics::Blit(picture, spots);
  Graphics::SetRenderTarget(spots);
  GL::SetPass(material, FocusPass::kSprites);
  // One sprite for each block of `divisor` pixels a side; the caller passes at least 2. Pixels
  // left over at the edge get none.
  const int columns = picture->width() / divisor, rows = picture->height() / divisor;
  for (const Ref<Mesh>& mesh : QuadMeshCache::GetMeshes(columns, rows))
    GL::DrawMeshNow(mesh, Matrix4x4::Identity);
  Graphics::Blit(spots, picture);
}

void QuadBokehDepthOfFieldEffect::OnDisable() { QuadMeshCache::Release(); }

}  // namespace halvorn
