/*
 * Changes colours and shader numbers over time: a blinking warning, a number set through property
 * blocks, two fades of a material's colour and one of lines. The components share nothing with
 * each other. Each Update works out what to show from the time gone by and not from what was shown
 * last, so a fade can be started again without errors adding up. The three colour fades keep a
 * flag that stops their writes once the end colour has been set.
 */
#include "halvorn/lighting/lamps/ColourFades.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(MaterialFlash,
         FIELDS(onColour, offColour, period, steadyTime, rateScale, exponent, phase, soundEvent),
         NEEDS(Renderer))
DESCRIBE(PropertyBlockFloatFade,
         FIELDS(delay, propertyName, fadeDuration, fromValue, toValue, destroyAtEnd),
         MUST_HAVE(propertyName))
DESCRIBE(MaterialColourFade, FIELDS(propertyName, targetColour, duration, delay), NEEDS(Renderer))
DESCRIBE(DelayedColourFade, FIELDS(delay, duration, propertyName, endColour), NEEDS(Renderer))
DESCRIBE(GradientLineFade,
         FIELDS(lines, targetGradient, targetColour, duration, shareFirst, colourProperty),
         CALLS(FadeToTarget, FadeBack), MUST_HAVE(lines))

// ---- Warnings ----------------------------------------------------------------------------------

void MaterialFlash::OnEnable() {
  startTime_ = Time::time;
  renderer_ = GetComponent<Renderer>();
  // It begins lit but silent, since only Update posts the sound.
  Show(true);
}

void MaterialFlash::Show(bool lit) {
  lit_ = lit;
  renderer_->material()->SetColor(lit ? onColour : offColour);
}

void MaterialFlash::Update() {
  const float since = Time::time - startTime_, blinking = CycleLength();
  bool lit = true;
  // The whole part of a growing power is the count, and odd counts are lit. With the defaults the
  // blinking lasts 2 s: at 0 s the power is 0.6^2.3 = 0.31, so it is dark; at 0.4 s it is 1, so it
  // is lit; from about 0.75 s it is 2, so it is dark again.
  if (since <= blinking) {
    const float blinks =
        std::pow(since + 1 - Mathf::Clamp01(phase), exponent) / blinking * rateScale;
    lit = static_cast<int>(blinks) % 2 == 1;
  }
  // Only a change gets past this, so the sound is posted once for each lighting up and not in each
  // frame.
  if (lit == lit_) return;
  Show(lit);
  if (lit && !soundEvent.empty()) SoundEventManager::PostEvent(soundEvent, gameObject);
}

// ---- One number or colour ----------------------------------------------------------------------

void PropertyBlockFloatFade::Awake() { renderers_ = GetComponentsInChildren<Renderer>(); }

void PropertyBlockFloatFade::OnEnable() {
  elapsed_ = 0;
  fading_ = false;
  // The value is 0 during the delay, even if fromValue is another.
  Set(0);
}

void PropertyBlockFloatFade::Set(float value) {
  for (Renderer& renderer : Alive(renderers_)) {
    MaterialPropertyBlock block;
    // The block is read before it is written, so that other values set on this renderer are kept.
    renderer.GetPropertyBlock(block);
    block.SetFloat(propertyName, value);
    renderer.SetPropertyBlock(block);
  }
}

void PropertyBlockFloatFade::Update() {
  if (!fading_) {
    elapsed_ += Time::deltaTime;
    if (elapsed_ < delay) return;
    fading_ = true;
    // From here on the same counter measures the fade, beginning in this very frame.
    elapsed_ = 0;
    // The fading branch below can't run without a positive duration, so the end value is set here.
    if (fadeDuration <= 0) Set(toValue);
  }
  if (elapsed_ < fadeDuration) {
    elapsed_ += Time::deltaTime;
    Set(Mathf::Lerp(fromValue, toValue, elapsed_ / fadeDuration));
  } else if (destroyAtEnd) {
    Destroy(gameObject);
  }
}

void MaterialColourFade::Start() {
  renderer_ = GetComponent<Renderer>();
  // This must be read before the first fade, as OnSpawned puts it back for each later one.
  startColour_ = renderer_->material()->GetColor(propertyName);
}

