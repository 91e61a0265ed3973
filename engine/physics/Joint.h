#pragma once

#include "engine/scene/Behaviour.h"

namespace engine {

class Rigidbody;
struct Tie;

enum class JointMotion { Locked, Limited, Free };

struct JointLimits {
  float min = 0, max = 0;  ///< degrees
};

/// Ties the Rigidbody of its object to another one, or to a place in the world. All fields may be
/// written at any time and count from the next physics step on.
class Joint : public Behaviour {
 public:
  ~Joint() override;

  Ref<Rigidbody> connectedBody;  ///< none ties it to the world
  Vector3 anchor;                ///< in this object's space
  Vector3 axis = Vector3::Right;
  bool autoConfigureConnectedAnchor = true;  ///< the other anchor is where this one is at first
  Vector3 connectedAnchor;                   ///< in the other body's space, or the world's
  float breakForce = Mathf::kInfinity;       ///< newtons; above it the joint destroys itself
  float breakTorque = Mathf::kInfinity;      ///< newton metres
  bool enableCollision = false;              ///< whether the two bodies still bump into each other
  bool enablePreprocessing = true;           ///< kept for saved records; changes nothing

 protected:
  void OnEnable() override;
  void OnDisable() override;

  /// How far the body can move along and turn about the axis, the second axis and the third. A
  /// lower limit above the upper one sets it free.
  struct Freedom {
    JointLimits along[3], about[3];
  };
  virtual Freedom GetFreedom() const { return {}; }
  virtual Vector3 SecondAxis() const { return Vector3::Up; }

 private:
  friend class Ties;

  Tie* tie_ = nullptr;  ///< what stands for it in the world

  TYPE(Joint, Behaviour)
};

/// Holds the other body exactly as it is.
class FixedJoint : public Joint {
  TYPE(FixedJoint, Joint)
};

/// Turns about `axis` only.
class HingeJoint : public Joint {
 public:
  bool useLimits = false;
  JointLimits limits;

 private:
  Freedom GetFreedom() const override;

  TYPE(HingeJoint, Joint)
};

/// A limb in its socket: turns about `axis` (twist) and leans away from it (swing).
class CharacterJoint : public Joint {
 public:
  Vector3 swingAxis = Vector3::Up;
  JointLimits twistLimits = {-20, 70};
  float swing1Limit = 40;  ///< degrees about `swingAxis`
  float swing2Limit = 40;  ///< degrees about the third axis

 private:
  Freedom GetFreedom() const override;
  Vector3 SecondAxis() const override { return swingAxis; }

  TYPE(CharacterJoint, Joint)
};

/// Each of the six motions by itself: along `axis`, `secondaryAxis` and the third, and about them.
class ConfigurableJoint : public Joint {
 public:
  Vector3 secondaryAxis = Vector3::Up;
  JointMotion xMotion = JointMotion::Free, yMotion = JointMotion::Free, zMotion = JointMotion::Free;
  JointMotion angularXMotion = JointMotion::Free, angularYMotion = JointMotion::Free,
              angularZMotion = JointMotion::Free;
  float linearLimit = 0;       ///< metres to either side, for limited motions
  JointLimits angularXLimits;  ///< degrees
  float angularYLimit = 0;     ///< degrees to either side
  float angularZLimit = 0;     ///< degrees to either side

 private:
  Freedom GetFreedom() const override;
  Vector3 SecondAxis() const override { return secondaryAxis; }

  TYPE(ConfigurableJoint, Joint)
};

/// A spring between the two anchors that pulls when they are farther apart than `maxDistance` and
/// pushes when nearer than `minDistance`. Stable at any strength.
class SpringJoint : public Joint {
 public:
  float spring = 10;         ///< newtons per metre; 0 switches it off
  float damper = 0.2f;       ///< newton seconds per metre
  float minDistance = 0;     ///< metres
  float maxDistance = 0;     ///< metres
  float tolerance = 0.025f;  ///< metres beyond the limits that it leaves alone

  TYPE(SpringJoint, Joint)
};

}  // namespace engine
