/*
 * Finds the hall nearest to a place, deals out the points to fly to, and clamps places into the
 * rectangle of its corners. The points go by rounds: remaining_ begins as a copy of them and is
 * filled again once it has run out. The rectangle is kept from one Measure to the next, so that
 * Inside needn't read the corners at each call.
 */
#include "halvorn/enemies/great/crown/SteeringArena.h"

#include <utility>

#include "engine/scene/Describe.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/FlashToggler.h"

namespace halvorn {

DESCRIBE(SteeringArena, FIELDS(points, floor, dropLevel, corners, alarmLights))

Ref<SteeringArena> SteeringArena::Around(Vector3 place) {
  Ref<SteeringArena> nearest;
  float least = Mathf::kInfinity;
  for (const auto& arena : FindObjectsOfType<SteeringArena>()) {
    const float distance = Vector3::Distance(arena->transform->Position(), place);
    if (distance >= least) continue;
    least = distance;
    nearest = arena;
  }
  return nearest;
}

// ---- Where it flies ----------------------------------------------------------------------------

void SteeringArena::Start() {
  remaining_ = points;
  Measure();
}

void SteeringArena::Measure() {
  bounds_ = {};
  for (const Transform& corner : Alive(corners)) bounds_.Include(corner.Position());
  lastPosition_ = transform->Position();
}

Vector3 SteeringArena::Inside(Vector3 place) {
  // The corners are read again only when the hall's own object is more than 1 m from where it was
  // last measured.
  if (Vector3::Distance(transform->Position(), lastPosition_) > 1) Measure();
  return bounds_.Clamp(place);
}

Ref<Transform> SteeringArena::PickPoint(Vector3 from, float minDistance) {
  if (remaining_.empty()) {
    remaining_ = points;
    Measure();
  }
  // A copy, so that a point which is merely too near just now stays in the round. If all are too
  // near, one of them is taken after all.
  auto candidates = remaining_;
  std::erase_if(candidates, [&](const Ref<Transform>& point) {
    return Vector3::Distance(point->Position(), from) < minDistance;
  });
  const auto chosen = SharedHelpers::RandomElement(candidates.empty() ? remaining_ : candidates);
  std::erase(remaining_, chosen);
  return chosen;
}

// ---- Its alarm ---------------------------------------------------------------------------------

void SteeringArena::TriggerAlarm() {
  // ResetAlarm doesn't clear this, so a second trigger does nothing even after it.
  if (std::exchange(alarmed_, true)) return;
  for (FlashToggler& light : Alive(alarmLights)) {
    light.TurnOn();
    light.flash.Trigger();
  }
}

void SteeringArena::ResetAlarm() {
  for (FlashToggler& light : Alive(alarmLights)) light.flash.ResetColour();
}

}  // namespace halvorn
