#pragma once

#include <optional>

#include "engine/scene/Behaviour.h"
#include "halvorn/animation/kit/CascadedGainController.h"

namespace engine {
class Camera;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class SelectionToggle;
class WalkerBodyComponent;

/// What both ways to steer a walker share. W, A, S and D move it, Left Shift lets it run; while
/// Space is held it crouches, and then it leaps. The object itself is the mark that it walks to.
class WalkerController : public Behaviour {
 public:
  Ref<SelectionToggle> toggle;  ///< reads no keys while that is off; none for the one beside it
  Ref<WalkerBodyComponent> walkerBody;
  Ref<Transform> cameraTransform;
  float heightOffset = 2;    ///< metres from its feet to its centre
  float walkSpeed = 2;       ///< metres a second
  float maxTurnDegrees = 1;  ///< in a sixtieth of a second, with a foot on the ground
  float runMultiplier = 2;
  float runLead = 0.3f;  ///< seconds; see BipedWalker::jumpLead
  float sideSpeedFactor = 0.8f, backSpeedFactor = 0.5f;
  bool holdWhenIdle = false;  ///< stays where it stands while the mark is near
  float holdRadius = 0.5f;    ///< metres
  Vector3 cameraOffset{0, 2, -6};
  float cameraFollowRate = 0.04f;  ///< share of its way in a sixtieth of a second

  float crouchHeightFactor = 0.8f, jumpHeightFactor = 2;  ///< of `heightOffset`
  float jumpDuration = 1;                                 ///< seconds
  CascadedGainController jumpGains{12, 7, 14, 60}, normalGains{8, 4, 14, 60};  ///< it also lands
  bool autoForward = false;  ///< walks without a key

  Vector3 GroundNormal() const { return groundNormal_; }

 protected:
  struct Way {
    Vector3 velocity;  ///< metres a second, in the world
    bool moving = false;
  };

  void Awake() override;
  void Start() override;
  void Update() override;
  void OnDrawGizmos() override;

  virtual void Select(bool selected) = 0;
  /// Where the keys lead, each 1 or -1: aside and ahead.
  virtual Vector3 Direction(float aside, float ahead) const = 0;
  /// How it should be turned. Also where the camera goes.
  virtual Quaternion Face(bool selected) = 0;

  float speed = 0;  ///< metres a second
  Vector3 cameraPivot;
  static float PerFrame(float share);  ///< of a share meant for a sixtieth of a second

 private:
  void Jump(bool selected);
  Way ReadWay() const;

  Ref<Rigidbody> bodyRigidbody_;
  float jumpTimer_ = 100;  ///< seconds since the leap began
  Vector3 groundNormal_ = Vector3::Up;
  bool wasSelected_ = false;

  TYPE(WalkerController, Behaviour)
};

/// The mouse turns the walker, and the camera round it. While Left Control is held it clicks
/// buttons.
class WalkerOrbitController : public WalkerController {
 public:
  float pitch = 0, yaw = 0;  ///< radians
  bool alignToGround = true;
  float groundAlign = 1;  ///< 0 stays upright on a slope
  bool lockYaw = false;
  bool autoTurn = false;

 protected:
  void Select(bool selected) override;
  Vector3 Direction(float aside, float ahead) const override;
  Quaternion Face(bool selected) override;

 private:
  bool pointing_ = false;

  TYPE(WalkerOrbitController, WalkerController)
};

/// The walker looks at what the mouse or a controller's right stick points at; the camera goes
/// along as it was turned at first.
class WalkerCursorController : public WalkerController {
 public:
  Ref<Transform> cursorMarker;
  bool moveInBodyFrame = false;  ///< keys go by its own sides instead of the world's
  float cameraLookAhead = 2;     ///< seconds of walking that the camera is ahead

 protected:
  void Start() override;
  void Select(bool selected) override;
  Vector3 Direction(float aside, float ahead) const override;
  Quaternion Face(bool selected) override;

 private:
  std::optional<Vector3> PointedAt(const Camera& camera) const;

  Quaternion cameraRotation_;

  TYPE(WalkerCursorController, WalkerController)
};

/// Leads a walker along behind it.
class WalkerLeash : public Behaviour {
 public:
  Ref<WalkerBodyComponent> walkerBody;
  float leashGain = 1;  ///< share of the way that it pulls
  float maxLeash = 1;   ///< metres ahead of the walker
  bool spin = false;

 protected:
  void Update() override;
  void OnDrawGizmos() override;

  TYPE(WalkerLeash, Behaviour)
};

/// Ways to walk, on the keys 1 to 5.
class WalkerPresetPanel : public Behaviour {
 public:
  Ref<Transform> buttonsParent;  ///< has a button for each
  Ref<WalkerBodyComponent> walkerBody;
  Ref<WalkerOrbitController> controller;  ///< none for the one beside it

  void Select(int index);
  void SelectSlowLimp();

 protected:
  void Update() override;

 private:
  void Apply(int index);

  TYPE(WalkerPresetPanel, Behaviour)
};

}  // namespace halvorn
