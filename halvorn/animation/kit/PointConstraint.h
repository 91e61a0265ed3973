#pragma once

#include <memory>

#include "engine/base/Quaternion.h"
#include "halvorn/animation/kit/CircleIntersection.h"

namespace halvorn {

using SharedPoint = std::shared_ptr<BoxedValue<Vector3>>;
inline SharedPoint MakePoint(Vector3 value = {}) {
  return std::make_shared<BoxedValue<Vector3>>(BoxedValue<Vector3>{value});
}

/// Works out one point of a limb from others. Whoever owns it sets `origin` and `target`, and
/// `pole` where its kind needs one; `result` is its own.
class PointConstraint {
 public:
  virtual ~PointConstraint() = default;

  SharedPoint origin, target, pole;
  SharedPoint result = MakePoint();

  /// `weight` is the share of the way that whatever follows slowly may go: the step in seconds, or
  /// 1 to be there at once.
  virtual void Solve(float weight) = 0;
  void SolveFull() { Solve(1); }
  /// Where the limb hangs.
  virtual void SetFrame(Vector3 /*position*/, Quaternion /*rotation*/) {}

 protected:
  Vector3 Span() const { return target->value - origin->value; }
};

/// A point at a fixed distance whose angle follows how far the target is.
class ArcPointConstraint : public PointConstraint {
 public:
  float distanceStart = 1, distanceEnd = 10;     ///< metres
  float angleStart = 0, angleEnd = 3.14159274f;  ///< radians

  void Solve(float weight) override;
};

/// Elbow or knee between two bones. The pole is the direction of its hinge.
class TwoBoneConstraint : public PointConstraint {
 public:
  float firstLength = 0, secondLength = 0;  ///< metres
  /// The bones are too short, one is too long, or what it was given is no place.
  bool unreachable = false;

  void Solve(float weight) override;
  /// From the origin towards the target, and from there to where it bends.
  virtual Vector3 BendPoint(float along, float across) const;
};

/// The same with a point beside the limb as its pole.
class TwoBonePointPoleConstraint : public PointConstraint {
 public:
  float firstLength = 0, secondLength = 0;  ///< metres

  void Solve(float weight) override;
  virtual Vector3 BendPoint(float along, float across) const;
};

/// Both joints of three bones in a zigzag. The middle one crosses the line between the ends at
/// `splitPoint`; half of it is `middleLength`.
class ThreeBoneConstraint : public PointConstraint {
 public:
  float firstLength = 0, middleLength = 0, lastLength = 0;  ///< metres
  Vector3 firstJoint, secondJoint, splitPoint;

  void Solve(float weight) override;
  static Vector3 JointPoint(Vector2 place, Vector3 from, Vector3 to, Vector3 pole);
};

/// How something must be turned so that its x axis points at the target.
class LookConstraint : public PointConstraint {
 public:
  Vector3 localUp = Vector3::Up;
  SharedPoint up = MakePoint();
  Quaternion lookRotation = Quaternion::Identity;

  void SetFrame(Vector3 position, Quaternion rotation) override;
  void Solve(float weight) override;
};

/// The hinge of a limb, as the pole of its TwoBoneConstraint. It turns with the body, and where the
/// limb comes near the axis it turns slowly: there a small step of the end would throw the knee
/// round.
class BendDirectionConstraint : public PointConstraint {
 public:
  Vector3 localAxis = Vector3::Up;          ///< where the joint points; never along the limb
  Vector3 localReference = Vector3::Right;  ///< added to it by `twist` as the limb comes near it
  float fastRate = 50, slowRate = 0.1f;     ///< per second, beside and along the axis
  float twist = 0;

  void SetFrame(Vector3 position, Quaternion rotation) override;
  void Solve(float weight) override;
  /// Goes on from a joint that something else has bent.
  void TakeJoint(Vector3 joint);

 private:
  Quaternion frame_ = Quaternion::Identity;
  Vector3 lastDirection_ = Vector3::Right;  ///< in the body's space
};

/// Where a line from the target touches a circle around the origin. The pole is a direction and
/// tells the side.
class TangentPointConstraint : public PointConstraint {
 public:
  float radius = 0;         ///< metres
  float tangentLength = 0;  ///< metres; what came out

  void Solve(float weight) override;
};

}  // namespace halvorn
