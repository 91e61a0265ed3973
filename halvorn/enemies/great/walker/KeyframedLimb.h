#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class BreakApartEnemy;
class CubicTrajectory;
class GroundStrike;
class StunnableBody;

/// One leg of the walker: says where its foot is, and a rig bends it to there. It stands still
/// while the hull moves on, steps when that is too far, hangs when there is no ground, and strikes.
class KeyframedLimb : public Behaviour {
 public:
  Ref<BreakApartEnemy> owner;
  Ref<Transform> foot;  ///< the rig's target; belongs to nobody while it stands
  Vector3 stance;       ///< where it stands, from the hull's middle on the floor
  Vector3 hanging;      ///< where it hangs while the hull flies, from the hull
  float stride = 4.5f;  ///< metres that it may be off its stance
  float stepTime = 0.45f, stepHeight = 3.5f;  ///< seconds, metres

  // A strike. Seconds and metres.
  float extendTime = 0.6f, waitTime = 0.5f, swingTime = 0.25f, holdTime = 1.4f, retractTime = 0.8f;
  float raisedHeight = 8;        ///< above its mark
  float trembling = 0.35f;       ///< of its foot while it waits
  float reach = 19;              ///< from its stance
  Ref<GameObject> strikePrefab;  ///< a GroundStrike

  Ref<CubicTrajectory> cable;  ///< from the hull to its knee; may be none
  Ref<GameObject> spark;       ///< runs along that when it is about to strike

  // Its attack, from the floor to the floor.
  void StartAttack();
  void RestartAttack();  ///< once more, if it has struck before
  void ResetAttack();    ///< it steps back to its stance
  bool IsEngaged() const { return engaged_; }
  bool IsAttackRunning() const { return IsStriking(); }

  // It rises and points at the player, or rises and rocks.
  void BeginRaiseAndAim();
  void EndRaiseAndAim();
  void BeginRaiseAndSway();
  void EndRaiseAndSway();
  bool IsAiming() const { return phase_ == Phase::Aiming; }
  bool IsSwaying() const { return phase_ == Phase::Swaying; }

  bool IsStriking() const { return phase_ >= Phase::Raising; }
  bool IsStuck() const { return phase_ == Phase::Held; }
  bool IsStepping() const { return phase_ == Phase::Stepping; }
  void SetHanging(bool hangs);

 protected:
  void Start() override;
  void OnDestroy() override;
  void FixedUpdate() override;

 private:
  enum class Phase {
    Standing,
    Hanging,
    Stepping,
    Aiming,
    Swaying,
    Raising,
    Waiting,
    Swinging,
    Held,
    Returning
  };

  void Enter(Phase phase);
  void RunSpark();
  void Rise();
  void MoveTo(Vector3 goal, float seconds, float lift, Phase next);
  Vector3 Stance() const;  ///< in the world, on the floor

  Phase phase_{};
  float time_ = 0;  ///< seconds in this phase
  Vector3 from_, mark_;
  Ref<GroundStrike> strike_;
  bool engaged_ = false;

  TYPE(KeyframedLimb, Behaviour)
};

}  // namespace halvorn
