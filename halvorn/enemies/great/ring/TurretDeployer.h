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
  std::vector<Ref<LocalRotationSlerp>> step1, step2, step3;  ///< joints that turn to their rest
  std::vector<Ref<Transform>> folded1, folded2, folded3;     ///< how those are turned before

  float firstWait = 0.3f, stepWait = 0.5f, finalWait = 0.8f;  ///< seconds
  float turnTime = 2;                                         ///< seconds that a joint has
  float separation = 10;  ///< metres between two of them, at least

  void Fold();
  Routine Deploy();
  bool IsDeploying() const { return !finished_; }
  /// The nearest place that is far enough from the other one.
  Vector3 KeepApart(Vector3 place) const;

 protected:
  void OnEnable() override { deployers_->push_back(this); }
  void OnDisable() override;
  void OnDrawGizmos() override;

 private:
  static inline Static<std::vector<Ref<TurretDeployer>>> deployers_;

  bool finished_ = false;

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
