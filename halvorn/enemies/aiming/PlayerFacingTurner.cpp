#include "halvorn/enemies/aiming/PlayerFacingTurner.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(PlayerFacingTurner, FIELDS(range, turnRate))

void PlayerFacingTurner::FixedUpdate() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  toPlayer_ = player->transform->Position() - transform->Position();
  if (toPlayer_.Magnitude() >= range || toPlayer_ == Vector3::Zero) return;
  transform->SetRotation(Quaternion::Slerp(
      transform->Rotation(), Quaternion::LookRotation(toPlayer_), turnRate * Time::deltaTime));
}

}  // namespace halvorn
