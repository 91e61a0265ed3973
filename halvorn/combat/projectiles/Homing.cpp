/*
 * Finds the point that a shot steers at. Projectile calls Goal with the time that has passed; it
 * gives the player's aim point or the place of target_, for which FindVictim searches by the
 * weapon's rules. Because target_, searchPause_ and hasGivenUp carry over from call to call, each
 * shot needs a Homing of its own. WeakSpot uses none of that state.
 */
#include "halvorn/combat/projectiles/Homing.h"

#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/physics/Physics.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

static const Transform& PlayersEye() {
  return *PlayerCharacter::Instance()->overlayCamera->transform;
}

static RaycastHit SeenByPlayer() {
  constexpr float kFar = 100;  // metres
  return Physics::Raycast(PlayersEye().Position(), PlayersEye().Forward(), kFar, kAimedLayers);
}

Vector3 Homing::AimPoint() {
  constexpr float kSky = 200;  // metres
  const RaycastHit hit = SeenByPlayer();
  return hit ? hit.point : PlayersEye().Position() + PlayersEye().Forward() * kSky;
}

Ref<Transform> Homing::WeakSpot(const StunnableBody& machine, Vector3 from) {
  if (!machine.CanBeHit()) return {};
  Ref<Transform> best;
  float nearest = Mathf::kInfinity;
  for (const auto& part : machine.GetComponentsInChildren<DamageableBody>()) {
    if (!part->IsIntact()) continue;
    // One intact part is enough for a smaller machine to be aimed at as a whole; only for a
    // GreatMachine does the loop go on to compare parts.
    if (machine.kind != BodyKind::GreatMachine) return machine.GetAimTransform();
    const auto point = part->GetTargetPoint();
    const float distance = Vector3::Distance(point->Position(), from);
    if (part->homingExcluded || distance >= nearest) continue;
    nearest = distance;
    best = point;
  }
  return best;
}

/// Where no machine is, many together fly at the thing that the player looks at; they would spread
/// round it.
static Ref<Transform> FindAimedThing(const Projectile& shot) {
  if (!shot.Owner() || !shot.Owner()->isPlayerBody) return {};
  const RaycastHit hit = SeenByPlayer();
  const auto body = hit ? hit.collider->GetComponentInParent<DamageableBody>() : nullptr;
  return body && body->IsIntact() ? body->GetTargetPoint() : nullptr;
}

static Ref<Transform> FindVictim(const Projectile& shot) {
  constexpr float kWidest = 35;  // degrees off its way
  const WeaponItem& weapon = *shot.Weapon();
  // Not his feet: it would end on the floor before him.
  if (weapon.homeOnPlayer) return PlayerCharacter::Instance()->body->GetAimTransform();
  const Vector3 place = shot.transform->Position(), forward = shot.transform->Forward();
  const float reach = weapon.homingSearchRadius;
  const bool isOneOfMany = shot.generation > 0;  // each takes whoever is nearest to its own way
  Ref<Transform> best;
  float nearest = Mathf::kInfinity;
  // The reach is both radius and length: with 10 the sweep touches bodies up to 20 metres ahead,
  // and the angle below narrows it.
  const auto hits = Physics::SphereCastAll(place, reach, forward, reach,
                                           GameSettings::Instance()->targetLayerMask);
  for (const RaycastHit& hit : hits) {
    const auto body = hit.collider->GetComponentInParent<DamageableBody>();
    if (!body || body->homingExcluded || !body->IsIntact()) continue;
    const auto point = body->GetTargetPoint();
    const Vector3 way = point->Position() - place;
    const float angle = Vector3::Angle(forward, way);
    // A single shot compares squared metres, so 5 metres at 30 degrees (25) beats 10 metres
    // straight ahead (100); one of many compares 30 with 0 and takes the latter.
    const float distance = isOneOfMany ? angle : way.SqrMagnitude();
    if (angle > kWidest || distance >= nearest ||
        SceneObjectUtility::IsLineBlocked(place, point->Position()))
      continue;
    // Only a body that passed the line test may set this, or one behind a wall would keep out a
    // farther one in view.
    nearest = distance;
    best = point;
  }
  return best || !isOneOfMany ? best : FindAimedThing(shot);
}

std::optional<Vector3> Homing::Goal(const Projectile& shot, float age, float seconds) {
  constexpr float kFaithfulTime = 3;  // seconds in which it doesn't give up
  const WeaponItem& weapon = *shot.Weapon();
  searchPause_ -= seconds;
  if (hasGivenUp || searchPause_ > 0) return {};
  // With a limit of 60 degrees, a target 70 degrees off is kept at 2.9 seconds and given up at
  // 3.1; a limit of 0 turns this off.
  if (age > kFaithfulTime && weapon.homingGiveUpAngle > 0 && target_ &&
      Vector3::Angle(shot.transform->Forward(), target_->Position() - shot.transform->Position()) >
          weapon.homingGiveUpAngle) {
    hasGivenUp = true;
    if (GameSettings::Debug().logDamage) Log::Info("Gives up its target", &shot);
    return {};
  }
  if (weapon.homeOnAimPoint) return AimPoint();
  if (!target_) {
    // The sweep and its line tests aren't repeated in each frame while nobody is there.
    searchPause_ = weapon.homingRetargetInterval;
    target_ = FindVictim(shot);
  }
  return target_ ? std::optional(target_->Position()) : std::nullopt;
}

}  // namespace halvorn
