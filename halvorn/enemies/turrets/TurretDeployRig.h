#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"

namespace engine {
class Animation;
}

namespace halvorn {

/// Lets a gunner unfold when it has somebody to aim at, and fold up again when it has lost him.
class TurretDeployRig : public Behaviour, public GunnerController {
 public:
  Ref<Transform> yawPart, pitchPart;  ///< follow the gunner's pivot; may be none
  Ref<Transform> restReference;       ///< as the pivot is turned when it is folded
  Ref<Animation> animation;           ///< its clip unfolds it
  std::string deploySound;

  bool IsBusy() const override;

 protected:
  void Awake() override;
  void FixedUpdate() override;

 private:
  void Play(float speed);
  void AlignHeight();
  void Follow() const;

  bool deployed_ = false, retracting_ = false;
  float yawHeight_ = 0;  ///< metres above its parent, in the last step
  Ref<EnemyGunner> turret_;
  Ref<TargetTracker> tracker_;

  TYPE(TurretDeployRig, Behaviour)
};

}  // namespace halvorn
