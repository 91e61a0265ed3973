#pragma once

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "halvorn/core/FrameworkBehaviour.h"

namespace engine {
class AnimationClip;
}

namespace halvorn {

class FirstPersonCameraRig;
class FirstPersonMotor;
class PlayerAbilityHub;

/// Something that decides how many jumps the player has in the air.
class JumpLimitSource {
 public:
  virtual ~JumpLimitSource() = default;
  virtual int GetJumpLimit() const = 0;
};

/// Nobody holds on to this object.
class NoLedgeGrab : public Behaviour {
  TYPE(NoLedgeGrab, Behaviour)
};
/// Nor to anything below this one.
class NoLedgeGrabArea : public Behaviour {
  TYPE(NoLedgeGrabArea, Behaviour)
};

/// Jumps in the air: so many until the next landing, each with a press of its own. As long as a
/// press can still start a jump from the ground, it does that.
///
/// Who flies against a ledge climbs it, or hangs from it when it is high: forward climbs up, back,
/// Descend or Jump let go.
class JumpAbility : public FrameworkBehaviour {
 public:
  float airPush = 0.15f;      ///< sideways, where the player wants to go; metres per step of 1/60 s
  float airJumpSpeed = 0.4f;  ///< upwards, the same
  int jumpLimit = 1;          ///< while nothing else decides it
  /// Of the level throttle while he is in the air, in place of the motor's: the less, the faster he
  /// gets there. A jump in the air, as long as its button is held, a dash and flying don't ask it.
  float airDamping = 0.15f;

  // Ledges, in metres and seconds.
  float reachDistance = 1.5f;      ///< to the wall; 0 for no ledges
  float headroomDistance = 4;      ///< that must be free above him
  float probeRadiusFactor = 1.5f;  ///< of his own radius, for the room that he needs
  float ledgeClearance = 0.1f;     ///< above his height, up to where he finds an edge
  float minHangHeight = 1;         ///< lower ones he climbs at once
  float maxLedgeHeight = 10;
  float hangOffsetFirstPerson = 0.4f, hangOffset = 0.53f;  ///< from the wall
  float hangSinkStep = 0.08f;  ///< in 1/60 s, until he hangs as deep as he can
  float hangDuration = 0.4f, climbDuration = 0.5f;
  Vector3 climbOffset;                   ///< from the edge to where he stands then
  float pushOffForce = 0.02f;            ///< metres per step of 1/60 s
  std::string excludedTag = "Slippery";  ///< of what can't be held; may be empty
  Ref<GameObject> ledgeEffect;           ///< prefab of what is seen at the edge, such as his hands
  Vector3 ledgeEffectOffset;             ///< right, up and into the wall
  Ref<AnimationClip> ledgeEffectClip;    ///< that its Animation plays then; may be none

  int RemainingJumps() const { return remainingJumps_; }
  void SetJumpLimitSource(Ref<Object> source);
  void ClearJumpLimitSource();
  int RefreshJumpLimit();
  /// Also on what throws him on at once: he can jump in the air and hold on to ledges again.
  void Land();
  /// The press of the button was for something else; only the next one is a jump.
  void SpendPress() { pressIsSpent_ = true; }

  bool Climbing() const { return grip_ != Grip::None; }
  bool Hanging() const { return grip_ == Grip::Reaching || grip_ == Grip::Hanging; }
  Ref<GameObject> ShownLedgeEffect() const { return shownEffect_; }  ///< none before the first
  bool HasHold() const { return held_; }             ///< he hangs, or pulls himself up
  bool HandsFull() const { return held_ && hung_; }  ///< until he has let go, or stands up there
  float LedgeHeight() const { return ledgeHeight_; }
  Vector3 LedgeTop() const { return ledgeTop_; }
  Vector3 WallNormal() const { return wallNormal_; }

 protected:
  void Awake() override;
  void OnEnable() override { RegisterWithRouter(); }
  void OnDisable() override { UnregisterFromRouter(); }
  void Update() override;
  void FixedUpdate() override;

 private:
  enum class Grip {
    None,
    Reaching,  ///< on his way to where he hangs
    Hanging,
    PullingUp,
    LetGo  ///< until he has landed: he grabs nothing more
  };

  void ApplyAirDamping();

  // What the hub asks.
  bool CanStart_AirJump();
  void OnStart_AirJump();
  void OnStop_AirJump();
  bool CanStart_Jump() { return buttonReleased_ && !pressIsSpent_; }
  void OnStart_Jump() { jumpFrame_ = Time::frameCount; }
  void OnEvent_FallImpact(float) { Land(); }
  bool CanStart_LedgeClimb();
  void OnStart_LedgeClimb();
  void OnStop_LedgeClimb();
  void OnStart_Dead();

  // Ledges; LedgeClimbing.cpp.
  void DetectLedge();
  bool FindLedge();
  bool CanHold(const RaycastHit& wall) const;
  bool HasRoomOnTop() const;
  bool MustHang() const;
  void FollowLedge();
  float AsideForHands() const;
  void ShowLedgeEffect();
  void PlaceLedgeEffect();
  void UpdateHang();
  Routine HangRoutine(Vector3 speed);
  Routine ClimbRoutine();
  void SetHeld(bool held);
  void SteadyStack();
  void SelectWeapons(bool wielded);
  void LetGo();

  Ref<FirstPersonMotor> motor_;
  Ref<FirstPersonCameraRig> eye_;
  Ref<PlayerAbilityHub> hub_;
  Ref<Object> jumpLimitSource_;  ///< is a JumpLimitSource; may be none
  int remainingJumps_ = 1;
  bool buttonReleased_ = true;  ///< since the last jump in the air
  bool pressIsSpent_ = false;   ///< he climbed or flew with it, and doesn't jump as well
  int jumpFrame_ = -1;          ///< in which he last jumped from the ground

  Grip grip_{};
  bool ledgeAvailable_ = false;
  bool hung_ = false;  ///< he hangs, or did before he pulled himself up
  bool held_ = false;  ///< the ability moves him, not his legs
  float ledgeHeight_ = 0;
  Vector3 hangPosition_, ledgeTop_, wallNormal_;
  // What he holds on to may move.
  Ref<Collider> ledge_;
  Vector3 ledgePoint_, ledgeSide_;  ///< ledgeTop_ and wallNormal_, as it sees them
  Vector3 ledgeBefore_;             ///< where its point was before the last step
  Vector2 freeYaw_;                 ///< of the eye, while it can't turn round
  Ref<GameObject> shownEffect_;
  float handsAside_ = 0;               ///< metres to the right of his middle
  std::vector<Ref<Collider>> passed_;  ///< by his body, while he is held
  RoutineHandle move_;

  TYPE(JumpAbility, FrameworkBehaviour)
};

}  // namespace halvorn
