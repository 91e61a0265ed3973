/*
 * Runs three attacks of the walker as coroutines: legs that strike, an eye beam that sweeps, and
 * slams from above. An Attack that goes ahead stops the walking and leaves it stopped; turning it
 * on again, with the rest of the clean-up, is left to Restore. Restore therefore undoes things
 * without asking how far the Attack got.
 */
#include "halvorn/enemies/great/walker/WalkerAttacks.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/walker/BreakApartArena.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"
#include "halvorn/enemies/great/walker/KeyframedLimb.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(LegAssault, FIELDS(enemy, firstLegs, legInterval))
DESCRIBE(BeamSweep,
         FIELDS(enemy, eye, line, beam, chargeTime, sweepTime, restTime, sweepAngle, sweeps))
DESCRIBE(HoverAssault,
         FIELDS(enemy, slams, riseHeight, slamHeight, chaseSpeed, closeDistance, riseTime,
                chaseTime, slamWait, slamTime, downTime, restTime, strikePrefab))

// ---- Legs --------------------------------------------------------------------------------------

Routine LegAssault::Attack() {
  std::vector<Ref<KeyframedLimb>> legs = enemy->legs;
  std::erase(legs, nullptr);
  if (legs.empty()) co_return;
  enemy->SetWalking(false);
  // The count goes up as a round begins and Restore doesn't reset it, so a round broken off counts
  // too: with firstLegs at 2 the rounds have 2, 3, 4 strikes.
  const int strikes = firstLegs + rounds_++;
  for (int i = 0; i < strikes; ++i) {
    // The one that stands nearest to you and is free.
    const Vector3 place = PlayersPlace();
    std::sort(legs.begin(), legs.end(), [&](const auto& a, const auto& b) {
      return Vector3::Distance(a->transform->Position(), place) <
             Vector3::Distance(b->transform->Position(), place);
    });
    // The legs are sorted by distance, so the first idle one is the nearest. If all are busy this
    // strike is lost, but its interval still passes.
    const auto free = std::find_if(legs.begin(), legs.end(),
                                   [](const auto& leg) { return leg && !leg->IsAttackRunning(); });
    if (free != legs.end()) (*free)->StartAttack();
    co_await Warn(legInterval);
  }
  // Legs may still be moving when the last interval is over; the attack goes on until they are
  // idle.
  while (std::any_of(legs.begin(), legs.end(),
                     [](const auto& leg) { return leg && leg->IsAttackRunning(); }))
    co_await NextFrame();
}

void LegAssault::Restore() {
  for (KeyframedLimb& leg : Alive(enemy->legs)) leg.ResetAttack();
  enemy->SetWalking(true);
}

// ---- Its eye -----------------------------------------------------------------------------------

Routine BeamSweep::Attack() {
  enemy->SetWalking(false);
  enemy->OpenFlaps(true);
  const auto zone = beam->GetComponentInChildren<AreaDamageActor>(true);
  for (int i = 0; i < sweeps; ++i) {
    const float side = i % 2 ? -1.f : 1.f;
    // The middle is fixed before the line comes on, so the beam sweeps across where the player was
    // then. With sweepAngle at 34 the first sweep goes from -34 to 34 degrees and the second from
    // 34 to -34, about a new middle.
    const Quaternion middle =
        Quaternion::LookRotation(PlayersPlace() + Vector3::Up * 0.8f - eye->Position());
    const auto turnedBy = [&](float degrees) {
      return Quaternion::Euler(0, degrees * side, 0) * middle;
    };
    eye->SetRotation(turnedBy(-sweepAngle));
    line->SwitchOn();
    co_await Warn(chargeTime);
    line->SwitchOff();
    beam->SwitchOn();
    if (zone) zone->SetEnabled(true);
    for (TweenClock clock(sweepTime, false, Easing::InOutQuad); clock.IsRunning();
         clock.Advance()) {
      eye->SetRotation(turnedBy(Mathf::Lerp(-sweepAngle, sweepAngle, clock.Progress())));
      co_await NextFrame();
    }
    beam->SwitchOff();
    if (zone) zone->SetEnabled(false);
  }
  co_await Seconds(restTime);
}

void BeamSweep::Restore() {
  line->SwitchOff();
  beam->SwitchOff();
  if (const auto zone = beam->GetComponentInChildren<AreaDamageActor>(true))
    zone->SetEnabled(false);
  eye->SetLocalRotation(Quaternion::Identity);
  enemy->OpenFlaps(false);
  enemy->SetWalking(true);
}

// ---- From above --------------------------------------------------------------------------------

Routine HoverAssault::Attack() {
  enemy->SetWalking(false);
  enemy->SetFlying(true);
  for (int slam = 1; slam <= slams; ++slam) {
    co_await Slam();
    co_await Seconds(slam == slams ? restTime : downTime);
  }
}

Routine HoverAssault::Slam() {
  const Ref<Transform> body = enemy->transform;
  const float floor = enemy->FloorHeight();
  co_await MoveTo(body, floor + riseHeight, riseTime, Easing::InOutQuad);
  mark_ = GroundStrike::Place(strikePrefab, body->Position(), enemy->GetComponent<StunnableBody>());
  // The chase ends after chaseTime, or as soon as the player is less than closeDistance away on
  // the level. If he stands still 20 m off and the arena doesn't hold the body back, 17 m at 11
  // m/s take about 1.5 s of the 4.
  for (float left = chaseTime; left > 0; left -= Time::deltaTime) {
    const Vector3 way = PlayersPlace() - body->Position();
    const Vector3 level(way.x, 0, way.z);
    if (level.Magnitude() < closeDistance) break;
    Vector3 place = body->Position() + Vector3::ClampMagnitude(level, chaseSpeed * Time::deltaTime);
    if (const auto arena = enemy->Arena()) place = arena->Inside(place);
    body->SetPosition({place.x, floor + riseHeight, place.z});
    if (mark_) mark_->MoveTo({place.x, floor, place.z});
    co_await NextFrame();
  }
  // The mark stays where the chase left it through the wait and the fall, and is told to strike
  // only once the body is down.
  co_await Warn(slamWait);
  co_await MoveTo(body, floor + slamHeight, slamTime, Easing::InQuad);
  if (mark_) mark_->Strike();
}

void HoverAssault::Restore() {
  // A mark that hasn't struck would wait on for a Strike that no longer comes. One that has struck
  // is left to itself.
  if (mark_ && !mark_->HasStruck()) Destroy(Ref<Object>(mark_->gameObject));
  enemy->SetFlying(false);
  enemy->SetWalking(true);
}

}  // namespace halvorn
