/*
 * Turns a Rigidbody towards targetRotation by the angular acceleration that a PID controller asks
 * for. Awake remembers the gains it was set up with; the public ones may change later, since each
 * step hands them to the controller, and ResetAim brings the first ones back. Without a target no
 * step adds torque.
 */
#include "halvorn/enemies/aiming/PidRotationDriver.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(PidRotationDriver,
         FIELDS(proportionalGain, integralGain, derivativeGain, lockX, lockY, lockZ, minAngle,
                maxYawSpeed),
         NEEDS(Rigidbody))

void PidRotationDriver::Awake() {
  body_ = GetComponent<Rigidbody>();
  ownGains_ = {proportionalGain, integralGain, derivativeGain};
}

void PidRotationDriver::ResetAim() {
  if (!body_) return;  // not awake yet, it has aimed at nothing
  targetRotation = {};
  controller_ = {0, 0, 0};  // with nothing summed up; each step sets the gains
  proportionalGain = ownGains_.x;
  integralGain = ownGains_.y;
  derivativeGain = ownGains_.z;
  body_->SetAngularVelocity({});
}

void PidRotationDriver::FixedUpdate() {
  if (!targetRotation) return;
  const Quaternion rotation = body_->Rotation();
  // Takes front out beforehand, so the body has arrived when its rotation times front equals
  // targetRotation.
  const Quaternion target = *targetRotation * Quaternion::Inverse(front);
  if (Quaternion::Angle(rotation, target) < minAngle) return;
  controller_.SetKp(proportionalGain);
  controller_.SetKi(integralGain);
  controller_.SetKd(derivativeGain * TimeScaleUtility::StepShare());  // or slow motion would brake
  const Vector3 spin = body_->AngularVelocity();
  Vector3 torque =
      controller_.ComputeRequiredAngularAcceleration(rotation, target, spin, Time::deltaTime);
  if (lockX) torque.x = 0;
  const bool isTooFast = maxYawSpeed > 0 && std::abs(spin.y) > maxYawSpeed;
  // Equal signs mean that the torque would speed the spin up. With a limit of 2 and a spin of 3, a
  // torque of 5 is dropped and one of -5 stays.
  if (lockY || (isTooFast && torque.y * spin.y > 0)) torque.y = 0;  // it may always brake
  if (lockZ) torque.z = 0;
  body_->AddTorque(torque, ForceMode::Acceleration);
}

}  // namespace halvorn
