#include "halvorn/enemies/great/crown/SteeringArena.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

DESCRIBE(SteeringArena, FIELDS(points, alarmLights, alarmTime))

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

Ref<Transform> SteeringArena::PickPoint(Vector3 from, float minDistance, Vector3 to) {
  if (remaining_.empty() && points)
    for (Transform* point : points->Children()) remaining_.push_back(point);
  auto candidates = remaining_;
  std::erase_if(candidates, [&](const Ref<Transform>& point) {
    return Vector3::Distance(point->Position(), from) < minDistance;
  });
  if (candidates.empty()) candidates = remaining_;
  if (candidates.empty()) return {};
  // Of two drawn, the one that is nearer to whom it hunts.
  const auto one = SharedHelpers::RandomElement(candidates);
  const auto other = SharedHelpers::RandomElement(candidates);
  const auto chosen =
      Vector3::Distance(one->Position(), to) < Vector3::Distance(other->Position(), to) ? one
                                                                                        : other;
  std::erase(remaining_, chosen);
  return chosen;
}

void SteeringArena::TriggerAlarm() { StartCoroutine(Flash()); }

Routine SteeringArena::Flash() {
  constexpr int kFlashes = 3;
  for (int i = 0; i < kFlashes * 2; ++i) {
    for (GameObject& light : Alive(alarmLights)) light.SetActive(i % 2 == 0);
    co_await Seconds(alarmTime / (kFlashes * 2));
  }
}

}  // namespace halvorn
