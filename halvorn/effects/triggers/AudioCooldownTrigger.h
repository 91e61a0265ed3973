#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Posts a sound event on its object, but not too often.
class AudioCooldownTrigger : public Behaviour {
 public:
  std::string eventName;
  double cooldown = 1;  ///< seconds of real time

  void Trigger();

 private:
  double nextAllowedTime_ = 0;

  TYPE(AudioCooldownTrigger, Behaviour)
};

}  // namespace halvorn
