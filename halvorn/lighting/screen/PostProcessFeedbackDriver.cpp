/*
 * Runs a transition on one clock, which BeginTransition sets to zero and Update carries through
 * fading in, holding and fading out. Each phase becomes an amount from 0 to 1, which ApplyAmount
 * turns into saturation, exposure and parted colours, or OnGUI into a plain white sheet where the
 * camera has no effects. The midpoint callback runs once the hold is over, the end callback after
 * everything is put back. The static flag tells LowHealthScreenEffect to leave the colours alone
 * meanwhile.
 */
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/lighting/screen/LowHealthScreenEffect.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(PostProcessFeedbackDriver,
         FIELDS(fadeInDuration, holdDuration, fadeOutDuration, easingType, plainWhite),
         CALLS(ClearCallbacks))

void PostProcessFeedbackDriver::Start() {
  ScreenFeedback::Ready.AddListener(Bind<&PostProcessFeedbackDriver::RefreshSettings>(this),
                                    {.alwaysActive = true});
  // Covers a ScreenFeedback that was ready before the listener was added.
  RefreshSettings();
}

void PostProcessFeedbackDriver::OnDestroy() {
  // The flag is static and would outlive the driver; one that isn't the current instance leaves it
  // alone.
  if (Instance().Get() == this) isTransitioning_ = false;
  SingletonBehaviour::OnDestroy();
}

Ref<PostProcessVolume> PostProcessFeedbackDriver::FeedbackVolume() {
  const auto feedback = ScreenFeedback::Instance();
  return feedback ? feedback->feedbackVolume : nullptr;
}

bool PostProcessFeedbackDriver::HasEffects() {
  const auto eye = Camera::main();
  const auto effects = eye ? eye->GetComponent<PostProcessLayer>() : nullptr;
  return effects && effects->isActiveAndEnabled();
}

void PostProcessFeedbackDriver::RefreshSettings() {
  const Ref<PostProcessVolume> volume = FeedbackVolume();
  const Ref<PostProcessProfile> profile = volume ? volume->profile() : nullptr;
  colorGradingSettings_ = profile ? profile->GetSetting<ColorGrading>() : nullptr;
  chromaticAberrationSettings_ = profile ? profile->GetSetting<ChromaticAberration>() : nullptr;
  // A new profile takes on the present amount at once.
  if (IsTransitioning()) ApplyAmount(amount_);
}

void PostProcessFeedbackDriver::BeginTransition(Delegate<void()> callback, bool runAtMidpoint) {
  isTransitioning_ = true;
  // Must come before the clock is reset, since Blur reads it: with the default durations the first
  // blur takes 1 second, one after a full transition at least 2.5.
  Blur(kBlurred);
  transitionClock_ = 0;
  // The new callback fills only one of the two, so an old one could otherwise still run from the
  // other.
  ClearCallbacks();
  (runAtMidpoint ? midpointCallback_ : endCallback_) = callback;
  SetPlayerSafe(true);
}

void PostProcessFeedbackDriver::ClearCallbacks() { midpointCallback_ = endCallback_ = {}; }

void PostProcessFeedbackDriver::Update() {
  if (!IsTransitioning()) return;
  const auto captions = OverlayCaptionPanel::Instance();
  // The clock stands still while a caption is up, but only during the fade in; once the hold
  // begins captions no longer delay it.
  if (transitionClock_ < fadeInDuration && captions && captions->IsOverlayActive())
    return ApplyAmount(amount_);  // what pain does to the colours goes on
  transitionClock_ += Time::deltaTime;

  const auto ease = TweenUtility::GetEasingFunction(easingType);
  // With the defaults, a clock of 1.2 gives 0.2 and -0.3, which is the hold; a clock of 2 gives 1
  // and 0.5, halfway through the fade out.
  const float sinceHold = transitionClock_ - fadeInDuration, sinceTurn = sinceHold - holdDuration;
  if (sinceHold < 0) return ApplyAmount(ease(transitionClock_, 0, 1, fadeInDuration));
  if (sinceTurn < 0) return ApplyAmount(1);
  // Taken out first: it may begin the next transition.
  if (const auto callback = std::exchange(midpointCallback_, {})) {
    callback();
    // A clock of zero means the callback began another transition. sinceTurn still belongs to the
    // old one and could end the new one here.
    if (transitionClock_ == 0) return;
  }
  if (sinceTurn < fadeOutDuration) return ApplyAmount(ease(sinceTurn, 1, -1, fadeOutDuration));

  isTransitioning_ = false;
  Blur(kSharp);
  ApplyAmount(0);
  SetPlayerSafe(false);
  // Comes last, so that a transition begun by the callback isn't undone by the lines above.
  if (const auto callback = std::exchange(endCallback_, {})) callback();
}

void PostProcessFeedbackDriver::ApplyAmount(float amount) {
  amount_ = amount;
  if (colorGradingSettings_) {
    const auto pain = LowHealthScreenEffect::Instance();
    // At 0 this is just what low health has left, so handing the colours over makes no jump. With
    // pain at -65, an amount of 0.5 gives -82.5.
    colorGradingSettings_->saturation.value =
        Mathf::Lerp(pain ? pain->Saturation() : 0, -100, amount);
    colorGradingSettings_->postExposure.value =
        Mathf::Lerp(pain ? pain->Exposure() : 0, 20, amount);
  }
  if (chromaticAberrationSettings_) chromaticAberrationSettings_->intensity.value = amount;
}

void PostProcessFeedbackDriver::OnGUI() {
  if (!IsTransitioning() || HasEffects()) return;
  GUI::isBehind = true;
  GUI::color = plainWhite.WithAlpha(amount_);
  GUI::DrawTexture(Rect(0, 0, Screen::width(), Screen::height()), Texture2D::White());
  // Colour and depth are shared by all GUI drawing, so both are put back.
  GUI::color = Color::White;
  GUI::isBehind = false;
}

/// In the time that the last transition took; the first one fades in no faster than its white.
void PostProcessFeedbackDriver::Blur(float focalLength) const {
  if (const Ref<PostProcessVolume> volume = FeedbackVolume())
    TweenUtility::FadeBlur(volume, std::max(transitionClock_, fadeInDuration), focalLength);
}

void PostProcessFeedbackDriver::SetPlayerSafe(bool safe) {
  if (const auto alerts = LevelAlertManager::Instance()) alerts->playerSafe = safe;
}

}  // namespace halvorn
