/*
 * A position error becomes a wanted speed, and what is missing to that speed becomes an
 * acceleration, with a limit after each of the two steps. The single-value and the vector form
 * follow the same scheme, and turning is brought down to the vector form.
 */
#include "halvorn/animation/kit/CascadedGainController.h"

#include "engine/scene/Describe.h"
#include "halvorn/util/maths/ComponentMath.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

RECORD(CascadedGainController, positionGain, speedLimit, speedGain, accelerationLimit)

float CascadedGainController::EvaluateWithFeedForward(float target, float current, float velocity,
                                                      float feedForward, float scale) const {
  using ComponentMath::ClampSymmetric;
  // An error of 2 with the default gains asks for speed 10; at a velocity of 4 that gives (10 - 4)
  // * 20 = 120, cut to 100.
  const float speed = ClampSymmetric((target - current) * positionGain, speedLimit);
  return ClampSymmetric((speed - velocity) * speedGain + feedForward, scale * accelerationLimit);
}

Vector3 CascadedGainController::EvaluateVector(Vector3 target, Vector3 current, Vector3 velocity,
                                               float scale) const {
  // The length is limited, not each axis, so the direction stays.
  const Vector3 speed = VectorOps::ClampLength((target - current) * positionGain, speedLimit);
  return VectorOps::ClampLength((speed - velocity) * speedGain, scale * accelerationLimit);
}

Vector3 CascadedGainController::AngularAcceleration(Quaternion target, Quaternion current,
                                                    Vector3 angularVelocity, float scale) const {
  Quaternion rest = VectorOps::QuaternionMultiplyConjugate(target, current);
  // A quaternion and its negative are the same rotation; the one with w below 0 goes the long way
  // round.
  if (rest.w < 0) rest = rest * -1;
  // The vector part is the axis times the sine of half the angle, so its double is close to the
  // angle in radians while that is small: at 90 degrees 1.41 for 1.57.
  return EvaluateVector(Vector3(rest.x, rest.y, rest.z) * 2, {}, angularVelocity, scale);
}

}  // namespace halvorn
