#include "engine/physics/Ties.h"

#include <algorithm>

#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

/// The axes of a joint as a rotation: x along `axis`, y as near to `second` as that allows.
btQuaternion Frame(Vector3 axis, Vector3 second) {
  Vector3 x = axis.Normalized();
  if (x == Vector3::Zero) x = Vector3::Right;
  Vector3 z = Vector3::Cross(x, second).Normalized();
  if (z == Vector3::Zero)
    z = Vector3::Cross(x, x.y < 0.9f ? Vector3::Up : Vector3::Right).Normalized();
  return ToBullet(Quaternion::FromAxes(x, Vector3::Cross(z, x), z));
}

/// In the object's space, without its scale.
Vec Place(const Joint& joint) {
  const Transform& at = *joint.transform;
  return ToBullet(Vector3::Scale(joint.anchor, at.LossyScale()));
}

btTransform PoseOf(const Body* body) {
  if (!body) return btTransform::getIdentity();
  const Transform& at = *body->component.transform;
  return ToBullet(at.Position(), at.Rotation());
}

btRigidBody& BulletOf(Body* body) {
  return body ? body->bullet : btTypedConstraint::getFixedBody();
}

}  // namespace

void Ties::Enter(Joint& joint) {
  joint.tie_ = new Tie(joint);
  ties_.push_back(joint.tie_);
}

void Ties::Leave(Joint& joint) {
  if (!joint.tie_) return;
  Loosen(*joint.tie_);
  std::erase(ties_, joint.tie_);
  delete std::exchange(joint.tie_, nullptr);
}

void Ties::Leave(Body& body) {
  for (Tie* tie : ties_)
    if (tie->isTied && (tie->body == &body || tie->other == &body)) Loosen(*tie);
}

void Ties::Loosen(Tie& tie) {
  if (!tie.isTied) return;
  PhysicsWorld& world = PhysicsWorld::Get();
  if (tie.constraint) world.Bullet().removeConstraint(tie.constraint.get());
  tie.constraint.reset();
  if (tie.passes) {
    tie.body->bullet.setIgnoreCollisionCheck(&tie.other->bullet, false);
    tie.other->bullet.setIgnoreCollisionCheck(&tie.body->bullet, false);
  }
  for (Body* body : {tie.body, tie.other})
    if (body) body->bullet.activate(true);
  tie.isTied = tie.passes = false;
}

/// Ties the two bodies, anew when something has changed that can't be changed in place.
void Ties::Renew(Tie& tie, btDynamicsWorld& world) {
  Joint& joint = tie.joint;
  Body* body = PhysicsWorld::StandIn(joint.GetComponent<Rigidbody>());
  Body* other = PhysicsWorld::StandIn(joint.connectedBody);
  // Without its body there is nothing to hold; a connected one that has gone is not the world.
  if (!body || body == other || (!other && joint.connectedBody.Id())) return Loosen(tie);

  const bool isSame = tie.isTied && tie.body == body && tie.other == other;
  const Vec otherCenter = other ? other->center : kZero;
  const bool hasNewAxes =
      !ExactlyEqual()(tie.axis, joint.axis) || !ExactlyEqual()(tie.secondAxis, joint.SecondAxis());
  const bool isMoved = !ExactlyEqual()(tie.anchor, joint.anchor);
  if (!isSame || hasNewAxes || isMoved || !(tie.center == body->center) ||
      !(tie.otherCenter == otherCenter) || tie.passes != (other && !joint.enableCollision)) {
    const btTransform pose = PoseOf(body), otherPose = PoseOf(other);
    if (tie.connected != joint.connectedBody.Id() || !tie.isTied || hasNewAxes || isMoved) {
      tie.turn = otherPose.getRotation().inverse() * pose.getRotation();
      if (joint.autoConfigureConnectedAnchor) {
        const Vector3 anchor = FromBullet(pose * Place(joint));
        joint.connectedAnchor =
            other ? other->component.transform->InverseTransformPoint(anchor) : anchor;
      }
    }
    Loosen(tie);
    tie.body = body;
    tie.other = other;
    tie.connected = joint.connectedBody.Id();
    tie.anchor = joint.anchor;
    tie.axis = joint.axis;
    tie.secondAxis = joint.SecondAxis();
    tie.center = body->center;
    tie.otherCenter = otherCenter;
    tie.isTied = true;
    if (!dynamic_cast<SpringJoint*>(&joint)) {
      const btQuaternion frame = Frame(joint.axis, joint.SecondAxis());
      const Vec scale = other ? ToBullet(other->component.transform->LossyScale()) : Vec(1, 1, 1);
      const btTransform own(frame, Place(joint) - body->center);
      const btTransform others(tie.turn * frame,
                               ToBullet(joint.connectedAnchor) * scale - otherCenter);
      tie.constraint = std::make_unique<btGeneric6DofSpring2Constraint>(
          BulletOf(other), body->bullet, others, own, RO_XYZ);
      tie.constraint->setJointFeedback(&tie.load);
      world.addConstraint(tie.constraint.get());
    }
    if (other && !joint.enableCollision) {
      tie.passes = true;
      body->bullet.setIgnoreCollisionCheck(&other->bullet, true);
      other->bullet.setIgnoreCollisionCheck(&body->bullet, true);
      PhysicsWorld::Get().JudgeAnew(body->bullet);
    }
    body->bullet.activate(true);
    if (other) other->bullet.activate(true);
  }
  if (!tie.constraint) return;
  auto& constraint = static_cast<btGeneric6DofSpring2Constraint&>(*tie.constraint);
  const Joint::Freedom freedom = joint.GetFreedom();
  for (int i = 0; i < 3; ++i) {
    constraint.setLimit(i, freedom.along[i].min, freedom.along[i].max);
    // Bullet counts angles the other way round.
    constraint.setLimit(i + 3, -freedom.about[i].max * Mathf::kDeg2Rad,
                        -freedom.about[i].min * Mathf::kDeg2Rad);
  }
}

