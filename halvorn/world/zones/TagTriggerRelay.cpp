#include "halvorn/world/zones/TagTriggerRelay.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"

namespace halvorn {

DESCRIBE(TagTriggerRelay, FIELDS(pulseOnEnter, holdWhileInside, sparksOnEnter, endSparksOnEnter))

static bool IsPlayer(const Collider& other) { return other.gameObject->tag == "Player"; }

void TagTriggerRelay::OnTriggerEnter(Collider& other) {
  const auto picture = ScreenFeedback::Instance();
  if (!enabled() || !picture || !IsPlayer(other)) return;
  isInside_ = true;
  if (pulseOnEnter) picture->PlayColourPulse();
  if (holdWhileInside) {
    picture->PlayColourPulseB();
    *active_ = this;
  } else if (sparksOnEnter && !picture->speedFeedbackActive) {
    picture->StartSpeedFeedback();
  }
  if (endSparksOnEnter && picture->speedFeedbackActive) picture->StopSpeedFeedback();
}

void TagTriggerRelay::OnTriggerExit(Collider& other) {
  if (IsPlayer(other)) EndEffect();
}

void TagTriggerRelay::EndEffect() {
  if (!std::exchange(isInside_, false)) return;
  if (*active_ == Ref(this)) *active_ = {};
  const auto picture = ScreenFeedback::Instance();
  if (picture && (pulseOnEnter || holdWhileInside)) picture->PlayColourFade();
}

void TagTriggerRelay::OnDisable() { EndEffect(); }

}  // namespace halvorn
