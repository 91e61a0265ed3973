#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class CubicTrajectory;

// Things that follow others.

/// Turns as the camera does, without its roll.
class CameraFacingRotation : public Behaviour {
 public:
  Ref<Transform> target;  ///< instead of the camera
  Vector3 eulerOffset;    ///< degrees

 protected:
  void Start() override;
  void Update() override;

  TYPE(CameraFacingRotation, Behaviour)
};

/// Lets two chains of parts bend as something turns: one with its yaw, one with its pitch.
class LinkedYawSway : public Behaviour {
 public:
  Ref<Transform> driver;
  std::vector<Ref<Transform>> chainA, chainB;  ///< by yaw, by pitch
  bool yAxis = false;                          ///< chain A turns about y instead of z, B reversed
  bool limit = false;
  float maxAngle = 90;  ///< degrees, of chain B

 protected:
  void Update() override;

 private:
  static void Bend(const std::vector<Ref<Transform>>& chain, Vector3 angles);

  TYPE(LinkedYawSway, Behaviour)
};

/// Hunts the player in dashes, and aims anew after each pause.
class SmoothRandomFollower : public Behaviour {
 public:
  std::vector<Ref<Transform>> anchors;  ///< it begins at one of them
  float smoothing = 0;                  ///< share of the way a second
  float startDelay = 0;                 ///< seconds
  float maxSpeed = 100;                 ///< metres a second
  bool trackDirectly = false;           ///< stays close to him instead
  float accelTime = 0.3f;               ///< seconds until it is as fast
  float moveTime = 1.4f, pauseTime = 1;
  Vector3 drift;  ///< where its way bends to

 protected:
  void Start() override;
  void Update() override;

 private:
  enum class Phase { Waiting, Moving, Pausing };
  void Begin(Phase phase);

  Phase phase_ = Phase::Waiting;
  float startAt_ = 0, speed_ = 0, elapsed_ = 0;
  Vector3 heading_;

  TYPE(SmoothRandomFollower, Behaviour)
};

/// Looks at something all the time.
class LookAtTracked : public Behaviour {
 public:
  Ref<Transform> source;

 protected:
  void Update() override;

  TYPE(LookAtTracked, Behaviour)
};

/// Runs along a limb's curve. Whenever it appears it begins anew, so that a warning takes as long
/// each time.
class CurveStepMover : public Behaviour {
 public:
  Ref<CubicTrajectory> trajectory;
  float stepValue = 0;  ///< metres from its first joint
  float stepSpeed = 0;  ///< metres a second that it moves on; behind the tip it begins again
  bool frameStep = true, physicsStep = false;  ///< when it takes its place

  void SaveStep() { savedValue_ = stepValue; }  ///< from now on it begins here
  void RestoreStep() { stepValue = savedValue_; }

 protected:
  void Awake() override { SaveStep(); }
  void OnEnable() override { RestoreStep(); }
  void Update() override;
  void FixedUpdate() override;

 private:
  void Step();

  float savedValue_ = 0;

  TYPE(CurveStepMover, Behaviour)
};

/// Pulls a body to the player when he comes near, and from anywhere once he has won. What is seen
/// of it, below it, shrinks before his eye.
class PlayerMagnet : public Behaviour {
 public:
  float pullRadius = 0;  ///< metres
  float pullSpeed = 0;   ///< metres a second

 protected:
  void Awake() override { KeepSmall(); }
  void FixedUpdate() override;

 private:
  void KeepSmall();

  Vector3 scale_;  ///< of what is seen, from afar

  TYPE(PlayerMagnet, Behaviour)
};

}  // namespace halvorn
