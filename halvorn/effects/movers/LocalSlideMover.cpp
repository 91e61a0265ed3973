/*
 * Steps between two heights by a few flags: running_ alone means sliding, together with waiting_
 * it means pausing at an end. Arrival sets atB, which picks the end that Reverse goes to and the
 * delay that a cycle waits there. The calls start a motion through Slide, and FixedUpdate does the
 * rest.
 */
#include "halvorn/effects/movers/LocalSlideMover.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"

namespace halvorn {

DESCRIBE(LocalSlideMover,
         FIELDS(heightA, heightB, moveDuration, delayAtA, delayAtB, atB, playerFeedback,
                feedbackAmount),
         CALLS(BeginMove, Reverse, BeginCycle))

void LocalSlideMover::Slide(float from, float to) {
  running_ = true;
  waiting_ = false;
  elapsed_ = 0;
  from_ = from;
  to_ = to;
}

/// A part that is on its way goes on from there.
void LocalSlideMover::SlideOn(float from, float to) {
  const bool isMoving = running_ && !waiting_;
  Slide(from, to);
  // With heights 0 and 4 and 2 s, a part caught at 1 on its way to 4 starts at 0.5 s, so it
  // neither jumps nor changes pace.
  if (isMoving)
    elapsed_ = moveDuration * Mathf::InverseLerp(from, to, transform->LocalPosition().y);
}

void LocalSlideMover::BeginMove() {
  cycle_ = atB = false;  // called back half-way, it turns round
  Slide(transform->LocalPosition().y, heightA);
}

void LocalSlideMover::Reverse() {
  cycle_ = false;
  atB ? SlideOn(heightB, heightA) : SlideOn(heightA, heightB);
  TriggerPlayerFeedback();
}

void LocalSlideMover::TriggerPlayerFeedback() const {
  const auto player = PlayerCharacter::Instance();
  if (playerFeedback && player && player->hub)
    player->hub->CameraShake.TryActivateWith({feedbackAmount / 5, feedbackAmount, moveDuration});
}

void LocalSlideMover::BeginCycle() {
  Reverse();
  // Set after Reverse, which clears it.
  cycle_ = true;
}

void LocalSlideMover::FixedUpdate() {
  if (!running_) return;
  elapsed_ += Time::deltaTime;
  if (waiting_) {
    if (elapsed_ > (atB ? delayAtB : delayAtA)) BeginCycle();
    return;
  }
  const float part = moveDuration > 0 ? Mathf::Clamp01(elapsed_ / moveDuration) : 1;
  Vector3 position = transform->LocalPosition();
  position.y = Mathf::Lerp(from_, to_, part);
  transform->SetLocalPosition(position);
  if (part < 1) return;
  // With equal heights both ends would pass as B, so it counts as A.
  atB = to_ == heightB && heightA != heightB;
  running_ = waiting_ = cycle_;
  elapsed_ = 0;
}

}  // namespace halvorn
