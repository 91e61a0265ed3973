#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class StunnableBody;
class TargetTracker;

/// Its machine sleeps as long as the level holds a Sedative, and is not on the map.
class AlertSleepSwitch : public Behaviour {
 public:
  Ref<StunnableBody> body;

 protected:
  void Awake() override;
  void Update() override;

 private:
  void SetAwake(bool awake);

  bool awake_ = true;
  Ref<TargetTracker> tracker_;

  TYPE(AlertSleepSwitch, Behaviour)
};

}  // namespace halvorn
