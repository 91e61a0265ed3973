/*
 * Brings the player back to where he stood at the start, once he has fallen depth metres below it.
 */
#include "halvorn/world/zones/SafetyNet.h"

#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"

namespace halvorn {

DESCRIBE(SafetyNet, FIELDS(depth))

void SafetyNet::Start() {
  if (const auto player = PlayerCharacter::Instance())
    beginning_ = player->transform->Position() + Vector3::Up * 0.1f;
}

void SafetyNet::Update() {
  const auto player = PlayerCharacter::Instance();
  if (!player || player->transform->Position().y > beginning_.y - depth) return;
  // Stopped first, or he would take the speed of his fall along.
  player->motor->Stop();
  player->MoveToPosition(beginning_);
}

}  // namespace halvorn
