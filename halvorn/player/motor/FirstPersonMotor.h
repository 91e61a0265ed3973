#pragma once

#include "engine/physics/Physics.h"
#include "halvorn/Layers.h"
#include "halvorn/core/FrameworkBehaviour.h"
#include "halvorn/player/motor/Carrier.h"
#include "halvorn/player/motor/SmoothEye.h"
#include "halvorn/util/motion/SoftForces.h"

namespace engine {
class CapsuleCollider;
class CharacterController;
class Texture;
struct ControllerColliderHit;
}  // namespace engine

namespace halvorn {

class PlayerEventHubBase;

/// Moves the player's body: walking, jumping, falling, sliding, pushes from outside and moving
/// platforms. It works in fixed steps and gives a smoothed position for the eye in between.
///
/// Speeds and forces are metres per step of 1/60 s. Everything else on the player reaches it
/// through the event hub.
class FirstPersonMotor : public FrameworkBehaviour {
 public:
  // Walking.
  float speedScale = 1;          ///< of the character; multiplies the acceleration
  float acceleration = 0.18f;    ///< a tenth of it is added to the throttle in each step
  float damping = 0.17f;         ///< of the horizontal throttle, per step
  float backwardFactor = 0.65f;  ///< of the forward speed when walking backwards
  float airFactor = 0.35f;       ///< of acceleration and damping while in the air
  float uphillFactor = 1;        ///< 1 stands for 1.2
  float downhillFactor = 1;      ///< 1 stands for 1.2 divided by the slope
  bool freeFly = false;          ///< fly where the eye looks
  bool held = false;             ///< something else moves the body
  bool legsRest = false;         ///< something carries him, whatever keys he presses
  double fliesUntil = 0;         ///< game time; till then they rest in the air, too
  float airDamping = 0;          ///< in place of `damping` in the air; 0 for the same

  // Jumping.
  float jumpImpulse = 0.18f;
  float jumpDamping = 0.08f;       ///< of the vertical throttle, per step
  float jumpHoldImpulse = 0.003f;  ///< added per step while the button is held
  float jumpHoldDamping = 0.5f;

  // Forces.
  float forceDamping = 0.05f;
  float pushStrength = 5;     ///< of the pushes that loose bodies get
  float gravityScale = 0.2f;  ///< of the world's gravity
  bool gravityOff = false;
  float slideAngle = 30;  ///< degrees of the ground from which the body slides
  float slideRate = 0.15f;
  float wallBounce = 0;            ///< 0 to 1, how much of a push a wall throws back
  float wallFriction = 0;          ///< 0 to 1, how much of a push a wall takes away
  bool makeTriggerCapsule = true;  ///< a trigger round the body, by which platforms notice it

  Ref<PlayerEventHubBase> Hub();
  Ref<CharacterController> Controller();
  Vector3 SmoothPosition() const;  ///< where the eye should be
  Vector3 Velocity();              ///< metres per second
  /// As his legs carry him, squared: who stands on a belt, slides or is pushed along takes no
  /// steps.
  float SquaredWalkingSpeed();
  /// Seconds by which his eye and hands bob; a step falls at 0. They begin anew, shortly before the
  /// first step, whenever he sets out.
  float StrideTime() const { return strideTime_; }
  bool Grounded() const { return grounded_; }
  /// Seconds since he has stood; long ago for who has jumped.
  double AirTime() const;
  /// Where he meets something within so many steps if he goes on as now; nothing if he doesn't.
  RaycastHit Landing(float steps) const;
  /// He falls, and nothing is below him or on his way soon enough: that fast, in metres a step, he
  /// will land.
  bool WillLandFasterThan(float speed) const;
  bool HeadContact() const { return headContact_; }
  Vector3 GroundNormal() const { return groundHit_.normal; }
  float GroundAngle() const { return Vector3::Angle(groundHit_.normal, Vector3::Up); }
  float CarriedYaw() const { return carriedYaw_; }  ///< degrees, by a platform in the last step
  Ref<Transform> GroundTransform() const { return groundHit_.transform; }
  float SkinWidth() const;
  /// What the body's probes see: all but what is his own, such as the fan that he may hold out,
  /// flies out of weapons or is held apart.
  static constexpr LayerMask kCollisionMask =
      ~(1u << Layer::IgnoreRaycast | 1u << Layer::Fringe | 1u << Layer::Deflector |
        1u << Layer::DeflectedShot | 1u << Layer::Debris | 1u << Layer::PlayerBody |
        1u << Layer::ThrownWeapon | 1u << Layer::HiddenSegment | 1u << Layer::Shell |
        1u << Layer::Player);

  /// Puts the body somewhere else, without any motion being inferred from it. Whoever hangs from a
  /// ledge lets go.
  virtual void SetPosition(Vector3 position);
  /// Ends all motion.
  virtual void Stop();
  /// The speed at which walking settles in a named state.
  float ComputeSteadySpeed(std::string_view stateName);
  /// Falls as if it had just begun to: a jump goes as high from any fall.
  void RestartFall();
  /// In real seconds: fingers don't press two keys at once.
  static constexpr float kSameMoment = 0.06f;
  /// Up in a jump, at that speed unless he is thrown up faster.
  void Leap(float speed);
  /// Thrown by his own shot. A jump that comes with it takes nothing away, whichever finger is
  /// first.
  void Kick(Vector3 push);
  /// Throws the body up from a launch pad.
  void ApplyLaunchBoost();

