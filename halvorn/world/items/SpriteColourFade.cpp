/*
 * Blinks its icon by switching the tint's alpha while the pause overlay is open, visible at once
 * on opening and hidden on closing.
 */
#include "halvorn/world/items/SpriteColourFade.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/tints/PropertyBlockTint.h"
#include "halvorn/hud/HudManager.h"

namespace halvorn {

DESCRIBE(SpriteColourFade, FIELDS(blinkColour, onTime, offTime))

void SpriteColourFade::Show(bool visible) {
  visible_ = visible;
  const float alpha = visible ? blinkColour.a : 0;
  if (GetTint()) GetTint()->SetColor({blinkColour.r, blinkColour.g, blinkColour.b, alpha});
}

void SpriteColourFade::Update() {
  const auto hud = HudManager::Instance();
  const bool isOpen = hud && hud->pauseOverlayOpen;
  if (started_ != isOpen) {
    started_ = isOpen;
    elapsed_ = 0;
    return Show(isOpen);
  }
  if (!isOpen) return;
  elapsed_ += Time::unscaledDeltaTime;
  const float length = visible_ ? onTime : offTime;
  if (elapsed_ <= length) return;
  // The rest is carried over: 0.62 seconds with an onTime of 0.6 leave 0.02 for the dark phase.
  elapsed_ -= length;
  Show(!visible_);
}

}  // namespace halvorn
