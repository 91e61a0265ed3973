#pragma once

#include <vector>

#include "halvorn/world/items/AnimatedSwitchable.h"

namespace engine {
class Collider;
}

namespace halvorn {

/// Gives the player some of his hit points back, once. Its animator may have a trigger "Use".
class UsablePickup : public AnimatedSwitchable {
 public:
  std::vector<Ref<GameObject>> removedObjects;  ///< gone with its use
  std::vector<Ref<Collider>> usedColliders;     ///< there from then on

  std::string GetPromptText() const override;
  void Use() override;

 protected:
  void Start() override;

 private:
  TYPE(UsablePickup, AnimatedSwitchable)
};

}  // namespace halvorn
