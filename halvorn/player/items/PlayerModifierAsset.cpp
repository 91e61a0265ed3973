/*
 * Copies an item's jump and hover settings into the player character and switches his rig state,
 * which goes back to the default on removal.
 */
#include "halvorn/player/items/PlayerModifierAsset.h"

#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerStates.h"

namespace halvorn {

DESCRIBE(PlayerModifierAsset, FIELDS(movementMode, noEnergyUse, replacesJump, keepsJumpLimit,
                                     jumpCount, hasRigState, rigState))

void PlayerModifierAsset::ApplyToPlayer() {
  PlayerCharacter& player = *PlayerCharacter::Instance();
  player.hoverReplacesJump = replacesJump;
  player.keepDefaultJumpLimit = keepsJumpLimit;
  if (!keepsJumpLimit) {
    // The asset itself becomes the source of the limit, and its GetJumpLimit answers with the same
    // jumpCount.
    player.jumpAbility->SetJumpLimitSource(this);
    player.bonusJumps = jumpCount;
  }
  if (hasRigState && !rigState.empty()) player.SetRigState(rigState);
}

void PlayerModifierAsset::RemoveFromPlayer() {
  PlayerCharacter& player = *PlayerCharacter::Instance();
  player.jumpAbility->ClearJumpLimitSource();
  // Same condition as when applying: an item that set no state leaves the current one alone.
  if (hasRigState && !rigState.empty()) player.SetRigState(PlayerState::kDefault);
}

}  // namespace halvorn
