#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Flies around with the keys for walking, and switches what moves on a character by itself.
class FreeFlyCamera : public Behaviour {
 public:
  Ref<GameObject> target;  ///< what flies

 protected:
  void Update() override;
  void OnGUI() override;

 private:
  TYPE(FreeFlyCamera, Behaviour)
};

}  // namespace halvorn
