/*
 * Throws the player off a pad, and pulls or pushes him with a field about a point. The pad
 * replaces his velocity in one go when he touches it; the field sends a small impact in each
 * physics step while there is a player. What OnDrawGizmos shows is a separate estimate from
 * measured scales: RebuildPreview fills the points once NeedsRebuild finds power, shape or place
 * changed.
 */
#include "halvorn/world/zones/LaunchPad.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/Gizmos.h"
#include "engine/physics/Collider.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/lighting/film/ViewEffects.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/FloatRange.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(LaunchPad,
         FIELDS(power, soundEvent, cooldown, arcShape, previewCount, horizontalScale, verticalScale,
                heightOffset),
         CALLS(RebuildPreview), MUST_HAVE(power))
DESCRIBE(PlayerPushField, FIELDS(rampTime, farStrength, nearStrength, outerRadius, innerRadius))
AT_START(NeedsOneOf("PlayerPushField", {"farStrength", "nearStrength"}));

constexpr float kStepsPerSecond = 60;  ///< the motor counts in these

void LaunchPad::OnTriggerEnter(Collider& other) {
  if (Time::timeScale == 0) return;
  const auto player = PlayerCharacter::WhoseBody(other);
  if (!player) return;
  // A newcomer's entry starts at 0, so his first touch counts. The time belongs to the object of
  // the collider that touched.
  float& readyTime = readyTimes_[Ref(other.gameObject)];
  if (Time::time < readyTime) return;
  readyTime = Time::time + cooldown;
  const Vector3 push = transform->Up() * (power * kStepsPerSecond);
  const Vector3 level = SpatialMath::Flatten(player->hub->Velocity.Get());
  player->motor->RestartFall();
  player->damageHandler->SpareNextLanding();
  player->jumpAbility->Land();
  // His speed along the ground stays and that up or down is dropped, so a fall doesn't eat into
  // the throw: power 0.5 adds 30 metres a second along the pad's up axis.
  player->hub->Velocity.Set(level + push);
  SoundEventManager::PostEvent(soundEvent, gameObject);
  if (const auto view = GetComponent<ViewEffects>()) view->Play();
}

bool LaunchPad::NeedsRebuild() const {
  return power != lastPower_ || arcShape != lastArcShape_ || transform->ChangeCount() != lastPlace_;
}

void LaunchPad::RebuildPreview() {
  lastPower_ = power;
  lastArcShape_ = arcShape;
  lastPlace_ = transform->ChangeCount();
  previewPoints_.clear();
  const Vector3 up = transform->Up();
  const Vector3 way = Vector3(up.x, 0, up.z) * (horizontalScale * power);
  // An upright pad of power 1 gives 21.2 - 4.4 = 16.8 metres; at power 0.2 it comes out below 0,
  // and nothing is drawn.
  const float apex = up.y * verticalScale * power - heightOffset;
  constexpr int kMostPoints = 1000;
  // Written as a negation so that NaN is turned away as well. A single point would make
  // previewCount - 1 a divisor of 0.
  if (!(apex >= 0) || previewCount < 2 || previewCount > kMostPoints) return;
  const float rise = std::clamp(arcShape, 0.01f, 0.99f);
  const bool isStraightUp = way.SqrMagnitude() == 0;
  for (int i = 0; i < previewCount; ++i) {
    const float part = static_cast<float>(i) / static_cast<float>(previewCount - 1);
    // Two halves of parabolas that meet at the apex; straight up, two even ways.
    const float away = (part - rise) / (part > rise ? 1 - rise : rise);
    // With a rise of 0.85, part 0.425 gives away -0.5 and a height of 0.75; part 0.85 gives the
    // full 1, and both ends give 0.
    const float height = isStraightUp ? 1 - std::abs(2 * part - 1) : 1 - away * away;
    previewPoints_.push_back(transform->Position() + way * part + Vector3::Up * (apex * height));
  }
}

void LaunchPad::OnDrawGizmos() {
  if (NeedsRebuild()) RebuildPreview();
  Gizmos::color = Color::Yellow;
  for (std::size_t i = 1; i < previewPoints_.size(); ++i)
    Gizmos::DrawLine(previewPoints_[i - 1], previewPoints_[i]);
}

void PlayerPushField::FixedUpdate() {
  const auto player = PlayerCharacter::Instance();
  // Counted even without a player, so the ramp runs from enabling and not from his arrival.
  elapsed_ += Time::fixedDeltaTime;
  if (!player) return;
  const Vector3 way = transform->Position() - player->transform->Position();
  const float ramp = rampTime > 0 ? Mathf::Clamp01(elapsed_ / rampTime) : 1;
  const float far = FloatRange{innerRadius, outerRadius}.InverseLerp(way.Magnitude());
  const float strength = ramp * Mathf::Lerp(nearStrength, farStrength, far);
  player->hub->ForceImpact.Send(way.Normalized() * (strength * Time::timeScale));
}

}  // namespace halvorn
