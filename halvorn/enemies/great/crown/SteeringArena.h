#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyArena.h"

namespace halvorn {

class FlashToggler;

/// The chandelier's hall: stones that it flies to one after the other, a rectangle that it is
/// pushed back into, and lamps on the walls that flash once it has lost a disc.
class SteeringArena : public Behaviour {
 public:
  std::vector<Ref<Transform>> points;
  Ref<Transform> floor;                 ///< it comes to rest above this without its discs
  Ref<Transform> dropLevel;             ///< what it drops comes down here
  std::vector<Ref<Transform>> corners;  ///< of the rectangle
  std::vector<Ref<FlashToggler>> alarmLights;

  /// The nearest; none where there is none.
  static Ref<SteeringArena> Around(Vector3 place);

  Vector3 Inside(Vector3 place);  ///< the nearest place that is
  bool IsOutside(const Transform& body) { return body.Position() != Inside(body.Position()); }
  void ClampInside(Transform& body) { body.SetPosition(Inside(body.Position())); }
  /// One that hasn't been chosen in this round, at least so far away if there is any.
  Ref<Transform> PickPoint(Vector3 from, float minDistance);

  void TriggerAlarm();  ///< once
  void ResetAlarm();

 protected:
  void Start() override;

 private:
  void Measure();

  std::vector<Ref<Transform>> remaining_;
  ArenaBounds bounds_;
  Vector3 lastPosition_;
  bool alarmed_ = false;

  TYPE(SteeringArena, Behaviour)
};

}  // namespace halvorn
