/*
 * A nest goes round between three states: Idle while the player is far, Armed while it waits
 * closed, and Open while it lets out a batch. Update advances the nest's own clock and, once
 * nextAt_ has passed, calls Open or Breed, which set the next time themselves. Breed leads back to
 * Armed through Close. The brood and the count of those ever bred outlast the batches, and
 * TakeAfter hands them on to a successor.
 */
#include "halvorn/enemies/spawners/NestSpawner.h"

#include "engine/animation/Animator.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/movers/ScalePingPong.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(NestSpawner,
         FIELDS(closedWaitMin, closedWaitMax, openDelayMin, openDelayMax, spawnInterval,
                batchCooldown, spawnCountMin, spawnCountMax, mostAlive, mostEver, triggerDistance,
                prefab, spawnPoints, hop, particles, heart, openSound),
         CALLS(SetPaused), MUST_HAVE(prefab, spawnPoints))

void NestSpawner::Start() {
  animator_ = GetComponentInChildren<Animator>();
  body_ = GetComponentInChildren<DamageableBody>();
  // Open lifts this, and Close doesn't bring it back.
  if (body_) body_->invulnerable = true;
  if (particles) particles->Stop();
}

void NestSpawner::SetPaused(bool paused) {
  // A second pause in a row must stop here, or the slowed speed would be saved as the one to
  // return to.
  if (std::exchange(paused_, paused) == paused) return;
  if (paused && particles) particles->Stop();  // until the next one comes out
  if (!animator_) return;
  if (!paused) {
    animator_->speed = savedSpeed_;
    return;
  }
  savedSpeed_ = animator_->speed;
  const AnimatorStateInfo state = animator_->GetCurrentState();
  const bool isMoving = state.IsName(kOpen) || state.IsName(kClose);
  // Halfway through opening or closing it freezes; in other states it goes on at a third of its
  // speed.
  animator_->speed = isMoving ? 0 : savedSpeed_ / 3;
}

void NestSpawner::Update() {
  if (paused_) return;
  // The clock stands still during a pause, so a wait goes on afterwards with what was left of it.
  clock_ += Time::deltaTime;
  if (!IsPlayerNear(*transform, triggerDistance)) {
    if (state_ != State::Idle) Close(State::Idle);
    return;
  }
  // Coming back into reach draws a new closed wait; it doesn't open at once.
  if (state_ == State::Idle) Close(State::Armed);
  if (clock_ < nextAt_) return;
  if (state_ == State::Armed)
    Open();
  else
    Breed();
}

void NestSpawner::Open() {
  // It stays Armed with its time already past, so it tries again each frame until there is room in
  // the brood.
  if (IsFull()) return;
  state_ = State::Open;
  if (animator_) animator_->SetTrigger(kOpen);
  if (body_) body_->invulnerable = false;
  SoundEventManager::PostEvent(openSound, gameObject);
  left_ = Random::Range(spawnCountMin, spawnCountMax);
  freePoints_ = spawnPoints;
  nextAt_ = clock_ + Random::Range(openDelayMin, openDelayMax);
}

void NestSpawner::Close(State next) {
  if (state_ == State::Open && animator_) animator_->SetTrigger(kClose);
  if (particles) particles->Stop();
  state_ = next;
  // A drawn wait of 3 seconds lasts 1.5 at a pace of 2.
  nextAt_ = clock_ + Random::Range(closedWaitMin, closedWaitMax) / ActorTuning::Pace();
}

void NestSpawner::Breed() {
  // Below zero means that the cooldown is over. From 2, two calls let one out each, the third sets
  // -1 and starts the cooldown, and the fourth closes. A full brood ends the batch early in the
  // same way.
  if (left_ < 0) return Close(State::Armed);
  if (particles && !particles->isPlaying()) particles->Play();
  if (left_-- > 0 && !IsFull()) {
    SpawnOne();
    nextAt_ = clock_ + spawnInterval;
  } else {
    left_ = -1;
    nextAt_ = clock_ + batchCooldown;
  }
}

bool NestSpawner::IsFull() {
  // Those that are gone make room under mostAlive, but bred_ still counts them.
  std::erase(brood_, nullptr);
  return static_cast<int>(brood_.size()) >= mostAlive || bred_ >= mostEver;
}

/// There, or in its middle where a wall is in the way.
Vector3 NestSpawner::FreePlace(Vector3 place) const {
  constexpr float kSize = 0.5f;  // metres
  const Vector3 middle(transform->Position().x, place.y, transform->Position().z);
  // The line is tested half a metre beyond the place, so that what appears there has room for its
  // body.
  const Vector3 end = place + (place - middle).Normalized() * kSize;
  return SceneObjectUtility::IsLineBlocked(middle, end) ? middle : place;
}

/// None where a wall is in the way, or no floor to land on.
Vector3 NestSpawner::HopFrom(const Transform& point) const {
  constexpr float kInAir = 0.9f, kDeep = 2;  // seconds, and a little more room; metres
  const Vector3 speed = point.Rotation() * hop;
  // At 3 metres a second sideways it would come down 2.7 metres away; there must be floor within 2
  // metres below that point.
  const Vector3 end = point.Position() + SpatialMath::Flatten(speed) * kInAir;
  const bool isFree = !SceneObjectUtility::IsLineBlocked(point.Position(), end) &&
                      Physics::Raycast(end, Vector3::Down, kDeep, kFirmLayers);
  return isFree ? speed : Vector3::Zero;
}

void NestSpawner::RunDry() {
  if (body_) body_->regenerate = false;
  if (heart) heart->SetEnabled(false);
}

void NestSpawner::TakeAfter(const GameObject& last) {
  // The successor goes on with the same brood and count, or moving would fill the nest again. Its
  // own body and heart know nothing of that, so RunDry is repeated for them.
  const auto its = last.GetComponent<NestSpawner>();
  if (!its) return;
  brood_ = its->brood_;
  bred_ = its->bred_;
  if (body_ && its->body_) body_->invulnerable = its->body_->invulnerable;
  if (bred_ >= mostEver) RunDry();
}

void NestSpawner::SpawnOne() {
  // A batch larger than the number of points begins again with the full set.
  if (freePoints_.empty()) freePoints_ = spawnPoints;
  const auto point = SharedHelpers::TakeRandomElement(freePoints_);
  const Transform& way = point ? *point : *transform;
  const auto child = Instantiate(prefab, FreePlace(way.Position()), way.Rotation());
  if (!child) return;
  // It may appear in the middle of the nest, whose colliders would otherwise push it away.
  SceneObjectUtility::IgnoreCollisions(gameObject, child);
  child->SetActive(true);
  if (const auto mass = child->GetComponent<Rigidbody>()) mass->SetVelocity(HopFrom(way));
  if (const auto identity = child->GetComponent<ModuleIdentity>())
    identity->original = prefab->GetComponent<ModuleIdentity>();
  brood_.push_back(child);
  // Testing for equality runs this once, at the birth of the last one.
  if (++bred_ == mostEver) RunDry();
  const auto body = child->GetComponent<StunnableBody>();
  const auto area = RoomArea::FindContaining(transform);
  if (body && area) area->bodies.push_back(body);
}

}  // namespace halvorn
