/*
 * Runs three attacks as coroutines that give the enemy orders, such as FlyTo, SinkBy and
 * OpenFlaps, and then wait for frames or seconds. One flies and drops things, one hangs open until
 * its time is up or a disc is lost, and one sweeps a beam round. An order holds until another
 * takes it back, so each Restore closes the flaps and undoes what its attack may have left sunk or
 * switched on.
 */
#include "halvorn/enemies/great/crown/SteeringAttacks.h"

#include <algorithm>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/crown/SlerpSteeringEnemy.h"
#include "halvorn/enemies/great/crown/SteeringArena.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(SteeringRun, FIELDS(enemy, minRuns, maxRuns, minDrops, maxDrops, minHopDistance, sinkBy,
                             descendTime, dropInterval, recoverTime, spread, apart, dropPrefab))
DESCRIBE(SteeringHover, FIELDS(enemy, leadIn, hoverTime, settleTime))
DESCRIBE(SteeringSway,
         FIELDS(enemy, line, beam, chargeTime, swayPeriod, turns, restTime, pitchRate))

constexpr float kFlapTime = 0.4f;  // seconds

// ---- From stone to stone -----------------------------------------------------------------------

Routine SteeringRun::Attack() {
  const int runs = Random::Range(minRuns, maxRuns);
  for (int run = 0; run < runs; ++run) {
    const auto arena = enemy->Arena();
    const auto stone =
        arena ? arena->PickPoint(enemy->transform->Position(), minHopDistance, PlayersPlace())
              : nullptr;
    enemy->FlyTo(stone ? stone->Position() : enemy->Home(), enemy->travelSpeed);
    while (!enemy->HasArrived()) co_await NextFrame();
    enemy->SinkBy(sinkBy);
    co_await Warn(descendTime);

    // Begun anew over each stone: places have to keep apart only within one flight.
    std::vector<Vector3> used;
    for (int left = Random::Range(minDrops, maxDrops); left > 0; --left) {
      Drop(used);
      co_await Seconds(dropInterval);
    }
    enemy->SinkBy(0);
    enemy->OpenFlaps(kFlapTime);
    co_await Seconds(recoverTime);
    enemy->CloseFlaps(kFlapTime);
  }
}

/// The first one falls on you if you are near enough, the others round it.
void SteeringRun::Drop(std::vector<Vector3>& used) {
  constexpr int kTries = 20;
  const Vector3 here = enemy->transform->Position();
  Vector3 place = PlayersPlace();
  const auto isFree = [&](Vector3 spot) {
    return std::none_of(used.begin(), used.end(), [&](Vector3 other) {
      return Vector3::Distance({spot.x, 0, spot.z}, {other.x, 0, other.z}) < apart;
    });
  };
  const bool isNear = Vector3::Distance({place.x, 0, place.z}, {here.x, 0, here.z}) < spread * 2;
  // Your own place is taken without a draw if you are within 10 m, twice the spread of 5, and no
  // used place is closer to you than 2 m; that holds for later drops too. Otherwise places round
  // the enemy are drawn until one is free. After twenty draws the last one is used even if it
  // isn't.
  for (int i = 0; i < kTries && (!isNear || !isFree(place) || i > 0); ++i) {
    const Vector2 offset = Random::insideUnitCircle() * spread;
    place = here + Vector3(offset.x, 0, offset.y);
    if (isFree(place)) break;
  }
  used.push_back(place);
  GroundStrike::Place(dropPrefab, {place.x, here.y - 6, place.z},
                      enemy->GetComponent<StunnableBody>());
}

void SteeringRun::Restore() {
  enemy->SinkBy(0);
  enemy->CloseFlaps(kFlapTime);
  enemy->Chase();
}

// ---- With open flaps ---------------------------------------------------------------------------

Routine SteeringHover::Attack() {
  const auto left = [&] {
    return std::count_if(enemy->armourBodies.begin(), enemy->armourBodies.end(),
                         [](const auto& disc) { return bool(disc); });
  };
  enemy->Chase();
  enemy->OpenFlaps(leadIn);
  // An empty reference counts as a lost disc. The clock starts as the flaps begin to lift, so the
  // lead-in of 1 second is part of the 13.
  const auto before = left();
  for (float until = Time::time + hoverTime; Time::time < until && left() == before;)
    co_await NextFrame();
  enemy->CloseFlaps(settleTime);
  co_await Seconds(settleTime);
}

void SteeringHover::Restore() { enemy->CloseFlaps(settleTime); }

// ---- Round and round ---------------------------------------------------------------------------

Routine SteeringSway::Attack() {
  enemy->FlyTo(enemy->Home(), enemy->travelSpeed);
  while (!enemy->HasArrived()) co_await NextFrame();
  // The turret must stop following you before the loop below sets its pivots itself.
  enemy->SetAiming(false);
  line->SwitchOn();
  co_await Warn(chargeTime);
  line->SwitchOff();

  beam->SwitchOn();
  if (const auto area = beam->GetComponentInChildren<AreaDamageActor>(true)) area->SetEnabled(true);
  const float yaw = enemy->yawPivot->EulerAngles().y;
  float pitch = enemy->pitchPivot->LocalEulerAngles().x;
  // With 1.6 turns of 5 seconds each it covers 576 degrees at 72 a second, which takes about 8
  // seconds. The angle is added to the yaw at the start, so the beam begins where the line
  // pointed.
  for (float turned = 0; turned < turns * 360; turned += 360 / swayPeriod * Time::deltaTime) {
    pitch = Mathf::MoveTowards(pitch, WantedPitch(), pitchRate * Time::deltaTime);
    enemy->yawPivot->SetRotation(Quaternion::Euler(0, yaw + turned, 0));
    enemy->pitchPivot->SetLocalEulerAngles({pitch, 0, 0});
    co_await NextFrame();
  }
  // This has to come before the flaps open, because it closes them; the other way round the rest
  // would pass with them shut.
  Restore();
  enemy->OpenFlaps(kFlapTime);
  co_await Seconds(restTime);
}

float SteeringSway::WantedPitch() const {
  // It looks one metre above your place, and down counts as positive: 3 m lower and 3 m out gives
  // 45 degrees, 6 m out only about 27.
  const Vector3 way = PlayersPlace() + Vector3::Up - enemy->pitchPivot->Position();
  return std::atan2(-way.y, Vector3(way.x, 0, way.z).Magnitude()) * Mathf::kRad2Deg;
}

void SteeringSway::Restore() {
  line->SwitchOff();
  beam->SwitchOff();
  if (const auto area = beam->GetComponentInChildren<AreaDamageActor>(true))
    area->SetEnabled(false);
  enemy->SetAiming(true);
  enemy->CloseFlaps(kFlapTime);
}

}  // namespace halvorn
