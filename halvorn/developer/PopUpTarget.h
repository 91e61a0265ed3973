#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class DamageableBody;

/// A cut-out to shoot at: falls on its back when its hit points are gone, and comes up again.
class PopUpTarget : public Behaviour {
 public:
  float downTime = 2.5f;  ///< seconds

 protected:
  void Awake() override;
  void Update() override;

 private:
  void Fall();
  void StandUp();

  Ref<DamageableBody> body_;
  Quaternion upright_;
  float angle_ = 0, speed_ = 0;  ///< degrees, and in a second
  float downUntil_ = 0;          ///< 0 while it stands

  TYPE(PopUpTarget, Behaviour)
};

}  // namespace halvorn
