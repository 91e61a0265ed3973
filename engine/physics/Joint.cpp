/*
 * Registers the joints' fields and turns each kind's settings into limits for moving along and
 * turning about three axes. Enabling a joint enters it in the physics world's ties, and disabling
 * takes it out. GetFreedom computes its answer from the current fields at each call.
 */
#include "engine/physics/Joint.h"

#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Describe.h"

namespace engine {

DESCRIBE(Joint, FIELDS(connectedBody, anchor, axis, autoConfigureConnectedAnchor, connectedAnchor,
                       breakForce, breakTorque, enableCollision, enablePreprocessing))
DESCRIBE(FixedJoint)
DESCRIBE(HingeJoint, FIELDS(useLimits, limits))
DESCRIBE(CharacterJoint, FIELDS(swingAxis, twistLimits, swing1Limit, swing2Limit))
DESCRIBE(ConfigurableJoint,
         FIELDS(secondaryAxis, xMotion, yMotion, zMotion, angularXMotion, angularYMotion,
                angularZMotion, linearLimit, angularXLimits, angularYLimit, angularZLimit))
DESCRIBE(SpringJoint, FIELDS(spring, damper, minDistance, maxDistance, tolerance))
RECORD(JointLimits, min, max)
ENUM(JointMotion, Locked, Limited, Free)

namespace {

constexpr JointLimits kFree = {1, -1};

// Only Limited reads the given limits; Locked yields {0, 0}, which leaves no play.
JointLimits Within(JointMotion motion, JointLimits limits) {
  return motion == JointMotion::Free     ? kFree
         : motion == JointMotion::Locked ? JointLimits()
                                         : limits;
}

}  // namespace

Joint::~Joint() = default;
void Joint::OnEnable() { PhysicsWorld::Get().ties.Enter(*this); }
void Joint::OnDisable() { PhysicsWorld::Get().ties.Leave(*this); }

// The empty braces give {0, 0}, so only the first turn is ever open.
Joint::Freedom HingeJoint::GetFreedom() const { return {{}, {useLimits ? limits : kFree, {}, {}}}; }

Joint::Freedom CharacterJoint::GetFreedom() const {
  return {{}, {twistLimits, {-swing1Limit, swing1Limit}, {-swing2Limit, swing2Limit}}};
}

Joint::Freedom ConfigurableJoint::GetFreedom() const {
  // A linearLimit of 2 gives {-2, 2}; a negative one puts min above max, which counts as free.
  const JointLimits way = {-linearLimit, linearLimit};
  return {{Within(xMotion, way), Within(yMotion, way), Within(zMotion, way)},
          {Within(angularXMotion, angularXLimits),
           Within(angularYMotion, {-angularYLimit, angularYLimit}),
           Within(angularZMotion, {-angularZLimit, angularZLimit})}};
}

}  // namespace engine
