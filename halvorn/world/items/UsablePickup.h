#pragma once

#include "halvorn/world/items/AnimatedSwitchable.h"

namespace halvorn {

/// Gives the player some of his hit points back, once.
class UsablePickup : public AnimatedSwitchable {
 public:
  std::string GetPromptText() const override;
  void Use() override;

 private:
  TYPE(UsablePickup, AnimatedSwitchable)
};

}  // namespace halvorn
