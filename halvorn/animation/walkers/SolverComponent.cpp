/*
 * Puts one leg's foot back under its body on request and sounds a footfall when that foot lands.
 * SteppingLeg does the stepping; Update only watches its planted flag change from frame to frame.
 */
#include "halvorn/animation/walkers/SolverComponent.h"

#include <utility>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/TargetHandle.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(SolverComponent, FIELDS(leg, footfall), CALLS(SnapToParentPose), NEEDS(TargetHandle))

void SolverComponent::SnapToParentPose() {
  const auto body = GetComponentInParent<WalkerBodyComponent>();
  if (!body || !leg.groundProbe) return;  // not wired yet: it will stand there anyway
  leg.hipPosition = transform->Position();
  leg.Reset(body->transform->Position() +
            leg.frameRotation * (leg.hipOffset + leg.footOffset * leg.scale));
}

void SolverComponent::Update() {
  constexpr float kPause = 0.5f;  // seconds from one sound to the next
  // Stored before any return, so a landing within the pause is dropped, not delayed: after a sound
  // at 10 seconds, one at 10.3 stays silent.
  const bool stood = std::exchange(wasPlanted_, leg.planted);
  if (stood || !leg.planted || footfall.empty() || Time::unscaledTime < nextFootstepTime_) return;
  nextFootstepTime_ = Time::unscaledTime + kPause;
  SoundEventManager::PostEvent(footfall, gameObject);
}

}  // namespace halvorn
