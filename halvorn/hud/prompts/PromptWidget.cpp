/*
 * Fades prompts in and out, and fills those that ask for the button to be held. In each frame the
 * base Update moves strength_ and draws it through Show, which multiplies it by the Alpha of the
 * kind. NoticeFader then reads the button, locks the player, fills, and calls its action when it
 * is full. Close only marks a visible prompt as leaving; it is destroyed once it has faded or is
 * disabled.
 */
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
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

ENUM(PromptWidget::Kind, Plain, Text, Hold)
DESCRIBE(PromptWidget, FIELDS(kind, text, group))
DESCRIBE(NoticeFader, FIELDS(fill, holdWord))

void PromptWidget::SetText(std::string_view shown) {
  if (!text) Log::Error("The prompt has no label", this);
  text->text = shown;
}

void PromptWidget::Close() {
  isLeaving_ = true;
  if (!gameObject->activeInHierarchy()) Remove();  // nobody sees it fade
}

void PromptWidget::Reopen() { isLeaving_ = false; }

void PromptWidget::Remove() {
  gameObject->SetActive(false);  // what comes in its place has room at once
  Destroy(Ref<Object>(gameObject));
}

void PromptWidget::Update() {
  constexpr float kTime = 0.15f;  // seconds; somebody who only glances away finds it again
  const float change = Time::unscaledDeltaTime / kTime;
  // A frame of 0.03 s moves it by 0.2, so a prompt fades in about five frames, also while game
  // time stands still.
  strength_ = Mathf::Clamp01(strength_ + (isLeaving_ ? -change : change));
  Show();
  if (isLeaving_ && strength_ == 0) Remove();
}

void PromptWidget::Show() { group->SetAlpha(strength_ * Alpha()); }

/// It would still be there when the HUD comes back.
void PromptWidget::OnDisable() {
  if (IsLeaving()) Remove();
}

// ---- Held --------------------------------------------------------------------------------------

static const HoldPromptSettings& Settings() { return HudManager::Instance()->holdPromptSettings; }

constexpr std::string_view kHolding = "Holding";  // among what he has been told

bool NoticeFader::KnowsHolding() {
  const auto saves = SaveManager::Instance();
  return saves && saves->profile.HasSeen(kHolding);
}

void NoticeFader::Start() {
  isNews_ = !KnowsHolding();
  // SetProgress may have been called before this, and its value must stay.
  if (!isDriven_) Fill(0);
  TellToHold();
}

void NoticeFader::TellToHold() {
  const bool isTold =
      isNews_ && onFull_ && !isDriven_ && !SaveManager::Options().interactHoldAfterUse;
  if (holdWord && holdWord->activeSelf() != isTold) holdWord->SetActive(isTold);
}

/// The button may still be down for the thing before.
void NoticeFader::Reopen() {
  PromptWidget::Reopen();
  isDriven_ = wasFull_ = isHeld_ = false;
  isNews_ = !KnowsHolding();
  onFull_ = {};
  Fill(0);
}

void NoticeFader::SetProgress(float fraction) {
  isDriven_ = true;
  Fill(Mathf::Clamp01(fraction));
}

void NoticeFader::Fill(float fraction) {
  progress_ = fraction;
  fill->SetFillAmount(fraction);
  Show();
}

float NoticeFader::Alpha() const {
  const HoldPromptSettings& settings = Settings();
  return Mathf::Lerp(settings.minAlpha, 1, TweenUtility::Ease01(progress_, settings.easeType));
}

// Clamp01 cuts whatever goes beyond to exactly 1, so comparing floats holds here.
bool NoticeFader::IsFull() const { return progress_ == 1; }

/// Whoever jumps lands first: it holds him where he is. Outside a level nobody falls.
static bool StandsFirm() {
  const auto player = PlayerCharacter::Instance();
  return player && (player->motor->Grounded() || player->FliesFreely());
}

void NoticeFader::Update() {
  PromptWidget::Update();
  if (IsLeaving()) return LockPlayer(false);
  if (!isDriven_) {
    // With interactHoldAfterUse a tap is enough: once progress_ is above 0 it counts as held until
    // it is full.
    isHeld_ = InputManager::GetButton(InputActionId::Interact) ||
              (progress_ > 0 && SaveManager::Options().interactHoldAfterUse);
    // hasLocked_ keeps a lock that he already has, even if he no longer stands firm.
    LockPlayer(isHeld_ && (hasLocked_ || StandsFirm()));
    isNews_ |= progress_ > 0 && !isHeld_ && !wasFull_;
    const float time = Settings().holdTime;
    const float hand = TimeScaleUtility::HandDelta() * *CheatCommands::promptFillFactor;
    // A holdTime of 0.5 and a hand step of 0.02 give 0.04 a frame, so about 25 frames fill it, and
    // it empties as fast. A holdTime of 0 fills it at once.
    const float change = time > 0 ? hand / time : 1;
    Fill(Mathf::Clamp01(progress_ + (isHeld_ ? change : -change)));
  }
  TellToHold();
  if (!IsFull() || !onFull_) return;
  if (const auto saves = SaveManager::Instance()) saves->profile.MarkSeen(kHolding);
  isNews_ = false;
  wasFull_ = true;
  onFull_();
  if (!IsLeaving()) Fill(0);  // refused; he may ask once more
}

void NoticeFader::LockPlayer(bool lock) {
  const auto player = PlayerCharacter::Instance();
  // Acts only on a change, so calls in each frame still make one LockControl and one
  // UnlockControl. Without a player hasLocked_ stays as it was.
  if (!player || std::exchange(hasLocked_, lock) == lock) return;
  lock ? player->LockControl() : player->UnlockControl();
}

void NoticeFader::OnDisable() {
  PromptWidget::OnDisable();
  // Update no longer runs to give it back.
  LockPlayer(false);
}

}  // namespace halvorn
