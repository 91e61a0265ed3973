/*
 * Answers how the player and a machine stand to one another, without state of its own: each call
 * asks the player and the managers anew. IsPlayerNear builds on IsPlayerHidden, and TimeToTurnTo
 * on IsBeforePlayer.
 */
#include "halvorn/enemies/PlayerNear.h"

#include "engine/physics/Physics.h"
#include "halvorn/Layers.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/run/level/LevelAlertManager.h"

namespace halvorn {

bool IsPlayerHidden() {
  const auto player = PlayerCharacter::Instance();
  return !player || player->noiseSuppressed || LevelAlertManager::IsPlayerSafe();
}

bool IsPlayerNear(const Transform& machine, float distance) {
  const auto player = PlayerCharacter::Instance();
  // This also covers a missing player, so he can be used without a check below.
  if (IsPlayerHidden()) return false;
  const Vector3 place = machine.Position();
  if (Vector3::Distance(player->transform->Position(), place) >= distance) return false;
  if (player->IsInCurrentArea(machine.gameObject)) return true;
  // The line from the camera ends two metres above the machine's origin, so what is low around its
  // foot doesn't hide it.
  constexpr Vector3 kTop = Vector3::Up * 2;
  return !Physics::Linecast(player->cameraRig->transform->Position(), place + kTop, kSolidLayers);
}

bool IsBeforePlayer(const Transform& machine) {
  return OffscreenIndicatorManager::IsOnScreen(machine.Position(), 0);
}

float TimeToTurnTo(const Transform& machine) {
  constexpr float kTurn = 0.6f;
  return IsBeforePlayer(machine) ? 0 : kTurn;
}

}  // namespace halvorn
