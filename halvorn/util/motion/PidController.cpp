/*
 * Works out a limited control output for one number from its error, the sum of past errors and the
 * slope, and runs four such controllers side by side on the components of a quaternion. For a
 * body, the rotation still missing is compared with the identity, the difference goes through the
 * four, and their output is turned back into an angular acceleration. The sums last between calls,
 * so each Update counts as one time step.
 */
#include "halvorn/util/motion/PidController.h"

#include <cmath>
#include <stdexcept>

#include "engine/base/Text.h"

namespace halvorn {
namespace {

float Checked(float gain, const char* name) {
  if (gain < 0) throw std::out_of_range(Text("The ", name, " gain can't be negative: ", gain));
  return gain;
}
float CheckedP(float gain) { return Checked(gain, "proportional"); }
float CheckedI(float gain) { return Checked(gain, "integral"); }
float CheckedD(float gain) { return Checked(gain, "derivative"); }

}  // namespace

ScalarPidController::ScalarPidController(float kp, float ki, float kd)
    : kp_(CheckedP(kp)), ki_(CheckedI(ki)), kd_(CheckedD(kd)) {
  // The limit of the sum follows from ki, and SetKi is where it is worked out.
  SetKi(ki);
}

void ScalarPidController::SetKp(float gain) { kp_ = CheckedP(gain); }
void ScalarPidController::SetKd(float gain) { kd_ = CheckedD(gain); }
void ScalarPidController::SetKi(float gain) {
  ki_ = CheckedI(gain);
  // Keeps the integral term by itself within the output limit: with a ki of 4 the sum stops at
  // 250. A ki of 0 can't divide, and its term is zero anyway.
  integralLimit_ = ki_ > 0 ? OutputLimit / ki_ : Mathf::kInfinity;
  integral_ = Mathf::Clamp(integral_, -integralLimit_, integralLimit_);
}

float ScalarPidController::Update(float error, float errorDelta, float deltaTime) {
  const float sum = integral_ + error * deltaTime;
  // A sum that is infinite or not a number is dropped, as it would spoil the steps after it.
  if (std::isfinite(sum)) integral_ = Mathf::Clamp(sum, -integralLimit_, integralLimit_);
  const float slope = deltaTime > 0 ? errorDelta / deltaTime : 0;
  return Mathf::Clamp(integral_ * ki_ + error * kp_ + slope * kd_, -OutputLimit, OutputLimit);
}

QuaternionPidController::QuaternionPidController(float kp, float ki, float kd)
    : controllers_{{{kp, ki, kd}, {kp, ki, kd}, {kp, ki, kd}, {kp, ki, kd}}} {}

void QuaternionPidController::SetKp(float gain) {
  for (ScalarPidController& controller : controllers_) controller.SetKp(gain);
}
void QuaternionPidController::SetKi(float gain) {
  for (ScalarPidController& controller : controllers_) controller.SetKi(gain);
}
void QuaternionPidController::SetKd(float gain) {
  for (ScalarPidController& controller : controllers_) controller.SetKd(gain);
}

Quaternion QuaternionPidController::ComputeOutput(Quaternion error, Quaternion delta,
                                                  float deltaTime) {
  return {controllers_[0].Update(error.x, delta.x, deltaTime),
          controllers_[1].Update(error.y, delta.y, deltaTime),
          controllers_[2].Update(error.z, delta.z, deltaTime),
          controllers_[3].Update(error.w, delta.w, deltaTime)};
}

Quaternion QuaternionPidController::RequiredRotation(Quaternion from, Quaternion to) {
  const Quaternion rotation = to * Quaternion::Inverse(from);
  // Both signs are the same rotation, but a negative w means more than half a turn: 270 degrees
  // has a w of -0.71, and negated it is 90 degrees the other way.
  return rotation.w < 0 ? rotation * -1 : rotation;
}

Vector3 QuaternionPidController::ComputeRequiredAngularAcceleration(Quaternion currentOrientation,
                                                                    Quaternion desiredOrientation,
                                                                    Vector3 currentAngularVelocity,
                                                                    float deltaTime) {
  const Quaternion r = RequiredRotation(currentOrientation, desiredOrientation);
  const Quaternion error = Subtract(Quaternion::Identity, r);
  const Quaternion delta = ToQuaternion(currentAngularVelocity) * r;
  const Quaternion output = ComputeOutput(error, delta, deltaTime);

  // Takes away the part along r, which would only change its length.
  const Vector4 q(r.w, r.x, r.y, r.z);
  const float square = q.SqrMagnitude();
  Matrix4x4 across = {{q * -q.x, q * -q.y, q * -q.z, q * -q.w}};
  for (int i = 0; i < 4; ++i) across(i, i) += square;

  // Quaternions hold half angles, hence the 2; the minus is there because r shrinks as the body
  // turns along it. With r.x at 0.1, no velocity, a kp of 1 and no other gain, output.x is -0.1
  // and a.x about 0.2.
  const Quaternion a = Multiply(MultiplyAsVector4(across, output), -2) * Quaternion::Inverse(r);
  return {a.x, a.y, a.z};
}

}  // namespace halvorn
