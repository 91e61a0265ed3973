#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// Lets particles burst again and again.
class TimedParticleReplay : public Behaviour {
 public:
  Ref<ParticleSystem> particles;
  float interval = 1;      ///< seconds
  std::string soundEvent;  ///< heard each time; may be empty

 protected:
  void Update() override;

 private:
  float nextTime_ = 0;  ///< game time

  TYPE(TimedParticleReplay, Behaviour)
};

}  // namespace halvorn
