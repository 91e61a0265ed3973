#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class EnemyBase;
class LocalRotationSlerp;
class TurretArmEnemy;

/// Lets a half ring that sleeps folded unfold in three steps, and keeps it away from another one.
class TurretDeployer : public Behaviour {
 public:
  Ref<TurretArmEnemy> turret;
  float separation = 10;  ///< metres between two of them, at least, seen from above

  std::vector<Ref<LocalRotationSlerp>> step1, step2, step3;   ///< joints that turn to their rest
  float firstWait = 0.3f, stepWait = 0.5f, finalWait = 0.8f;  ///< seconds
  float slerpValue = 2;                                       ///< seconds that a joint has

  // While it unfolds some pieces hang on another one than later.
  Ref<Transform> follower, followed;  ///< the first goes along with the second; may be none
  Ref<Transform> parentA, parentB;    ///< get the next ones in the end
  std::vector<Ref<Transform>> piecesA, piecesB;

  /// Each physics step until it is done.
  void Step();
  void SkipDeploy();
  bool IsDeploying() const { return !finished_; }
  /// Moves the place where its half ring hovers.
  void KeepApart();

 protected:
  void OnEnable() override { deployers_->push_back(this); }
  void OnDisable() override;
  void OnDrawGizmos() override;

 private:
  void SetStepTargets(const std::vector<Ref<LocalRotationSlerp>>& joints);
  void ChooseOther();

  static inline Static<std::vector<Ref<TurretDeployer>>> deployers_;

  Ref<TurretDeployer> other_;
  bool paired_ = false, otherGone_ = false;
  bool finished_ = false;
  float timer_ = 0;  ///< seconds
  int step_ = -1;    ///< before the first wait is over

  TYPE(TurretDeployer, Behaviour)
};

/// An eye that follows you, as far as its socket lets it, once its machine has seen you.
class TurretHeadAim : public Behaviour {
 public:
  Ref<EnemyBase> owner;
  float turnSpeed = 2;      ///< radians a second
  float coneAngle = 20;     ///< degrees
  Ref<Transform> coneAxis;  ///< its socket looks forwards

 protected:
  void Update() override;

  TYPE(TurretHeadAim, Behaviour)
};

}  // namespace halvorn
