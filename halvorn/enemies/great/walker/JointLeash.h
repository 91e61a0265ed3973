#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Joint;
}

namespace halvorn {

/// Keeps what hangs on a joint near when the thing it hangs on is flung about.
class JointLeash : public Behaviour {
 public:
  Ref<Joint> joint;            ///< none for the one beside it
  float stretchTolerance = 0;  ///< 0.5 lets it go half as far again as at first
  float pullSpeed = 0;         ///< metres a second, back from there

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  float restLength_ = 0;  ///< metres

  TYPE(JointLeash, Behaviour)
};

}  // namespace halvorn
