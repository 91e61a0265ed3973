#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class TargetTracker;
class WeaponController;

/// Showers its surroundings with shots while its tracker has a target and the player is near.
class RandomFireTurret : public Behaviour {
 public:
  Ref<WeaponController> weapon;

 protected:
  void Start() override;
  void Update() override;

 private:
  Ref<TargetTracker> tracker_;

  TYPE(RandomFireTurret, Behaviour)
};

}  // namespace halvorn
