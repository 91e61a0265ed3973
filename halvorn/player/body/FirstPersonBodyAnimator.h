#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
}

namespace halvorn {

class PlayerEventHubBase;

/// Moves the player's visible body: it turns after the view, bends its spine towards what he looks
/// at, and tells its animator how he walks and falls. Angles are degrees.
///
/// Its steps run after the animator has posed the body.
class FirstPersonBodyAnimator : public Behaviour {
 public:
  Ref<GameObject> headBone, lowerSpineBone;  ///< the ends of the spine; the head hangs on the other

  float maxBodyViewYaw = 80;                             ///< from which he turns his feet, too
  float bodyFollowRate = 10, bodyFollowRateMoving = 12;  ///< shares of the way per second
  float lookFollowRate = 2;  ///< the same for the look of others' eyes on him
  float maxLean = 45, leanRate = 7;
  float leanSpread = 0.25f;  ///< how much of a bone's lean follows its present share of the bend
  bool aiming = false;       ///< shows developers where he looks: a ball there, and a needle to it

  /// Plays a movement of its own: he bends his knees.
  void PlayTrigger();
  /// How fast he walks at most, in metres per second.
  float WalkSteadySpeed() const { return walkSteadySpeed_; }

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void Start() override { StartUp(); }
  void LateUpdate() override;

  // What a subclass may replace.
  virtual void StartUp();
  virtual void PerFrame();
  virtual bool UpdateGroundState();  ///< whether he stands
  virtual bool IsMoving();
  virtual void UpdateBodyYaw();
  virtual void UpdateSpineLook();
  virtual void UpdateSpeeds();
  virtual void UpdateAnimatorParameters();
  virtual void UpdateAimObjects();

  Ref<Animator> animator_;
  Ref<PlayerEventHubBase> hub_;
  std::vector<Ref<Transform>> boneChain_;  ///< from the head down
  bool grounded_ = true;

 private:
  bool IsComplete() const;
  void ComputeWeights();
  float OnGet_BodyYaw();
  Vector3 OnGet_AimDirection();
  void OnEvent_FallImpact(float speed);
  void FollowLook(bool isInside);

  struct Weights {
    float base, current;
  };
  std::vector<Weights> weights_;            ///< of each bone, in all 1
  Vector3 forwardReference_, upReference_;  ///< of the body, as its hips see it

  float bodyYaw_ = 0, previousBodyYaw_ = 0, targetBodyYaw_ = 0, previousRootYaw_ = 0;
  float walkSteadySpeed_ = 4;
  float forwardSpeed_ = 0, strafe_ = 0, turn_ = 0, targetTurn_ = 0;
  float nextTurnSampleTime_ = 0;
  float lean_ = 0;
  Vector3 lookDirection_;
  bool wasMoving_ = false;
  Ref<GameObject> aimTarget_, aimLine_;

  TYPE(FirstPersonBodyAnimator, Behaviour)
};

}  // namespace halvorn
