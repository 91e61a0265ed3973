#pragma once

#include "halvorn/enemies/great/EnemyAttack.h"

namespace halvorn {

class AnimatedSteeringEnemy;
class FlapOpener;
class GroundStrike;

/// It crouches, jumps, and comes down where its mark has stood still. A hoop runs out from there:
/// jump over it. Then its hatches fly open.
class KettleLunge : public EnemyAttack {
 public:
  Ref<GameObject> strikePrefab;  ///< a GroundStrike that waits
  int jumps = 1;
  float riseHeight = 16, crouchDepth = 1.5f;  ///< metres
  float followSpeed = 9;                      ///< of its mark, metres a second

  // Seconds.
  float crouchTime = 0.4f, riseTime = 0.9f;
  float lockTime = 0.9f;   ///< that its mark stands still
  float fallTime = 0.35f;  ///< the last part of that
  float betweenJumps = 0.3f;
  float openTime = 3;  ///< that its hatches are open after the last

 protected:
  Routine Attack() override;
  void Restore() override;

 private:
  Routine Jump();
  Routine Land();

  Ref<AnimatedSteeringEnemy> kettle_;
  Ref<GroundStrike> mark_;

  TYPE(KettleLunge, EnemyAttack)
};

/// It whirls round with open hatches and stamps; each stamp sends a hoop over the floor. Shoot, and
/// jump in time.
class KettleSpin : public EnemyAttack {
 public:
  Ref<GameObject> stampPrefab;  ///< a GroundStrike that waits
  int stamps = 5;
  float warnTime = 1.2f, interval = 1.3f;  ///< seconds
  float spinSpeed = 110;                   ///< degrees a second
  float creepSpeed = 3;                    ///< towards you, metres a second
  bool opens = true;                       ///< its hatches, meanwhile
  Ref<FlapOpener> doors;                   ///< open while it rests; may be none
  float restTime = 1.5f;                   ///< seconds

 protected:
  Routine Attack() override;
  void Restore() override;

 private:
  Routine Whirl(float seconds, float speed);

  Ref<AnimatedSteeringEnemy> kettle_;

  TYPE(KettleSpin, EnemyAttack)
};

}  // namespace halvorn
