/*
 * Two sources feed one shake, that of the player's camera rig: CameraShakeSource once for each
 * call of Shake, ProximityShakeSource in each step of physics while he stands on the ground within
 * its reach. Both go through ShakeRig, where strengths add up.
 */
#include "halvorn/world/feedback/ShakeSources.h"

#include <cmath>

#include "engine/animation/Animator.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"

namespace halvorn {

DESCRIBE(CameraShakeSource, FIELDS(startStrength, multiplier, rigDecay), CALLS(Shake))
DESCRIBE(ProximityShakeSource,
         FIELDS(startStrength, endStrength, maxDistance, falloffStart, falloffExponent, multiplier,
                rigDecay, enabledShake, animator),
         CALLS(SetBoolOn, SetBoolOff))

static void ShakeRig(float strength, float decay) {
  const auto player = PlayerCharacter::Instance();
  // A value that isn't finite would stay in the sum for good.
  if (!player || !player->cameraRig || !std::isfinite(strength)) return;
  // Unlike the strength the decay is replaced, so the last source to shake sets it for all.
  player->cameraRig->shakeDecay = decay;
  player->cameraRig->shakeStrength += strength;
}

void CameraShakeSource::Shake() { ShakeRig(startStrength * multiplier, rigDecay); }

void ProximityShakeSource::Start() {
  if (!animator) animator = GetComponentInChildren<Animator>();
}

void ProximityShakeSource::SetBoolOn() {
  if (animator) animator->SetBool(kWorks, true);
}
void ProximityShakeSource::SetBoolOff() {
  if (animator) animator->SetBool(kWorks, false);
}

float ProximityShakeSource::StrengthAt(float distance) const {
  // Also keeps both divisions below from a zero.
  if (distance > maxDistance || maxDistance <= 0 || startStrength <= 0) return 0;
  const float part = distance / maxDistance;
  // Falls by equal factors over equal distances. With the defaults 10 m gives about 0.12; at 15 m
  // 0.035 is left, and the falloff takes 0.5 cubed, an eighth, off it. At 20 m nothing remains.
  const float strength = startStrength * std::pow(endStrength / startStrength, part);
  if (part <= falloffStart) return strength;
  return strength * (1 - std::pow((part - falloffStart) / (1 - falloffStart), falloffExponent));
}

void ProximityShakeSource::FixedUpdate() {
  const auto player = PlayerCharacter::Instance();
  if (!enabledShake || !player || player->outOfPlay || !player->motor->Grounded()) return;
  const float distance = Vector3::Distance(player->transform->Position(), transform->Position());
  if (const float strength = StrengthAt(distance); strength > 0)
    ShakeRig(strength * multiplier, rigDecay);
}

}  // namespace halvorn
