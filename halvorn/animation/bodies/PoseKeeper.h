#pragma once

#include <vector>

#include "engine/scene/Transform.h"
#include "halvorn/animation/kit/MotionKit.h"

namespace engine {
class Collider;
class Rigidbody;
class SmoothMotion;
}  // namespace engine

namespace halvorn {

class SegmentRig;
class WalkerBodyComponent;

/// One bone and where it was when it was last held.
struct BodyPoseRecord {
  Ref<Transform> transform;
  Ref<Rigidbody> body;
  Vector3 position;
  Quaternion rotation = Quaternion::Identity;
  Ref<SmoothMotion> glide{};  ///< while it is limp; none for what has its own
};

/// Holds the bodies of all bones below it, or leaves them to physics. A body on its own object is
/// no bone: it always moves by physics.
class SimplePoseKeeper : public MotionKitBehaviour {
 public:
  SimplePoseKeeper() { runsInFixedUpdate = true; }

  bool holdPose = false;  ///< keeps them where they were when it took hold of them
  float returnTime = 0;   ///< seconds in which they go back to their animation; 0 leaves them to it

  bool ragdollActive() const { return ragdollActive_; }
  virtual void EnableRagdoll();
  virtual void DisableRagdoll();
  /// Its body was moved between two steps, with all that hangs on it: limp bones go along.
  void TakeAlong() {
    if (ragdollActive_) SavePose();
  }
  void KitUpdate(float dt) override;
  void KitFixedUpdate(float) override { TakeAlong(); }

 protected:
  void Start() override;
  void CollectBodies();
  void SetKinematic(bool kinematic);

 private:
  void SavePose();

  std::vector<BodyPoseRecord> records_;
  bool ragdollActive_ = false;
  float held_ = 0;  ///< 0 to 1: how much of the saved pose is left

  TYPE(SimplePoseKeeper, MotionKitBehaviour)
};

/// The same for a body that walks. Legs whose bones have no bodies get some for as long as they are
/// limp.
class PoseKeeper : public SimplePoseKeeper {
 public:
  Ref<WalkerBodyComponent> driver;  ///< none for the one beside it

  void EnableRagdoll() override;
  void DisableRagdoll() override;
  /// For good: what drives it stops, and it falls as it is.
  void FreezeBody();

 protected:
  void Start() override;

 private:
  /// One whose body is there for now only, and what it had before.
  struct LimpBone {
    Ref<Transform> transform;
    int layer = 0;
    std::vector<Ref<Collider>> colliders;
  };
  void LetHang(SegmentRig& leg, Rigidbody& body);

  std::vector<LimpBone> built_;

  TYPE(PoseKeeper, SimplePoseKeeper)
};

}  // namespace halvorn
