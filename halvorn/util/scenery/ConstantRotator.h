#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Turns its object all the time.
class ConstantRotator : public Behaviour {
 public:
  Vector3 eulerSpeed;  ///< degrees a second about its own axes,
  Vector3 worldSpeed;  ///< and about the world's

 protected:
  void Update() override;

 private:
  TYPE(ConstantRotator, Behaviour)
};

}  // namespace halvorn
