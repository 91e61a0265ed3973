/*
 * Sets the weight of the PostProcessVolume on the same object by the player's state, by time since
 * enabling, or by whether the main camera has a clear line to the place. PlayerStateVolume asks
 * Holds at each Update and fades towards 1 or 0. The other two share IsInSight, which tests the
 * line only and not where the camera looks.
 */
#include "halvorn/lighting/screen/StateVolumes.h"

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/gadgets/CloakField.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

ENUM(PlayerCondition, Dead, LastStand, Struck, Thrown, Falling, Exhausted, Cloaked, Riding, Moonlit,
     Alarmed, Veiled)
DESCRIBE(PlayerStateVolume, FIELDS(condition, fadeIn, fadeOut), NEEDS(PostProcessVolume))
DESCRIBE(TimedVolume, FIELDS(weightOverTime, onlyInSight), NEEDS(PostProcessVolume))
DESCRIBE(SightedVolume, NEEDS(PostProcessVolume))

constexpr float kStruck = 0.2f;     // seconds after a hit
constexpr float kFastFall = -21;    // metres a second
constexpr float kNoEnergy = 0.06f;  // of all he can have

static bool IsRiding() {
  const auto lift = RunFlowController::Instance();
  // The lift may be active while it is only being browsed, which doesn't count as a ride.
  return lift && lift->IsActive() && !lift->IsBrowsing();
}

bool PlayerStateVolume::Holds(PlayerCondition condition) {
  const auto player = PlayerCharacter::Instance();
  // Every condition needs the player and his hub, so without them none holds, not even those that
  // ask other managers.
  if (!player || !player->hub) return false;
  const auto alerts = LevelAlertManager::Instance();
  switch (condition) {
    case PlayerCondition::Dead:  // until he goes into the white: it would burst out of the dark
      return player->IsDead() && !PostProcessFeedbackDriver::IsTransitioning();
    case PlayerCondition::LastStand:
      return player->protectionWindowEnd != 0;
    case PlayerCondition::Struck: {
      const float last = player->damageHandler ? player->damageHandler->lastHitTime : 0;
      // A time of 0 stands for no hit yet. After a hit at 12 seconds this holds until 12.2.
      return last > 0 && Time::time < last + kStruck;
    }
    case PlayerCondition::Thrown:
      return player->hub->OutOfControl.IsActive();
    case PlayerCondition::Falling:
      return player->runMode && player->motor && player->motor->Velocity().y < kFastFall;
    case PlayerCondition::Exhausted:
      // With a maximum of 100 this holds below 6. The test for a maximum above 0 keeps out players
      // who have no energy at all to spend.
      return player->runMode && player->maxEnergy > 0 &&
             player->energy < player->maxEnergy * kNoEnergy;
    case PlayerCondition::Cloaked:
      return CloakField::Current() && CloakField::Current()->IsHiding();
    case PlayerCondition::Riding:
      return IsRiding();
    case PlayerCondition::Moonlit:
      return player->runMode && alerts && alerts->hasKindFourItems;
    case PlayerCondition::Alarmed:
      return alerts && alerts->HasAlertTime();
    case PlayerCondition::Veiled: {
      const auto level = LevelManager::Instance();
      return level && !level->ItemsOf(WorldItemKind::Illusion).empty();
    }
  }
  return false;
}

void PlayerStateVolume::Update() {
  const bool holds = Holds(condition);
  const float time = holds ? fadeIn : fadeOut;
  // A fadeIn of 0.25 and a frame of 0.05 seconds give steps of 0.2, so five frames to full weight.
  // A time of 0 gives the whole step at once. Unscaled time keeps the fade at its pace when the
  // game's time is slowed.
  const float step = time > 0 ? Time::unscaledDeltaTime / time : 1;
  // Clamp01 ends at exactly 0 or 1, so the comparison stops further writes once the fade is done.
  if (weight_ != (holds ? 1 : 0)) SetWeight(Mathf::Clamp01(weight_ + (holds ? step : -step)));
}

void PlayerStateVolume::SetWeight(float weight) {
  weight_ = weight;
  GetComponent<PostProcessVolume>()->weight = weight;
}

/// Of the player, whichever way he turns.
static bool IsInSight(const Transform& place) {
  const auto eye = Camera::main();
  // Without a main camera nothing is in sight.
  return eye && !SceneObjectUtility::IsLineBlocked(place.Position(), eye->transform->Position());
}

void TimedVolume::OnEnable() {
  start_ = Time::time;
  // Sets the weight for time 0 at once, so the volume doesn't show the one left from before;
  // start_ has to be set first.
  Update();
}

void TimedVolume::Update() {
  const bool shows = !onlyInSight || IsInSight(*transform);
  // The clock runs on while the place is hidden, so when it is seen again the curve goes on at the
  // present time.
  GetComponent<PostProcessVolume>()->weight =
      shows ? weightOverTime.Evaluate(Time::time - start_) : 0;
}

void SightedVolume::OnEnable() { GetComponent<PostProcessVolume>()->weight = 0; }

void SightedVolume::Update() {
  constexpr float kFade = 0.4f;  // seconds; he may pass a pillar
  float& weight = GetComponent<PostProcessVolume>()->weight;
  // The bool serves as a target of 1 or 0. A frame of 0.1 seconds moves the weight by 0.25, and a
  // change of sight half way turns it round from where it is.
  weight = Mathf::MoveTowards(weight, IsInSight(*transform), Time::unscaledDeltaTime / kFade);
}

}  // namespace halvorn
