#include "engine/physics/Ties.h"

#include <algorithm>
#include <optional>

#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

/// The axes of a joint as a rotation: x along `axis`, y as near to `second` as that allows.
btQuaternion TurnTo(Vector3 axis, Vector3 second) {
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

/// A spring while it pulls or pushes.
struct Strand {
  Tie& tie;
  btRigidBody &body, &other;
  Vec from, to;  ///< anchors, from the centres of mass
  Vec along;     ///< from the body to the other one
  bool pulls;
  float mass = 0, softness = 0, bias = 0;
  float impulse = 0;  ///< so far

  /// Sends an impulse along it and back.
  void Act(float change) {
    impulse += change;
    body.applyImpulse(along * change, from);
    other.applyImpulse(along * -change, to);
  }
  float Speed() const {
    return along.dot(other.getVelocityInLocalPoint(to) - body.getVelocityInLocalPoint(from));
  }
};

/// How fast an impulse of 1 along `way` makes a place on a body.
float Yield(const btRigidBody& body, const Vec& at, const Vec& way) {
  const Vec turn = at.cross(way) * body.getAngularFactor();
  return (way * body.getLinearFactor()).dot(way) * body.getInvMass() +
         turn.dot(body.getInvInertiaTensorWorld() * turn);
}

/// None while the spring is slack, or nothing moves.
std::optional<Strand> Stretched(Tie& tie, const SpringJoint& joint, float delta) {
  btRigidBody &body = tie.body->bullet, &other = BulletOf(tie.other);
  if (!(joint.spring > 0) || !std::isfinite(joint.spring + joint.damper)) return {};
  if (!body.isActive() && !(tie.other && other.isActive())) return {};
  const Vec anchor = PoseOf(tie.body) * Place(joint);
  const Vec otherAnchor =
      ToBullet(tie.other ? tie.other->component.transform->TransformPoint(joint.connectedAnchor)
                         : joint.connectedAnchor);
  const float distance = (otherAnchor - anchor).length();
  const float least = joint.minDistance - joint.tolerance;
  const float most = std::max(joint.maxDistance, joint.minDistance) + joint.tolerance;
  if (distance < 1e-6f || (distance >= least && distance <= most)) return {};

  Strand strand{tie,
                body,
                other,
                anchor - body.getCenterOfMassPosition(),
                otherAnchor - other.getCenterOfMassPosition(),
                (otherAnchor - anchor) / distance,
                distance > most};
  const float yield =
      Yield(body, strand.from, strand.along) + Yield(other, strand.to, strand.along);
  if (yield <= 0) return {};
  strand.softness = 1 / (delta * (joint.damper + delta * joint.spring));
  strand.mass = 1 / (yield + strand.softness);
  // Gravity and forces of this step count too, or everything would sag by a step.
  const Vec pulled =
      other.getTotalForce() * other.getInvMass() - body.getTotalForce() * body.getInvMass();
  const float error = distance - (strand.pulls ? most : least);
  strand.bias = error * delta * joint.spring * strand.softness + strand.along.dot(pulled) * delta;
  return strand;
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
  Wake(tie);
  tie.isTied = tie.passes = false;
}

/// Ties the two bodies anew when something has changed that can't be changed in place.
void Ties::Renew(Tie& tie, btDynamicsWorld& world) {
  const Joint& joint = tie.joint;
  Body* body = PhysicsWorld::StandIn(joint.GetComponent<Rigidbody>());
  Body* other = PhysicsWorld::StandIn(joint.connectedBody);
  // Without its body there is nothing to hold; a connected one that has gone is not the world.
  if (!body || body == other || (!other && joint.connectedBody.Id())) return Loosen(tie);

  const Vec otherCenter = other ? other->center : kZero;
  const bool isSame = tie.isTied && tie.body == body && tie.other == other &&
                      ExactlyEqual()(tie.anchor, joint.anchor) &&
                      ExactlyEqual()(tie.axis, joint.axis) &&
                      ExactlyEqual()(tie.secondAxis, joint.SecondAxis());
  const bool passes = other && !joint.enableCollision;
  if (!isSame || tie.passes != passes || !(tie.center == body->center) ||
      !(tie.otherCenter == otherCenter)) {
    Loosen(tie);
    tie.body = body;
    tie.other = other;
    tie.passes = passes;
    tie.center = body->center;
    tie.otherCenter = otherCenter;
    Tighten(tie, world, !isSame);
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

/// A new tie takes the bodies as they stand; one that is only mended keeps what it had.
void Ties::Tighten(Tie& tie, btDynamicsWorld& world, bool isNew) {
  Joint& joint = tie.joint;
  Body &body = *tie.body, *other = tie.other;
  if (isNew) {
    const btTransform pose = PoseOf(&body);
    tie.anchor = joint.anchor;
    tie.axis = joint.axis;
    tie.secondAxis = joint.SecondAxis();
    tie.turn = PoseOf(other).getRotation().inverse() * pose.getRotation();
    if (joint.autoConfigureConnectedAnchor) {
      const Vector3 anchor = FromBullet(pose * Place(joint));
      joint.connectedAnchor =
          other ? other->component.transform->InverseTransformPoint(anchor) : anchor;
    }
  }
  tie.isTied = true;
  if (!dynamic_cast<SpringJoint*>(&joint)) {
    const btQuaternion frame = TurnTo(joint.axis, joint.SecondAxis());
    const Vec scale = other ? ToBullet(other->component.transform->LossyScale()) : Vec(1, 1, 1);
    const btTransform own(frame, Place(joint) - body.center);
    const btTransform others(tie.turn * frame,
                             ToBullet(joint.connectedAnchor) * scale - tie.otherCenter);
    tie.constraint = std::make_unique<btGeneric6DofSpring2Constraint>(BulletOf(other), body.bullet,
                                                                      others, own, RO_XYZ);
    tie.constraint->setJointFeedback(&tie.load);
    world.addConstraint(tie.constraint.get());
  }
  if (tie.passes) {
    body.bullet.setIgnoreCollisionCheck(&other->bullet, true);
    other->bullet.setIgnoreCollisionCheck(&body.bullet, true);
    PhysicsWorld::Get().JudgeAnew(body.bullet);
  }
  Wake(tie);
}

void Ties::Wake(const Tie& tie) {
  tie.body->bullet.activate(true);
  if (tie.other) tie.other->bullet.activate(true);
}

void Ties::Prepare(btDynamicsWorld& world, float delta) {
  for (Tie* tie : ties_) Renew(*tie, world);
  Pull(delta);
}

/// Springs are solved here, all together and implicitly: each impulse is the one that the spring
/// will want at the end of the step. So none of them can overshoot, however strong it is.
void Ties::Pull(float delta) {
  std::vector<Strand> strands;
  for (Tie* tie : ties_) {
    if (!tie->isTied || tie->constraint) continue;
    tie->load = {};
    if (const auto strand = Stretched(*tie, static_cast<SpringJoint&>(tie->joint), delta)) {
      strands.push_back(*strand);
      Wake(*tie);
    }
  }
  for (int round = 0; round < 20; ++round)
    for (Strand& strand : strands) {
      const float wanted = strand.impulse + strand.mass * (strand.Speed() + strand.bias -
                                                           strand.softness * strand.impulse);
      strand.Act((strand.pulls ? std::max(0.f, wanted) : std::min(0.f, wanted)) - strand.impulse);
    }
  for (Strand& strand : strands)
    strand.tie.load.m_appliedForceBodyB = strand.along * (strand.impulse / delta);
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
