#pragma once

#include "halvorn/menus/pages/MenuPage.h"

namespace halvorn {

/// The menu over a paused game: go on, give up, settings.
class MenuScreenSet : public SingletonPage<MenuScreenSet> {
 public:
  static bool IsMenuOpen() { return false; }
  /// Something else has the player's attention; the menu can't be opened now.
  static bool IsGameplayBlocked() { return false; }
  /// Goes back from the page that is open, whichever it is.
  static void BackCurrent();
  /// Opens the overview over the level.
  static void SetMenuInputBlocking();

  // The picture behind a menu is dark and out of focus.
  void EffectsOn();
  void EffectsOff();

  TYPE(MenuScreenSet, SingletonPage)
};

}  // namespace halvorn
