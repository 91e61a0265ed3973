/*
 * Tints the player's picture and starts or ends the lines of speed when he enters. The tint lasts
 * until EndEffect, which leaving, disabling and outside callers share; the lines go on after he
 * has left, and timed ones have a flag of their own. active_ is common to all relays and names the
 * one that last took the hot tint.
 */
#include "halvorn/world/zones/TagTriggerRelay.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"

namespace halvorn {

DESCRIBE(TagTriggerRelay,
         FIELDS(pulseOnEnter, holdWhileInside, sparksOnEnter, sparksTime, endSparksOnEnter))

static bool IsPlayer(const Collider& other) { return other.gameObject->tag == "Player"; }

void TagTriggerRelay::OnTriggerEnter(Collider& other) {
  const auto picture = ScreenFeedback::Instance();
  if (!enabled() || !picture || !IsPlayer(other)) return;
  isInside_ = true;
  if (Tints()) picture->HoldTint(*this, holdWhileInside);
  if (holdWhileInside) {
    *active_ = this;
  } else if (sparksOnEnter && !picture->speedFeedbackActive) {
    picture->StartSpeedFeedback();
    if (sparksTime > 0) StartCoroutine(EndSparks());
  }
  if (endSparksOnEnter && picture->speedFeedbackActive) picture->StopSpeedFeedback();
}

void TagTriggerRelay::OnTriggerExit(Collider& other) {
  if (IsPlayer(other)) EndEffect();
}

void TagTriggerRelay::EndEffect() {
  if (!std::exchange(isInside_, false)) return;
  // Another relay may have taken over while he was in both; its claim stays.
  if (*active_ == Ref(this)) *active_ = {};
  const auto picture = ScreenFeedback::Instance();
  if (picture && Tints()) picture->EndTint(*this);
}

Routine TagTriggerRelay::EndSparks() {
  sparksGoOn_ = true;
  co_await Seconds(sparksTime);
  if (const auto picture = ScreenFeedback::Instance()) picture->StopSpeedFeedback();
  sparksGoOn_ = false;
}

void TagTriggerRelay::OnDisable() {
  EndEffect();
  const auto picture = ScreenFeedback::Instance();
  // Lines started without a sparksTime never set the flag, so they outlast this.
  if (std::exchange(sparksGoOn_, false) && picture) picture->StopSpeedFeedback();
}

}  // namespace halvorn
