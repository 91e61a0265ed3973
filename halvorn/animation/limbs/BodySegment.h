#pragma once

#include <vector>

#include "halvorn/animation/limbs/PoseElement.h"

namespace halvorn {

/// A limb in itself: points that hang on one another, and a bone between each two. Whoever owns it
/// places it with SetFrame, writes the end into `positionCell` and solves it.
class BodySegment {
 public:
  BodySegment();
  virtual ~BodySegment() = default;

  std::vector<std::shared_ptr<PointConstraint>> constraints;  ///< solved in this order
  std::vector<ChainBone> bones;                               ///< from the root on
  Vector3 baseOffset;                                         ///< of the root, from what carries it
  SharedPoint baseCell = MakePoint();                         ///< the root
  SharedPoint poleCell = MakePoint();  ///< the direction of its hinges; a constraint may write it
  SharedPoint positionCell = MakePoint();  ///< the end
  std::shared_ptr<PoseNode> endNode = std::make_shared<PoseNode>();
  float totalLength = 0;  ///< metres that it reaches

  void SetFrame(Quaternion rotation, Vector3 position);
  virtual void Solve(float weight);
  /// Lets a constraint find the hinges; the segment gives it both ends.
  void SetPoleConstraint(const std::shared_ptr<PointConstraint>& constraint);
};

/// Thigh and shin, or arm and forearm, and what is at their end.
class TwoBoneSegment : public BodySegment {
 public:
  TwoBoneSegment();

  std::shared_ptr<TwoBoneConstraint> bendConstraint = std::make_shared<TwoBoneConstraint>();

  static TwoBoneSegment Create(float scale, Vector3 base, float upper, float lower, float end);
  void SetLengths(float upper, float lower, float end);
  void Solve(float weight) override;
};

/// A limb with two joints, as a bird's leg has. An upper and a lower length bend it as a whole; a
/// part of the upper one stays, and two more bones go on from there to the end.
class DoubleBendSegment : public BodySegment {
 public:
  DoubleBendSegment();

  std::shared_ptr<TwoBoneConstraint> firstBend = std::make_shared<TwoBoneConstraint>();
  std::shared_ptr<TwoBoneConstraint> secondBend = std::make_shared<TwoBoneConstraint>();
  float poleSign = -1;  ///< 1 bends the second joint the same way as the whole

  static DoubleBendSegment Create(float scale, Vector3 base, float end, float upper, float lower,
                                  float split, float secondUpper, float secondLower);
  void SetLengths(float end, float upper, float lower, float split, float secondUpper,
                  float secondLower);
  void Solve(float weight) override;

 private:
  float share_ = 0;  ///< of the upper length that stays
};

/// A part without joints, as large as it is told.
class PlainSegment : public BodySegment {
 public:
  float sizeA = 0, sizeB = 0, sizeC = 0;  ///< metres

  static PlainSegment Create(float scale, Vector3 base, Vector3 size);
};

}  // namespace halvorn
