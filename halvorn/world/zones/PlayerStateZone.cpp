/*
 * Switches the player's state when his body enters a zone. An activating zone takes him out of
 * play and marks the level's gameplay as active; the other kind brings him back, and ReturnToPlay
 * then tells listeners, music, level and the device linked to him. WeaponZone works alone and just
 * switches his weapons.
 */
#include "halvorn/world/zones/PlayerStateZone.h"

#include <utility>

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

DESCRIBE(PlayerStateZone, FIELDS(activate, skipMusic, requireDeviceIdle, device))
DESCRIBE(WeaponZone, FIELDS(disableWeapons))

void PlayerStateZone::OnTriggerEnter(Collider& other) {
  const auto player = PlayerCharacter::WhoseBody(other);
  if (!player || !player->runMode || LevelManager::IsLevelOver()) return;
  // At 0 or 1 the device stands at an end and counts as idle, as does one that is missing or
  // disabled.
  const bool isMoving =
      device && device->isActiveAndEnabled() && device->Progress() > 0 && device->Progress() < 1;
  if (requireDeviceIdle && isMoving) return;
  if (activate) {
    player->SetActiveState(true);
    if (const auto level = LevelManager::Instance()) level->gameplayActive = true;
  } else if (player->outOfPlay) {
    player->SetActiveState(false);
    // Skipping leaves out all of ReturnToPlay, the linked device included.
    if (!skipMusic) ReturnToPlay();
  }
}

void PlayerStateZone::ReturnToPlay() {
  PlayerCharacter::ReturnedToPlay.Raise();
  if (const auto music = AudioStateController::Instance()) music->PlayLevelMusic();
  if (const auto level = LevelManager::Instance()) level->musicStarted = true;
  const auto player = PlayerCharacter::Instance();
  // The link is emptied before the call, so a second return finds nothing to disable.
  if (player->linkedDevice) std::exchange(player->linkedDevice, {})->DisableLinkedBehaviour();
}

void WeaponZone::OnTriggerEnter(Collider& other) {
  const auto player = PlayerCharacter::WhoseBody(other);
  if (!player) return;
  disableWeapons ? player->DisableWeapons() : player->EnableWeapons();
}

}  // namespace halvorn
