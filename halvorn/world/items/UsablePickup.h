#pragma once

#include "halvorn/world/items/AnimatedSwitchable.h"

namespace halvorn {

/// Something that gives the player a part of his hit points back when he uses it.
class UsablePickup : public AnimatedSwitchable {
 public:
  void Use() override { Finish(); }

  TYPE(UsablePickup, AnimatedSwitchable)
};

}  // namespace halvorn
