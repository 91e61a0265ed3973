/*
 * Watches whether a foot touches solid ground, and when it comes down shakes the player's view,
 * the less the farther off he is. FixedUpdate finds the moment and Land does the rest, with a
 * blast first if one is wanted. ShakePlayerView shakes without any landing.
 */
#include "halvorn/world/feedback/GroundImpactFeedback.h"

#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"

namespace halvorn {

DESCRIBE(GroundImpactFeedback,
         FIELDS(strength, minDistance, maxDistance, spawnOnLanding, impactPrefab, probeOffset),
         CALLS(ShakePlayerView))

static void ShakeView(float strength) {
  const auto player = PlayerCharacter::Instance();
  if (player && player->cameraRig) player->cameraRig->Hub()->SmallShake.Send(strength);
}

void GroundImpactFeedback::Start() { source_ = transform->Root()->GetComponent<StunnableBody>(); }

void GroundImpactFeedback::FixedUpdate() {
  constexpr float kFoot = 1;  // metres
  const bool now =
      Physics::CheckSphere(transform->Position() + probeOffset, kFoot, 1 << Layer::Solid);
  // Only the change from air to ground counts. grounded_ begins as true, so one that starts on the
  // ground doesn't land.
  if (!std::exchange(grounded_, now) && now) Land();
}

void GroundImpactFeedback::Land() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const float distance = Vector3::Distance(player->transform->Position(), transform->Position());
  // Beyond this there is no blast either.
  if (distance >= maxDistance) return;
  if (spawnOnLanding) {
    const auto impact = Instantiate(impactPrefab, transform->Position(), Quaternion::Identity);
    const auto blast = impact ? impact->GetComponent<Explosion>() : nullptr;
    if (blast && source_) blast->SetSource(source_, {});
  }
  if (!player->motor->Grounded()) return;  // he sees and hears it, but the ground can't shake him
  // With the defaults it is full up to 5 m, half at 22.5 m and nothing at 40 m.
  ShakeView(strength * (1 - Mathf::InverseLerp(minDistance, maxDistance, distance)));
}

// Asks neither for distance nor for ground under him.
void GroundImpactFeedback::ShakePlayerView() { ShakeView(strength * 5); }

}  // namespace halvorn
