#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class InteractableDevice;

/// A place where the player leaves the level's play, or comes back into it.
class PlayerStateZone : public Behaviour {
 public:
  bool activate = false;          ///< takes him **out** of play
  bool skipMusic = false;         ///< nobody else hears that he is back
  bool requireDeviceIdle = true;  ///< not while the device opens or closes
  Ref<InteractableDevice> device;

  /// He has arrived: level, music and all who wait for him go on.
  static void ReturnToPlay();

 protected:
  void OnTriggerEnter(Collider& other) override;

 private:
  TYPE(PlayerStateZone, Behaviour)
};

/// A place where he gets his weapons back, or puts them away.
class WeaponZone : public Behaviour {
 public:
  bool disableWeapons = false;

 protected:
  void OnTriggerEnter(Collider& other) override;

 private:
  TYPE(WeaponZone, Behaviour)
};

}  // namespace halvorn
