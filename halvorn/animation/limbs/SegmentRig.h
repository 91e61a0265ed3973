#pragma once

#include <vector>

#include "halvorn/animation/kit/TargetHandle.h"
#include "halvorn/animation/limbs/PoseElement.h"

namespace engine {
class CapsuleCollider;
class Rigidbody;
}  // namespace engine

namespace halvorn {

/// A limb that reaches for its target. It hangs where its own object is; each of its bones poses
/// one other object, which may hang anywhere; beside a machine that moves in steps it needs a
/// SmoothMotion of its own. All lengths follow the object's scale.
class SegmentRig : public TargetHandle {
 public:
  SegmentRig() { order = 20; }

  /// One for each bone, from the root on; may be none.
  std::vector<Ref<Transform>> boundTransforms;
  float animationBlend = 0;  ///< 0 takes the limb's pose, 1 leaves the objects to their animation
  /// Whether the objects keep the places beside their bones that the prefab shows. Otherwise they
  /// lie along them, z towards the end and y to where the joint points.
  bool keepsOffsets = false;
  // Recorded while the prefab is read.
  std::vector<Vector3> positionOffsets;
  std::vector<Quaternion> rotationOffsets;

  bool outOfReach = false;  ///< in the last pass

  const std::vector<ChainBone>& Bones() const { return bones; }
  float Scale() const { return transform->LossyScale().y; }

  void KitUpdate(float dt) override;

  // What makes a limb that can fall: a capsule and a body for each bone, hinges between them.
  void BuildRagdoll();
  /// `length` is in the bone's own space.
  static void FitCapsule(Ref<Transform> bone, Quaternion rotationOffset, float length);
  /// A single capsule and a single body, whatever was there.
  static Ref<CapsuleCollider> SetCapsule(Ref<Transform> bone, float height, float radius);
  static void AddHingeJoint(Ref<Transform> bone, Ref<Rigidbody> connected, Vector3 axis);
  static void ConnectCharacterJoint(Ref<Transform> bone, Ref<Rigidbody> connected);

 protected:
  std::vector<ChainBone> bones;
  Vector3 rootPosition;
  Quaternion rootRotation = Quaternion::Identity;

  virtual void SolveSegments(float dt) = 0;
  void OnFieldsChanged() override;
  void OnDrawGizmos() override;
  void Rebuild() override;
  void ResetPose() override;

  /// As far as the bones allow.
  Vector3 Goal(Vector3 wanted, float least) const;

 private:
  void Pose(float dt);
  void CaptureOffsets();

  TYPE(SegmentRig, TargetHandle)
};

}  // namespace halvorn
