/*
 * Decides in each Update whether the watched player is low, and drives the heartbeat sound, the
 * glowing edges and a slower grade of the colours from that. A grade starts only when the answer
 * changes; its coroutine then moves saturation_ and the contrast over several frames. LateUpdate
 * writes saturation and exposure to the profile, except during a transition, when
 * PostProcessFeedbackDriver blends from Saturation() and Exposure() itself.
 */
#include "halvorn/lighting/screen/LowHealthScreenEffect.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/lighting/screen/CustomPostEffects.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(LowHealthScreenEffect,
         FIELDS(lowHealthThreshold, gradeDuration, watchedHealth, gradingVolume))

static constexpr float kFelt = 5;     ///< seconds after a hit
static constexpr float kFade = 0.4f;  ///< seconds in which the beating edges come and go

void LowHealthScreenEffect::Awake() {
  SingletonBehaviour::Awake();
  const auto profile = gradingVolume ? gradingVolume->profile() : nullptr;
  if (!profile) return;
  colorGradingSettings_ = profile->GetSetting<ColorGrading>();
  lowHealthEffect_ = profile->GetSetting<CustomPostEffect05>();
  if (!colorGradingSettings_) Log::Info(Text("No colours to grade in ", profile->Name()));
  if (!lowHealthEffect_)
    return Log::Error(Text("Nothing shows low health in ", profile->Name()), this);
  // Off and at zero, so that nothing shows until Update finds the player low.
  lowHealthEffect_->active = false;
  lowHealthEffect_->amount.Override(0);
}

// Both limits count: with a threshold of 0.5, health of 0.5 hit 3 seconds ago is low, but the same
// health hit 6 seconds ago is not.
bool LowHealthScreenEffect::IsLow() const {
  const auto player = PlayerCharacter::Instance();
  return player && player->runMode && watchedHealth &&
         watchedHealth->health <= lowHealthThreshold &&
         watchedHealth->lastHitTime >= Time::time - kFelt;
}

void LowHealthScreenEffect::Update() {
  if (!lowHealthEffect_) return;
  // At zero health the edges stay but the heart is silent.
  const bool isLow = IsLow(), beats = isLow && watchedHealth->health > 0;
  if (std::exchange(heartBeats_, beats) != beats)
    SoundEventManager::PostEvent(beats ? "Heart_Beats" : "Heart_Rests", gameObject);
  // A frame of 0.1 seconds moves the amount by 0.25. It starts from the amount shown now, so a
  // fade that turns back halfway doesn't jump.
  const float shown = lowHealthEffect_->amount.value, step = Time::deltaTime / kFade;
  lowHealthEffect_->amount.Override(Mathf::MoveTowards(shown, isLow ? 1.f : 0.f, step));
  // Stays on after the danger is over until the amount has reached 0, or the edges would vanish at
  // once.
  lowHealthEffect_->active = isLow || lowHealthEffect_->amount > 0;
  if (std::exchange(wasLow_, isLow) == isLow) return;
  if (!isLow) return Grade(0, 0);
  const bool isDead = watchedHealth->health <= 0;
  lowHealthEffect_->closing.Override(isDead ? 0.5f : 0.1f);
  lowHealthEffect_->ember.Override(isDead ? 1 : 0.2f);
  isDead ? Grade(-100, 50) : Grade(-65, 20);
}

void LowHealthScreenEffect::Grade(float saturation, float contrast) {
  // Two routines at a time would pull the same values towards different ends.
  StopCoroutine(grading_);
  if (colorGradingSettings_) grading_ = StartCoroutine(GradeRoutine(saturation, contrast));
}

Routine LowHealthScreenEffect::GradeRoutine(float saturation, float contrast) {
  float& contrastNow = colorGradingSettings_->contrast.value;
  // Starts from where an interrupted grade left off.
  const float fromSaturation = saturation_, fromContrast = contrastNow;
  for (float elapsed = 0; elapsed < gradeDuration;) {
    elapsed += Time::deltaTime;
    saturation_ = Mathf::Lerp(fromSaturation, saturation, elapsed / gradeDuration);
    contrastNow = Mathf::Lerp(fromContrast, contrast, elapsed / gradeDuration);
    co_await EndOfFrame();
  }
  // Lands on the exact ends, and at once if gradeDuration is 0.
  saturation_ = saturation;
  contrastNow = contrast;
}

/// Without its colours a bright hall would be as white as machines, and the more so under a tint
/// that makes it brighter: who burns sees one.
float LowHealthScreenEffect::Exposure() const {
  // Without grading settings saturation_ never leaves 0, so this return also keeps the next line
  // from a null reference.
  if (saturation_ == 0) return 0;
  const float tint = colorGradingSettings_->colorFilter.value.Grayscale();
  // At -65 a white tint gives -65 / 80, about -0.81 stops; a tint of brightness 2 takes off
  // another 0.65. Tints darker than 1 add nothing.
  return saturation_ / 80 + saturation_ / 100 * std::log2(std::max(tint, 1.0f));
}

void LowHealthScreenEffect::LateUpdate() {
  if (!colorGradingSettings_ || PostProcessFeedbackDriver::IsTransitioning()) return;
  colorGradingSettings_->saturation.value = Saturation();
  colorGradingSettings_->postExposure.value = Exposure();
}

}  // namespace halvorn
