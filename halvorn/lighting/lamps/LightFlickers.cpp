/*
 * Drives lights in four ways: by a wave, by switching on and off, by a gradient and curve over a
 * fixed time, and by a gradient in rounds of random length. The switching one runs as a coroutine
 * between OnEnable and OnDisable; the others compute their light anew in Update.
 */
#include "halvorn/lighting/lamps/LightFlickers.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(LightFlicker, FIELDS(minIntensity, maxIntensity, flickerSpeed), NEEDS(Light))
DESCRIBE(LightGradientAnimator,
         FIELDS(duration, elapsedTime, playing, colourGradient, intensityCurve, loop,
                destroyWhenDone),
         CALLS(Restart), NEEDS(Light))
DESCRIBE(LightGradientFlicker,
         FIELDS(gradient, renderer, light, minCycle, maxCycle, intensityScale))
AT_START(NeedsOneOf("LightGradientFlicker", {"light", "renderer"}));
namespace failing {
// Two classes here are called LightFlicker, so this one needs a name of its own in data.
DESCRIBE_AS("FailingLight", LightFlicker, FIELDS(flickerInterval), NEEDS(Light))
}

void LightFlicker::Update() {
  if (!flickerLight_) return;
  const float wave = std::cos(Time::time * flickerSpeed);
  // Without its sign the wave runs from 0 to 1: with 2 and 5, the light has 5 where the cosine is
  // 1 or -1, and 2 where it is 0.
  flickerLight_->intensity = minIntensity + std::abs(wave * (maxIntensity - minIntensity));
}

void failing::LightFlicker::OnEnable() {
  flickerTimer_ = flickerInterval;
  flickering_ = StartCoroutine(FlickerRoutine());
}

Routine failing::LightFlicker::FlickerRoutine() {
  const auto light = GetComponent<Light>();
  while (light) {
    light->SetEnabled(!light->enabled());
    // The wait comes before the test, so even an interval of 0 lets a frame pass; otherwise the
    // outer loop would never yield.
    do {
      flickerTimer_ -= Time::deltaTime;
      co_await NextFrame();
    } while (flickerTimer_ > 0);
    flickerTimer_ = flickerInterval;
  }
}

// ---- Colours that go by a plan -----------------------------------------------------------------

void LightGradientAnimator::Awake() {
  light_ = GetComponent<Light>();
  startColour_ = light_->color;
  startIntensity_ = light_->intensity;
  // Playing changes both public fields, so their first values are kept for each later spawn.
  startTime_ = elapsedTime;
  playsAtStart_ = playing;
}

void LightGradientAnimator::OnSpawned() {
  if (!light_) return;  // it hasn't been active yet
  elapsedTime = startTime_;
  playing = playsAtStart_;
  Show();
}

void LightGradientAnimator::Restart() {
  elapsedTime = 0;
  playing = true;
  Show();
}

void LightGradientAnimator::Show() {
  // A duration of 0 shows the end of the gradient and the curve.
  const float part = duration > 0 ? elapsedTime / duration : 1;
  light_->color = startColour_ * colourGradient.Evaluate(part);
  light_->intensity = startIntensity_ * intensityCurve.Evaluate(part);
}

void LightGradientAnimator::Update() {
  if (!playing) return;
  elapsedTime += Time::deltaTime;
  if (elapsedTime > duration) {
    if (destroyWhenDone) return Destroy(gameObject);
    playing = loop;
    // Without a loop it rests at exactly the duration, and Show sets that end state once more.
    elapsedTime = loop ? 0 : duration;
  }
  Show();
}

// ---- Colours that come as they like ------------------------------------------------------------

static float NewCycle(const LightGradientFlicker& of) {
  return Looks::Chance().Range(of.minCycle, of.maxCycle);
}

void LightGradientFlicker::Start() {
  if (renderer && renderer->sharedMaterial())
    block_.SetColor("color", renderer->sharedMaterial()->color());
  cycleLength_ = NewCycle(*this);
}

void LightGradientFlicker::Update() {
  elapsed_ += Time::deltaTime;
  if (elapsed_ > cycleLength_) {
    elapsed_ = 0;
    cycleLength_ = NewCycle(*this);
  }
  const auto alerts = LevelAlertManager::Instance();
  const bool isAlert = GameSettings::Level().effectSwitch && alerts && alerts->HasAlertTime() &&
                       LevelAlertManager::AlarmVisualsEnabled();
  // Both gradients are read at the same point of the round, so an alert changes the colours
  // without starting a new round.
  const Color colour = (isAlert ? alerts->alertGradient : gradient)
                           .Evaluate(cycleLength_ > 0 ? elapsed_ / cycleLength_ : 0);
  if (renderer) {
    block_.SetColor("color", colour);
    renderer->SetPropertyBlock(block_);
  }
  if (!light) return;
  light->color = colour;
  light->intensity = colour.a * intensityScale;
}

}  // namespace halvorn
