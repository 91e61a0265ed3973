#pragma once

#include "engine/base/Delegate.h"
#include "halvorn/core/FrameworkBehaviour.h"
#include "halvorn/player/eye/EyeLens.h"
#include "halvorn/util/motion/TransformSpring.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class FirstPersonMotor;
class PlayerEventHub;
class ScreenTargetSelector;

/// The player's eye. It follows the motor's smoothed position, turns with the look input, and lets
/// three springs carry what a body adds to a view: steps, sway, landings, shakes and kicks.
class FirstPersonCameraRig : public FrameworkBehaviour {
 public:
  // Seeing. Angles are degrees; fields of view are measured across a picture of 16 to 9.
  float fieldOfView = 60;       ///< counts instead of the player's option while overridden
  float zoomDuration = 0.2f;    ///< seconds
  float fieldOfViewOffset = 0;  ///< below 0 zooms in
  bool fieldOfViewOverride = false;
  float lookDownZoom = 0;       ///< degrees less to see; no profile changes it
  Vector2 pitchLimit{90, -90};  ///< down, up
  Vector2 yawLimit{-360, 360};

  // Where the eye is and how its springs hold it. Damping is what a step takes away.
  Vector3 positionOffset{0, 1.75f, 0.1f};  ///< of the eye from the feet
  float restRoll = 0;                      ///< degrees that it lies on its side
  float positionGroundLimit = 0.1f;        ///< lowest height above the feet
  float positionStiffness = 0.01f, positionDamping = 0.25f;
  float positionAddStiffness = 0.95f, positionAddDamping = 0.25f;
  float rotationStiffness = 0.01f, rotationDamping = 0.25f;
  bool cameraCollision = true;  ///< keeps the eye out of walls

  // What a landing, a turn or an explosion does to it.
  float fallDipPosition = 0.025f;
  int fallDipPositionSteps = 1;
  float fallDipRoll = 0.025f;
  int fallDipRollSteps = 1;
  float swayRollFactor = 0.01f;
  float quakePositionFactor = 1, quakeRollFactor = 0;
  Vector3 shakeAmplitude{10, 10, 0};

  // Steps: x, y and z move the eye, w rolls it.
  Vector4 bobRate{0, 1.4f, 0, 0.7f};
  Vector4 bobAmplitude{0, 0.25f, 0, 0.5f};
  float bobInputVelocityScale = 1, bobMaxInputVelocity = 100;
  bool bobRequireGroundContact = true;
  float bobStepThreshold = 10;  ///< squared speed from which steps are heard

  // Out of first person.
  Vector3 thirdPersonOffset{0.5f, 0.1f, 0.75f};  ///< right, up, forward; zero switches it off

  /// Called at the beginning of each step.
  using BobStepCallback = Delegate<void()>;
  BobStepCallback bobStepCallback;
  // A shake of its own that is under way. No profile knows it, or a dash would end it.
  float shakeStrength = 0;  ///< 0 for none
  float shakeDecay = 1;     ///< factor per step
  bool inputLocked = false;
  /// Something else moves the eye. Switched off and on again, the rig would come after the body in
  /// each frame, and take the eye from the head that carries it.
  bool resting = false;

  Ref<PlayerEventHub> Hub();
  Vector2 Rotation() const { return {pitch_, yaw_}; }
  float Pitch() const { return pitch_; }
  float Yaw() const { return yaw_; }
  void SetPitch(float pitch) { pitch_ = pitch > 90 ? pitch - 360 : pitch; }
  void SetYaw(float yaw) { yaw_ = yaw; }
  float RenderingFieldOfView();
  Vector3 CollisionCorrection() const { return collisionCorrection_; }
  Vector3 EulerAngles() const { return transform->EulerAngles(); }

  /// Turns the view at once; the springs keep swinging.
  virtual void SnapRotation(Vector2 angles);
  virtual void SetRotation(Vector2 angles) { SetRotationWithStop(angles, true); }
  virtual void SetRotationWithStop(Vector2 angles, bool stop);

  /// Lets the field of view go to where it should be.
  virtual void Zoom();
  void ZoomWithin(float seconds);
  virtual void SnapZoom();

