#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyAttack.h"

namespace halvorn {

class BeamEmitter;
class BreakApartEnemy;
class GroundStrike;

/// One leg after the other comes down where you are; each round one more. A leg that has struck is
/// stuck for a moment.
class LegAssault : public EnemyAttack {
 public:
  Ref<BreakApartEnemy> enemy;
  int firstLegs = 2;         ///< in its first round
  float legInterval = 1.1f;  ///< seconds from one to the next

 protected:
  Routine Attack() override;
  void Restore() override;

 private:
  int rounds_ = 0;

  TYPE(LegAssault, EnemyAttack)
};

/// Its plates open, a line rests on you, and then its eye burns from one side to the other.
class BeamSweep : public EnemyAttack {
 public:
  Ref<BreakApartEnemy> enemy;
  Ref<Transform> eye;
  Ref<BeamEmitter> line, beam;
  float chargeTime = 1.1f, sweepTime = 2.6f, restTime = 1.6f;  ///< seconds
  float sweepAngle = 34;                                       ///< degrees to each side
  int sweeps = 2;

 protected:
  Routine Attack() override;
  void Restore() override;

  TYPE(BeamSweep, EnemyAttack)
};

/// It rises and follows you, and a mark with it; it stands still, and falls. Run while it hangs
/// over you, shoot when it is down.
class HoverAssault : public EnemyAttack {
 public:
  Ref<BreakApartEnemy> enemy;
  int slams = 3;
  float riseHeight = 24;    ///< metres above the floor
  float slamHeight = 6;     ///< the same when it is down
  float chaseSpeed = 11;    ///< metres a second
  float closeDistance = 3;  ///< metres
  float riseTime = 1, chaseTime = 4, slamWait = 0.45f, slamTime = 0.3f;  ///< seconds
  float downTime = 1, restTime = 2.8f;  ///< after each, and after the last
  Ref<GameObject> strikePrefab;         ///< a GroundStrike that waits to be told

 protected:
  Routine Attack() override;
  void Restore() override;

 private:
  Routine Slam();

  Ref<GroundStrike> mark_;

  TYPE(HoverAssault, EnemyAttack)
};

}  // namespace halvorn