void Ties::Prepare(btDynamicsWorld& world, float delta) {
  for (Tie* tie : ties_) Renew(*tie, world);
  Pull(delta);
}

/// Springs are solved here, all together and implicitly: each impulse is the one that the spring
/// will want at the end of the step. So none of them can overshoot, however strong it is.
void Ties::Pull(float delta) {
  struct Strand {
    btRigidBody *body, *other;
    Vec from, to, along;  // anchors from the centres of mass; from the body to the other one
    float mass, softness, bias;
    bool pulls;
    float impulse = 0;
  };
  static std::vector<Strand> strands;
  static std::vector<Tie*> sources;
  strands.clear();
  sources.clear();
  for (Tie* tie : ties_) {
    const auto* joint =
        tie->isTied && !tie->constraint ? static_cast<SpringJoint*>(&tie->joint) : nullptr;
    if (!joint || !(joint->spring > 0)) continue;
    btRigidBody &body = tie->body->bullet, &other = BulletOf(tie->other);
    if (!body.isActive() && !(tie->other && other.isActive())) continue;
    const Vector3 otherAnchor =
        tie->other ? tie->other->component.transform->TransformPoint(joint->connectedAnchor)
                   : joint->connectedAnchor;
    const Vec anchor = PoseOf(tie->body) * Place(*joint);
    Vec way = ToBullet(otherAnchor) - anchor;
    const float distance = way.length();
    const float least = joint->minDistance - joint->tolerance;
    const float most = std::max(joint->maxDistance, joint->minDistance) + joint->tolerance;
    if (distance < 1e-6f || (distance >= least && distance <= most)) continue;
    way /= distance;
    Strand strand{&body,
                  &other,
                  anchor - body.getCenterOfMassPosition(),
                  ToBullet(otherAnchor) - (tie->other ? other.getCenterOfMassPosition() : kZero),
                  way,
                  0,
                  0,
                  0,
                  distance > most};
    float yield = 0;
    for (const auto& [one, at] : {std::pair(&body, strand.from), std::pair(&other, strand.to)}) {
      const Vec turn = at.cross(way) * one->getAngularFactor();
      yield += (way * one->getLinearFactor()).dot(way) * one->getInvMass() +
               turn.dot(one->getInvInertiaTensorWorld() * turn);
    }
    if (yield <= 0) continue;
    const float stiffness = delta * (joint->damper + delta * joint->spring);
    strand.softness = 1 / stiffness;
    strand.mass = 1 / (yield + strand.softness);
    // Gravity and forces of this step count too, or everything would sag by a step.
    const Vec pulled =
        other.getTotalForce() * other.getInvMass() - body.getTotalForce() * body.getInvMass();
    strand.bias =
        (distance - (strand.pulls ? most : least)) * delta * joint->spring * strand.softness +
        way.dot(pulled) * delta;
    body.activate(true);
    if (tie->other) other.activate(true);
    strands.push_back(strand);
    sources.push_back(tie);
  }
  for (int round = 0; round < 20; ++round)
    for (Strand& s : strands) {
      const float speed = s.along.dot(s.other->getVelocityInLocalPoint(s.to) -
                                      s.body->getVelocityInLocalPoint(s.from));
      const float wanted = s.impulse + s.mass * (speed + s.bias - s.softness * s.impulse);
      const float impulse = s.pulls ? std::max(0.f, wanted) : std::min(0.f, wanted);
      const Vec change = s.along * (impulse - s.impulse);
      s.impulse = impulse;
      s.body->applyImpulse(change, s.from);
      s.other->applyImpulse(-change, s.to);
    }
  for (std::size_t i = 0; i < strands.size(); ++i)
    sources[i]->load.m_appliedForceBodyB = strands[i].along * (strands[i].impulse / delta);
}

void Ties::Break() {
  for (const Tie* tie : ties_) {
    const Joint& joint = tie->joint;
    if (!tie->isTied ||
        (joint.breakForce == Mathf::kInfinity && joint.breakTorque == Mathf::kInfinity))
      continue;
    if (tie->load.m_appliedForceBodyB.length() > joint.breakForce ||
        tie->load.m_appliedTorqueBodyB.length() > joint.breakTorque)
      Object::Destroy(&tie->joint);
  }
}

}  // namespace engine
