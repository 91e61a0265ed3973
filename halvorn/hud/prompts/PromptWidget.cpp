#include "halvorn/hud/prompts/PromptWidget.h"

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

ENUM(PromptWidget::Kind, Plain, Text, Hold)
DESCRIBE(PromptWidget, FIELDS(kind, text))
DESCRIBE(NoticeFader, FIELDS(group, fill))

void PromptWidget::SetText(std::string_view shown) {
  if (!text) Log::Error("The prompt has no label", this);
  text->text = shown;
}

void PromptWidget::Close() { Destroy(Ref<Object>(gameObject)); }

// ---- Held --------------------------------------------------------------------------------------

static const HoldPromptSettings& Settings() { return HudManager::Instance()->holdPromptSettings; }

void NoticeFader::Start() {
  if (!isDriven_) Show(0);
}

void NoticeFader::SetProgress(float fraction) {
  isDriven_ = true;
  Show(Mathf::Clamp01(fraction));
}

void NoticeFader::Show(float fraction) {
  progress_ = fraction;
  const HoldPromptSettings& settings = Settings();
  const float ease = TweenUtility::Ease01(fraction, settings.easeType);
  group->SetAlpha(Mathf::Lerp(settings.minAlpha, 1, ease));
  fill->SetFillAmount(fraction);
}

bool NoticeFader::IsFull() const { return progress_ == 1; }

void NoticeFader::Update() {
  if (!isDriven_) {
    const bool isHeld = InputManager::GetButton(InputActionId::Interact) ||
                        (progress_ > 0 && SaveManager::Options().interactHoldAfterUse);
    LockPlayer(isHeld);
    const float time = Settings().holdTime;
    const float change = time > 0 ? Time::deltaTime * *CheatCommands::promptFillFactor / time : 1;
    Show(Mathf::Clamp01(progress_ + (isHeld ? change : -change)));
  }
  if (IsFull() && onFull_) onFull_();
}

void NoticeFader::LockPlayer(bool lock) {
  const auto player = PlayerCharacter::Instance();
  if (!player || std::exchange(hasLocked_, lock) == lock) return;
  lock ? player->LockControl() : player->UnlockControl();
}

/// Not in Close: it may still be held in the frame in which it goes.
void NoticeFader::OnDisable() { LockPlayer(false); }

}  // namespace halvorn