  // Pushes. A soft one is spread over up to 120 steps.
  virtual void AddForceImmediate(Vector3 force);
  virtual void AddForceXYZ(float x, float y, float z) { AddForce({x, y, z}); }
  virtual void AddForce(Vector3 force);
  virtual void AddSoftForce(Vector3 force, float steps);
  virtual void StopSoftForces() { softForces_.Clear(); }
  /// Pushes him gently out of the way of what comes at him, in each fixed step until he is out.
  void Usher(Vector3 way);
  /// Takes away what pushes him that way, as a wall would; his own steps stay.
  void StopPush(Vector3 way);

 protected:
  void Awake() override;
  void Start() override;
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;
  void LateUpdate() override { eye_.seenFrom = SmoothPosition(); }
  void FixedUpdate() override;
  void OnControllerColliderHit(const ControllerColliderHit& hit) override;

  // The parts of a step, each of which a subclass may replace.
  virtual void UpdateMotor();
  virtual void UpdateThrottleWalk();
  virtual void UpdateThrottleFree();
  virtual void UpdateJump();
  virtual void UpdateJumpForceWalk();
  virtual void UpdateJumpForceFree();
  virtual void UpdateForces();
  virtual void UpdateSliding();
  virtual void FixedMove();
  virtual void SmoothMove();
  virtual void UpdateCollisions();
  Vector2 Legs();  ///< where they would go, and how fast: 1 at most
  virtual void UpdateSlopeFactor();
  virtual void UpdatePlatformMove();
  virtual void DeflectDownForce();
  virtual void DeflectUpForce();
  virtual void DeflectHorizontalForce();

 private:
  Vector3 BetweenSteps() const;
  float Pull() const;  ///< what gravity adds to the fall in each step
  Vector3 WayWithin(float steps) const;
  float PressToGround();
  void ProbeGround();
  void ProbeHead();
  void RestIfHeldUp(float fell);  ///< metres in this step
  void Slide(bool isTooSteep);
  void RestartSlide();
  void LeaveGround();
  void FlyOnIfBeside(Vector3 feet);
  void Stride();
  void Land();
  void UpdateOutOfControl();
  void AdvanceForces();
  void FollowTimeScale();
  void FitTriggerCapsule();
  /// A way as the controller gets it: scaled to this step, and never with a NaN in it.
  static Vector3 StepOf(Vector3 motion);

  void Place(Vector3 position);
  void FollowPlatform();
  void Ride();

  // What the hub asks.
  Vector3 OnGet_Position();
  void OnSet_Position(Vector3 position) { Place(position); }  ///< step by step
  Vector3 OnGet_Velocity() { return Velocity(); }
  void OnSet_Velocity(Vector3 velocity);
  float OnGet_StepOffset();
  float OnGet_SlopeLimit();
  float OnGet_Radius();
  float OnGet_Height();
  Vector3 OnGet_MotorThrottle();
  void OnSet_MotorThrottle(Vector3 throttle);
  bool OnGet_MotorJumpDone() { return jumpDone_; }
  float OnGet_FallSpeed() { return fallSpeed_; }
  void OnSet_FallSpeed(float speed) { fallSpeed_ = speed; }
  float OnGet_FallSpeedFloor() { return fallSpeedFloor_; }
  void OnSet_FallSpeedFloor(float speed) { fallSpeedFloor_ = speed; }
  Ref<Transform> OnGet_Platform() { return carrier_.Platform(); }
  void OnSet_Platform(Ref<Transform> platform) { carrier_.Receive(platform); }
  Ref<Texture> OnGet_GroundTexture();
  bool OnGet_MotorFlag() { return exposedFlag_; }
  void OnSet_MotorFlag(bool flag) { exposedFlag_ = flag; }
  void OnEvent_Move(Vector3 way);
  void OnEvent_ForceImpact(Vector3 force) { AddForce(force); }
  void OnEvent_Stop() { Stop(); }
  bool CanStart_Jump();
  void OnStart_Jump();
  void OnStop_Jump() { jumpDone_ = true; }
  void OnStop_Crouch();

  Ref<PlayerEventHubBase> hub_;
  Ref<CharacterController> controller_;
  SmoothEye eye_;
  bool exposedFlag_ = true;

  double lastGroundedTime_ = 0;
  bool grounded_ = false, headContact_ = false;
  RaycastHit groundHit_, lastGroundHit_, headHit_;
  float fallImpact_ = 0;  ///< of a landing in this step

  float timeScale_ = 1;  ///< for which throttle and forces hold
  Vector3 moveDirection_, throttle_;
  float kick_ = 0, kickTime_ = -1;  ///< how fast his last shot threw him up; in real time
  float slopeFactor_ = 1;
  float strideTime_ = 0;
  float antiBumpOffset_ = 0;  ///< how far this step pressed the body to the ground

  int jumpHoldFrames_ = 0;
  float jumpHoldForce_ = 0;
  bool jumpDone_ = true;

  float fallSpeed_ = 0, lastFallSpeed_ = 0;
  float fallSpeedFloor_ = 0;   ///< 0 for none
  int heldUpFor_ = 0;          ///< steps, by what is no ground or too steep
  float lowestFallSpeed_ = 0;  ///< since the last landing

  Vector3 externalForce_;
  SoftForces softForces_;

  bool sliding_ = false, slidingFast_ = false;
  float slideStartY_ = 0, slideStartTime_ = 0, slideSpeed_ = 0;

  Vector3 predictedPosition_, previousPosition_;
  Vector3 covered_;  ///< in the last step, not counting platforms and stairs

  Carrier carrier_;
  Vector3 carried_;  ///< by it in the last step
  float carriedYaw_ = 0;

  Ref<CapsuleCollider> triggerCapsule_;
  float standHeight_ = 0;
  Vector3 standCenter_;

  TYPE(FirstPersonMotor, FrameworkBehaviour)
};

}  // namespace halvorn
