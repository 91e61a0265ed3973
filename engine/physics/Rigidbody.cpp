/*
 * Keeps a body's mass, velocities and switches, and passes them to its Bullet body while it has
 * one. That body belongs to the physics world: enabling enters this component there and disabling
 * takes it out, so nearly every method has to cope with body_ being null. Setters then just store
 * the value, while forces are dropped. Written vectors and rotations pass IsSound first, and every
 * kind of push ends as a force or torque for one fixed step. Methods that depend on the centre of
 * mass, inertia or bounds call Sync beforehand, so that pending changes count.
 */
#include "engine/physics/Rigidbody.h"

#include "engine/base/Log.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace engine {

DESCRIBE(Rigidbody, FIELDS(mass_, drag, angularDrag, maxAngularVelocity, useGravity, isKinematic_,
                           continuous, constraints_))
ENUM(ForceMode, Force, Impulse, VelocityChange, Acceleration)

namespace {

// One sum tests all three parts, since an infinity or NaN in any of them survives the addition.
// Finite values so large that their sum overflows are refused too.
bool IsSound(const Rigidbody& body, Vector3 value, std::string_view what) {
  if (std::isfinite(value.x + value.y + value.z)) return true;
  Log::Error(Text("Refused a ", what, " that is no number"), &body);
  return false;
}

bool IsSound(const Rigidbody& body, Quaternion value) {
  return IsSound(body, {value.x + value.y, value.z, value.w}, "rotation");
}

}  // namespace

Rigidbody::~Rigidbody() = default;

void Rigidbody::OnEnable() { PhysicsWorld::Get().Enter(*this); }
void Rigidbody::OnDisable() { PhysicsWorld::Get().Leave(*this); }
// Going through the setter checks a mass written straight into the field, and its call to Changed
// reports the other fields as well.
void Rigidbody::OnFieldsChanged() { SetMass(mass_); }

void Rigidbody::SetMass(float mass) {
  // Written as a negation so that NaN, which fails every comparison, is refused along with zero
  // and negative masses.
  if (!(mass > 0) || !std::isfinite(mass)) {
    Log::Error(Text("Refused a mass of ", mass), this);
    mass = 1;
  }
  mass_ = mass;
  if (body_) PhysicsWorld::Get().Changed(*this);
}

void Rigidbody::SetKinematic(bool kinematic) {
  if (isKinematic_ == kinematic) return;
  isKinematic_ = kinematic;
  // Kinematic bodies hold no velocity of their own; the velocity setters ignore them for as long
  // as the switch is on.
  if (kinematic) velocity_ = angularVelocity_ = {};
  if (!body_) return;
  body_->bullet.setLinearVelocity(ToBullet(velocity_));
  body_->bullet.setAngularVelocity(ToBullet(angularVelocity_));
  PhysicsWorld::Get().Changed(*this);
}

void Rigidbody::SetConstraints(int freeze) {
  if (constraints_ == freeze) return;
  constraints_ = freeze;
  if (!body_) return;
  body_->Freeze();
  // A sleeping body would otherwise not react to an axis that was just released.
  WakeUp();
}

void Rigidbody::SetVelocity(Vector3 velocity) {
  if (!IsSound(*this, velocity, "velocity") || isKinematic_) return;
  velocity_ = velocity;
  if (!body_) return;
  body_->bullet.setLinearVelocity(ToBullet(velocity));
  // Setting zero leaves a sleeping body asleep.
  if (velocity.SqrMagnitude() > 0) WakeUp();
}

void Rigidbody::SetAngularVelocity(Vector3 velocity) {
  if (!IsSound(*this, velocity, "spin") || isKinematic_) return;
  // Whoever reads it before the next step, such as bones that come loose, flies off by it.
  angularVelocity_ = velocity = Vector3::ClampMagnitude(velocity, maxAngularVelocity);
  if (!body_) return;
  body_->bullet.setAngularVelocity(ToBullet(velocity));
  if (velocity.SqrMagnitude() > 0) WakeUp();
}

Vector3 Rigidbody::GetPointVelocity(Vector3 point) const {
  // A spin of (0, 2, 0) adds (0, 0, -6) at a point 3 along x from the centre of mass.
  return velocity_ + Vector3::Cross(angularVelocity_, point - WorldCenterOfMass());
}

Vector3 Rigidbody::Position() const { return transform->Position(); }
Quaternion Rigidbody::Rotation() const { return transform->Rotation(); }

void Rigidbody::SetPosition(Vector3 position) {
  if (IsSound(*this, position, "position")) transform->SetPosition(position);
}
void Rigidbody::SetRotation(Quaternion rotation) {
  if (IsSound(*this, rotation)) transform->SetRotation(rotation);
}

Vector3 Rigidbody::WorldCenterOfMass() const {
  PhysicsWorld::Get().Sync();
  return Position() + (body_ ? Rotation() * FromBullet(body_->center) : Vector3::Zero);
}

