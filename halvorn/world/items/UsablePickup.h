#pragma once

#include <vector>

#include "halvorn/world/items/AnimatedSwitchable.h"

namespace halvorn {

/// Gives the player some of his hit points back, once. Its animator may have a trigger "Use".
class UsablePickup : public AnimatedSwitchable {
 public:
  std::vector<Ref<GameObject>> removedObjects;  ///< gone with its use

  std::string GetPromptText() const override;
  void Use() override;

 private:
  TYPE(UsablePickup, AnimatedSwitchable)
};

}  // namespace halvorn
