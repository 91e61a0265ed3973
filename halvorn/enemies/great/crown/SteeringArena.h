#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The chandelier's hall: stones that it flies to one after the other, and lamps on the walls that
/// flash when it loses a disc.
class SteeringArena : public Behaviour {
 public:
  Ref<Transform> points;                     ///< its children
  std::vector<Ref<GameObject>> alarmLights;  ///< shown for a while by the alarm
  float alarmTime = 1.5f;                    ///< seconds

  /// One that it hasn't been to in this round, at least so far from `from` if there is any, and
  /// rather near `to`.
  Ref<Transform> PickPoint(Vector3 from, float minDistance, Vector3 to);
  void TriggerAlarm();

  static Ref<SteeringArena> Around(Vector3 place);  ///< the nearest

 private:
  Routine Flash();

  std::vector<Ref<Transform>> remaining_;

  TYPE(SteeringArena, Behaviour)
};

}  // namespace halvorn
