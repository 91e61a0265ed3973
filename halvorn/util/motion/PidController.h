#pragma once

#include <array>

#include "engine/base/Matrix4x4.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Steers one number towards where it should be. Gains are never negative: setting one below zero
/// throws std::out_of_range.
class ScalarPidController {
 public:
  static constexpr float OutputLimit = 1000;

  ScalarPidController(float kp, float ki, float kd);

  float Kp() const { return kp_; }
  float Ki() const { return ki_; }
  float Kd() const { return kd_; }
  void SetKp(float gain);
  void SetKi(float gain);  ///< also limits what has been summed up
  void SetKd(float gain);
  float Integral() const { return integral_; }

  /// `errorDelta` is how much the error changed within the time step.
  float Update(float error, float errorDelta, float deltaTime);

 private:
  float integralLimit_;
  float integral_ = 0;  ///< error times seconds
  float kp_, ki_, kd_;
};

/// Turns a body towards an orientation: one controller for each component of the rotation that is
/// still missing.
class QuaternionPidController {
 public:
  QuaternionPidController(float kp, float ki, float kd);

  float Kp() const { return controllers_[0].Kp(); }
  float Ki() const { return controllers_[0].Ki(); }
  float Kd() const { return controllers_[0].Kd(); }
  void SetKp(float gain);
  void SetKi(float gain);
  void SetKd(float gain);

  /// In radians per second squared, as ForceMode::Acceleration takes it.
  Vector3 ComputeRequiredAngularAcceleration(Quaternion currentOrientation,
                                             Quaternion desiredOrientation,
                                             Vector3 currentAngularVelocity, float deltaTime);
  Quaternion ComputeOutput(Quaternion error, Quaternion delta, float deltaTime);

  /// The short way from one orientation to the other.
  static Quaternion RequiredRotation(Quaternion from, Quaternion to);
  static constexpr Quaternion Subtract(Quaternion a, Quaternion b) { return a + b * -1; }
  static constexpr Quaternion Multiply(Quaternion q, float factor) { return q * factor; }
  static constexpr Quaternion ToQuaternion(Vector3 v) { return {v.x, v.y, v.z, 0}; }
  /// The matrix takes the components in the order w, x, y, z.
  static constexpr Quaternion MultiplyAsVector4(const Matrix4x4& matrix, Quaternion q) {
    const Vector4 product = matrix * Vector4(q.w, q.x, q.y, q.z);
    return {product.y, product.z, product.w, product.x};
  }

 private:
  std::array<ScalarPidController, 4> controllers_;  ///< x, y, z, w
};

}  // namespace halvorn
