/*
 * Each probe turns a position into a ground point and keeps the details for whoever asks next. The
 * two that cast rays start above the position, look against `up` and hand their choice to one
 * shared step that records a hit or a miss.
 */
#include "halvorn/animation/kit/GroundProbe.h"

#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"

namespace halvorn {

RECORD(RaycastGroundProbe, layerMask, startHeight, maxDistance)
RECORD(MultiHitGroundProbe, layerMask, startHeight, maxDistance, abovePenalty)

Vector3 GroundProbe::Take(const RaycastHit& hit, Vector3 fallback, Vector3 up) {
  // All four fields are written on a miss too, so nothing of an earlier probe is left.
  hasHit = bool(hit);
  ground = hit.transform;
  groundNormal = hit ? hit.normal : up;
  return groundPoint = hit ? hit.point : fallback;
}

Vector3 FlatGroundProbe::Probe(Vector3 position, Vector3) {
  hasHit = true;
  // The normal and the transform aren't touched, as a flat floor has no object.
  return groundPoint = {position.x, 0, position.z};
}

Vector3 RaycastGroundProbe::Probe(Vector3 position, Vector3 up) {
  const Vector3 start = position + up * startHeight;
  return Take(Physics::Raycast(start, -up, maxDistance, layerMask), position, up);
}

Vector3 MultiHitGroundProbe::Probe(Vector3 position, Vector3 up) {
  constexpr float kFarBelow = 1e5f;  // metres
  RaycastHit nearest;
  float best = Mathf::kInfinity;
  const Vector3 start = position + up * startHeight;
  for (const RaycastHit& hit : Physics::RaycastAll(start, -up, maxDistance, layerMask)) {
    if (Vector3::Dot(hit.normal, up) < 0) continue;  // a ceiling from within
    const float height = Vector3::Dot(hit.point - position, up);
    // With a penalty of 2, a ledge 1 above counts as 2 and loses to a floor 1.5 below.
    const float away = height > 0 ? height * abovePenalty : -height;
    if (away >= best) continue;
    best = away;
    nearest = hit;
  }
  // If no hit was taken, `nearest` is still empty and counts as a miss.
  return Take(nearest, position - up * kFarBelow, up);
}

}  // namespace halvorn
