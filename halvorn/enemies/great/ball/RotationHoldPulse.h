#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/enemies/Switchable.h"

namespace halvorn {

class EnemyPart;

/// While it is on and you are near, its machine turns now firmly, now not at all: run round it
/// then.
class RotationHoldPulse : public Behaviour, public Switchable {
 public:
  Ref<EnemyPart> part;  ///< says how firmly it turns otherwise
  float fadeTime = 1;   ///< seconds, as the next two: it loses its hold
  float slackTime = 0.3f, holdTime = 0.3f;
  float range = 20;  ///< metres

  void SwitchOn() override { active_ = true; }
  void SwitchOff() override { active_ = false; }

 protected:
  void Update() override;

 private:
  float Firmness();  ///< 0 to 1

  bool active_ = false;
  float timer_ = 0;

  TYPE(RotationHoldPulse, Behaviour)
};

}  // namespace halvorn
