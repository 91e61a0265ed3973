/*
 * Fades chosen colours of many materials to target colours and back. CaptureColours records one
 * entry for each renderer, material and property that exists, and Update blends every usable entry
 * between its recorded colour and its target. Fade only sets direction and time, so FadeIn and
 * FadeOut may be called at any moment.
 */
#include "halvorn/effects/tints/RendererTint.h"

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(RendererTint, FIELDS(renderers, propertyNames, targetColours, duration),
         CALLS(FadeIn, FadeOut, SetColor), MUST_HAVE(renderers, propertyNames, targetColours))
AT_START(GoTogether("RendererTint", {"propertyNames", "targetColours"}));

void RendererTint::CaptureColours() {
  recorded_.clear();
  for (Renderer& renderer : Alive(renderers))
    for (const Ref<Material>& material : RendererStateCache::OwnMaterials(renderer))
      for (std::size_t i = 0; i < propertyNames.size(); ++i)
        if (material && material->HasProperty(propertyNames[i]))
          recorded_.push_back({&renderer, material, i, material->GetColor(propertyNames[i])});
}

void RendererTint::SetColor(Color color) {
  for (Renderer& renderer : Alive(renderers))
    for (const Ref<Material>& material : RendererStateCache::OwnMaterials(renderer))
      for (const PropertyId name : propertyNames)
        if (material && material->HasProperty(name))
          RendererStateCache::Recolour(renderer, *material, name, color);
  // The new colour becomes the one to go back to; a fade that is still running goes on from it.
  CaptureColours();
}

/// One that turns round half-way goes on from there; else it begins at its other end.
void RendererTint::Fade(bool towardTarget) {
  const bool turnsRound = running_ && towardTarget != towardTarget_;
  // Mirrors the time so that the blend doesn't jump: with a duration of 1, turning back at 0.3
  // sets 0.7, and 1 - 0.7 is again 0.3 of the way.
  elapsed_ = turnsRound ? duration - elapsed_ : 0;
  towardTarget_ = towardTarget;
  running_ = true;
}

void RendererTint::Update() {
  if (!running_ || Time::timeScale == 0) return;
  elapsed_ += Time::deltaTime;
  // The frame that passes the end stops the fade but still paints once below, with a part of
  // exactly 1. A duration of 0 gets there in its first frame.
  running_ = elapsed_ <= duration;
  const float part = running_ && duration > 0 ? elapsed_ / duration : 1;
  const float amount = TweenUtility::Ease01(towardTarget_ ? part : 1 - part, Easing::InOutCubic);
  for (const Entry& entry : recorded_) {
    // Renderers or materials may be gone since the capture, and a property without a target colour
    // is left as it is.
    if (!entry.renderer || !entry.material || entry.property >= targetColours.size()) continue;
    RendererStateCache::Recolour(*entry.renderer, *entry.material, propertyNames[entry.property],
                                 Color::Lerp(entry.own, targetColours[entry.property], amount));
  }
}

}  // namespace halvorn
