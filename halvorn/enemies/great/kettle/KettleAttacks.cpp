/*
 * Two attacks of the kettle, written as routines that take over its movement from its own pursuit.
 * Both Attack methods first fetch the kettle and stop it, then move its transform themselves frame
 * by frame. One jumps after the player and strikes where it lands; the other turns, creeps closer
 * and strikes at a fixed beat. Their Restore methods undo what the attack has changed and send the
 * kettle back to its pursuit.
 */
#include "halvorn/enemies/great/kettle/KettleAttacks.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/Mechanisms.h"
#include "halvorn/enemies/great/kettle/AnimatedSteeringEnemy.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(KettleLunge, FIELDS(strikePrefab, jumps, riseHeight, crouchDepth, followSpeed, crouchTime,
                             riseTime, lockTime, fallTime, betweenJumps, openTime))
DESCRIBE(KettleSpin, FIELDS(stampPrefab, stamps, warnTime, interval, spinSpeed, creepSpeed, opens,
                            doors, restTime))

// ---- Jumping -----------------------------------------------------------------------------------

Routine KettleLunge::Attack() {
  kettle_ = GetComponentInParent<AnimatedSteeringEnemy>();
  kettle_->StopMoving();
  for (int jump = 1; jump <= jumps; ++jump) {
    co_await Jump();
    co_await Land();
    if (jump < jumps) co_await Seconds(betweenJumps);
  }
  kettle_->Open();
  co_await Seconds(openTime);
}

void KettleLunge::Restore() {
  // Land clears mark_ as it strikes, so one that is still set belongs to a jump that was broken
  // off. It goes before the check below, so that a dead kettle leaves no mark waiting either.
  if (mark_ && !mark_->HasStruck()) Destroy(mark_->gameObject);
  if (!kettle_ || kettle_->IsDead()) return;
  kettle_->PullLegs(0);
  kettle_->Close();
  kettle_->BeginPursuit();
}

Routine KettleLunge::Jump() {
  const auto body = kettle_->transform;
  const float floor = kettle_->BaseHeight();
  kettle_->PullLegs(crouchDepth);
  co_await MoveTo(body, floor - crouchDepth, crouchTime, Easing::OutQuad);
  kettle_->PullLegs(-0.5f);  // they hang
  mark_ =
      GroundStrike::Place(strikePrefab, body->Position(), kettle_->GetComponent<StunnableBody>());
  for (TweenClock clock(riseTime, false, Easing::OutQuad); clock.IsRunning(); clock.Advance()) {
    Vector3 place = body->Position();
    // The goal is taken anew in each frame, so the kettle follows the player until the rise is
    // over. At 9 m/s for 0.9 s that is at most 8.1 m a jump.
    const Vector3 goal = kettle_->Inside(PlayersPlace());
    place = Vector3::MoveTowards(place, {goal.x, place.y, goal.z}, followSpeed * Time::deltaTime);
    // The rise starts from the crouched height, where the move before it ended, so the body does
    // not jump: from 1.5 m below the floor height to 16 m above it.
    place.y = Mathf::Lerp(floor - crouchDepth, floor + riseHeight, clock.Progress());
    body->SetPosition(place);
    if (mark_) mark_->MoveTo({place.x, floor, place.z});
    co_await NextFrame();
  }
}

Routine KettleLunge::Land() {
  constexpr float kGive = 1.6f;  // metres that its legs give way
  // Nothing moves the mark from here on. Of a lockTime of 0.9 s the fall takes the last 0.35,
  // which leaves 0.55 for the warning.
  co_await Warn(lockTime - fallTime);
  co_await MoveTo(kettle_->transform, kettle_->BaseHeight() - kGive, fallTime, Easing::InQuad);
  kettle_->PullLegs(kGive);
  // The strike comes at the lowest point, before the body springs back. Emptying mark_ in the same
  // step keeps Restore from touching a strike that is under way.
  if (mark_) std::exchange(mark_, nullptr)->Strike();
  co_await MoveTo(kettle_->transform, kettle_->BaseHeight(), 0.3f, Easing::OutQuad);
  kettle_->PullLegs(0);
}

// ---- Whirling ----------------------------------------------------------------------------------

Routine KettleSpin::Attack() {
  kettle_ = GetComponentInParent<AnimatedSteeringEnemy>();
  kettle_->StopMoving();
  // Starts warnSoundTime before the warning whirl ends, or at once if the sound is longer than the
  // warning.
  SoundEventManager::PostEventDelayed(warnSound, std::max(warnTime - warnSoundTime, 0.f),
                                      gameObject);
  co_await Whirl(warnTime, spinSpeed / 3);
  if (opens) kettle_->Open();
  // Each stamp strikes as the hop before it ends. Five stamps at 1.3 s take 6.5 s, the last
  // followed by a whole whirl of its own.
  for (int stamp = 0; stamp < stamps; ++stamp) {
    if (const auto strike = GroundStrike::Place(stampPrefab, kettle_->transform->Position(),
                                                kettle_->GetComponent<StunnableBody>()))
      strike->Strike();
    co_await Whirl(interval, spinSpeed);
  }
  kettle_->PullLegs(0);
  if (doors) doors->SwitchOn();
  co_await Seconds(restTime);
}

void KettleSpin::Restore() {
  if (!kettle_ || kettle_->IsDead()) return;
  kettle_->PullLegs(0);
  if (opens) kettle_->Close();
  if (doors) doors->SwitchOff();
  kettle_->BeginPursuit();
}

/// All legs come down when the time is over.
Routine KettleSpin::Whirl(float seconds, float speed) {
  const auto body = kettle_->transform;
  for (float elapsed = 0; elapsed < seconds; elapsed += Time::deltaTime) {
    body->SetRotation(Quaternion::Euler(0, speed * Time::deltaTime, 0) * body->Rotation());
    const Vector3 here = body->Position(), goal = kettle_->Inside(PlayersPlace());
    // Half a sine wave: the body is up by 1 m half-way through and back near its base height at
    // the end. With no seconds to fill the loop does not run, so nothing is divided by zero.
    const float lift = std::sin(elapsed / seconds * Mathf::kPi);
    const Vector3 next = Vector3::MoveTowards({here.x, 0, here.z}, {goal.x, 0, goal.z},
                                              creepSpeed * Time::deltaTime);
    body->SetPosition({next.x, kettle_->BaseHeight() + lift, next.z});
    co_await NextFrame();
  }
}

}  // namespace halvorn
