#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Holds the player while a level is built, and on the way back from one.
class PlayerStartAnchor : public SingletonBehaviour<PlayerStartAnchor> {
 public:
  /// At the base.
  void HoldPlayer();
  /// At the start of the level that is being built.
  void HoldPlayerForBuild();
  void TurnAround();
  void TurnBack();
  void Hide();
  void SetVisible();
  void ShowDockScreen();

 private:
  TYPE(PlayerStartAnchor, SingletonBehaviour<PlayerStartAnchor>)
};

}  // namespace halvorn
