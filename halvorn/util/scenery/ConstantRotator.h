#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Turns its object all the time.
class ConstantRotator : public Behaviour {
 public:
  Vector3 eulerSpeed;  ///< degrees a second about its own axes

 protected:
  void Update() override;

 private:
  TYPE(ConstantRotator, Behaviour)
};

}  // namespace halvorn
