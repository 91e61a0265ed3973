#pragma once

#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

class TargetTracker;
class WeaponController;

/// Showers its surroundings with shots while its tracker has a target and the player is near.
class RandomFireTurret : public StunPart {
 public:
  Ref<WeaponController> weapon;

 protected:
  void Start() override;
  void Update() override;

 private:
  Ref<TargetTracker> tracker_;

  TYPE(RandomFireTurret, StunPart)
};

}  // namespace halvorn
