#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Is heard when something enters it.
class TriggerSoundEvent : public Behaviour {
 public:
  std::string soundEvent;
  bool playerOnly = false;

 protected:
  void OnTriggerEnter(Collider& other) override;

  TYPE(TriggerSoundEvent, Behaviour)
};

}  // namespace halvorn
