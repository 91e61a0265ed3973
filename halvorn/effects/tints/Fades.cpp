/*
 * Runs two timed effects from their Update methods. One starts at no size and eases towards its
 * target scale; a timer of EffectCommon later lets its material's colour fade as well. The other
 * waits out a delay, then dims the emission of several renderers and the colour of a lamp. Both
 * keep the look they began with, so a new run starts from there and not from a half-faded state.
 */
#include "halvorn/effects/tints/Fades.h"

#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/pools/EffectCommon.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(ScaleColourFade,
         FIELDS(colourDelay, colourFadeSpeed, scaleSpeed, targetScale, playOnEnable), CALLS(Begin),
         NEEDS(MeshRenderer))
DESCRIBE(DelayedFade, FIELDS(delay, duration, targetRenderers, fadeLight), CALLS(Restart))

void ScaleColourFade::Awake() {
  renderer_ = GetComponent<MeshRenderer>();
  if (renderer_) startColour_ = renderer_->material()->color();
}

void ScaleColourFade::OnEnable() {
  if (playOnEnable) Begin();
}

void ScaleColourFade::OnDisable() { EffectCommon::Drop(timerId_); }

void ScaleColourFade::Begin() {
  // A timer left over from an earlier run would start this run's colour fade too early.
  EffectCommon::Drop(timerId_);
  transform->SetLocalScale(Vector3::Zero);
  colourFading_ = false;
  scaling_ = true;
  colour_ = startColour_;
  if (renderer_) renderer_->material()->SetColor(colour_);
  timerId_ = EffectCommon::Begin(colourDelay, 1, Bind<&ScaleColourFade::StartColourFade>(this));
}

void ScaleColourFade::Update() {
  if (!scaling_) return;
  // Each frame goes a share of the way that is left, so growth slows down: at a scaleSpeed of 5
  // and frames of 0.02 seconds it covers 0.1, then 0.19 of the way.
  transform->SetLocalScale(
      Vector3::Lerp(transform->LocalScale(), targetScale, Time::deltaTime * scaleSpeed));
  if (!colourFading_) return;
  // Below 0, so that it is reached.
  colour_ = Color::Lerp(colour_, Color(0, 0, 0, -0.1f), Time::deltaTime * colourFadeSpeed);
  if (renderer_) renderer_->material()->SetColor(colour_);
  if (colour_.a > 0) return;
  scaling_ = false;
  if (playOnEnable) Begin();
}

void DelayedFade::Restart() {
  elapsed_ = 0;
  // Until the first fade begins, no lamp colour has been recorded that could be put back.
  if (started_) Apply(0);
}

void DelayedFade::Update() {
  const float before = elapsed_;
  elapsed_ += Time::deltaTime;
  // The end is tested with the time before this frame, so the frame that passes it still applies
  // full darkness. With a delay of 1 and a duration of 0.3, a step from 1.28 to 1.32 applies 1,
  // and the next frame returns here.
  if (elapsed_ < delay || before >= delay + duration) return;
  if (!started_) {
    started_ = true;
    for (Renderer& renderer : Alive(targetRenderers)) {
      const auto material = renderer.sharedMaterial();
      if (!material || !material->HasProperty("emission")) continue;
      fading_.push_back(&renderer);
      shine_.push_back(material->GetFloat("emission"));
    }
    if (fadeLight) lightStartColour_ = fadeLight->color;
  }
  Apply(Mathf::Clamp01((elapsed_ - delay) / Mathf::Max(duration, 1e-5f)));
}

void DelayedFade::Apply(float progress) {
  const float dark = TweenUtility::Ease01(progress, Easing::InOutCubic);
  for (std::size_t i = 0; i < fading_.size(); ++i) {
    if (!fading_[i]) continue;
    MaterialPropertyBlock block;
    // Reading the block first keeps the renderer's other values, and the shared material stays as
    // it is.
    fading_[i]->GetPropertyBlock(block);
    block.SetFloat("emission", shine_[i] * (1 - dark));
    fading_[i]->SetPropertyBlock(block);
  }
  if (fadeLight) fadeLight->color = Color::Lerp(lightStartColour_, Color::Black, dark);
}

}  // namespace halvorn
