#pragma once

#include <memory>

#include "engine/base/Matrix4x4.h"
#include "engine/scene/Transform.h"
#include "halvorn/animation/kit/PointConstraint.h"

namespace halvorn {

using SharedRotation = std::shared_ptr<BoxedValue<Quaternion>>;

/// Where a part of a body is and how it is turned.
class PoseElement {
 public:
  virtual ~PoseElement() = default;

  virtual void Refresh() {}  ///< before it is asked, whenever its points have changed
  virtual Vector3 GetPosition() const = 0;
  virtual Quaternion GetRotation() const = 0;
  Matrix4x4 GetMatrix() const { return Matrix4x4::TRS(GetPosition(), GetRotation(), Vector3::One); }
};

/// As somebody has set it.
class PoseNode : public PoseElement {
 public:
  SharedRotation rotationCell =
      std::make_shared<BoxedValue<Quaternion>>(BoxedValue<Quaternion>{Quaternion::Identity});
  SharedPoint positionCell = MakePoint();

  Vector3 GetPosition() const override { return positionCell->value; }
  Quaternion GetRotation() const override { return rotationCell->value; }
};

/// Lies at one point with x towards another. The pole is the direction that y keeps to, or z.
class PointFrame : public PoseElement {
 public:
  PointFrame(SharedPoint origin, SharedPoint target, SharedPoint pole)
      : origin(std::move(origin)), target(std::move(target)), pole(std::move(pole)) {}

  SharedPoint origin, target, pole;
  bool targetIsDirection = false;
  bool poleIsDirection = true;    ///< otherwise it is a point beside the line
  bool secondAxisY = false;       ///< the pole is for z
  bool useFixedRotation = false;  ///< whatever its points are
  Quaternion fixedRotation = Quaternion::Identity;
  Vector3 axisX, axisY, axisZ;

  Quaternion ComputeRotation();
  Vector3 Center() const { return (origin->value + target->value) / 2; }
  Vector3 ToLocal(Vector3 point) const;
  Vector3 ToWorld(Vector3 local) const;

  void Refresh() override { rotation_ = ComputeRotation(); }
  Vector3 GetPosition() const override { return origin->value; }
  Quaternion GetRotation() const override { return rotation_; }

 private:
  Quaternion rotation_ = Quaternion::Identity;
};

/// One bone of a limb and the object that shows it.
struct ChainBone {
  /// Turns something that lies along z, with its joint bent towards y, into a PointFrame whose pole
  /// is the hinge of that joint.
  static const Quaternion kAlongBone;
  /// Turns x down: hands and feet are told how to be turned, and hang on the limb along their y.
  static const Quaternion kHanging;

  static ChainBone Between(const SharedPoint& from, const SharedPoint& to,
                           const SharedPoint& hinge);
  static ChainBone Hanging(const std::shared_ptr<PoseNode>& end);

  float length = 1;  ///< metres
  std::shared_ptr<PoseElement> segment;
  Quaternion rotationOffset = Quaternion::Identity;  ///< of the object against the bone
  Vector3 positionOffset{};
  Ref<Transform> boundTransform{};

  void WritePose() const { WritePoseBlended(0); }
  /// 0 to 1: how far it stays where animation has put it.
  void WritePoseBlended(float blend) const;
  /// Where its object shows it to begin and to end.
  Vector3 ShownStart() const;
  Vector3 ShownEnd() const;
  /// Records how the object lies beside the bone.
  void CaptureOffset();
};

}  // namespace halvorn
