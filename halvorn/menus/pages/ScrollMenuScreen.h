#pragma once

#include "halvorn/menus/pages/MenuPage.h"

namespace halvorn {

/// What the player carries, slot by slot.
class ScrollMenuScreen : public SingletonPage<ScrollMenuScreen> {
 public:
  static bool IsOpen() { return false; }

  TYPE(ScrollMenuScreen, SingletonPage)
};

}  // namespace halvorn
