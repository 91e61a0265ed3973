#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Switches things on for a while.
class TimedActivator : public Behaviour {
 public:
  float duration = 0;  ///< seconds
  std::vector<Ref<GameObject>> targets;

  void ActivateAll();
  /// They stay on for the whole time from now; those that are off stay off.
  void RestartTimer() { remaining_ = duration; }

 protected:
  void Update() override;

 private:
  void SetAllActive(bool active);

  float remaining_ = 0;

  TYPE(TimedActivator, Behaviour)
};

}  // namespace halvorn
