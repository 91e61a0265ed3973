#pragma once

#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Matrix4x4.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class SmoothMotion;
}

namespace halvorn {

class SpringBoneCollider;

/// When bones go back to their rest, for the animation to begin from there.
enum class SpringBoneUpdateMode { PerFrame, PhysicsStep };

/// The axis of its parent bone along which a point may not leave it.
enum class SpringBoneFreezeAxis { None, X, Y, Z };

/// One joint of a chain, or the free end behind the last bone.
struct SpringBonePoint {
  Ref<Transform> transform;  ///< none for a free end
  bool isFreeEnd = false;
  int parentIndex = -1;  ///< its parent always stands before it in the list
  float damping = 0, elasticity = 0, stiffness = 0, inertia = 0, radius = 0;
  float boneLength = 0;  ///< metres from the root, along the chain
  Vector3 position, prevPosition;
  Vector3 before;  ///< the last step, from where it is shown on its way
  Vector3 shown;
  Vector3 endOffset;  ///< of a free end, in the space of the last bone
  Vector3 restLocalPosition;
  Quaternion restLocalRotation = Quaternion::Identity;
};

/// Bones that swing as their owner moves: pennants, tails, straps. Their animation is what they
/// spring back to.
class SpringBoneChain : public Behaviour {
 public:
  Ref<Transform> root;    ///< it and all below it; the root itself stays where it is
  float updateRate = 60;  ///< steps a second; 0 is one a frame
  SpringBoneUpdateMode updateMode = SpringBoneUpdateMode::PerFrame;

  // Each 0 to 1 and per step. Its curve, from the root to the furthest end, scales it.
  float damping = 0.1f;     ///< share of its speed that a joint loses
  float elasticity = 0.1f;  ///< share of the way back to its rest
  float stiffness = 0.1f;   ///< 1 keeps to its rest, 0 may bend anywhere
  float inertia = 0;        ///< share of its owner's way that it is carried along
  float radius = 0;         ///< metres, for colliders
  AnimationCurve dampingCurve, elasticityCurve, stiffnessCurve, inertiaCurve, radiusCurve;

  // A free end behind each last bone lets that turn, too.
  float endLength = 0;  ///< in lengths of the last bone
  Vector3 endOffset;    ///< if that is 0: where it is, in this object's space

  // Metres that they add to each step, in the world.
  Vector3 gravity;  ///< felt only as far as the root has turned: the rest pose hangs already
  Vector3 force;    ///< wind, or a blow

  std::vector<Ref<SpringBoneCollider>> colliders;
  std::vector<Ref<Transform>> exclusions;  ///< these bones, and what hangs on them, don't swing
  SpringBoneFreezeAxis freezeAxis = SpringBoneFreezeAxis::None;

  bool distantDisable = false;
  Ref<Transform> distanceReference;  ///< none for the camera
  float distanceToReference = 20;    ///< metres from which on it rests

  float GetWeight() const { return weight_; }
  /// 0 leaves the bones to their animation.
  void SetWeight(float weight);
  void SetStiffness(float value);
  static Vector3 MirrorVector(Vector3 v, Vector3 axis) {
    return v - axis * (2 * Vector3::Dot(v, axis));
  }

  const std::vector<SpringBonePoint>& Points() const { return points_; }

 protected:
  void Start() override;
  void OnEnable() override { ResetPointPositions(); }
  void OnDisable() override { RestoreRestPose(); }
  void FixedUpdate() override;
  void Update() override;
  void LateUpdate() override;
  void OnFieldsChanged() override;
  void OnDrawGizmos() override;

 private:
  struct Pose {
    Vector3 rest;  ///< where the joint would be if nothing had moved it
    float length;  ///< of its bone
  };

  /// A collider of this frame, as it is seen.
  struct Obstacle {
    const SpringBoneCollider* collider;
    Matrix4x4 back, there;  ///< to where it is seen, and from there to where it is
  };

  bool IsActive() const { return weight_ > 0 && !(distantDisable && distantDisabled_); }
  void PrepareFrame();
  void SetupPoints();
  void AppendPoints(Ref<Transform> bone, int parentIndex, float boneLength);
  void Distribute(float SpringBonePoint::*value, float all, const AnimationCurve& curve);
  void RestoreRestPose();
  void ResetPointPositions();
  bool HasLostBones() const;
  void UpdateWhereItIsSeen();
  void UpdateChain(float dt);
  void CarryAlong();
  int DueSteps(float dt);
  void IntegratePoints();
  void ConstrainPoints();
  void KeepShape();
  void ApplyPointsToTransforms(float progress);
  void CheckDistance();

  const Transform& BoneOf(const SpringBonePoint& point) const {
    return *points_[point.parentIndex].transform;
  }
  Pose PoseOf(const SpringBonePoint& point) const;
  float StiffnessOf(const SpringBonePoint& point) const;
  static void KeepNear(SpringBonePoint& point, const Pose& pose, float stiffness);
  void FindObstacles();
  void Collide(Vector3& position, float radius) const;
  void KeepLength(SpringBonePoint& point, float length) const;

  std::vector<SpringBonePoint> points_;
  std::vector<Obstacle> obstacles_;
  Vector3 restGravityLocal_;
  Vector3 objectMove_, objectPrevPosition_;
  Vector3 carriedAhead_;       ///< the owner's way since the last step
  Ref<Transform> owner_;       ///< its own object, or the root on a body
  Ref<SmoothMotion> carrier_;  ///< shows it elsewhere than it is; may be none
  float boneTotalLength_ = 0;
  float objectScale_ = 1;
  float timeAccumulator_ = 0;
  float weight_ = 1;  ///< 0 to 1: how much of it the bones show
  bool distantDisabled_ = false;

  TYPE(SpringBoneChain, Behaviour)
};

}  // namespace halvorn
