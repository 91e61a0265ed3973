#pragma once

#include "engine/scene/GameObject.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// The menu that the game starts with.
class MainMenuController : public SingletonBehaviour<MainMenuController> {
 public:
  Ref<GameObject> consoleButtonA, consoleButtonB;  ///< shown only by switches of the console

  /// Real time at which the menu came up; for a second from then on only its music is heard.
  static inline Static<float> soundHoldStart{-1.f};

  void RefreshButtons();

 protected:
  void Start() override;

  TYPE(MainMenuController, SingletonBehaviour<MainMenuController>)
};

}  // namespace halvorn
