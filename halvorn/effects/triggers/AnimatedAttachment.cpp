/*
 * Sends a message to the receivers as a looping animation passes set moments, comparing its place
 * in the round with the next moment as a share of the clip's length.
 */
#include "halvorn/effects/triggers/AnimatedAttachment.h"

#include "engine/animation/Animator.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(AnimatedAttachment, FIELDS(animator, eventTimes, receivers, message),
         MUST_HAVE(animator, eventTimes, receivers))

void AnimatedAttachment::Start() {
  if (!animator || eventTimes.empty() || receivers.empty()) return Destroy(this);
  clipLength_ = animator->GetCurrentState().length;
}

void AnimatedAttachment::Update() {
  if (clipLength_ <= 0 || !animator) return;
  const float at = Mathf::Repeat(animator->GetCurrentState().normalizedTime, 1);
  // After the last moment the place is still late in the round, where the first moment would seem
  // due again.
  if (waitForWrap_ && at >= 0.1f) return;
  waitForWrap_ = false;
  if (at <= eventTimes[next_] / clipLength_) return;
  next_ = (next_ + 1) % eventTimes.size();
  waitForWrap_ = next_ == 0;
  for (GameObject& receiver : Alive(receivers))
    receiver.SendMessage(message, ReceiverNeed::Required);
}

}  // namespace halvorn
