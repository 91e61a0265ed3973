#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
}

namespace halvorn {

/// Moves an animated thing by hand, for who works on its movements.
class AnimatorKeyTrigger : public Behaviour {
 public:
  Ref<Animator> animator;
  std::string firstTrigger, secondTrigger;  ///< set while the key 1 or 2 is held

 protected:
  void Update() override;

  TYPE(AnimatorKeyTrigger, Behaviour)
};

}  // namespace halvorn
