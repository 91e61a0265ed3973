#pragma once

#include "engine/base/Curve.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"

namespace engine {
class CharacterController;
}

namespace halvorn {

class FirstPersonMotor;

/// Lets a weapon move like something that is held: it swings after each look, each step and each
/// landing, comes up from below when it is taken up, and turns aside when he looks at his feet.
///
/// It hangs on an object that it makes for itself, which the springs move. Forces are metres or
/// degrees per step of the physics. Stiffness and damping are as in its base.
class FirstPersonWeaponModel : public FirstPersonWeaponBase {
 public:
  // How firmly it is held.
  float positionStiffness = 0.01f, positionDamping = 0.25f;
  float rotationStiffness = 0.01f, rotationDamping = 0.25f;
  Vector3 positionPivot,
      rotationPivot;  ///< the point round which it turns, and how it stands there
  float pivotPositionStiffness = 0.01f, pivotPositionDamping = 0.25f;
  float pivotRotationStiffness = 0.01f, pivotRotationDamping = 0.25f;

  // Looking about, walking, falling.
  Vector3 lookSwayScale{1, 0.7f, 0};
  float lookInputScale = 1, lookInputLimit = 15;
  Vector3 strafeSwayScale{0.3f, 1, 1.5f};
  Vector3 walkSlideScale{0.5f, 0.75f, 0.5f};
  Vector3 fallSwayScale{1, -0.5f, -3};
  float groundedFallSwayFactor = 0.5f;
  float fallRetractScale = 1;  ///< pulls it back, be it up or down
  float moveInputScale = 1, moveInputLimit = 25;

  // Steps: x, y and z turn it, w moves it to and fro.
  Vector4 bobRate{0.9f, 0.45f, 0, 0};
  Vector4 bobAmplitude{0.35f, 0.5f, 0, 0};
  float bobInputScale = 1, bobInputLimit = 100;  ///< of the squared speed
  bool bobNeedsGround = true;
  Vector3 stepPositionForce{0, -0.0012f, -0.0012f}, stepRotationForce;
  int stepFrames = 4;                                      ///< over which a step is spread
  float stepMinSpeed = 0;                                  ///< squared; 0 for no steps
  float stepPositionBalance = 0, stepRotationBalance = 0;  ///< one foot heavier than the other
  float stepForceScale = 1;

  // Landings, and the unrest of a hand.
  float landingDipAmount = 0.06f, landingTiltAmount = 0;
  int landingDipFrames = 1, landingTiltFrames = 1;
  float noiseSpeed = 0.05f;  ///< 0 for none
  Vector3 noiseAmplitude{0.25f, 0, 2};

  // Put away, it is down here.
  Vector3 holsterPositionOffset{0, -1, 0}, holsterRotationOffset{40, 0, 0};

  // When he looks straight down, or there and to one side of his body.
  bool lookDownEnabled = false;
  float lookDownSidePitch = 60;  ///< from which a side counts
  Vector3 lookDownPositionCentre{0.32f, -0.37f, 0.78f}, lookDownRotationCentre{-3.9f, 2.24f, 4.69f};
  Vector3 lookDownPositionSideA{0.27f, -0.31f, 0.7f}, lookDownRotationSideA{-7, -10.5f, 15.6f};
  Vector3 lookDownPositionSideB{0.6f, -0.41f, 0.86f}, lookDownRotationSideB{-9.2f, -9.8f, 48.84f};
  float lookDownPositionFollow = 1, lookDownRotationFollow = 1;  ///< how much it still swings
  /// From how far he looks down to how far it has gone there, both 0 to 1.
  AnimationCurve lookDownCurve{{0, 0}, {0.8f, 0.2f, 0.9f, 1.5f}, {1, 1}};

  void Wield(bool shown) override;

  // Kicks: metres, degrees; a soft one is spread over so many steps.
  void AddForce(Vector3 position, Vector3 rotation = {});
  void AddSoftForce(Vector3 position, Vector3 rotation, int frames);

  void Refresh() override;
  void SnapSprings() override;
  /// Part of the way home, 0 to 1; with a fade in seconds, forces only come back slowly.
  void SnapSprings(float positionBlend, float rotationBlend, float positionFade,
                   float rotationFade);
  void StopSprings() override;  ///< recoil goes on
  /// A small ball where it turns, for whoever sets positionPivot.
  void SetPivotMarkerVisible(bool visible);

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  void LateUpdate() override;

  void MakeSprings() override;
  void UpdateSprings() override;

  // What moves it in each step.
  virtual void UpdateLookInput();
  virtual void UpdateSway();
  virtual void UpdateBob();
  virtual void UpdateGroundShake();
  virtual void UpdateFootstep();
  virtual void UpdateNoiseShake();

 private:
  void UpdateLookDown();
  void PoseLookingDown();

  // What the hub tells.
  void OnEvent_FallImpact(float impact);
  void OnEvent_RollImpulse(float strength);
  void OnEvent_HeadImpulse(float strength);
  void OnEvent_SmallShake(float strength);

  Ref<CharacterController> controller_;
  Ref<FirstPersonMotor> motor_;
  Ref<Transform> pivotRoot_;
  Ref<GameObject> pivotMarker_;  ///< made when it is first wanted
  std::optional<TransformSpring> positionSpring_, rotationSpring_;            ///< of the pivot root
  std::optional<TransformSpring> pivotPositionSpring_, pivotRotationSpring_;  ///< of the weapon

  /// The springs swing in fixed steps; what is seen lies between the last two.
  struct Pose {
    Vector3 rootPosition, position;
    Quaternion rootRotation, rotation;
  };
  void Place(const Pose& pose);
  void SnapTo(Vector3 place, Vector3 turn);
  Pose pose_, lastPose_;

  Vector2 lookInput_;
  float bobSpeed_ = 0;
  bool bobWasRising_ = false;

  float lookDownPitchAmount_ = 0, lookDownYawAmount_ = 0;  ///< 0 to 1, -1 to 1

  TYPE(FirstPersonWeaponModel, FirstPersonWeaponBase)
};

}  // namespace halvorn