void Rigidbody::MovePosition(Vector3 position) {
  if (!IsSound(*this, position, "position")) return;
  if (!body_ || !isKinematic_) return transform->SetPosition(position);
  // Only the target is set here; the transform stays where it is until the world moves the body.
  body_->target.position = position;
}

void Rigidbody::MoveRotation(Quaternion rotation) {
  if (!IsSound(*this, rotation)) return;
  if (!body_ || !isKinematic_) return transform->SetRotation(rotation);
  body_->target.rotation = rotation;
}

// ---- Forces ------------------------------------------------------------------------------------

/// All modes as a force that acts for one step.
static float Share(ForceMode mode, float mass) {
  // With a step of 0.02 and a mass of 2, a VelocityChange of 3 becomes a force of 300, which over
  // that step yields 3 again.
  const float step = Time::fixedDeltaTime;
  switch (mode) {
    case ForceMode::Force:
      return 1;
    case ForceMode::Impulse:
      return 1 / step;
    case ForceMode::VelocityChange:
      return mass / step;
    case ForceMode::Acceleration:
      return mass;
  }
  return 0;
}

void Rigidbody::AddForce(Vector3 force, ForceMode mode) {
  force *= Share(mode, mass_);
  if (!IsSound(*this, force, "force") || !body_ || isKinematic_) return;
  WakeUp();
  body_->bullet.applyCentralForce(ToBullet(force));
}

void Rigidbody::AddTorque(Vector3 torque, ForceMode mode) {
  if (!IsSound(*this, torque, "torque") || !body_ || isKinematic_) return;
  PhysicsWorld::Get().Sync();
  WakeUp();
  if (mode == ForceMode::VelocityChange || mode == ForceMode::Acceleration) {
    // Here inertia is what mass is for forces.
    const btMatrix3x3 inertia = body_->bullet.getInvInertiaTensorWorld().inverse();
    torque = FromBullet(inertia * ToBullet(torque));
  }
  // The mass is given as 1 because inertia has already been multiplied in where the mode asks for
  // it.
  body_->bullet.applyTorque(ToBullet(torque * Share(mode, 1)));
}

void Rigidbody::AddRelativeTorque(Vector3 torque, ForceMode mode) {
  AddTorque(Rotation() * torque, mode);
}

void Rigidbody::AddForceAtPosition(Vector3 force, Vector3 position, ForceMode mode) {
  if (!IsSound(*this, force + position, "force")) return;
  AddForce(force, mode);
  // The force is converted with the real mass here, so the torque is passed without the mode;
  // converting it again would scale it twice.
  AddTorque(Vector3::Cross(position - WorldCenterOfMass(), force * Share(mode, mass_)));
}

void Rigidbody::AddExplosionForce(float force, Vector3 center, float radius, float upwards,
                                  ForceMode mode) {
  if (!IsSound(*this, center + Vector3(force, radius, upwards), "force") || !body_) return;
  PhysicsWorld::Get().Sync();
  const Bounds bounds = PhysicsWorld::BoundsOf(*body_);
  const float distance = Vector3::Distance(bounds.ClosestPoint(center), center);
  if (radius > 0 && distance > radius) return;
  // Falls off linearly: at distance 4 of radius 10 the share is 0.6. A radius of zero or less
  // means full force at any distance.
  const float share = radius > 0 ? 1 - distance / radius : 1;
  // Only the direction and the point of impact use this lowered origin, which tilts the push
  // upwards; the falloff keeps the real centre.
  const Vector3 from = center - Vector3::Up * upwards;
  const Vector3 hit = bounds.ClosestPoint(from);
  Vector3 away = (hit - from).Normalized();
  // No direction is left when the origin coincides with the point hit, so the push goes towards
  // the centre of mass, or straight up if that coincides as well.
  if (away == Vector3::Zero) away = (WorldCenterOfMass() - from).Normalized();
  if (away == Vector3::Zero) away = Vector3::Up;
  AddForceAtPosition(away * (force * share), hit, mode);
}

// ---- Sleep -------------------------------------------------------------------------------------

bool Rigidbody::IsSleeping() const { return !body_ || !body_->bullet.isActive(); }

void Rigidbody::Sleep() {
  if (!body_) return;
  velocity_ = angularVelocity_ = {};
  body_->bullet.setLinearVelocity(kZero);
  body_->bullet.setAngularVelocity(kZero);
  // Forces gathered for the coming step would otherwise still act once the body wakes.
  body_->bullet.clearForces();
  // Forced, because setActivationState leaves a body alone whose deactivation is disabled.
  body_->bullet.forceActivationState(ISLAND_SLEEPING);
}

void Rigidbody::WakeUp() {
  if (body_) PhysicsWorld::Get().Wake(*body_);
}

}  // namespace engine
