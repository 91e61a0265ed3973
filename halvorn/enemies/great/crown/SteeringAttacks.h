#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyAttack.h"

namespace halvorn {

class BeamEmitter;
class SlerpSteeringEnemy;

/// From stone to stone; over each it sinks, its lamps burn, and things fall out of it. Then its
/// flaps lift for a moment.
class SteeringRun : public EnemyAttack {
 public:
  Ref<SlerpSteeringEnemy> enemy;
  int minRuns = 3, maxRuns = 5;    ///< flights; the second is excluded, as below
  int minDrops = 3, maxDrops = 6;  ///< each time
  float minHopDistance = 6;        ///< metres
  float sinkBy = 3;                ///< metres
  float descendTime = 1.1f, dropInterval = 0.45f, recoverTime = 1.6f;  ///< seconds
  float spread = 5, apart = 2;  ///< metres round it, and between two
  Ref<GameObject> dropPrefab;   ///< a GroundStrike

 protected:
  Routine Attack() override;
  void Restore() override;

 private:
  void Drop(std::vector<Vector3>& used);

  TYPE(SteeringRun, EnemyAttack)
};

/// It hangs there with open flaps and follows you slowly, and its lamps fire: now its discs can be
/// hit. It shuts them when one breaks.
class SteeringHover : public EnemyAttack {
 public:
  Ref<SlerpSteeringEnemy> enemy;
  float leadIn = 1, hoverTime = 13, settleTime = 0.8f;  ///< seconds

 protected:
  Routine Attack() override;
  void Restore() override;

  TYPE(SteeringHover, EnemyAttack)
};

/// Its turret turns, first with a thin line, then with a beam that cuts whoever stands in the open.
class SteeringSway : public EnemyAttack {
 public:
  Ref<SlerpSteeringEnemy> enemy;
  Ref<BeamEmitter> line, beam;
  float chargeTime = 1.2f;  ///< seconds of the line
  float swayPeriod = 5;     ///< seconds of a whole turn
  float turns = 1.6f;
  float restTime = 2;   ///< seconds, with open flaps
  float pitchRate = 9;  ///< degrees a second that it follows you outwards or inwards

 protected:
  Routine Attack() override;
  void Restore() override;

 private:
  Routine Sweep(BeamEmitter& ray, float turnsOfIt);
  float WantedPitch() const;  ///< degrees down, to where you stand

  TYPE(SteeringSway, EnemyAttack)
};

}  // namespace halvorn
