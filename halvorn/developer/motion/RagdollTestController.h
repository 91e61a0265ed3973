#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
}

namespace halvorn {

class OffsetFollower;
class PoseBlend;
class SegmentRig;
class SimplePoseKeeper;

/// Lets an animated figure fall and get up: E drops it, E again lets it recover, Q plays how it
/// gets up. Its animator has the states Idle, Recover and GetUp, triggers named as the last two and
/// a switch "Limp".
class RagdollTestController : public Behaviour {
 public:
  Ref<PoseBlend> fallenBlend;  ///< fades out while it recovers
  Ref<PoseBlend> standBlend;   ///< fades in meanwhile
  Ref<SimplePoseKeeper> poseKeeper;
  Ref<Transform> bodyRoot;  ///< has a Rigidbody and a SegmentRig; the other rigs hang below it
  Ref<Animator> animator;
  Ref<Transform> follower;  ///< goes with the body, which goes with it while it is limp
  Vector3 followerOffset;

  void CollectRigs();
  bool IsRigDriven() const;
  void MakeLimp();
  void Recover();
  void GetUp();
  void ReleaseAll() { SetRelease(1); }
  void DriveAll() { SetRelease(0); }

 protected:
  void Start() override { CollectRigs(); }
  void Update() override;

 private:
  void Follow();
  void Fade();
  void SetRelease(float release);

  std::vector<Ref<SegmentRig>> rigs_;
  std::vector<Ref<OffsetFollower>> offsetFollowers_;
  float recoverDelay_ = 0;  ///< seconds until it may be done

  TYPE(RagdollTestController, Behaviour)
};

}  // namespace halvorn
