/*
 * Adds its amount to the player's damage factor at the start and takes the same amount off again
 * when its time is up or it is destroyed.
 */
#include "halvorn/player/items/TimedStatBuff.h"

#include <utility>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"

namespace halvorn {

DESCRIBE(TimedStatBuff, FIELDS(duration, amount, rigState))

void TimedStatBuff::Start() {
  player_ = PlayerCharacter::Instance();
  Change(1);
  applied_ = true;
  current_ = this;
  endTime_ = Time::time + duration;
}

void TimedStatBuff::Update() {
  if (Time::time <= endTime_) return;
  End();
  Destroy(Ref<Object>(gameObject));
}

/// Also when it is taken away before its time.
void TimedStatBuff::End() {
  // The flag lets this happen once, though Update and OnDestroy both come here: a factor of 1 goes
  // to 2 and back to 1, not to 0.
  if (std::exchange(applied_, false)) Change(-1);
  if (Current() == Ref<TimedStatBuff>(this)) current_ = nullptr;
}

void TimedStatBuff::Change(int sign) const {
  if (!player_ || !player_->body) return;
  player_->body->damageFactor += static_cast<float>(sign) * amount;
  if (!rigState.empty()) player_->hub->Share(rigState, sign > 0);
}

}  // namespace halvorn
