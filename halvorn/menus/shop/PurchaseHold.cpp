/*
 * Counts the time of a hold and shows it on a ring: Begin(), then Advance() once a frame while
 * GoesOn(), then End().
 */
#include "halvorn/menus/shop/PurchaseHold.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Graphic.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

void PurchaseHold::Begin(Ref<GameObject> shown, Ref<Image> ring, float duration) {
  shown_ = shown;
  ring_ = ring;
  seconds_ = 0;
  duration_ = duration;
  if (shown_) shown_->SetActive(true);
  SoundEventManager::PostEvent("Hold_Start");
}

bool PurchaseHold::GoesOn() const {
  const bool isHeld = InputManager::GetButton(InputActionId::Confirm) ||
                      SaveManager::Options().interactHoldAfterUse;
  return isHeld && !IsFull();
}

void PurchaseHold::Advance() {
  // Cut at duration_, so that Part() ends at 1: with a duration of 1, 0.99 + 0.02 gives 1, not
  // 1.01.
  seconds_ = std::min(seconds_ + Time::unscaledDeltaTime, duration_);
  ring_->SetFillAmount(Part());
}

void PurchaseHold::End() {
  if (shown_) shown_->SetActive(false);
  if (ring_) ring_->SetFillAmount(0);
  shown_ = {};
  // IsOn() goes by this, so the hold is over from here.
  ring_ = {};
}

}  // namespace halvorn
