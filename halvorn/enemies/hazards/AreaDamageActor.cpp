/*
 * Hurts the player and other bodies within its reach, or knocks the bodies down, through a
 * collider or a sphere that Update queries while pulsing. Touch leaves out its own parts and
 * mostly its source's, then tries HitPlayer and HitBody on the same collider; sleeping bodies
 * gathered by Start go straight to HitBody. Both share the cooldowns in victims_, and test their
 * exemptions before they ask it.
 */
#include "halvorn/enemies/hazards/AreaDamageActor.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(AreaDamageActor,
         FIELDS(damage, pushStrength, flatPush, hitCooldown, shakeStrength, selfDestruct,
                ignorePlayer, ignoreBodies, skippedKinds, skipFirstCounter, pulsing, radius,
                growDuration, hitLayers, useNearby, gatherRadius, knockDown, knockDownTime,
                sourceBody, sourceObject))

constexpr float kDeadlyBlow = 100;  // hit points

void AreaDamageActor::Start() {
  startTime_ = Time::time;
  // Update overwrites radius while it grows, so the full size has to be kept apart.
  fullRadius_ = radius;
  if (pulsing && hitLayers == 0 && !useNearby)
    Log::Error("Without hitLayers its sphere reaches nobody", this);
  if (!pulsing && !GetComponentInChildren<Collider>(true))
    Log::Error("It hurts nobody without a collider, or a sphere: \"pulsing\": true", this);
  if (ignorePlayer && ignoreBodies)
    Log::Error(
        "It hurts nobody: it ignores the player, and all others without \"ignoreBodies\": false",
        this);
  const auto level = LevelManager::Instance();
  if (!useNearby || !level) return;
  // Gathered once, by the distance at the start: a body that comes near later isn't added.
  for (StunnableBody& body : Alive(level->allBodies))
    if (Vector3::Distance(body.transform->Position(), transform->Position()) < gatherRadius)
      nearbyBodies_.push_back(&body);
}

void AreaDamageActor::Update() {
  if (Time::timeScale == 0) return;
  // With a full radius of 6 and a growDuration of 2, it reaches 1.5 after half a second, and stays
  // at 6 from the second second on.
  if (growDuration > 0)
    radius = fullRadius_ * Mathf::Clamp01((Time::time - startTime_) / growDuration);
  if (!pulsing || !PlayerCharacter::Instance()) return;
  const Vector3 centre = transform->Position();
  const auto inside = Physics::OverlapSphere(centre, radius, hitLayers);
  for (Collider& other : Alive(inside)) Touch(other);
  // Only those asleep are hit from this list, by the distance to their origin. As this goes round
  // Touch, such a hit never sets off selfDestruct.
  for (StunnableBody& body : Alive(nearbyBodies_)) {
    const bool isInside = Vector3::Distance(body.transform->Position(), centre) < radius;
    if (body.isAsleep && isInside && !ignoreBodies && body.damageBody) HitBody(*body.damageBody);
  }
}

void AreaDamageActor::Touch(Collider& other) {
  // Update goes on through its list of colliders even if an earlier one has made this switch
  // itself off.
  if (!isActiveAndEnabled()) return;
  const auto root = other.transform->Root();
  if (root == transform->Root()) return;
  if (sourceBody && !sourceBody->harmsItself && root == sourceBody->transform->Root()) return;

  const bool hitPlayer = !ignorePlayer && HitPlayer(other);
  // A trigger doesn't count as part of a body, though HitPlayer has been offered it all the same.
  const auto target = ignoreBodies || other.IsTrigger() ? nullptr : Victims::AsBody(other);
  const bool hitBody = target && HitBody(*target);
  if (!selfDestruct || !(hitPlayer || hitBody)) return;
  if (const auto own = GetComponentInChildren<DamageableBody>()) own->TakeDamage(kDeadlyBlow);
}

/// It may reach through a wall or a floor; what it does ends there. Nobody is hidden whose head,
/// middle or feet aren't.
static bool IsHidden(const Collider& victim, Vector3 from) {
  // With a middle at 1 m and a half height of 1 m, it tries 1, 1.8 and 0.2 m; one free line is
  // enough.
  const Bounds bounds = victim.WorldBounds();
  for (const float part : {0.f, 0.8f, -0.8f})
    if (!SceneObjectUtility::IsLineBlocked(from,
                                           bounds.center + Vector3::Up * (part * bounds.extents.y)))
      return false;
  return true;
}

bool AreaDamageActor::HitPlayer(Collider& other) {
  const auto player = Victims::AsPlayer(other);
  if (!player || IsHidden(other, transform->Position())) return false;
  const auto body = player->GetComponent<StunnableBody>();
  if (skipFirstCounter && body && body->HasFirstCounter()) return false;
  if (useNearby && body && body->HasSecondCounter()) return false;
  // Blows on a shield are counted in keptOff_, not in victims_, or their cooldown would delay the
  // first real hit.
  if (body && body->IsShielded()) {  // as soon as that is over it hits him
    if (keptOff_.Hit(*player, hitCooldown)) RunModifierDispatcher::ForwardDamageAbsorbed(damage);
    return false;
  }
  if (!victims_.Hit(*player, hitCooldown)) return false;
  Vector3 away = player->transform->Position() - transform->Position();
  // Flattened before it is normalized, so the push keeps its full strength: from (3, 4, 0), a
  // strength of 5 gives (5, 0, 0) instead of (3, 4, 0).
  if (flatPush) away.y = 0;
  if (!Victims::HurtPlayer(*player, damage, away.Normalized() * pushStrength, transform, {},
                           sourceBody))
    return false;
  if (shakeStrength > 0)
    NamedHandlerRegistry::Call<void(float)>(player->transform->Root(), PlayerHandler::kShakeView,
                                            shakeStrength);
  triggered_();
  gameObject->SendMessage(MessageNames::kHit);
  return true;
}

/// A wave runs out over its floor, and ends at the walls.
static bool IsBeyondWall(const Transform& wave, const StunnableBody& body) {
  return SceneObjectUtility::IsLineBlocked(wave.Position() + Vector3::Up,
                                           body.GetAimTransform()->Position());
}

bool AreaDamageActor::HitBody(DamageableBody& target) {
  const auto body = Victims::ActorOf(target);
  // A target without an actor skips these exemptions; it can be damaged, but not knocked down.
  if (body) {
    if (growDuration > 0 && IsBeyondWall(*transform, *body)) return false;
    if (body == sourceBody && !body->harmsItself) return false;
    if (std::ranges::count(skippedKinds, body->kind) > 0) return false;
    if (skipFirstCounter && body->HasFirstCounter()) return false;
    if (useNearby && body->HasSecondCounter()) return false;
  }
  if (!victims_.Hit(target, hitCooldown)) return false;
  if (!knockDown) {
    // Taken before the blow, which may destroy the target: an empty reference afterwards counts as
    // a kill, and only kills are forwarded.
    const Ref<DamageableBody> victim = &target;
    const bool isBlow = target.TakeDamage(damage);
    if (isBlow && sourceObject && body && (!victim || victim->Victim().IsDead()))
      RunModifierDispatcher::ForwardHit(body, sourceObject);
  } else if (body)
    body->KnockDown(knockDownTime);
  // Damage counts as a hit whatever TakeDamage returned; a knock-down only where there was a body
  // to fall.
  return !knockDown || body;
}

}  // namespace halvorn
