/*
 * Draws the player's health as a filled ring with a number and a trail that lags behind losses.
 * Each Update fetches the current player's damage handler, passes its health to Show, and then
 * lets the trail shrink. Show sets trailTime_ when the ring changes, and Update holds the trail
 * until then, so Show has to run first.
 */
#include "halvorn/hud/panels/HudValueBar.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

DESCRIBE(HudValueBar,
         FIELDS(disc, valueRing, trailRing, overRing, number, gradient, baseSize, widthPerUnit,
                largestSize, step, rangeOverride, trailDelay, trailSpeed))

float HudValueBar::Range() const { return rangeOverride > 0 ? rangeOverride : health_->maxHealth; }

void HudValueBar::Update() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  health_ = player->damageHandler;
  if (!health_) return;
  overRing->gameObject->SetActive(health_->IsAboveMaximum());
  Show(health_->SeenHealth(step), LevelAlertManager::IsGameplayHalted());

  // Each change of the ring restarts the wait. With the defaults, a fall from 1 to 0.6 stays for
  // 0.4 seconds and is then gone in 0.8.
  if (Time::time > trailTime_) {
    const float trail = trailRing->FillAmount() - trailSpeed * Time::deltaTime;
    trailRing->SetFillAmount(Mathf::Max(trail, fraction_));
  }
  // Right below the other it would shine through its soft edges.
  trailRing->SetEnabled(trailRing->FillAmount() > fraction_);
}

void HudValueBar::Show(float points, bool isHalted) {
  const float range = Range();
  const float fraction = range > 0 ? Mathf::Clamp01(points / range) : 0;
  // range_ starts at 0, so the first positive range sizes the disc. With the defaults 10 points
  // give 140 units, and from 19 points on it stays at 176.
  if (range != range_) {
    range_ = range;
    const float size = Mathf::Min(baseSize + widthPerUnit * range, largestSize);
    disc->SetSize({size, size});
    trailRing->SetFillAmount(fraction);  // nothing was lost; a full ring is just more
  }
  if (std::exchange(points_, points) != points)
    number->text = Text(TextFormat::ShownHealth(points));
  if (fraction == fraction_ && isHalted == isHalted_) return;
  fraction_ = fraction;
  isHalted_ = isHalted;
  // What he has just won may be lost again before the trail moves.
  trailRing->SetFillAmount(Mathf::Max(trailRing->FillAmount(), fraction));
  valueRing->SetFillAmount(fraction);
  valueRing->color =
      isHalted ? HudManager::Instance()->haltedBarColour : gradient.Evaluate(fraction);
  overRing->SetFillAmount(fraction);
  trailTime_ = Time::time + trailDelay;
}

}  // namespace halvorn
