#pragma once

#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"

namespace engine {

/// Turns bones towards a target, on top of what animation has done to them.
class InverseKinematics : public Behaviour {
 public:
  float weight = 1;       ///< 0 to 1: how far it goes
  float fadeTime = 0;     ///< seconds in which it takes hold of a target, and lets go of it later
  Ref<Transform> target;  ///< none leaves the bones alone

  static void SolveAll();

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { LetGo(); }
  virtual void Solve() = 0;
  virtual std::vector<Ref<Transform>> Bones() const = 0;
  float Share() const;  ///< 0 to 1: how far it goes now
  /// Of the target, or of the last one while it lets go of that.
  Vector3 GoalPosition() const { return goalPosition_; }
  Quaternion GoalRotation() const { return goalRotation_; }

 private:
  /// A bone that animation does not move must not be turned twice.
  struct Turned {
    Ref<Transform> bone;
    Quaternion before, after;
  };
  void PutBack();
  void LetGo();
  void Reach();
  std::vector<Turned> turned_;
  float hold_ = 0;         ///< 0 to 1
  Ref<Transform> heldTo_;  ///< the target, as soon as it has let go of the last one
  Vector3 goalPosition_;
  Quaternion goalRotation_;

  TYPE(InverseKinematics, Behaviour)
};

/// Lets a chain of bones, say neck and head, look at the target. Each adds its share.
class LookAtSolver : public InverseKinematics {
 public:
  std::vector<Ref<Transform>> bones;  ///< the one that looks comes last; empty for this object
  Vector3 axis = Vector3::Forward;    ///< the way the last bone looks, in its own space
  float limit = 80;                   ///< degrees from where it looked before

 protected:
  void Solve() override;
  std::vector<Ref<Transform>> Bones() const override;

  TYPE(LookAtSolver, InverseKinematics)
};

/// Bends a limb of two bones so that its end reaches the target.
class LimbSolver : public InverseKinematics {
 public:
  Ref<Transform> upper, lower, end;
  Ref<Transform> bendTowards;  ///< where knee or elbow points; none keeps the way it bends
  bool turnEnd = false;        ///< the end takes on the target's rotation

 protected:
  void Solve() override;
  std::vector<Ref<Transform>> Bones() const override;

  TYPE(LimbSolver, InverseKinematics)
};

}  // namespace engine
