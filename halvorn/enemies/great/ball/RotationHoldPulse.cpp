/*
 * Scales the turning gains of a part's owner in a repeating cycle while the player is near.
 */
#include "halvorn/enemies/great/ball/RotationHoldPulse.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/great/EnemyPart.h"

namespace halvorn {

DESCRIBE(RotationHoldPulse, FIELDS(part, fadeTime, slackTime, holdTime, range))

float RotationHoldPulse::Firmness() {
  if (!IsPlayerNear(*transform, range)) {
    timer_ = 0;
    return 1;
  }
  timer_ += Time::deltaTime;
  if (timer_ < fadeTime) return 1 - timer_ / fadeTime;
  if (timer_ < fadeTime + slackTime) return 0;
  // With the default times the hold fades until 1 second, is gone until 1.3 and full until 1.6;
  // then it starts over.
  if (timer_ >= fadeTime + slackTime + holdTime) timer_ = 0;
  return 1;
}

void RotationHoldPulse::Update() {
  if (active_ && part && part->owner) part->owner->SetGains(part->ownerVector * Firmness());
}

}  // namespace halvorn
