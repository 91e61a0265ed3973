/*
 * Moves a machine that has been away from the player too long to a free spawn point near him.
 * FixedUpdate is the clock: awayTimer_ runs while he is out of reach, then NearestSpot picks a
 * place and Vanish freezes the machine and puts a marker there. From then on relocateTimer_ runs
 * until Appear moves it and sets it free. relocating_ tells the two phases apart, and a stun in
 * the second calls the move off. Shrink follows the same flag and timer, so the size needs no
 * steering of its own.
 */
#include "halvorn/enemies/flying/ParticleConstraintSpawner.h"

#include <limits>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/enemies/spawners/TakenPlaces.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {

DESCRIBE(ParticleConstraintSpawner,
         FIELDS(keepDistance, relocateDelay, markerPrefab, trail, reappearDelay),
         CALLS(StopTrail, RestoreTrail), MUST_HAVE(markerPrefab, relocateDelay))

void ParticleConstraintSpawner::Start() {
  size_ = transform->LocalScale();
  if (trail) trailRate_ = trail->emission.rateOverDistance;
  flyingAgent_ = GetComponent<FlyingAgent>();
  targetTracker_ = GetComponent<TargetTracker>();
  body_ = GetComponent<Rigidbody>();
  whole_ = GetComponent<StunnableBody>();
  if (whole_) whole_->keepBehaviours.push_back(this);  // who hides from it is in another room
}

void ParticleConstraintSpawner::StopTrail() {
  // The flag lets StopTrail and RestoreTrail be called twice in a row without harm, whoever calls
  // them.
  if (trail && !std::exchange(trailStopped_, true)) trail->emission.rateOverDistance = 0;
}

void ParticleConstraintSpawner::RestoreTrail() {
  if (trail && std::exchange(trailStopped_, false)) trail->emission.rateOverDistance = trailRate_;
}

/// He may see it go, and come up out of the hoop.
void ParticleConstraintSpawner::Shrink() {
  constexpr float kTime = 0.25f, kLeast = 0.02f;  // seconds; of its size
  // With a reappearDelay of 1 it begins to shrink at 0.75 seconds. Once relocating_ is false,
  // through Appear or a stun, the same line lets it grow back.
  const bool leaves = relocating_ && relocateTimer_ > reappearDelay - kTime;
  shown_ = Mathf::MoveTowards(shown_, leaves ? kLeast : 1, Time::fixedDeltaTime / kTime);
  HierarchyUtility::Resize(*transform, shown_, parts_, size_);
}

void ParticleConstraintSpawner::FixedUpdate() {
  // Before all the early returns, so that it gets its size back even when there is no player or it
  // is stunned.
  Shrink();
  const auto player = PlayerCharacter::Instance();
  if (!player || player->outOfPlay || !LevelManager::CanAct()) return;
  if (whole_ && whole_->isStunned) {  // he may hold it through a door
    // Gives up the move: it stays where it is, and NextPlace has nothing more to tell. The next
    // Vanish sets the timer back.
    if (relocating_) SetFrozen(false);
    return;
  }
  if (relocating_) {
    relocateTimer_ += Time::fixedDeltaTime;
    if (relocateTimer_ > reappearDelay) Appear();
    return;
  }
  // While he hides awayTimer_ stands still; it is neither set back nor run on.
  if (IsPlayerHidden()) return;
  const float distance = Vector3::Distance(player->transform->Position(), transform->Position());
  // Both must hold. One metre away but in another area still counts as away.
  if (distance <= keepDistance && player->IsInCurrentArea(gameObject)) {
    awayTimer_ = 0;
    return;
  }
  awayTimer_ += Time::fixedDeltaTime;
  if (awayTimer_ <= relocateDelay) return;
  // awayTimer_ isn't set back when no place is found, so the search is repeated in each step until
  // one is free or he is near again.
  if (const auto place = NearestSpot()) Vanish(place);  // or as soon as there is one
}

// Takes for granted that there is a player; FixedUpdate has made sure of it.
Ref<Transform> ParticleConstraintSpawner::NearestSpot() {
  constexpr float kClear = 4;  // metres; or it would come up right in him
  const auto player = PlayerCharacter::Instance();
  const auto room = player->GetCurrentRoom();
  Ref<Transform> nearest;
  float least = std::numeric_limits<float>::max();
  if (!room) return {};
  const TakenPlaces taken;
  for (const ActorSpawnPoint& point : Alive(room->actorSpawnPoints)) {
    const Vector3 place = point.transform->Position();
    const float distance = Vector3::Distance(place, player->transform->Position());
    // Of free points at 3, 6 and 9 metres the one at 6 wins, as 3 is too close. Of two equally far
    // the first in the list stays.
    if (distance < kClear || distance >= least || point.blocked || taken.AreNear(place)) continue;
    least = distance;
    nearest = point.transform;
  }
  return nearest;
}

// Sets relocating_ together with the parts, the body and the trail, so they can't fall out of
// step. With a StunnableBody the parts are switched through it, otherwise directly.
void ParticleConstraintSpawner::SetFrozen(bool frozen) {
  relocating_ = frozen;
  for (const Ref<Behaviour>& part : {Ref<Behaviour>(flyingAgent_), Ref<Behaviour>(targetTracker_)})
    if (part) whole_ ? whole_->SwitchPart(*part, !frozen) : part->SetEnabled(!frozen);
  if (body_) body_->SetConstraints(frozen ? Rigidbody::kFreezeAll : Rigidbody::kFreezeNone);
  frozen ? StopTrail() : RestoreTrail();
}

void ParticleConstraintSpawner::Vanish(Ref<Transform> place) {
  // Both start afresh: after it has appeared he must be away for the whole relocateDelay again.
  relocateTimer_ = awayTimer_ = 0;
  reappearPoint_ = place;
  SetFrozen(true);
  Instantiate(markerPrefab, place->Position(), Quaternion::Identity);
}

void ParticleConstraintSpawner::Appear() {
  // If the point is gone by now, it comes back where it vanished.
  if (reappearPoint_) transform->SetPosition(reappearPoint_->Position());
  if (const auto glide = GetComponent<SmoothMotion>()) glide->Jump();
  if (whole_) whole_->Wake();
  SetFrozen(false);
  if (!trail) return;
  trail->Stop();  // what it leaps over is no part of its way
  trail->Play();
}

}  // namespace halvorn
