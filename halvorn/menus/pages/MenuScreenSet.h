#pragma once

#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class GameObject;
}

namespace halvorn {

/// The menu over a paused game.
class MenuScreenSet : public SingletonPage<MenuScreenSet, GameplayMenuPage> {
 public:
  Ref<GameObject> giveUpRow;  ///< is there in a level

  static bool IsMenuOpen() { return Instance() && Instance()->isOpen_; }
  /// Something else has the player's attention; the menu can't be opened now.
  static bool IsGameplayBlocked();
  /// Goes back from the page that is open, whichever it is.
  static void BackCurrent();
  /// Opens the overview over the level.
  static void SetMenuInputBlocking();

  void Open() override;
  void Close() override;
  void GiveUp();       ///< the run; from a page over this one, which asks first
  static void Quit();  ///< the game

  // Behind a menu the picture is dark and out of focus.
  static void EffectsOn();
  static void EffectsOff();

 private:
  bool isOpen_ = false;  ///< also while a page lies over it

  TYPE(MenuScreenSet, SingletonPage)
};

}  // namespace halvorn
