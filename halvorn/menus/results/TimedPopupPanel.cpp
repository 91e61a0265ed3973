/*
 * Takes one result line through its steps: dimmed, fading in, counting, a short pause, then the
 * call for the next line. BeginReveal starts this, Update leads it on by two flags, and the
 * owner's Next is called either at the start or after the pause. The setters fill in the value
 * beforehand; isCounting_ tells whether it is a number that may be written over.
 */
#include "halvorn/menus/results/TimedPopupPanel.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/results/TextStyleSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(TimedPopupPanel, FIELDS(group, titleText, valueText, disc, notifyAtOnce, showSign),
         CALLS(Dim, Hide, Show, BeginReveal, SkipFade, ResetFade, ApplyStyleAToTexts,
               ApplyStyleBToTexts))

constexpr std::string_view kWaiting = "...";
constexpr float kDimmed = 0.3f;
// Seconds.
constexpr float kFadeTime = 0.8f, kCountTime = 1.15f, kPause = 0.15f, kTickTime = 0.01f;

// ---- What it shows -----------------------------------------------------------------------------

void TimedPopupPanel::SetTitle(std::string title) { titleText->text = std::move(title); }

// From 0 the panel shows dots until it counts; another start is shown as a number straight away.
void TimedPopupPanel::SetCount(int target, int start) {
  target_ = target;
  isCounting_ = true;
  if (start == 0) return ResetCount();
  shown_ = start;
  UpdateValueTextPlain();
}

void TimedPopupPanel::SetCountNow(int value) {
  target_ = value;
  shown_ = value;
  UpdateValueTextPlain();
}

// With isCounting_ off, ResetCount and the counting leave the text alone, so the time stays as
// written.
void TimedPopupPanel::SetTime(float seconds) {
  valueText->text = TextFormat::FormatMinutesSeconds(seconds);
  isCounting_ = false;
}

void TimedPopupPanel::SetTitleAndCount(std::string title, int target) {
  SetTitle(std::move(title));
  SetCount(target, 0);
}

void TimedPopupPanel::ShowModifier(const RunModifier& modifier) {
  SetTitleAndCount(modifier.title, modifier.EarnedReward());
  modifier.IsAchieved() ? ApplyStyleAToTexts() : ApplyStyleBToTexts();
  if (disc) disc->lineWidth = modifier.IsAchieved() ? 0 : 4;
}

void TimedPopupPanel::ShowRecord(const RunModifier& modifier) {
  SetTitle(modifier.title);
  group->SetAlpha(1);
  // Set before SetCountNow, which writes only while isCounting_ is true: a reward of 0 leaves the
  // text empty.
  isCounting_ = modifier.reward > 0;
  if (!isCounting_) valueText->text = "";
  SetCountNow(static_cast<int>(modifier.reward));
  ApplyStyleAToTexts();
}

void TimedPopupPanel::ResetCount() {
  if (isCounting_) valueText->text = kWaiting;
  shown_ = 0;
}

void TimedPopupPanel::ApplyStyleAToTexts() {
  for (const Ref<Label>& text : GetComponentsInChildren<Label>(true))
    TextStyleHelper::ShowAsReached(*text);
}
void TimedPopupPanel::ApplyStyleBToTexts() {
  for (const Ref<Label>& text : GetComponentsInChildren<Label>(true))
    TextStyleHelper::ShowAsMissed(*text);
}

// ---- Coming up ---------------------------------------------------------------------------------

void TimedPopupPanel::ResetFade() {
  isFadingIn_ = isNotifyPending_ = false;
  elapsed_ = notifyTime_ = 0;
}

void TimedPopupPanel::Dim() {
  group->SetAlpha(kDimmed);
  isHidden_ = false;
  ResetCount();
  ResetFade();
}

// Lasts until Dim: meanwhile Show does nothing, and BeginReveal passes straight on to the owner.
void TimedPopupPanel::Hide() {
  isHidden_ = true;
  group->SetAlpha(0);
  ResetFade();
}

void TimedPopupPanel::Show() {
  if (isHidden_) return;
  group->SetAlpha(1);
  if (isCounting_) {
    shown_ = target_;
    UpdateValueText(false);
  }
  ResetFade();
}

void TimedPopupPanel::BeginReveal() {
  isFadingIn_ = !isHidden_ && gameObject->activeInHierarchy();
  // From 0 to 23 this is 23 / 1.15 = 20 a second; a large count takes as long as a small one.
  rate_ = (static_cast<float>(target_) - shown_) / kCountTime;
  // A hidden or inactive panel would never come to its end and would hold up those after it, so it
  // asks for the next one here.
  if ((!isFadingIn_ || notifyAtOnce) && owner) owner->Next();
}

void TimedPopupPanel::SkipFade() {
  isFadingIn_ = false;
  isNotifyPending_ = true;
  // This is game time, unlike the fade and the count, so the pause lasts longer while time is
  // slowed.
  notifyTime_ = Time::time + kPause;
}

void TimedPopupPanel::Update() {
  if (Time::timeScale == 0) return;  // nobody sees it count below a page
  // Halfway, at 0.4 seconds, the alpha is 0.3 + 0.7 / 2 = 0.65.
  if (isFadingIn_ && elapsed_ < kFadeTime) {
    elapsed_ += Time::unscaledDeltaTime;
    const float part = Mathf::Clamp01(elapsed_ / kFadeTime);
    return group->SetAlpha(Mathf::Lerp(kDimmed, 1, TweenUtility::Ease01(part, Easing::InOutCubic)));
  }
  if (isFadingIn_) return Count();
  if (!isNotifyPending_ || Time::time <= notifyTime_) return;
  // Clears the pending flag before the owner is asked, so that it is asked once; with
  // notifyAtOnce, BeginReveal has done so already.
  ResetFade();
  if (!notifyAtOnce && owner) owner->Next();
}

void TimedPopupPanel::Count() {
  const auto target = static_cast<float>(target_);
  // A time, or a number already at its target, has nothing to count and goes on to the pause.
  if (!titleText || !isCounting_ || shown_ >= target) {
    UpdateValueText(false);
    return SkipFade();
  }
  shown_ += Time::unscaledDeltaTime * rate_;
  const bool isFinished = shown_ >= target;
  if (isFinished) {
    // The last step may go past the target, and the text cuts off fractions, so the exact number
    // is put in.
    shown_ = target;
    SkipFade();
  }
  UpdateValueText(isFinished);
}

void TimedPopupPanel::UpdateValueText(bool isFinished) {
  if (!isCounting_) return;
  const int value = static_cast<int>(shown_);
  valueText->text = Text(showSign ? "+" : "", TextFormat::FormatNonZero(value));
  if (isFinished) return SoundEventManager::PostEvent("Count_End");
  if (Time::unscaledTime <= nextTickTime_) return;
  nextTickTime_ = Time::unscaledTime + kTickTime;
  SoundEventManager::PostEvent("Count_Tick");
}

void TimedPopupPanel::UpdateValueTextPlain() {
  if (isCounting_) valueText->text = TextFormat::FormatNonZero(static_cast<int>(shown_));
}

}  // namespace halvorn
