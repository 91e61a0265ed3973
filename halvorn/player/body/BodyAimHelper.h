#pragma once

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
}

namespace halvorn {

class PlayerEventHubBase;

/// Lets an arm of the player's body point at what he aims at, as his shadow shows, too.
class BodyAimHelper : public Behaviour {
 public:
  Ref<GameObject> aimBone;                               ///< none for its own object
  float pitchOffset = 0, yawOffset = 0, rollOffset = 0;  ///< degrees

 protected:
  void Start() override;
  void LateUpdate() override;

  virtual void AimStep();

 private:
  Ref<Transform> bone_;
  Ref<Animator> animator_;
  Ref<PlayerEventHubBase> hub_;
  Quaternion rest_;                         ///< against the bone above it
  Vector3 forwardReference_, upReference_;  ///< of the body, as the bone above sees it

  TYPE(BodyAimHelper, Behaviour)
};

}  // namespace halvorn
