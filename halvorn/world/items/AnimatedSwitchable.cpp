#include "halvorn/world/items/AnimatedSwitchable.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(AnimatedSwitchable, FIELDS(hideOnUse), CALLS(ShowPrompt, HidePrompt, Use))

void AnimatedSwitchable::Awake() { animator_ = GetComponentInChildren<Animator>(); }

void AnimatedSwitchable::Update() {
  if (used && Time::time > labelHideTime) DestroyLabel();
}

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

// ---- What the player reads ---------------------------------------------------------------------

void AnimatedSwitchable::ShowPrompt() {
  if (!used && labelHideTime <= Time::time) ShowPromptText(GetPromptText());
}

void AnimatedSwitchable::ShowPromptText(const std::string& text) {
  DestroyLabel();
  if (!marker_) marker_ = HudManager::Instance()->SpawnMarkerUnderParent();
  marker_->SetText(text);
  marker_->SetAction(Bind<&AnimatedSwitchable::Use>(this));
}

void AnimatedSwitchable::ShowLabel(const std::string& text) {
  ReleaseMarker();
  if (!label_) label_ = HudManager::Instance()->SpawnPooledUnderParent();
  label_->text = text;
}

void AnimatedSwitchable::HidePrompt() {
  if (!used) HideAll();
}

void AnimatedSwitchable::HideAll() {
  ReleaseMarker();
  DestroyLabel();
}

void AnimatedSwitchable::ReleaseMarker() {
  if (const auto marker = std::exchange(marker_, nullptr)) marker->Close();
}

void AnimatedSwitchable::DestroyLabel() {
  if (const auto label = std::exchange(label_, nullptr))
    ObjectPool::DespawnObject(label->GetComponentInParent<PooledObject>()->gameObject);
}

}  // namespace halvorn
