#include "halvorn/world/items/AnimatedSwitchable.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(AnimatedSwitchable, FIELDS(hideOnUse), CALLS(ShowPrompt, HidePrompt, Use))

void AnimatedSwitchable::Awake() {
  animator_ = GetComponentInChildren<Animator>();
  probe_ = GetComponentInChildren<AimProbe>(true);
  if (!probe_ || probe_->onShown.calls.empty())
    Log::Error("Nobody can use it without an AimProbe whose onShown calls its ShowPrompt", this);
}

/// What is used up needs no mark, and asks for nothing.
void AnimatedSwitchable::SetUsed(bool isUsed) {
  used = isUsed;
  if (const auto mark = GetComponent<IndicatorTarget>()) mark->hidden = used;
  if (probe_) probe_->SetEnabled(!used);
  if (hideOnUse && used && hideOnUse->activeInHierarchy())
    StartCoroutine(TakeAway());
  else if (hideOnUse)
    hideOnUse->SetActive(!used);
  if (animator_) animator_->speed = used ? 0 : 1;
}

/// It shrinks into his hand, also while a page tells of it.
Routine AnimatedSwitchable::TakeAway() {
  constexpr float kTime = 0.2f;  // seconds
  const Vector3 size = hideOnUse->transform->LocalScale();
  for (TweenClock clock(kTime, true, Easing::InQuad); used && clock.IsRunning(); clock.Advance()) {
    hideOnUse->transform->SetLocalScale(size * (1 - clock.Progress()));
    co_await NextFrame();
  }
  hideOnUse->transform->SetLocalScale(size);
  hideOnUse->SetActive(!used);
}

/// It falls asleep with its room.
void AnimatedSwitchable::OnDisable() {
  HidePrompt();
  if (used && hideOnUse) hideOnUse->SetActive(false);
}

void AnimatedSwitchable::ShowPrompt() {
  if (used) return;
  if (!marker_) marker_ = HudManager::Instance()->SpawnMarkerUnderParent();
  marker_->SetText(GetPromptText());
  marker_->SetAction(Bind<&AnimatedSwitchable::Use>(this));
  // Whoever has it half in hand as he wins has time to take it before he leaves.
  if (probe_) probe_->activeWhileHalted = marker_->IsHeld();
}

bool AnimatedSwitchable::IsHalfUsed() const { return marker_ && marker_->IsHeld(); }

void AnimatedSwitchable::HidePrompt() {
  if (probe_) probe_->activeWhileHalted = false;
  if (const auto marker = std::exchange(marker_, nullptr)) marker->Close();
}

}  // namespace halvorn
