#include "halvorn/world/zones/TagTriggerRelay.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"

namespace halvorn {

DESCRIBE(TagTriggerRelay,
         FIELDS(pulseOnEnter, holdWhileInside, sparksOnEnter, sparksTime, endSparksOnEnter))

static bool IsPlayer(const Collider& other) { return other.gameObject->tag == "Player"; }

void TagTriggerRelay::Tint() {
  const auto picture = ScreenFeedback::Instance();
  if (pulseOnEnter) picture->PlayCoolPulse();
  if (holdWhileInside) picture->PlayHotPulse();
}

void TagTriggerRelay::OnTriggerEnter(Collider& other) {
  const auto picture = ScreenFeedback::Instance();
  if (!enabled() || !picture || !IsPlayer(other)) return;
  isInside_ = true;
  if (Tints()) {
    std::erase(*tinting_, Ref(this));
    tinting_->push_back(this);
    Tint();
  }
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
  if (*active_ == Ref(this)) *active_ = {};
  std::erase_if(*tinting_, [&](const auto& it) { return !it || it == Ref(this); });
  const auto picture = ScreenFeedback::Instance();
  if (!picture || !Tints()) return;
  tinting_->empty() ? picture->EndPulse() : tinting_->back()->Tint();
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
  if (std::exchange(sparksGoOn_, false) && picture) picture->StopSpeedFeedback();
}

}  // namespace halvorn
