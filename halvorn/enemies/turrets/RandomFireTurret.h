#pragma once

#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

class TargetTracker;
class WeaponController;

/// Showers its surroundings with shots while its tracker has a target and the player is near. That
/// turns with it: with a viewAngle below 180 it soon loses him.
class RandomFireTurret : public StunPart {
 public:
  Ref<WeaponController> weapon;
  float aimedShare = 0;  ///< 0 to 1; so many of its shots run out over its target, if he is near

 protected:
  void Start() override;
  void Update() override;

 private:
  Vector3 WayOverTarget() const;

  Ref<TargetTracker> tracker_;

  TYPE(RandomFireTurret, StunPart)
};

}  // namespace halvorn
