#pragma once

#include "halvorn/animation/limbs/BodySegment.h"
#include "halvorn/animation/limbs/SegmentRig.h"

namespace halvorn {

/// An arm or a leg of two bones.
class TwoBoneRig : public SegmentRig {
 public:
  TwoBoneRig();

  float upperLength = 1, lowerLength = 1;  ///< metres
  Vector3 bendAxis = Vector3::Up;          ///< where its joint points; never along the limb
  Ref<Transform> poleTarget;               ///< its joint points at this instead; may be none
  Vector3 elbowPosition;

  Vector3 TakePose() override;

 protected:
  void SolveSegments(float dt) override;
  void Rebuild() override;

  TwoBoneSegment limb_;
  std::shared_ptr<BendDirectionConstraint> bendDirection_;

 private:
  void PointElbow();

  TwoBonePointPoleConstraint pointed_;

  TYPE(TwoBoneRig, SegmentRig)
};

/// The same with a hand or a foot that is turned as the target is. The target is where that ends;
/// it hangs on the limb along its own y.
class TwoSegmentRig : public TwoBoneRig {
 public:
  TwoSegmentRig();

  float endLength = 0.4f;  ///< metres

  Vector3 TakePose() override;

 protected:
  void SolveSegments(float dt) override;
  void Rebuild() override;

 private:
  TYPE(TwoSegmentRig, TwoBoneRig)
};

/// A limb of three bones and such an end: an insect's or a bird's leg.
class ThreeSegmentRig : public SegmentRig {
 public:
  ThreeSegmentRig();

  float length1 = 1, length2 = 1, length3 = 1;  ///< metres
  float endLength = 0.4f;                       ///< metres
  Vector3 bendAxis = Vector3::Up;               ///< where it bends to as a whole
  float middleSplit = 0.5f;    ///< share of the middle bone that counts for the first side
  bool splitAtStart = true;    ///< the first bone lies in the bend of the whole, or else the last
  bool flipSecondBend = true;  ///< its other joint points the other way
  Vector3 jointAPosition, jointBPosition;

  Vector3 TakePose() override;

 protected:
  void SolveSegments(float dt) override;
  void Rebuild() override;

 private:
  float minDistance_ = 0;   ///< metres; nearer, and its bones would come apart
  DoubleBendSegment limb_;  ///< begins at the limb's end if that is where the first bone lies
  BendDirectionConstraint bendDirection_;
  SharedPoint root_ = MakePoint(), jointA_ = MakePoint(), jointB_ = MakePoint(),
              wrist_ = MakePoint();

  TYPE(ThreeSegmentRig, SegmentRig)
};

/// One span that two things show, one from each end: a piston.
class SpanRig : public SegmentRig {
 public:
  SpanRig();

  float firstLength = 1, secondLength = 1;  ///< metres; it is as short as the longer one at least
  Vector3 bendAxis = Vector3::Up;           ///< where their backs are

 protected:
  void SolveSegments(float dt) override;
  void Rebuild() override;

 private:
  BendDirectionConstraint bendDirection_;

  TYPE(SpanRig, SegmentRig)
};

/// A crank: one bone turns about the root so that the other, which comes from the target, stands at
/// a right angle to it.
class TangentRig : public SegmentRig {
 public:
  TangentRig();

  float radius = 1, secondLength = 1;  ///< metres
  Vector3 bendAxis = Vector3::Up;      ///< where the crank points
  Vector3 tangentPosition;

 protected:
  void SolveSegments(float dt) override;
  void Rebuild() override;

 private:
  BendDirectionConstraint bendDirection_;
  TangentPointConstraint tangent_;

  TYPE(TangentRig, SegmentRig)
};

/// A flap, a lid or half a beak: one bone that turns away from its target as that comes near.
class FlapRig : public SegmentRig {
 public:
  FlapRig();

  float length = 0.5f;                       ///< metres
  float distanceStart = 1, distanceEnd = 2;  ///< metres to the target: open, and shut
  float angleStart = 60, angleEnd = 0;       ///< degrees off the way to the target, at these
  Vector3 hinge = Vector3::Right;            ///< about which it turns

 protected:
  void SolveSegments(float dt) override;
  void Rebuild() override;

 private:
  ArcPointConstraint arc_;

  TYPE(FlapRig, SegmentRig)
};

/// One bone that is where the target is and turned as it is.
class PoseNodeRig : public SegmentRig {
 public:
  PoseNodeRig();

 protected:
  void SolveSegments(float dt) override;

  std::shared_ptr<PoseNode> node_ = std::make_shared<PoseNode>();

 private:
  TYPE(PoseNodeRig, SegmentRig)
};

/// One bone that is where the rig itself is: carries something along that hangs elsewhere.
class SelfPoseRig : public PoseNodeRig {
 public:
  SelfPoseRig() { order = 10; }

 protected:
  void SolveSegments(float dt) override;

 private:
  TYPE(SelfPoseRig, PoseNodeRig)
};

}  // namespace halvorn
