#pragma once

#include <vector>

#include "engine/base/Shapes.h"
#include "halvorn/core/FrameworkBehaviour.h"

namespace halvorn {

class PlayerEventHub;

/// Where the player's hands enter the rig: it locks the cursor, tells the event hub how the player
/// wants to walk and jump, and answers how the view is to turn.
class FirstPersonInputHandler : public FrameworkBehaviour {
 public:
  /// Real seconds for which an early press is good: no slow motion slows his hands.
  static constexpr float kEarly = 0.12f;

  Vector2 lookSensitivity{5, 5};
  int smoothSteps = 10;       ///< frames within which a smooth look has followed, 1 to 20
  float smoothWeight = 0.5f;  ///< what counts of a sample after 1/60 s, 0 to 1
  bool lookAcceleration = false;
  float accelerationThreshold = 0.4f;  ///< look speed from which it counts
  bool invertLook = false;             ///< up looks down
  std::vector<Rect> cursorZones;       ///< of the screen, y from the top, that free the cursor
  bool cursorFree = false;             ///< keeps the cursor free
  bool lookNeedsLockedCursor = true;
  bool inputAllowed = true;  ///< whether walking and jumping are read; no profile changes it

  Ref<PlayerEventHub> GetHub();
  /// Back to the sensitivity that it started with.
  Vector2 RestoreLookSensitivity() { return lookSensitivity = savedLookSensitivity_; }

 protected:
  void Start() override;
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;
  void FixedUpdate() override;

  virtual void UpdateMoveInput();
  virtual void UpdateJumpInput();
  virtual void UpdateCursor();
  /// Worked out once a frame.
  virtual Vector2 GetSmoothedLook();
  virtual Vector2 GetRawLook();

 private:
  void ReadLegs();
  Vector2 Smoothed(Vector2 sample);

  // What the hub asks.
  Vector2 OnGet_MoveInput() { return moveInput_; }
  void OnSet_MoveInput(Vector2 input);
  bool OnGet_Paused();
  void OnSet_Paused(bool paused);
  bool OnGet_InputAllowed() { return inputAllowed; }
  void OnSet_InputAllowed(bool allowed) { inputAllowed = allowed; }
  Vector2 OnGet_MousePosition() { return mousePosition_; }
  Vector2 OnGet_SmoothLook() { return GetSmoothedLook(); }
  Vector2 OnGet_RawLook() { return GetRawLook(); }
  float OnGet_VerticalMoveInput();
  bool OnEvent_ButtonHeld(std::string button);
  bool OnEvent_ButtonPressed(std::string button);
  bool OnEvent_ButtonReleased(std::string button);
  void OnStart_AirJump();

  Ref<PlayerEventHub> hub_;
  std::vector<Vector2> toTurn_;  ///< what is left of the last frames' looks, the oldest first
  int lastLookFrame_ = -1;
  Vector2 look_;
  Vector2 savedLookSensitivity_;
  Vector2 mousePosition_;   ///< pixels, y from the top
  float jumpWish_ = -1;     ///< real time at which he last pressed it
  bool hasJumped_ = false;  ///< with that press
  Vector2 moveInput_;       ///< x to the right, y forward; of length 1 or 0

  TYPE(FirstPersonInputHandler, FrameworkBehaviour)
};

/// Turns a request to shake the camera into noise that fades out. The camera rig reads it through
/// the hub.
class CameraNoiseShaker : public Behaviour {
 public:
  Ref<PlayerEventHub> GetHub();

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  void UpdateShake();

  // What the hub asks.
  Vector3 OnGet_CameraShakeOffset() { return shakeOffset_; }
  void OnSet_CameraShakeOffset(Vector3 offset) { shakeOffset_ = offset; }
  bool CanStart_CameraShake();  ///< unless he has switched it off
  void OnStart_CameraShake();
  bool OnEvent_ShakeRequest(float strength);

  Ref<PlayerEventHub> hub_;
  Vector3 shakeOffset_;
  float shakeEndTime_ = 0;
  Vector2 shakeStrength_;  ///< sideways, up and down

  TYPE(CameraNoiseShaker, Behaviour)
};

}  // namespace halvorn
