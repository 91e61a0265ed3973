#pragma once

#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/player/abilities/JumpAbility.h"

namespace halvorn {

/// How a character moves beyond walking: the item in the player's tool holder.
class PlayerModifierAsset : public ContentDefinition, public JumpLimitSource {
 public:
  int movementMode = 0;       ///< 0 none, 1 hover, 2 free dashes, 3 flying
  bool noEnergyUse = false;   ///< neither hovering nor dashing costs any
  bool replacesJump = false;  ///< hovers from the ground, where others jump
  bool keepsJumpLimit = false;
  int jumpCount = 1;         ///< in the air, unless it keeps the limit
  bool hasRigState = false;  ///< switches `rigState` on in all parts of the rig
  std::string rigState;

  void ApplyToPlayer();
  void RemoveFromPlayer();
  int GetJumpLimit() const override { return jumpCount; }

  TYPE(PlayerModifierAsset, ContentDefinition)
};

}  // namespace halvorn
