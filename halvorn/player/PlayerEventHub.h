#pragma once

#include <string>

#include "engine/base/Vector.h"
#include "engine/graphics/surfaces/Texture.h"
#include "halvorn/core/DamageInfo.h"
#include "halvorn/core/router/RootHandlerHub.h"
#include "halvorn/core/router/TimedToggle.h"

namespace halvorn {

/// What the parts of the player tell and ask one another. While Jump, Aim, Dead or OutOfControl
/// lasts, the parameter profile of that name is on in all of them.
///
/// Speeds and forces are metres per step of 1/60 s, angles degrees.
class PlayerEventHubBase : public RootHandlerHub {
 public:
  // Seeing.
  RouterProperty<bool> FirstPersonView{this, "FirstPersonView", true};
  RouterProperty<Vector2> Rotation{this, "Rotation"};    ///< pitch and yaw of the view
  RouterProperty<float> BodyYaw{this, "BodyYaw"};        ///< of the visible body
  RouterProperty<Vector3> LookPoint{this, "LookPoint"};  ///< in the world, that the view aims at
  RouterProperty<Vector3> AimDirection{this, "AimDirection"};
  TimedToggle ThirdPerson{this, "ThirdPerson"};  ///< the eye stays behind where it is

  // Moving.
  RouterProperty<Vector3> Position{this, "Position"};            ///< of the feet, in the world
  RouterProperty<Vector2> MoveInput{this, "MoveInput"};          ///< x to the right, y forward
  RouterProperty<Vector3> MotorThrottle{this, "MotorThrottle"};  ///< what the legs do
  RouterProperty<Vector3> Velocity{this, "Velocity"};         ///< metres per second; set by a push
  RouterEvent<Vector3> Move{this, "Move"};                    ///< metres, at once
  RouterEvent<Vector3> ForceImpact{this, "ForceImpact"};      ///< a push
  RouterSignal Stop{this, "Stop"};                            ///< ends all motion
  RouterProperty<Ref<Transform>> Platform{this, "Platform"};  ///< that the body rides on
  RouterProperty<Ref<Texture>> GroundTexture{this, "GroundTexture"};
  RouterProperty<float> SlopeLimit{this, "SlopeLimit"};
  RouterProperty<float> StepOffset{this, "StepOffset"};
  RouterProperty<float> Radius{this, "Radius"};
  RouterProperty<float> Height{this, "Height"};
  TimedToggle Crouch{this, "Crouch"};

  // Jumping and falling.
  TimedToggle Jump{this, "Jump"};
  RouterProperty<bool> MotorJumpDone{this, "MotorJumpDone"};
  RouterQuery<> AirJumpAllowed{this, "AirJumpAllowed"};
  RouterProperty<float> FallSpeed{this, "FallSpeed"};            ///< below 0 while falling
  RouterProperty<float> FallSpeedFloor{this, "FallSpeedFloor"};  ///< the fastest; 0 for none
  RouterEvent<float> FallImpact{this, "FallImpact"};             ///< a landing

  // Living.
  TimedToggle Dead{this, "Dead"};
  TimedToggle Aim{this, "Aim"};
  TimedToggle OutOfControl{this, "OutOfControl"};  ///< thrown, falling or sliding
  TimedToggleWith<int> SelectSlot{this, "SelectSlot"};
  RouterEvent<DamageInfo> DamageTaken{this, "DamageTaken"};

  // Kicks to the view.
  RouterEvent<float> RollImpulse{this, "RollImpulse"};
  RouterEvent<float> HeadImpulse{this, "HeadImpulse"};
  RouterEvent<float> SmallShake{this, "SmallShake"};
  RouterSignal StopSprings{this, "StopSprings"};

  // For anyone's use; kept by motor and camera rig.
  RouterProperty<bool> MotorFlag{this, "MotorFlag"};
  RouterProperty<bool> CameraFlag{this, "CameraFlag"};

 protected:
  void Awake() override;

  TYPE(PlayerEventHubBase, RootHandlerHub)
};

/// The same with what comes from the player's hands and shakes the eye.
class PlayerEventHub : public PlayerEventHubBase {
 public:
  RouterProperty<Vector2> SmoothLook{this, "SmoothLook"};
  RouterProperty<Vector2> RawLook{this, "RawLook"};
  RouterProperty<bool> InputAllowed{this, "InputAllowed"};
  RouterProperty<bool> Paused{this, "Paused"};
  RouterProperty<Vector2> MousePosition{this, "MousePosition"};  ///< pixels, y from the top
  RouterProperty<float> VerticalMoveInput{this, "VerticalMoveInput"};
  RouterRequest<std::string, bool> ButtonHeld{this, "ButtonHeld"};
  RouterRequest<std::string, bool> ButtonPressed{this, "ButtonPressed"};
  RouterRequest<std::string, bool> ButtonReleased{this, "ButtonReleased"};

  RouterProperty<Vector3> LookDirection{this, "LookDirection"};  ///< from the eye to LookPoint
  RouterProperty<Vector3> CameraShakeOffset{this, "CameraShakeOffset"};
  /// Started with (strength sideways, strength up and down, seconds).
  TimedToggleWith<Vector3> CameraShake{this, "CameraShake"};
  RouterRequest<float, bool> ShakeRequest{this, "ShakeRequest"};  ///< for a second; may be refused

  TYPE(PlayerEventHub, PlayerEventHubBase)
};

/// The same with what only some can do.
class PlayerAbilityHub : public PlayerEventHub {
 public:
  TimedToggle LedgeClimb{this, "LedgeClimb"};  ///< from the grab until he stands on it or falls
  TimedToggle AirJump{this, "AirJump"};        ///< from the press of the button until it is let go
  RouterSignal ClimbUp{this, "ClimbUp"};

 protected:
  void Awake() override;

  TYPE(PlayerAbilityHub, PlayerEventHub)
};

}  // namespace halvorn
