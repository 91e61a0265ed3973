#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
}

namespace halvorn {

class StunnableBody;

/// Calls every machine that hears it to itself, and leaves something there for them.
class AlarmBeacon : public Behaviour {
 public:
  Ref<StunnableBody> alertSource;  ///< what they go after
  Ref<Animator> animator;          ///< may be none
  std::string activateSound;
  float lifetime = 20;         ///< seconds
  float alertInterval = 0.3f;  ///< seconds from one call to the next
  Ref<GameObject> payloadPrefab;

  void Activate();
  bool IsActive() const { return active_; }

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Call() const;

  bool active_ = false;
  float elapsed_ = 0, pulseTimer_ = 0;  ///< seconds

  TYPE(AlarmBeacon, Behaviour)
};

}  // namespace halvorn
