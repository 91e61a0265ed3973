#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Environment;
}

namespace halvorn {

class InteractableDevice;

/// A stream of light that carries whoever leaves the base to the way into the level. There he is
/// back in play. Who leaves the level by himself floats freely, and is shown another way in. It
/// doesn't belong to the base, which is gone while he is away.
class WayIn : public Behaviour {
 public:
  Ref<GameObject> signPrefab;  ///< shows the way; one every few metres
  float signDistance = 12;     ///< metres; more than three in a second would be a strobe
  float speed = 22;            ///< metres per second; on long ways half as much again
  Ref<Environment> clearAir;   ///< while he is outside, so that he sees where he goes
  float airTime = 1.2f;        ///< seconds in which it comes and goes

 protected:
  void Start() override;
  void FixedUpdate() override;
  void Update() override;
  void OnDisable() override;

 private:
  void Begin();
  void Carry();
  float PaceWith(float left) const;
  void Leave();
  void Arrive();
  Ref<InteractableDevice> ChooseDoor(Vector3 from) const;
  void FindWay(Vector3 from);
  void LookAhead();
  void ShowSigns(Vector3 from);
  bool HasPassedSigns() const;
  void HideSigns();

  bool isOutside_ = false;
  Ref<InteractableDevice> leftBy_;  ///< the door through which he last went outside
  bool carrying_ = false;
  Vector3 lastPlace_;         ///< of the player, while he is carried
  Vector3 heading_;           ///< in which he is carried; turns round corners
  float pace_ = 0;            ///< metres per second, at which he is
  float stuckTime_ = 0;       ///< seconds; a door may take a moment to open
  std::vector<Vector3> way_;  ///< what is left of it
  Ref<GameObject> door_;      ///< at its end
  float ownTurn_ = 0;         ///< degrees that he has turned himself since the last corner
  Vector2 turnSpeed_;         ///< of his eye, towards the door
  std::vector<Ref<GameObject>> signs_;
  float clearness_ = 0;  ///< of the air now, 0 to 1

  TYPE(WayIn, Behaviour)
};

}  // namespace halvorn
