#include "halvorn/world/items/AnimatedSwitchable.h"

#include "engine/animation/Animator.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/prompts/PromptWidget.h"

namespace halvorn {

DESCRIBE(AnimatedSwitchable, FIELDS(hideOnUse), CALLS(ShowPrompt, HidePrompt, Use))

void AnimatedSwitchable::Awake() { animator_ = GetComponentInChildren<Animator>(); }

void AnimatedSwitchable::Finish() {
  used = true;
  if (hideOnUse) hideOnUse->SetActive(false);
  if (animator_) animator_->speed = 0;
}

void AnimatedSwitchable::Renew() {
  used = false;
  if (hideOnUse) hideOnUse->SetActive(true);
  if (animator_) animator_->speed = 1;
}

void AnimatedSwitchable::ShowPrompt() {
  if (used) return;
  if (!marker_) marker_ = HudManager::Instance()->SpawnMarkerUnderParent();
  marker_->SetText(GetPromptText());
  marker_->SetAction(Bind<&AnimatedSwitchable::Use>(this));
}

void AnimatedSwitchable::HidePrompt() {
  if (const auto marker = std::exchange(marker_, nullptr)) marker->Close();
}

}  // namespace halvorn
