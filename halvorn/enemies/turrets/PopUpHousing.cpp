/*
 * Update moves this through hidden, waiting, shown, active, leaving and back to hidden. Enter is
 * where the state changes, with its deadline, its sounds and the collider. size_ follows at its
 * own pace, and Scale turns it into the size of the housing. IsBusy is false in the active state
 * alone, and that is what the gunner on the same object is given to go by. While the state is
 * waiting, FixedUpdate moves the player off the spot.
 */
#include "halvorn/enemies/turrets/PopUpHousing.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(PopUpHousing,
         FIELDS(housing, housingCollider, aimPart, aimSpeed, showDelay, activateDelay,
                activeDuration, rearmDelay, scaleDuration, showSound, hideSound),
         NEEDS(TargetTracker), MUST_HAVE(housing))

void PopUpHousing::Awake() {
  tracker_ = GetComponent<TargetTracker>();
  if (const auto turret = GetComponent<EnemyGunner>()) turret->controller = this;
  if (housingCollider) housingCollider->SetEnabled(false);
  Scale();
}

/// Stunned while it is up, it warns him again, and leaves him as long as when it comes up. If he
/// has gone meanwhile, there is nothing to warn of.
void PopUpHousing::OnEnable() {
  Scale();  // its sleep switches all parts on again
  if (IsShown() && tracker_ && tracker_->HasTarget()) Enter(State::Shown, activateDelay);
}

void PopUpHousing::Enter(State state, float seconds) {
  if (state == State::Shown) SoundEventManager::PostEvent(showSound, gameObject);
  // state_ is still the old state here: the sound comes when it stops leaving and begins to
  // shrink, after rearmDelay, not when its target is lost.
  if (state_ == State::Leaving) SoundEventManager::PostEvent(hideSound, gameObject);
  state_ = state;
  nextAt_ = Time::time + seconds;
  // Relies on the order of the enum: what comes after Waiting is out and can be hit. A new state
  // has to be put on the right side of it.
  if (housingCollider) housingCollider->SetEnabled(state_ > State::Waiting);
}

void PopUpHousing::Update() {
  const bool hasTarget = tracker_ && tracker_->HasTarget();
  const bool isDue = Time::time > nextAt_;
  switch (state_) {
    case State::Hidden:
      // It must have shrunk wholly before it may come up again. MoveTowards ends exactly on 0, so
      // the comparison holds.
      if (hasTarget && size_ == 0) Enter(State::Waiting, showDelay / ActorTuning::Haste());
      break;
    case State::Waiting:
      if (!hasTarget)
        Enter(State::Hidden, 0);
      else if (isDue)
        Enter(State::Shown, activateDelay);
      break;
    case State::Shown:
      if (!hasTarget)
        Enter(State::Leaving, rearmDelay / ActorTuning::Haste());
      else if (isDue)
        Enter(State::Active, activeDuration);
      break;
    case State::Active:
      if (!hasTarget || isDue) Enter(State::Leaving, rearmDelay / ActorTuning::Haste());
      break;
    case State::Leaving:
      if (isDue) Enter(State::Hidden, 0);
  }
  // Leaving still counts as out, so it keeps its size, or grows on, until rearmDelay is over. It
  // shrinks in Hidden and in Waiting.
  const bool isOut = IsShown() || state_ == State::Leaving;
  // Linear steps: with a scaleDuration of 2 and a frame of 0.02 s, size_ changes by 0.01, a
  // hundred frames from end to end. The lower bound keeps a duration of 0 from dividing by zero.
  size_ = Mathf::MoveTowards(size_, isOut, Time::deltaTime / std::max(scaleDuration, 0.01f));
  Scale();
  if (hasTarget && isOut) Aim();
}

/// Whoever stands on its plate glides off before it comes up, or it would throw him. Who runs is
/// gone by then.
void PopUpHousing::FixedUpdate() {
  constexpr float kHigh = 1, kRuns = 4;  // metres; metres a second
  const auto player = PlayerCharacter::Instance();
  if (state_ != State::Waiting || !housingCollider || !player) return;
  const Vector3 way = player->transform->Position() - transform->Position();
  const Vector3 aside = SpatialMath::Flatten(way);
  const float room = housingCollider->WorldBounds().extents.x + player->hub->Radius.Get();
  const bool runs = SpatialMath::Flatten(player->hub->Velocity.Get()).Magnitude() > kRuns;
  if (runs || std::abs(way.y) > kHigh || aside.Magnitude() > room) return;
  // So near the middle there is no usable direction away from it, so he is sent forward instead.
  const bool isInMiddle = aside.Magnitude() < 0.01f;
  player->motor->Usher(isInMiddle ? transform->Forward() : aside.Normalized());
}

void PopUpHousing::Scale() {
  constexpr float kSeen = 0.1f;
  if (!housing) return;
  // The easing starts slowly: a size_ of 0.25 gives 0.06, which stays switched off, and 0.3 gives
  // 0.11, which shows.
  const float scale = TweenUtility::Ease01(size_, Easing::InOutCubic);
  HierarchyUtility::Resize(*housing->transform, std::max(scale, kSeen), parts_);
  housing->SetActive(scale > kSeen);
}

void PopUpHousing::Aim() const {
  if (!aimPart) return;
  const Vector3 way = tracker_->TargetPoint() - transform->Position();
  Transform& part = *aimPart->transform;
  // Turns by a share of what is left, so it slows down as it gets there: an aimSpeed of 5 takes a
  // tenth of the angle in 0.02 s.
  part.SetRotation(Quaternion::Slerp(part.Rotation(), Quaternion::LookRotation(way),
                                     Mathf::Clamp01(Time::deltaTime * aimSpeed)));
}

}  // namespace halvorn
