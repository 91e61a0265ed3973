#include "halvorn/enemies/great/serpent/TetherArena.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(SinkingPart, FIELDS(floorHeight, speed, hideObjects, colliderRoot))
DESCRIBE(HingeTween,
         FIELDS(hinges, duration, angleA, angleB, angleC, wobbleAmplitude, wobblePeriod),
         CALLS(ToFirstAngle, ToSecondAngle, ToThirdAngle, SetAngle, SetAngleNow))
DESCRIBE(TetherTarget, FIELDS(phaseOnePoints, phaseTwoPoints, path, segmentAnchors, launchPoint,
                              ringMin, ringMax, frontAngle, sideAngle, shownObjects, sinkingParts,
                              sinkSpeed, heightReference, areaMin, areaMax))

// ---- What gives way ----------------------------------------------------------------------------

void SinkingPart::Sink(float metresPerSecond) {
  speed = metresPerSecond;
  sinking_ = true;
}

void SinkingPart::FixedUpdate() {
  if (!sinking_) return;
  Vector3 place = transform->LocalPosition() + Vector3::Down * (speed * Time::fixedDeltaTime);
  sinking_ = place.y > floorHeight;
  place.y = std::max(place.y, floorHeight);
  transform->SetLocalPosition(place);
  if (sinking_) return;
  for (GameObject& object : Alive(hideObjects)) object.SetActive(false);
  if (colliderRoot)
    for (const auto& collider : colliderRoot->GetComponentsInChildren<Collider>())
      collider->SetEnabled(false);
}

// ---- Its jaw -----------------------------------------------------------------------------------

void HingeTween::Start() {
  if (!hinges.empty() && to_ == 0) SetAngleNow(hinges[0]->LocalEulerAngles().x);
}

void HingeTween::SetAngle(float degrees) {
  from_ = Mathf::Lerp(
      from_, to_, TweenUtility::Ease01(Mathf::Clamp01(elapsed_ / duration), Easing::InOutCubic));
  to_ = degrees;
  elapsed_ = 0;
}

void HingeTween::SetAngleNow(float degrees) {
  from_ = to_ = degrees;
  elapsed_ = duration;
}

void HingeTween::FixedUpdate() {
  elapsed_ = std::min(elapsed_ + Time::fixedDeltaTime, duration);
  const float share = duration > 0 ? elapsed_ / duration : 1;
  const float angle = Mathf::Lerp(from_, to_, TweenUtility::Ease01(share, Easing::InOutCubic)) +
                      std::sin(Time::time * 2 * Mathf::kPi / wobblePeriod) * wobbleAmplitude;
  for (Transform& hinge : Alive(hinges)) hinge.SetLocalEulerAngles({angle, 0, 0});
}

// ---- The arena ---------------------------------------------------------------------------------

Ref<Transform> TetherTarget::SelectPoint(const Transform& from, int phase) const {
  const auto points = phase == 1 ? phaseOnePoints : phaseTwoPoints;
  if (!points) return {};
  std::vector<Ref<Transform>> front, side;
  Ref<Transform> nearest;
  float nearestDistance = Mathf::kInfinity;
  for (Transform* point : points->Children()) {
    const Vector3 way = SpatialMath::Flatten(point->Position() - from.Position());
    const float distance = way.Magnitude();
    if (distance > 1 && distance < nearestDistance) {
      nearest = point;
      nearestDistance = distance;
    }
    if (distance <= ringMin || distance >= ringMax) continue;
    const float angle = Vector3::Angle(SpatialMath::Flatten(from.Forward()), way);
    if (angle < frontAngle)
      front.push_back(point);
    else if (angle < sideAngle)
      side.push_back(point);
  }
  auto& candidates = front.empty() ? side : front;
  while (!candidates.empty()) {
    const auto point = SharedHelpers::TakeRandomElement(candidates);
    const Vector3 way = point->Position() - from.Position();
    if (!Physics::SphereCast(from.Position(), 1, way.Normalized(), way.Magnitude(), kSolidLayers))
      return point;
    nearest = point;
  }
  return nearest;
}

bool TetherTarget::IsInArea(const Transform& place) const {
  if (!areaMin || !areaMax) return false;
  const Vector3 at = place.Position(), min = areaMin->Position(), max = areaMax->Position();
  // Rooms are turned in their level, so either corner may be the lower one.
  const auto isBetween = [](float value, float a, float b) {
    return value >= std::min(a, b) && value <= std::max(a, b);
  };
  return isBetween(at.x, min.x, max.x) && isBetween(at.z, min.z, max.z);
}

void TetherTarget::ShowObjects() {
  for (GameObject& object : Alive(shownObjects)) object.SetActive(true);
}

void TetherTarget::StartSinking() {
  if (std::exchange(sinkingStarted_, true)) return;
  for (SinkingPart& part : Alive(sinkingParts)) part.Sink(sinkSpeed);
}

}  // namespace halvorn
