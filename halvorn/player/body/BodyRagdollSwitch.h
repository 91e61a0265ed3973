#pragma once

#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
class Rigidbody;
class SmoothMotion;
}  // namespace engine

namespace halvorn {

class FirstPersonBodyAnimator;
class FirstPersonCameraRig;
class PlayerEventHubBase;

/// Lets the player's body fall limp when he dies, with his eye in its head, and stand up again as
/// it was when he comes back.
class BodyRagdollSwitch : public Behaviour {
 public:
  Ref<GameObject> head;
  float headFollowSeconds = 2.5f;  ///< for which the eye turns with the head; then it lies still
  float velocityForceScale = 30;   ///< newtons for each metre per second that he had

  virtual void SetRagdoll(bool on);

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void Start() override;
  void FixedUpdate() override;
  void LateUpdate() override;

 private:
  // What the hub tells.
  void OnStart_Dead();
  void OnStop_Dead();

  void RememberHead();

  struct Part {
    Ref<Rigidbody> body;
    Ref<SmoothMotion> glide;  ///< on while it falls, in fixed steps
    Vector3 position;         ///< local, as he stands
    Quaternion rotation;
  };
  std::vector<Part> parts_;
  std::vector<Ref<Collider>> colliders_;  ///< the limbs that shots hit are not among them
  Ref<Animator> animator_;
  Ref<FirstPersonBodyAnimator> bodyAnimator_;
  Ref<PlayerEventHubBase> hub_;
  Ref<FirstPersonCameraRig> eye_;
  Vector3 headBefore_;  ///< where it was before the last step, and how it was turned
  Quaternion turnBefore_;
  float fallTime_ = 0;
  bool begins_ = false;  ///< nothing of the fall has been seen yet
  Vector3 speedBefore_;  ///< metres a second
  Vector3 eyeBefore_;    ///< where his own eye was; once he falls, as seen from his head
  Quaternion look_;      ///< of his eye

  TYPE(BodyRagdollSwitch, Behaviour)
};

}  // namespace halvorn