  // Kicks.
  virtual void AddForce(Vector3 force) { positionSpring_.AddForce(force); }
  virtual void AddForce2(Vector3 force) { positionAddSpring_.AddForce(force); }
  virtual void AddForceXYZ(float x, float y, float z) { AddForce2({x, y, z}); }
  virtual void AddRollForce(float roll) { rotationSpring_.AddForce(Vector3::Forward * roll); }
  virtual void ShakeImpulse(Vector3 positionForce, float least, float most);
  /// Throws the view by so many degrees, down and to its side. It is back within a fifth of a
  /// second, so no aim is lost.
  void Punch(float pitch, float roll);

  virtual void StopSprings();
  virtual void SnapSprings();
  /// Takes the eye out of walls.
  virtual void DoCameraCollision();
  /// Takes over changed settings.
  virtual void Refresh();
  void ResetRig();
  void OnParametersChanged() override { Refresh(); }

  void SetProfileActive(std::string_view name, bool active, bool recursive = false,
                        bool includeInactive = false) override;

  // Turn to something over some seconds, and be free again or hold it until ReleaseLook. Only the
  // first one gives way to who wants to look elsewhere.
  void LookAt(Ref<GameObject> target, float duration, float delay);
  void LookAtAndHold(Ref<GameObject> target, float duration, float delay);
  void ReleaseLook() { lookingAt_ = false; }

 protected:
  void Awake() override;
  void Start() override;
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;
  void FixedUpdate() override;
  void LateUpdate() override;

  virtual void UpdateInput();
  virtual void UpdateZoom();
  virtual void UpdateSwaying();
  virtual void UpdateBob();
  virtual void BobStepCheck(float speed, float up);
  virtual void UpdateQuake();
  virtual void UpdateShakes();
  virtual void UpdateSprings();

 private:
  /// What the springs and shakes add. They go in fixed steps; what is seen lies between the last
  /// two.
  struct Swing {
    Vector3 position, positionAdd;
    float roll = 0;
    Vector2 shake;  ///< pitch, yaw
  };
  Swing SpringStates() const;
  Swing SwingNow() const;
  void UpdatePunch();
  void FollowOption();

  void SetUpCameras();
  void UpdateThirdPerson();
  Vector3 AimPoint();
  bool ShakesAllowed();
  void TurnTo(Quaternion view);
  Routine LookAtRoutine(Ref<GameObject> target, float duration, float delay, bool hold);

  // What the hub asks.
  Vector2 OnGet_Rotation() { return Rotation(); }
  void OnSet_Rotation(Vector2 angles) { SnapRotation(angles); }
  Vector3 OnGet_LookPoint() { return lookPoint_; }
  Vector3 OnGet_LookDirection();
  void OnEvent_FallImpact(float impact);
  bool OnGet_CameraFlag() { return exposedFlag_; }
  void OnSet_CameraFlag(bool flag) { exposedFlag_ = flag; }
  void OnEvent_RollImpulse(float strength);
  void OnEvent_HeadImpulse(float strength);
  void OnEvent_SmallShake(float strength);
  void OnStart_ThirdPerson();
  void OnStop_ThirdPerson();
  void OnEvent_StopSprings() { StopSprings(); }

  bool TurnsByStick(float frames);

  Ref<FirstPersonMotor> motor_;
  Ref<PlayerEventHub> hub_;
  Ref<ScreenTargetSelector> targetSelector_;  ///< aim assist; may be none
  float mouseTime_ = -1;                      ///< unscaled, when a mouse last turned the view
  Ref<Rigidbody> thirdPersonLookTarget_;
  // Made in Awake, on the rig's own transform.
  TransformSpring positionSpring_, positionAddSpring_, rotationSpring_;

  float pitch_ = 0, yaw_ = 0;
  EyeLens lens_;
  float chosen_ = 0;  ///< how wide he sees by his options, when they were last read
  Vector3 lookPoint_;
  bool lookingAt_ = false;
  bool exposedFlag_ = false;
  Vector2 shake_;                   ///< its own, after the last step
  float shock_ = 0, shockEnd_ = 0;  ///< the hardest of now, and game time until which it counts
  Vector2 punch_, shownPunch_;      ///< pitch, roll; the view follows the first
  float bobSpeed_ = 0;
  float lastBobUpValue_ = 0;
  bool bobWasRising_ = false;
  Swing swing_, lastSwing_;
  Vector3 collisionCorrection_;
  Vector3 thirdPersonTarget_;  ///< a fixed place to look from; zero for none
  Vector3 thirdPersonShift_;
  float thirdPersonBlend_ = 0;

  TYPE(FirstPersonCameraRig, FrameworkBehaviour)
};

}  // namespace halvorn