void MaterialColourFade::OnSpawned() {
  if (!renderer_) return;  // it begins only now
  renderer_->material()->SetColor(propertyName, startColour_);
  elapsed_ = 0;
  waiting_ = true;
  done_ = false;
}

void MaterialColourFade::Update() {
  if (done_) return;
  if (delay > 0 && waiting_) {
    elapsed_ += Time::deltaTime;
    if (elapsed_ <= delay) return;
    waiting_ = false;
    elapsed_ = 0;
  }
  elapsed_ += Time::deltaTime;
  // The last step uses exactly 1, however long the frame was, so the target is met; a duration of
  // 0 ends at the first step.
  done_ = elapsed_ >= duration;
  const float part = done_ ? 1 : TweenUtility::EaseOutCubic(elapsed_, 0, 1, duration);
  renderer_->material()->SetColor(propertyName, Color::Lerp(startColour_, targetColour, part));
}

void DelayedColourFade::Start() {
  renderer_ = GetComponent<Renderer>();
  if (!renderer_->material()->HasProperty(propertyName)) return Destroy(this);
  startColour_ = renderer_->material()->GetColor(propertyName);
}

void DelayedColourFade::OnEnable() {
  elapsed_ = 0;
  done_ = false;
  // Until Start has found the renderer there is no recorded colour to put back.
  if (renderer_) renderer_->material()->SetColor(propertyName, startColour_);
}

void DelayedColourFade::Update() {
  if (done_) return;
  elapsed_ += Time::deltaTime;
  if (elapsed_ <= delay) return;
  done_ = elapsed_ >= delay + duration;
  // The counter still includes the delay: with a delay of 1, a duration of 2 and 2 s gone by, the
  // part is (2 - 1) / 2 = 0.5.
  const float part = done_ ? 1 : (elapsed_ - delay) / duration;
  renderer_->material()->SetColor(propertyName, Color::Lerp(startColour_, endColour, part));
}

// ---- Lines -------------------------------------------------------------------------------------

/// Lines may be added at any time.
void GradientLineFade::Record() {
  const std::size_t count = shareFirst ? std::min<std::size_t>(lines.size(), 1) : lines.size();
  while (recorded_.size() < count) {
    const Ref<LineRenderer>& line = lines[recorded_.size()];
    // An empty line gets an entry as well, which keeps the indices of both lists equal.
    recorded_.emplace_back();
    if (line)
      recorded_.back() = {SharedHelpers::BlendGradients(line->colorGradient, targetGradient, 0),
                          SharedHelpers::BlendGradients(line->colorGradient, targetGradient, 1),
                          line->material()->GetColor(colourProperty)};
  }
}

void GradientLineFade::Begin(bool towardTarget) {
  towardTarget_ = towardTarget;
  running_ = true;
  elapsed_ = 0;
}

void GradientLineFade::Update() {
  if (Time::timeScale == 0 || !running_) return;
  // Lines added since the last frame need their entries before the loop below looks them up.
  Record();
  elapsed_ += Time::deltaTime;
  running_ = elapsed_ <= duration;
  // The way back is the same mix in reverse: with a duration of 2 and 0.5 s gone by, away is 0.25
  // towards the target and 0.75 on the way back.
  const float part = running_ ? elapsed_ / duration : 1, away = towardTarget_ ? part : 1 - part;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    if (!lines[i]) continue;
    const Recorded& recorded = recorded_[shareFirst ? 0 : i];
    Gradient& shown = lines[i]->colorGradient;
    shown = recorded.own;
    for (std::size_t key = 0; key < shown.colorKeys.size(); ++key) {
      Color& color = shown.colorKeys[key].color;
      color = Color::Lerp(color, recorded.target.colorKeys[key].color, away);
      // Alpha keys are found by the index of the colour keys, so each colour key needs one.
      shown.alphaKeys[key].alpha = color.a;
    }
    lines[i]->material()->SetColor(colourProperty,
                                   Color::Lerp(recorded.colour, targetColour, away));
  }
}

}  // namespace halvorn
