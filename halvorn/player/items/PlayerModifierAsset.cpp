#include "halvorn/player/items/PlayerModifierAsset.h"

#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/motor/FirstPersonMotor.h"

namespace halvorn {

DESCRIBE(PlayerModifierAsset, FIELDS(movementMode, noEnergyUse, replacesJump, keepsJumpLimit,
                                     jumpCount, hasRigState, rigState))

void PlayerModifierAsset::ApplyToPlayer() {
  PlayerCharacter& player = *PlayerCharacter::Instance();
  player.hoverReplacesJump = replacesJump;
  player.keepDefaultJumpLimit = keepsJumpLimit;
  if (!keepsJumpLimit) {
    player.jumpAbility->SetJumpLimitSource(this);
    player.bonusJumps = jumpCount;
  }
  if (!hasRigState || rigState.empty()) return;
  player.SetRigState(rigState);
  player.motor->gravityOff = true;
}

void PlayerModifierAsset::RemoveFromPlayer() {
  PlayerCharacter& player = *PlayerCharacter::Instance();
  player.jumpAbility->ClearJumpLimitSource();
  if (!hasRigState || rigState.empty()) return;
  player.SetRigState(PlayerState::kDefault);
  player.motor->gravityOff = false;
}

}  // namespace halvorn
