#include "halvorn/hud/panels/HudIconWidget.h"

#include <cmath>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/objects/ColorUtil.h"

namespace halvorn {

DESCRIBE(HudIconWidget, FIELDS(images, fillImage, group, titleText, valueText, threshold),
         CALLS(Hide, Dismiss, ClearFills))

void HudIconWidget::Start() {
  const auto hud = HudManager::Instance();
  if (!hud) return;
  SetShadowColour(hud->palette.shadow);
  dismissed = false;
}

void HudIconWidget::Appear() {
  group->gameObject->SetActive(true);
  group->SetAlpha(1);
}

void HudIconWidget::ShowName(const std::string& name) {
  Appear();
  titleText->text = name;
  valueText->text.clear();
  lastValue_ = 0;
  ClearFills();
}

void HudIconWidget::SetValue(float value) {
  if (!group || std::abs(value - lastValue_) < threshold) return;
  lastValue_ = value;
  group->gameObject->SetActive(true);
  if (value != 0) group->SetAlpha(1);
  const float part = Mathf::Clamp01(value);
  titleText->text = Localizer::Translate("Progress", kHudTexts);
  valueText->text = Text(Mathf::CeilToInt(part * 100), " %");
  images.at(0)->SetFillAmount(part);
  dismissed = false;
}

void HudIconWidget::Show(float seconds, float fill) {
  Appear();
  valueText->text = Text(Mathf::CeilToInt(seconds), " s");
  fillImage->SetFillAmount(fill);
}

void HudIconWidget::ShowCountdown(float seconds) {
  Appear();
  if (!std::exchange(isCountdownShown_, true))
    SetShadowColour(HudManager::Instance()->palette.countdownShadow);
  const int whole = static_cast<int>(seconds);
  if (std::exchange(lastSeconds_, whole) == whole) return;
  titleText->text = Localizer::Translate("Alarm", kHudTexts);
  valueText->text = Text(whole, " s");
}

void HudIconWidget::HideCountdown() {
  if (!std::exchange(isCountdownShown_, false)) return;
  lastSeconds_ = 0;
  SetShadowColour(HudManager::Instance()->palette.shadow);
  titleText->text.clear();
  valueText->text.clear();
  Hide();
}

void HudIconWidget::Hide() {
  group->SetAlpha(0);
  group->gameObject->SetActive(false);
}

void HudIconWidget::Dismiss() {
  dismissed = true;
  gameObject->SetActive(false);
}

void HudIconWidget::SetTextures(Ref<Sprite> sprite) {
  for (Image& image : Alive(images)) image.sprite = sprite;
}

void HudIconWidget::SetShadowColour(Color colour) {
  ColorUtil::SetColorOnAll(colour, GetComponentsInChildren<Shadow>());
}

void HudIconWidget::ClearFills() {
  images.at(0)->SetFillAmount(0);
  images.at(2)->SetFillAmount(0);
}

}  // namespace halvorn
