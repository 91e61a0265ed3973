#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Nothing that has hit points comes out of it again. Empty cases pass, and so does whatever has
/// "Deathless" in the name of its root.
class KillVolume : public Behaviour, public ActsOnTouch {
 protected:
  void OnTriggerEnter(Collider& other) override { Bite(other); }
  void Update() override;
  void OnTriggerStay(Collider& other) override;

 private:
  void Bite(Collider& other);

  float biteTime_ = 0;  ///< game time of the last one for those who stay

  TYPE(KillVolume, Behaviour)
};

}  // namespace halvorn
