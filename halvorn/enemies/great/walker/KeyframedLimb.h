#pragma once

#include <array>
#include <string>
#include <vector>

#include "halvorn/animation/kit/MotionKit.h"

namespace halvorn {

class AreaDamageActor;
class BreakApartEnemy;
class GroundStrike;
class LineChainRenderer;
class TransformPoseSet;

/// One leg of the walker as it is seen. It goes with the one that walks, its rest pose, unless it
/// strikes, points at the player or rocks: then its knee, ankle and tip go through places that hang
/// on this object, which turns to him.
///
/// A pose here is a root and these three joints.
class KeyframedLimb : public MotionKitBehaviour {
 public:
  KeyframedLimb();

  Ref<BreakApartEnemy> owner;
  Ref<TransformPoseSet> jointChain;  ///< what is moved
  Ref<TransformPoseSet> restPose;
  Ref<LineChainRenderer> cable;  ///< turns the joints to one another
  float easeExponent = 1;        ///< above 1 its motions begin slowly

  // Its attack: three places for the joints, or four for one of them along its way down.
  std::vector<Ref<Transform>> extendFrom, extendTo;
  std::vector<Ref<Transform>> swingJoint1, swingJoint2, swingJoint3;
  std::vector<Ref<Transform>> retractMid;
  std::vector<float> segmentEnds{0.3f, 0.65f, 1};  ///< shares of the swing, at each place
  float retractSplit = 0.5f;                       ///< the same for the middle of its way back
  float extendTime = 0.6f, waitTime = 0.6f, swingTime = 0.3f, holdTime = 1.4f,
        retractTime = 0.8f;      ///< seconds
  float damageOffTime = 0.15f;   ///< seconds of the hold in which it still hurts
  Ref<Transform> reachRef;       ///< it reaches so far over the ground
  float turnRate = 120;          ///< degrees a second, to the player, while it rises
  Ref<GameObject> damageRoot;    ///< what hurts hangs there
  Ref<Transform> probe;          ///< the ground shakes when this touches it
  float probeRadius = 1;         ///< metres
  float shakeStrength = 1;       ///< of the player's view
  Ref<GameObject> strikePrefab;  ///< a GroundStrike: a mark where it will come down
  std::string warnSound;         ///< an event, from when it hangs over its mark
  Ref<GameObject> spark;         ///< shows while it is about to strike; may be none

  // Pointing at the player.
  Ref<TransformPoseSet> aimPose;
  Ref<Transform> aimTransform;  ///< turns to him, and that pose with it
  float aimRaiseTime = 0.8f;    ///< seconds
  float aimTurnRate = 90;       ///< degrees a second

  // Rocking.
  Ref<TransformPoseSet> swayPose;  ///< each joint hangs on the one before it
  Ref<Transform> swayAim;
  float swayRaiseTime = 0.8f, swayPeriod = 3;  ///< seconds
  float swayAmplitude = 10;                    ///< degrees

  void StartAttack();    ///< if the player is on its side of the hull
  void RestartAttack();  ///< the next one, if it has struck before and wasn't called back
  void ResetAttack();    ///< at once, wherever its foot is
  void CallBack();       ///< the same, but a foot that falls comes down first
  void BeginRaiseAndAim();
  void EndRaiseAndAim();
  void BeginRaiseAndSway();
  void EndRaiseAndSway();
  void ComeToRest();  ///< softly: the leg that it goes with stands elsewhere all at once
  void SetDamage(bool on);

  bool IsAttackRunning() const { return phase_ != Phase::Idle; }
  /// From when its mark lies still until its foot is out of the ground: the hull stands still, too.
  bool HoldsHull() const { return phase_ >= Phase::Waiting && phase_ <= Phase::Holding; }
  bool IsAiming() const { return aiming_ != Mode::Off; }
  bool IsSwaying() const { return swaying_ != Mode::Off; }

  void KitUpdate(float dt) override;

 protected:
  void Start() override;
  void OnDisable() override;

 private:
  enum class Phase { Idle, Extending, Waiting, Swinging, Holding, Retracting };
  enum class Mode { Off, Rising, Up };
  using Joints = std::array<Vector3, 3>;

  static Joints PlacesOf(const std::vector<Ref<Transform>>& places, std::size_t first = 0);
  static Joints PlacesOf(const TransformPoseSet& pose);
  static Joints Between(const Joints& from, const Joints& to, float share);
  void SetJoints(const Joints& places);

  float Advance(float seconds);  ///< 0 to 1 within them
  float Eased(float share) const;
  float Softly(float share) const;
  void Enter(Phase phase);
  void Rise(Mode& mode, const TransformPoseSet& pose, float seconds);
  void Aim(float dt);
  void Sway(float dt);
  void Return();
  void LeavePose();

  void Attack(float dt);
  bool CanTurnToPlayer();
  void TurnToPlayer(float dt);
  void Swing(float share);
  void Retract(float share);
  Vector3 Mark() const;
  void ShakeGround();

  Phase phase_{};
  Mode aiming_{}, swaying_{};
  bool returning_ = false;
  bool called_ = false;  ///< to attack, until it is reset
  float timer_ = 0;      ///< seconds of whatever it does
  Quaternion restRotation_ = Quaternion::Identity;
  float reach_ = 0;        ///< metres
  Joints startPositions_;  ///< when it began that
  std::array<Vector3, 2> swayRestEuler_;
  bool attackShakeDone_ = false, damageStopped_ = false;
  std::vector<Ref<AreaDamageActor>> damageBehaviours_;
  Ref<GroundStrike> strike_;

  TYPE(KeyframedLimb, MotionKitBehaviour)
};

}  // namespace halvorn
