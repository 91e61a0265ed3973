/*
 * Two effects fit the brightness of the picture to the screen. ToneMapEffect draws with one curve
 * per mapType and measures the picture only for types 5 and 6; ExposureAdaptationEffect always
 * measures. Both measure by halving temporary pictures down to one pixel, then move a remembered
 * pixel towards it by a share that depends on the time passed. That memory lasts from picture to
 * picture until OnDisable drops it.
 */
#include "halvorn/lighting/film/ToneMapEffect.h"

#include <cmath>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ToneMapEffect,
         FIELDS(mapType, adaptiveSize, responseCurve, exposure, middleGrey, whitePoint, adaptRate))
DESCRIBE(ExposureAdaptationEffect, FIELDS(adaptationRate, adaptationLow, adaptationHigh))

// ---- Tone mapping ------------------------------------------------------------------------------

struct TonePass {
  // mapType is itself the pass number, so the measuring passes are 7, 8 and 9, and another type
  // would shift them in the shader too.
  enum { kLastType = 6, kMeasure, kHalve, kAdapt };  // the types come first
};

void ToneMapEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                           Material& material) {
  if (mapType < 0 || mapType > TonePass::kLastType) {
    // Remembers the wrong type so that it is logged once and not for each picture. The picture is
    // still passed on.
    if (std::exchange(toldType_, mapType) != mapType)
      Log::Error(Text("There is no tone curve ", mapType), this);
    return Graphics::Blit(source, target);
  }
  for (float* value : {&exposure, &middleGrey, &adaptRate}) *value = Mathf::Max(*value, 0.001f);
  // Baking and measuring set values that the last draw reads, so they come before it.
  if (mapType == 1) material.SetFloat("curveRange", BakeCurve());
  if (mapType >= 5) Measure(source, material);
  material.SetTexture("curve", curveTexture_);
  const float white = Mathf::Max(whitePoint, 0.1f);  // at 0 there would be no light at all
  material.SetVector("tone", {exposure, middleGrey, white * white, 0});
  Graphics::Blit(source, target, &material, mapType);
}

// Writes the curve from 0 to its end into 256 pixels, anew for each picture, so changes to it show
// at once. The result turns light into a place on the texture: the default line ends at 2, gives
// 0.5, and so light of 1 is read from the middle, about 0.5.
float ToneMapEffect::BakeCurve() {
  constexpr int kSteps = 256;
  if (responseCurve.keys.empty()) responseCurve = AnimationCurve::Linear(0, 0, 2, 1);
  if (!curveTexture_) curveTexture_ = new Texture2D(kSteps, 1);
  // Light beyond the end of the curve keeps its last value instead of starting over at the dark
  // side.
  curveTexture_->wrapMode = TextureWrapMode::Clamp;
  const float range = Mathf::Max(responseCurve.EndTime(), 0.001f);
  for (int x = 0; x < kSteps; ++x) {
    const float shown = responseCurve.Evaluate(static_cast<float>(x) / (kSteps - 1) * range);
    curveTexture_->SetPixel(x, 0, Color(shown, shown, shown));
  }
  curveTexture_->Apply();
  return 1 / range;
}

/// Halves the picture until one pixel is left, and lets the eye follow it.
void ToneMapEffect::Measure(Ref<RenderTexture> source, Material& material) {
  constexpr auto kFormat = RenderTextureFormat::RGHalf;
  // A new pixel holds nothing to start from, so the first measurement is taken over whole.
  const bool isFresh = !luminanceTexture_;
  if (isFresh) luminanceTexture_ = new RenderTexture(1, 1, 0, kFormat);
  // 256 starts at 128 and is halved seven times; 2 starts at 1 and skips the loop.
  int size = Mathf::Clamp(adaptiveSize, 2, 1024) / 2;
  Ref<RenderTexture> mean = RenderTexture::GetTemporary(size, size, 0, kFormat);
  Graphics::Blit(source, mean, &material, TonePass::kMeasure);
  while (size > 1) {
    size /= 2;
    const Ref<RenderTexture> next = RenderTexture::GetTemporary(size, size, 0, kFormat);
    Graphics::Blit(mean, next, &material, TonePass::kHalve);
    // Gives back the larger picture and goes on with the smaller, so one is left to release after
    // the loop.
    RenderTexture::ReleaseTemporary(std::exchange(mean, next));
  }
  // The same at any frame rate: at 1.5 per second, 1/60 s covers about 0.025 of the way, and two
  // of those as much as one step of 1/30 s.
  material.SetFloat("adaptation", isFresh ? 1 : 1 - std::exp(-adaptRate * Time::deltaTime));
  Graphics::Blit(mean, luminanceTexture_, &material, TonePass::kAdapt);
  RenderTexture::ReleaseTemporary(mean);
  material.SetTexture("luminance", luminanceTexture_);
}

void ToneMapEffect::OnDisable() {
  // Without the pixel the next Measure starts fresh, not from a brightness long past.
  Destroy(std::exchange(luminanceTexture_, nullptr));
  Destroy(std::exchange(curveTexture_, nullptr));
}

// ---- Eyes --------------------------------------------------------------------------------------

void ExposureAdaptationEffect::Render(Ref<RenderTexture> source, Ref<RenderTexture> target,
                                      Material& material) {
  enum { kMeasure, kHalve, kFollow, kSee };
  int size = 256;  // halves evenly: of an odd side some pixels would be left out
  Ref<RenderTexture> mean =
      RenderTexture::GetTemporary(size, size, 0, RenderTextureFormat::ARGBHalf);
  Graphics::Blit(source, mean, &material, kMeasure);
  while (size > 1) {
    size /= 2;
    const Ref<RenderTexture> next =
        RenderTexture::GetTemporary(size, size, 0, RenderTextureFormat::ARGBHalf);
    Graphics::Blit(mean, next, &material, kHalve);
    RenderTexture::ReleaseTemporary(std::exchange(mean, next));
  }

  const bool isFresh = !adaptTargets_[0];
  if (isFresh)
    for (Ref<RenderTexture>& used : adaptTargets_)
      used = new RenderTexture(1, 1, 0, RenderTextureFormat::ARGBHalf);
  // The old pixel is read while the new one is written, which one texture can't do in a single
  // draw. From here on currentTarget_ is the newest.
  const Ref<RenderTexture> before = adaptTargets_[currentTarget_];
  currentTarget_ = (currentTarget_ + 1) % adaptTargets_.size();
  // The exponent is the time in thirtieths of a second: 0.02 stays 0.02 at 1/30 s and is about
  // 0.01 at 1/60 s. It is at least 0.01, even while time stands still.
  const float rate =
      isFresh ? 1
              : Mathf::Clamp(1 - std::pow(1 - adaptationRate, Time::deltaTime * 30), 0.01f, 1.0f);
  material.SetVector("adaptation", {rate, adaptationLow, adaptationHigh, 0});
  material.SetTexture("measured", mean);
  Graphics::Blit(before, adaptTargets_[currentTarget_], &material, kFollow);
  RenderTexture::ReleaseTemporary(mean);

  material.SetTexture("usedTo", adaptTargets_[currentTarget_]);
  Graphics::Blit(source, target, &material, kSee);
}

void ExposureAdaptationEffect::OnDisable() {
  for (Ref<RenderTexture>& used : adaptTargets_) Destroy(std::exchange(used, nullptr));
}

}  // namespace halvorn
