#pragma once

#include <cstdint>

#include "engine/scene/Behaviour.h"

namespace engine {

struct Body;

enum class ForceMode {
  Force = 0,           ///< newtons, during this step
  Impulse = 1,         ///< newton seconds
  VelocityChange = 2,  ///< metres per second, whatever the mass
  Acceleration = 5     ///< metres per second squared, whatever the mass
};

/// Makes its object, with all colliders on it and below it, one body that moves by physics. Its
/// pose and the transform's are the same; forces act in the next physics step.
class Rigidbody : public Behaviour {
 public:
  /// Bits for Constraints: which motions are held, along and about the world's axes.
  enum Freeze {
    kFreezeNone = 0,
    kFreezePositionX = 2,
    kFreezePositionY = 4,
    kFreezePositionZ = 8,
    kFreezePosition = 14,
    kFreezeRotationX = 16,
    kFreezeRotationY = 32,
    kFreezeRotationZ = 64,
    kFreezeRotation = 112,
    kFreezeAll = 126
  };

  ~Rigidbody() override;

  bool useGravity = true;
  float drag = 0;                ///< share of the speed lost per second
  float angularDrag = 0.05f;     ///< share of the spin lost per second
  float maxAngularVelocity = 7;  ///< radians per second
  bool continuous = false;       ///< swept along its way, so that it can't fly through thin walls

  float Mass() const { return mass_; }  ///< kilograms
  void SetMass(float mass);
  /// Moved by its transform or by MovePosition alone; pushes others, and nothing pushes it.
  bool IsKinematic() const { return isKinematic_; }
  void SetKinematic(bool kinematic);
  int Constraints() const { return constraints_; }  ///< Freeze bits
  void SetConstraints(int freeze);

  Vector3 Velocity() const { return velocity_; }                ///< metres per second
  Vector3 AngularVelocity() const { return angularVelocity_; }  ///< radians per second
  void SetVelocity(Vector3 velocity);
  void SetAngularVelocity(Vector3 velocity);
  Vector3 GetPointVelocity(Vector3 point) const;

  // The transform's pose.
  Vector3 Position() const;
  Quaternion Rotation() const;
  void SetPosition(Vector3 position);
  void SetRotation(Quaternion rotation);
  Vector3 WorldCenterOfMass() const;

  /// A kinematic body goes there during the next physics step and takes along what stands on it;
  /// any other is put there.
  void MovePosition(Vector3 position);
  void MoveRotation(Quaternion rotation);

  void AddForce(Vector3 force, ForceMode mode = ForceMode::Force);
  void AddTorque(Vector3 torque, ForceMode mode = ForceMode::Force);
  void AddRelativeTorque(Vector3 torque, ForceMode mode = ForceMode::Force);
  void AddForceAtPosition(Vector3 force, Vector3 position, ForceMode mode = ForceMode::Force);
  /// Pushes away from `center`, less with distance, nothing beyond `radius` (0 is without end).
  /// `upwards` metres lower the centre, so that things are thrown up.
  void AddExplosionForce(float force, Vector3 center, float radius, float upwards = 0,
                         ForceMode mode = ForceMode::Force);

  bool IsSleeping() const;
  void Sleep();
  void WakeUp();

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnFieldsChanged() override;

 private:
  friend class PhysicsWorld;

  float mass_ = 1;
  bool isKinematic_ = false;
  int constraints_ = kFreezeNone;
  Vector3 velocity_, angularVelocity_;
  Body* body_ = nullptr;  ///< what stands for it in the world

  TYPE(Rigidbody, Behaviour)
};

}  // namespace engine
