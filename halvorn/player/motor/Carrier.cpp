/*
 * Remembers the player's feet in the platform's own space, so that WayFrom can tell how far its
 * moving and turning have carried that spot since the last Settle.
 */
#include "halvorn/player/motor/Carrier.h"

#include <utility>

#include "engine/scene/Transform.h"
#include "halvorn/util/maths/VectorMath.h"

namespace halvorn {

void Carrier::Receive(Ref<Transform> platform) {
  LetGo();
  platform_ = platform;
  if (platform_) yaw_ = platform_->EulerAngles().y;
}

void Carrier::LetHop() {
  if (!place_) return LetGo();
  hops_ = true;
}

void Carrier::LetGo() { *this = {}; }

void Carrier::Forget() {
  if (hops_) return LetGo();
  place_.reset();
  if (platform_) yaw_ = platform_->EulerAngles().y;
}

std::optional<Vector3> Carrier::WayFrom(Vector3 feet) const {
  if (!platform_ || !place_) return {};
  return VectorMath::ReplaceNaN3(platform_->TransformPoint(*place_) - feet, Vector3::Zero);
}

float Carrier::Settle(Vector3 feet) {
  if (!platform_) return 0;
  place_ = platform_->InverseTransformPoint(feet);
  if (hops_) return 0;
  const float before = std::exchange(yaw_, platform_->EulerAngles().y);
  // The shorter way round: from 350 to 10 degrees is a turn of 20, not of -340.
  return Mathf::DeltaAngle(before, yaw_);
}

}  // namespace halvorn
