#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class InputPlayer;
}

namespace halvorn {

/// The first thing to see: waits for the player and leads on to the menu.
class BootScreen : public Behaviour {
 public:
  static void LoadNextScene();

 protected:
  void Start() override;
  void Update() override;

 private:
  Ref<InputPlayer> confirmPlayer_;

  TYPE(BootScreen, Behaviour)
};

}  // namespace halvorn
