#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class SkinnedMeshRenderer;
}

namespace halvorn {

/// Keeps a face alive without any animation: it blinks, and its eyes wander or follow something.
class RandomFacialAnimator : public Behaviour {
 public:
  std::vector<Ref<Transform>> eyes;  ///< none, or two
  Ref<SkinnedMeshRenderer> faceRenderer;
  std::string blinkShapeName;
  Ref<Transform> lookTarget;

  bool randomLook = true;     ///< the eyes wander; otherwise they follow `lookTarget`
  bool followTarget = false;  ///< set at the start
  bool blinkEnabled = true;
  float lookInterval = 3;                       ///< seconds, a second more or less
  float maxLookAngle = 20;                      ///< degrees to each side, while they wander
  float maxEyeDeviation = 10;                   ///< degrees from their rest, while they follow
  float blinkInterval = 3;                      ///< seconds, a second more or less
  float blinkSpeed = 0.7f;                      ///< at 1 a lid takes a thirtieth of a second
  float closedHoldTime = 0.03f;                 ///< seconds
  float closedWeight = 1, openWeight = 0;       ///< of the shape, 0 to 1: half shut eyes are tired
  Vector3 eyeRotationOffset;                    ///< degrees; for eyes that don't look along their z
  Vector3 lookFrameForward = Vector3::Forward;  ///< where the face looks, in this object's space

  /// Does nothing while it blinks.
  void Blink();

 protected:
  void Start() override;
  void OnEnable() override;
  void Update() override;
  void OnDisable() override;

 private:
  static float Jitter();  ///< seconds, -1 to 1
  void FindBlinkShape();
  void SetLids(float weight);
  Routine BlinkRoutine();
  void CaptureRestRotations();
  void LookAround();
  void FollowTarget();
  void TurnEyes(const Transform& target);
  void CreateLookRig();

  int blinkShapeIndex_ = -1;
  float lastBlinkTime_ = 0, lastLookTime_ = 0;
  float blinkJitter_ = 0, lookJitter_ = 0;
  bool blinking_ = false;
  std::array<Quaternion, 2> restEyeRotations_;
  bool knowsRest_ = false;
  float restTime_ = 0;        ///< game time at which the eyes are at rest
  Ref<Transform> lookPoint_;  ///< one metre before the eyes

  TYPE(RandomFacialAnimator, Behaviour)
};

}  // namespace halvorn
