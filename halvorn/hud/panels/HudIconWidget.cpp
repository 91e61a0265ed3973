/*
 * Runs one row of the HUD that shows a name, a value, a remaining time or a countdown. Each way of
 * showing goes through Appear, which calls off a pending Hide or Dismiss; those two only set
 * flags, and Update does the fading. isPlain_ parts rows with just a name from those that count,
 * and newsLeft_ says how long a name is still news. Whoever lays out the list calls Stand
 * repeatedly to move and resize the row.
 */
#include "halvorn/hud/panels/HudIconWidget.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/objects/ColorUtil.h"

namespace halvorn {

DESCRIBE(HudIconWidget, FIELDS(images, fillImage, group, titleText, valueText, threshold),
         CALLS(Hide, Dismiss, ClearFills), MUST_HAVE(group))

void HudIconWidget::Awake() { whole_ = GetComponent<CanvasGroup>(); }

void HudIconWidget::Start() {
  if (const auto hud = HudManager::Instance()) SetShadowColour(hud->palette.shadow);
}

// A row that was dismissed may already be switched off as a whole, so its object is woken as well
// as the group inside it.
void HudIconWidget::Appear() {
  isHidden_ = false;
  if (std::exchange(dismissed, false)) {
    gameObject->SetActive(true);
    if (whole_) whole_->SetAlpha(1);
  }
  group->gameObject->SetActive(true);
  group->SetAlpha(1);
}

/// What goes does so within a moment.
void HudIconWidget::Update() {
  if (isHidden_) Leave(group);
  if (dismissed) Leave(whole_);
}

void HudIconWidget::Leave(Ref<CanvasGroup> part) const {
  constexpr float kTime = 0.2f;  // seconds
  // In unscaled time, so it also fades while the game is paused. Without a group there is nothing
  // to fade, and the whole object goes at once.
  const float left = part ? part->Alpha() - Time::unscaledDeltaTime / kTime : 0;
  if (part) part->SetAlpha(std::max(left, 0.f));
  if (left <= 0) (part ? part->gameObject : gameObject)->SetActive(false);
}

void HudIconWidget::ShowName(const std::string& name) {
  Appear();
  isPlain_ = true;
  newsLeft_ = kNewsTime;
  titleText->text = name;
  valueText->text.clear();
  // A SetValue(0) that follows is then below the threshold and leaves the name standing; the
  // initial -1 lets a first 0 through.
  lastValue_ = 0;
  ClearFills();
}

bool HudIconWidget::TellsTheSame(const HudIconWidget& other) const {
  return isPlain_ && other.isPlain_ && titleText->text == other.titleText->text &&
         images.at(0)->sprite == other.images.at(0)->sprite;
}

void HudIconWidget::ShowNumber(int number) {
  if (!isPlain_) return;
  if (std::exchange(number_, number) != number) newsLeft_ = kNewsTime;
  valueText->text = number > 1 ? Text(number) : "";
}

void HudIconWidget::Interrupt() {
  constexpr float kMoment = 2;  // seconds
  // Half a second left becomes 2, and 3 stay 3. A row whose time has run out doesn't become new
  // again.
  if (newsLeft_ > 0) newsLeft_ = std::max(newsLeft_, kMoment);
}

float HudIconWidget::SignWidth() const {
  constexpr float kBeside = 30;
  const float height = RectTransform::Of(*this)->Height();
  return valueText->text.empty() ? height : height + kBeside + valueText->PreferredSize().x;
}

void HudIconWidget::Stand(Vector2 place, bool isNamed) {
  RectTransform& plate = *RectTransform::Of(*this);
  // Taken on the first call, before the row is narrowed; later the plate no longer tells its full
  // width.
  if (wholeWidth_ == 0) {
    wholeWidth_ = plate.Width();
    titleAlpha_ = titleText->color.a;
  }
  constexpr float kPace = 16;              // a second, of what is left of the way
  constexpr float kNear = 24, kFade = 10;  // canvas units; a second
  const bool isHere = Vector2::Distance(plate.AnchoredPosition(), place) < kNear;
  if (whole_ && !dismissed && isPlaced_) {
    whole_->FadeTowards(isHere ? 1 : 0, kFade * Time::unscaledDeltaTime);
    // Too far to slide: it stays where it is until it has faded out, then jumps below with a part
    // of 1, and the next calls fade it in.
    if (!isHere && whole_->Alpha() > 0) return;
  }
  const bool comes = !std::exchange(isPlaced_, true) || !isHere;
  // The exponential makes the pace independent of the frame rate; at 60 frames a second it covers
  // about 23 percent of the remaining way each time.
  const float part = comes ? 1 : 1 - std::exp(-kPace * Time::unscaledDeltaTime);
  isNamed_ = isNamed;
  const float sign = SignWidth();
  const float width = Mathf::Lerp(plate.Width(), isNamed ? wholeWidth_ : sign, part);
  plate.SetSize(Axis::Horizontal, width);
  plate.SetAnchoredPosition(Vector2::Lerp(plate.AnchoredPosition(), place, part));
  // Its name is there once it has the room.
  constexpr float kShown = 0.8f;  // of the way
  const float whole = Mathf::InverseLerp(sign, wholeWidth_, width);
  // At nine tenths of the way from sign to full width, the title has half of its own alpha.
  titleText->color.a = titleAlpha_ * Mathf::InverseLerp(kShown, 1, whole);
}

void HudIconWidget::SetValue(float value) {
  // Compared with the last value shown, not the last one given, so small steps add up: after 0.5,
  // 0.506 is skipped and 0.512 is shown.
  if (!group || std::abs(value - lastValue_) < threshold) return;
  lastValue_ = value;
  isPlain_ = false;
  if (value != 0) Appear();
  const float part = Mathf::Clamp01(value);
  titleText->text = Localizer::Translate("Comes back", kHudTexts);
  valueText->text = Text(TextFormat::PercentDone(part), " %");
  fillImage->SetFillAmount(part);
}

void HudIconWidget::Show(float seconds, float fill) {
  Appear();
  isPlain_ = false;
  valueText->text = TextFormat::FormatSecondsLeft(seconds);
  fillImage->SetFillAmount(fill);
}

void HudIconWidget::ShowCountdown(float seconds) {
  Appear();
  isPlain_ = false;
  if (!std::exchange(isCountdownShown_, true))
    SetShadowColour(HudManager::Instance()->palette.countdownShadow);
  const int whole = static_cast<int>(seconds);
  // The text is written only when the whole second changes; 4.7 and 4.2 both read as 4.
  if (std::exchange(lastSeconds_, whole) == whole) return;
  titleText->text = Localizer::Translate("Alarm", kHudTexts);
  valueText->text = Text(whole, " s");
}

void HudIconWidget::HideCountdown() {
  // Does nothing unless a countdown is up, so calling it can't hide a name or value shown by other
  // means.
  if (!std::exchange(isCountdownShown_, false)) return;
  lastSeconds_ = 0;
  SetShadowColour(HudManager::Instance()->palette.shadow);
  Hide();
}

void HudIconWidget::Hide() { isHidden_ = true; }
void HudIconWidget::Dismiss() { dismissed = true; }

void HudIconWidget::SetTextures(Ref<Sprite> sprite) {
  for (Image& image : Alive(images)) image.sprite = sprite;
}

void HudIconWidget::SetShadowColour(Color colour) {
  ColorUtil::SetColorOnAll(colour, GetComponentsInChildren<Shadow>());
}

void HudIconWidget::ClearFills() { fillImage->SetFillAmount(0); }

}  // namespace halvorn
