#pragma once

#include <vector>

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/effects/movers/TurningParts.h"

namespace halvorn {

class BeamEmitter;

/// Switches a machine's beams off, and what else moves on it, while it is stunned and as long as
/// the level holds a Tether.
class AlertStateSwitch : public Behaviour, public IStunListener {
 public:
  Ref<StunnableBody> body;              ///< its own if none
  bool muteOutsideArea = false;         ///< its beams end with the room that the player is in
  Ref<ColourHighlightSwitch> steering;  ///< shows that it is off; may be none

  void OnStunStarted() override { ++stuns_; }
  void OnStunEnded() override { --stuns_; }

 protected:
  void Start() override;
  void Update() override;

 private:
  void Switch(bool on);

  int stuns_ = 0;  ///< that last
  bool isOn_ = true;
  std::vector<Ref<BeamEmitter>> beams_;
  TurningParts turning_;

  TYPE(AlertStateSwitch, Behaviour)
};

/// Stuns what stands beside it while nobody can notice the player, and takes it from the map.
class AlertSuppressionFollower : public Behaviour {
 protected:
  void Start() override;

 private:
  void Refresh();

  bool isOn_ = true;
  Ref<IStunListener> stunListener_;

  TYPE(AlertSuppressionFollower, Behaviour)
};

/// Blinks while there is an alert.
class FixedStepBehaviourToggler : public Behaviour {
 public:
  Ref<Behaviour> target;  ///< such as a lamp; off when there is none
  float interval = 0.4f;  ///< seconds

 protected:
  void FixedUpdate() override;

 private:
  bool blinking_ = false;
  float timer_ = 0;

  TYPE(FixedStepBehaviourToggler, Behaviour)
};

}  // namespace halvorn
