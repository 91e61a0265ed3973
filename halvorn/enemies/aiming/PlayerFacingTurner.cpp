/*
 * Turns its object smoothly towards the player's aim point while he is within range.
 */
#include "halvorn/enemies/aiming/PlayerFacingTurner.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(PlayerFacingTurner, FIELDS(range, turnRate), MUST_HAVE(range, turnRate))

void PlayerFacingTurner::Update() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const Vector3 way = player->body->GetAimTransform()->Position() - transform->Position();
  if (way.Magnitude() >= range || way == Vector3::Zero) return;
  // The exponential keeps the pace independent of the frame rate: at a turnRate of 2, one frame of
  // 0.1 seconds closes about 18 percent of the gap, as do two of 0.05.
  transform->SetRotation(Quaternion::Slerp(transform->Rotation(), Quaternion::LookRotation(way),
                                           1 - std::exp(-turnRate * Time::deltaTime)));
}

}  // namespace halvorn
