#pragma once

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/core/ScheduledCallbackHandle.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

/// A thing with a fuse: it is thrown out forwards when it begins, and when its time is over it
/// tells its object to die, and whose doing that is.
class ShellCasing : public Behaviour, public PoolHooks {
 public:
  float fuseTime = 3;      ///< seconds
  float launchForce = 10;  ///< newton seconds; 0 for none
  float spinScale = 0;     ///< newton metres, for a step of physics, times 0 to 360 about each axis

 protected:
  void OnEnable() override;
  void FixedUpdate() override;
  void OnDisable() override;
  void OnSpawned() override;

 private:
  void SetOwner(Ref<Transform> owner) { owner_ = owner; }
  void BurnDown();

  bool isThrown_ = false;
  Ref<Transform> owner_;
  ScheduledCallbackHandle fuse_;

  TYPE(ShellCasing, Behaviour)
};

}  // namespace halvorn
