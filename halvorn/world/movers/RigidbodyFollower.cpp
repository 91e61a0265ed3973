/*
 * Drives a companion that trails its parent on a rigidbody of its own and sleeps, wakes or rests
 * with the player's level events. Update decides when it wakes, from a timer and the distance to
 * the anchor. FixedUpdate moves it, either pinned to the anchor while attached or pulled by Trail
 * while free. Both work on the same timer and flags, which Release, Recall and KnockDown set.
 */
#include "halvorn/world/movers/RigidbodyFollower.h"

#include <utility>

#include "engine/animation/Animator.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(RigidbodyFollower,
         FIELDS(animator, body, wakeDelay, recoverDelay, leashDistance, awakeTurnRate, idleTurnRate,
                maxSpeed, acceleration, colliderGraceTime, soundEvent, healthText),
         CALLS(Release, Recall, StartColliderGrace), NEEDS(Rigidbody), MUST_HAVE(body))

void RigidbodyFollower::Start() {
  rigidbody_ = GetComponent<Rigidbody>();
  anchor_ = transform->Parent();
  colliders_ = GetComponentsInChildren<Collider>();
  if (body) {
    body->invulnerable = true;
    body->breakable = false;
    body->AddDeathCallback(Bind<&RigidbodyFollower::KnockDown>(this));
  }
  PlayerCharacter::StationEntered.AddListener(Bind<&RigidbodyFollower::Recall>(this));
  PlayerCharacter::LevelStarted.AddListener(Bind<&RigidbodyFollower::Release>(this));
  const auto level = LevelManager::Instance();
  if (level && level->timeRunning) Release();  // it comes late
}

// The -1 makes the next Update start the wake delay from its own time.
void RigidbodyFollower::Release() {
  awake_ = attached_ = false;
  waitingToWake_ = true;
  timer_ = -1;
  if (anchor_) transform->SetPositionAndRotation(anchor_->Position(), anchor_->Rotation());
}

void RigidbodyFollower::Recall() {
  if (awake_) KnockDown();
  waitingToWake_ = false;
  attached_ = true;
  // KnockDown has just put the timer in the future, so this has to come after it. With 0,
  // FixedUpdate takes the follower as home and pins it to the anchor.
  timer_ = 0;
}

// Leaves waitingToWake_ as it is, so a free follower gets up by itself: knocked out at 100 with a
// recoverDelay of 2, it wakes in the first Update after 102 that finds it within the leash.
void RigidbodyFollower::KnockDown() {
  if (body) {
    body->ResetHealth();
    body->invulnerable = true;
  }
  if (animator) animator->SetTrigger("Fall");
  awake_ = false;
  timer_ = Time::time + recoverDelay;
  SoundEventManager::PostEvent(soundEvent, gameObject);
}

void RigidbodyFollower::ShowHealth() {
  const float health = awake_ && body ? body->health : 0;
  // The first 0 differs from the initial -1, so the label is written once at the start and then
  // only on a change. Rounding up keeps 0.2 from reading as 0.
  if (std::exchange(shownHealth_, health) != health && healthText)
    healthText->text = Text(Mathf::CeilToInt(health));
}

void RigidbodyFollower::Update() {
  ShowHealth();
  if (!waitingToWake_ || awake_ || !anchor_) return;
  if (timer_ == -1) timer_ = Time::time + wakeDelay;
  const float distance = Vector3::Distance(anchor_->Position(), transform->Position());
  if (Time::time <= timer_ || distance >= leashDistance) return;
  awake_ = true;
  if (animator) animator->SetTrigger("Wake");
  if (body) body->invulnerable = false;
  SoundEventManager::PostEvent(soundEvent, gameObject);
}

void RigidbodyFollower::FixedUpdate() {
  if (!rigidbody_ || !anchor_) return;
  const float step = Mathf::Clamp01(Time::fixedDeltaTime);
  if (!attached_) return Trail();
  rigidbody_->SetVelocity({});
  const bool isHome = Time::time > timer_;
  rigidbody_->SetPosition(isHome
                              ? anchor_->Position()
                              : Vector3::Lerp(rigidbody_->Position(), anchor_->Position(), step));
  rigidbody_->SetRotation(
      isHome ? anchor_->Rotation()
             : Quaternion::Slerp(rigidbody_->Rotation(), anchor_->Rotation(), step));
}

void RigidbodyFollower::Trail() {
  const Vector3 way = anchor_->Position() - rigidbody_->Position();
  // The pull grows for as long as it is too far away and starts over once it is near. The velocity
  // it has gained is not taken back here.
  if (way.Magnitude() > leashDistance) {
    StartColliderGrace();
    if (speed_ < maxSpeed) speed_ += Time::fixedDeltaTime * acceleration;
    rigidbody_->SetVelocity(rigidbody_->Velocity() +
                            way.Normalized() * (speed_ * Time::fixedDeltaTime));
  } else {
    speed_ = 0;
  }
  rigidbody_->SetRotation(
      Quaternion::Slerp(rigidbody_->Rotation(), anchor_->Rotation(),
                        Time::fixedDeltaTime * (awake_ ? awakeTurnRate : idleTurnRate)));
}

void RigidbodyFollower::StartColliderGrace() {
  // Trail asks for this in each step that is too far, so the handle keeps a second routine from
  // starting.
  if (!colliderRoutine_) colliderRoutine_ = StartCoroutine(PassThroughWalls());
}

Routine RigidbodyFollower::PassThroughWalls() {
  const auto isFar = [this] {
    return anchor_ && Vector3::Distance(anchor_->Position(), transform->Position()) > leashDistance;
  };
  co_await Seconds(colliderGraceTime);
  // Looked at only after the wait: whoever is back by then keeps its colliders.
  if (isFar()) {
    for (Collider& collider : Alive(colliders_)) collider.SetEnabled(false);
    while (isFar()) co_await NextFrame();
    for (Collider& collider : Alive(colliders_)) collider.SetEnabled(true);
  }
  colliderRoutine_ = {};
}

}  // namespace halvorn
