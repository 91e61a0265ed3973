/*
 * Ramps the colour filter of a post-processing profile towards a tint, and drives a speed blur by
 * how fast the player or a chosen Transform moves. Awake fetches both effects, and the rest writes
 * straight into them, so it has to run first. Each ramp is a coroutine that takes the next number
 * of a counter and gives up once a later ramp has taken another. While speed feedback is on,
 * Update steers the same intensity that the speed ramp sets going.
 */
#include "halvorn/lighting/screen/ScreenFeedback.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/lighting/screen/SpeedBlur.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(SpeedBlur, FIELDS(intensity, clearRadius, reach, lines, color))
DESCRIBE(ScreenFeedback,
         FIELDS(feedbackVolume, followTarget, emissionParticles, rampDuration, tintA, tintB,
                maxSpeedIntensity),
         CALLS(PlayColourPulse, PlayColourPulseB, PlayColourFade, StartSpeedFeedback,
               StopSpeedFeedback))

constexpr float kFullSpeed = 45;     ///< metres per second
constexpr float kParticleRate = 50;  ///< per second

void ScreenFeedback::Awake() {
  SingletonBehaviour::Awake();
  const Ref<PostProcessProfile> profile = feedbackVolume->profile();
  colorGradingSettings_ = profile->GetSetting<ColorGrading>();
  speedEffect_ = profile->GetSetting<SpeedBlur>();
  Ready.Raise();
}

// ---- Tints -------------------------------------------------------------------------------------

void ScreenFeedback::PlayCoolPulse() { StartCoroutine(RampTint(tintA, true)); }
void ScreenFeedback::PlayHotPulse() { StartCoroutine(RampTint(tintB, true)); }
void ScreenFeedback::EndPulse() { StartCoroutine(RampTint(Color::White, false)); }

void ScreenFeedback::HoldTint(const Object& by, bool hot) {
  // Dropping an older entry first keeps one entry for each holder, and a repeated call moves to
  // the end, where it decides the colour.
  ForgetTint(by);
  tints_.push_back({&by, hot});
  hot ? PlayHotPulse() : PlayCoolPulse();
}

void ScreenFeedback::EndTint(const Object& by) {
  ForgetTint(by);
  // If A holds cool and B then holds hot, ending B ramps back to cool, while ending A keeps hot as
  // the target.
  if (tints_.empty())
    EndPulse();
  else
    tints_.back().hot ? PlayHotPulse() : PlayCoolPulse();
}

void ScreenFeedback::ForgetTint(const Object& by) {
  // Entries whose Ref is empty go too, so none of them can come up as the latest tint.
  std::erase_if(tints_, [&](const HeldTint& it) { return !it.by || it.by == &by; });
}

Routine ScreenFeedback::RampTint(Color target, bool overrideAtStart) {
  const int ramp = ++latestTint_;
  ColorParameter& filter = colorGradingSettings_->colorFilter;
  // Starting from the colour of the moment lets a ramp take over from a half-finished one without
  // a jump.
  const Color start = filter.value;
  if (overrideAtStart) filter.overrideState = true;
  for (float elapsed = 0; elapsed < rampDuration;) {
    elapsed += Time::deltaTime;
    filter.value = start + (target - start) * Mathf::Clamp01(elapsed / rampDuration);
    co_await EndOfFrame();
    if (ramp != latestTint_) co_return;  // it might outlast the next one
  }
  // With a rampDuration of 0 the loop is skipped, and this line alone sets the tint.
  filter.Override(target);
}

// ---- Speed -------------------------------------------------------------------------------------

void ScreenFeedback::StartSpeedFeedback() { SwitchSpeedFeedback(true); }
void ScreenFeedback::StopSpeedFeedback() { SwitchSpeedFeedback(false); }

void ScreenFeedback::SwitchSpeedFeedback(bool on) {
  speedFeedbackActive = on;
  if (emissionParticles)
    SceneObjectUtility::SetEmissionRate(emissionParticles, on ? kParticleRate : 0);
  StartCoroutine(RampSpeed(on ? 0.35f : 0));
}

Routine ScreenFeedback::RampSpeed(float target) {
  const int ramp = ++latestSpeed_;
  float& intensity = speedEffect_->intensity.value;
  const float start = intensity;
  for (float elapsed = 0; elapsed < rampDuration;) {
    elapsed += Time::deltaTime;
    intensity = Mathf::Lerp(start, target, elapsed / rampDuration);
    co_await EndOfFrame();
    if (ramp != latestSpeed_) co_return;
  }
  intensity = target;
}

void ScreenFeedback::Update() {
  if (!speedFeedbackActive) return;
  const auto player = PlayerCharacter::Instance();
  if (player->hub->Paused.Get()) return;
  // He walks in steps of physics: between them, frames that are short would see him stand.
  const Vector3 position =
      followTarget ? followTarget->Position() : player->motor->SmoothPosition();
  const float speed = Vector3::Distance(lastPosition_, position) / Time::deltaTime;
  lastPosition_ = position;
  // At 22.5 metres per second the share is a half, so the target is 0.4 * 0.5 = 0.2.
  const float target = maxSpeedIntensity * Mathf::Clamp01(speed / kFullSpeed);
  constexpr float kWay = 0.043f;  // a sixtieth of a second brings it so much nearer
  // Makes the approach independent of the frame rate: a frame of a thirtieth of a second gives 1 -
  // 0.957^2, about 0.084, as much as two of a sixtieth.
  const float way = 1 - std::pow(1 - kWay, Time::deltaTime * 60);
  const float next = Mathf::Lerp(speedEffect_->intensity.value, target, way);
  // The next frame starts from this value, so a NaN let in once, as from 0 / 0 in the speed, would
  // stay for good.
  speedEffect_->intensity.value = std::isfinite(next) ? next : 0;
}

}  // namespace halvorn
