/*
 * Makes the finished picture of a camera out of what was drawn, by recording blits. Occlude or
 * LeaveUnoccluded sets the occlusion texture that shaders read, Focus blurs a picture in place,
 * and Develop adds glow, grading and tones and writes to the target. Each sets values on materials
 * that are kept by shader name and shared by all cameras. Textures in between come from a pool and
 * go back once the blits that use them are recorded.
 */
#include "engine/graphics/picture/Film.h"

#include <cmath>
#include <map>

#include "engine/base/Static.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/PostProcess.h"

namespace engine {
namespace {

/// The film's own materials, by the name of their shader.
Material& Use(const char* shader) {
  // Values and keywords stay on a material from one call to the next, so each user has to set all
  // that it depends on, even to switch it off.
  static Static<std::map<std::string, Ref<Material>>> materials;
  Ref<Material>& material = (*materials)[shader];
  if (!material) material = new Material(Text("film/", shader));
  return *material;
}

// The divisor cuts fractions off, but no side falls below 1: 3 pixels divided by 4 give 1. A
// divisor of 1 gives a texture of the same size. The caller has to release it.
Ref<RenderTexture> Smaller(const Texture& of, int divisor, RenderTextureFormat format) {
  return RenderTexture::GetTemporary(Mathf::Max(1, of.width() / divisor),
                                     Mathf::Max(1, of.height() / divisor), 0, format);
}

/// A soft glow around what is brighter than the threshold. It reaches as far in all sizes of a
/// picture: the small ones that it comes from are always as high.
Ref<RenderTexture> Glow(CommandBuffer& commands, Ref<RenderTexture> picture, float threshold,
                        Color color) {
  Material& bloom = Use("bloom");
  bloom.SetFloat("threshold", threshold);
  bloom.SetVector("glowColor", Vector4(color) * 0.46f);  // it is the sum of three pictures
  constexpr int kSizes = 3, kLines = 180;
  const auto height = static_cast<float>(picture->height());
  // How many lines of the picture fall on one of the glow: 1080 / 180 = 6. A picture 1920 wide
  // then gets a first level of 320 by 180.
  bloom.SetFloat("pixelSize", height / kLines);
  const int width = Mathf::RoundToInt(static_cast<float>(picture->width()) * kLines / height);
  Ref<RenderTexture> levels[kSizes];
  levels[0] = RenderTexture::GetTemporary(Mathf::Clamp(width, 1, 4096), kLines, 0,
                                          RenderTextureFormat::DefaultHDR);
  commands.Blit(picture, levels[0], &bloom, 0);
  // From 320 by 180 to 80 by 45 and then 20 by 11.
  for (int i = 1; i < kSizes; ++i) {  // smaller and smaller
    levels[i] = Smaller(*levels[i - 1], 4, RenderTextureFormat::DefaultHDR);
    commands.Blit(levels[i - 1], levels[i], &bloom, 1);
  }
  // With three sizes this runs once, from the smallest to the middle one; the last step is the
  // blit with pass 3.
  for (int i = kSizes - 1; i > 1; --i) commands.Blit(levels[i], levels[i - 1], &bloom, 2);
  // That blit reads both levels[0] and levels[1], so its result needs a texture of its own.
  const Ref<RenderTexture> glow = Smaller(*levels[0], 1, RenderTextureFormat::DefaultHDR);
  commands.SetGlobalTexture("ownTexture", levels[0]);  // its material is in the blits before
  commands.Blit(levels[1], glow, &bloom, 3);
  for (const Ref<RenderTexture>& level : levels) RenderTexture::ReleaseTemporary(level);
  return glow;
}

void SetGrading(Material& develop, const ColorGrading& use) {
  // Exposure counts in stops: 1 doubles the light, -1 halves it.
  develop.SetVector("colorFilter",
                    Vector4(use.colorFilter.value) * std::exp2(use.postExposure.value));
  // A temperature of 100 gives red 1.25 and blue 0.75, -100 the reverse; 0 leaves both at 1.
  const float warmth = use.temperature / 100;
  develop.SetVector("balance", Vector4(1 + warmth * 0.25f, 1, 1 - warmth * 0.25f, 0));
  // Percentages around 1: a saturation of -100 becomes 0, a contrast of 50 becomes 1.5.
  develop.SetVector("grade", Vector4(1 + use.saturation / 100, 1 + use.contrast / 100,
                                     use.hueShift * Mathf::kDeg2Rad, 0));
  develop.SetVector("gradeLift", use.lift);
  develop.SetVector("gradeGamma", use.gamma);
  develop.SetVector("gradeGain", use.gain);
}

/// The film of a camera that shows things as they are.
const Environment& PlainFilm() {
  static Static<Ref<Environment>> plain;
  if (!*plain) {
    plain = Ref<Environment>(new Environment);
    Environment& film = **plain;
    // A new Environment comes with a look of its own, which is taken back here. Antialiasing keeps
    // its default, so these cameras get smooth edges too.
    film.bloom = film.exposure = film.contrast = film.vignette = 0;
    film.saturation = 1;
  }
  return **plain;
}

void SetTones(Material& develop, const Environment& film) {
  develop.SetFloat("exposure", std::exp2(film.exposure));
  develop.SetColor("liftColor", film.liftColor);
  develop.SetFloat("lift", film.lift);
  develop.SetFloat("saturation", film.saturation);
  develop.SetFloat("contrast", film.contrast);
  // Grey of 0.5 becomes 0 and leans nowhere; a channel at 1 gives 3, one at 0 gives -3.
  const auto lean = [](Color tone) { return (Vector4(tone) - Vector4(0.5f, 0.5f, 0.5f, 1)) * 6; };
  develop.SetVector("darkTone", lean(film.darkTone));
  develop.SetVector("brightTone", lean(film.brightTone));
  develop.SetFloat("vignette", film.vignette);
}

/// Rounds off the steps in slanting edges.
void SmoothEdges(CommandBuffer& commands, Ref<RenderTexture> sharp, Ref<RenderTexture> target,
                 Rect viewport) {
  // Both passes get the same depth texture, so the second can test against what the first left
  // there. The size comes from the target, which must therefore exist.
  const Ref<RenderTexture> edges = Smaller(*target, 1, RenderTextureFormat::Depth);
  for (const int pass : {0, 1})
    commands.Add(command::Blit{sharp, target, Use("smooth").Snapshot(), pass, {}, viewport, edges});
  RenderTexture::ReleaseTemporary(edges);
}

}  // namespace

void Film::Occlude(CommandBuffer& commands, Ref<RenderTexture> depth, const Environment& air) {
  Material& occlusion = Use("occlusion");
  occlusion.SetFloat("radius", air.occlusionRadius);
  occlusion.SetFloat("power", air.occlusion);
  occlusion.SetTexture("depthTexture", depth);
  const Ref<RenderTexture> rough = Smaller(*depth, 4, RenderTextureFormat::RGHalf);
  const Ref<RenderTexture> smooth = Smaller(*depth, 4, RenderTextureFormat::RFloat);
  // There is no source: the material brings the depth texture itself.
  commands.Blit({}, rough, &occlusion, 0);
  commands.Blit(rough, smooth, &occlusion, 1);
  commands.SetGlobalTexture("occlusionTexture", smooth);
  // Both go back to the pool now: nobody else takes one before this camera is done with it.
  RenderTexture::ReleaseTemporary(rough);
  RenderTexture::ReleaseTemporary(smooth);
}

void Film::LeaveUnoccluded(CommandBuffer& commands) {
  // Fills the same place as Occlude, so that shaders can read it either way and don't meet the
  // occlusion of another camera.
  commands.SetGlobalTexture("occlusionTexture", Texture2D::White());
}

void Film::Focus(CommandBuffer& commands, Ref<RenderTexture> picture, Ref<RenderTexture> depth,
                 const DepthOfField& lens) {
  Material& blur = Use("focus");
  blur.SetFloat("focusDistance", lens.focusDistance);
  // The size of a far point's image on a sensor 24 mm high, as a share of the picture's height.
  const float focal = lens.focalLength / 1000;
  // Kept at least 1% beyond the focal length, so that the difference below stays above 0.
  const float distance = Mathf::Max(lens.focusDistance.value, focal * 1.01f);
  // A 50 mm lens at f/5.6, focused at 10 m: 0.05² / (5.6 × 9.95) / 0.024 is about 0.0019 of the
  // height, and the factor of 10 makes it 0.019. The lower limit for the aperture prevents a
  // division by 0.
  blur.SetFloat(
      "blurSize",
      focal * focal / (Mathf::Max(lens.aperture.value, 0.1f) * (distance - focal)) / 0.024f * 10);
  blur.SetTexture("depthTexture", depth);
  // Two of them, because a blit can't read the texture that it writes; the blur goes back and
  // forth between them and ends in the picture itself.
  const Ref<RenderTexture> half = Smaller(*picture, 2, RenderTextureFormat::DefaultHDR);
  const Ref<RenderTexture> soft = Smaller(*picture, 2, RenderTextureFormat::DefaultHDR);
  commands.Blit(picture, half, &blur, 0);
  commands.Blit(half, soft, &blur, 1);
  commands.Blit(soft, half, &blur, 2);
  commands.Blit(half, picture, &blur, 3);
  RenderTexture::ReleaseTemporary(half);
  RenderTexture::ReleaseTemporary(soft);
}

void Film::Develop(CommandBuffer& commands, Ref<RenderTexture> picture, Ref<RenderTexture> target,
                   Rect viewport, const Environment& air, const Camera& camera,
                   const PostProcessLayer* layer) {
  const Environment& film = camera.useEnvironment ? air : PlainFilm();
  const Bloom* more = layer ? layer->Find<Bloom>() : nullptr;
  // The layer's bloom adds to the film's: 1 and 0.5 make 1.5. Its threshold, however, replaces the
  // film's.
  const float strength = film.bloom + (more ? more->intensity.value : 0);
  Ref<RenderTexture> glow;
  if (camera.allowHDR && strength > 0) {
    const Color color = (more ? more->color.value : Color::White) * strength;
    glow = Glow(commands, picture, more ? more->threshold.value : film.bloomThreshold, color);
  }

  Material& develop = Use("develop");
  // Sets a keyword both ways, since the material still has those of the camera before.
  const auto setWord = [&develop](std::string_view word, bool on) {
    on ? develop.EnableKeyword(word) : develop.DisableKeyword(word);
  };
  const ColorGrading* grading = layer ? layer->Find<ColorGrading>() : nullptr;
  if (grading) SetGrading(develop, *grading);
  setWord("GRADE", grading && grading->IsEnabledAndSupported());
  const ChromaticAberration* fringe = layer ? layer->Find<ChromaticAberration>() : nullptr;
  if (fringe) develop.SetFloat("fringe", fringe->intensity);
  setWord("FRINGE", fringe && fringe->intensity > 0);
  setWord("CURVE", camera.useEnvironment);
  // Must be set even without a glow: the material would otherwise keep the last one, whose texture
  // is already back in the pool.
  develop.SetTexture("glowTexture", glow ? Ref<Texture>(glow) : Texture2D::Black());
  SetTones(develop, film);

  // The lowest quality level goes without smoothing, whatever the film says.
  const bool smooth = film.antialiasing && QualitySettings::GetQualityLevel() > 0;
  setWord("SMOOTHED", smooth);
  if (smooth) {
    const Ref<RenderTexture> sharp = Smaller(*picture, 1, RenderTextureFormat::Default);
    // The snapshot comes after all settings, as later ones wouldn't be in it. The viewport matters
    // only in the step that writes to the target.
    commands.Add(command::Blit{picture, sharp, develop.Snapshot(), 0, {}, {}});
    SmoothEdges(commands, sharp, target, viewport);
    RenderTexture::ReleaseTemporary(sharp);
  } else {
    commands.Add(command::Blit{picture, target, develop.Snapshot(), 0, {}, viewport});
  }
  // Held until now because the blit that develops the picture reads it.
  RenderTexture::ReleaseTemporary(glow);
}

}  // namespace engine
