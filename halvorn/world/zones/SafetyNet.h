#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// For scenes that are a single hall, with nothing round it: whoever gets out through a door is
/// back where he began.
class SafetyNet : public Behaviour {
 public:
  float depth = 40;  ///< metres below that place

 protected:
  void Start() override;
  void Update() override;

 private:
  Vector3 beginning_;

  TYPE(SafetyNet, Behaviour)
};

}  // namespace halvorn
