#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Rolls no more once it has lain there for a while, or it would roll down every slope again.
class ComesToRest : public Behaviour {
 public:
  float rollTime = 2;    ///< seconds
  bool upright = false;  ///< but on until its top is up

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  float startTime_ = 0;  ///< game time

  TYPE(ComesToRest, Behaviour)
};

}  // namespace halvorn
