/*
 * Takes back what other code has turned too far, by one Euler angle or by the tilt off the level.
 * Both limiters leave their part alone while time stands still.
 */
#include "halvorn/enemies/aiming/AimLimiters.h"

#include "engine/base/Mathf.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(TurnAxis, X, Y, Z)
DESCRIBE(AxisAngleLimiter, FIELDS(axis, useLocal, hasMin, hasMax, minAngle, maxAngle))
DESCRIBE(ElevationLimiter, FIELDS(maxAngle))

void AxisAngleLimiter::Limit() {
  if (Time::timeScale == 0) return;
  Vector3 angles = useLocal ? transform->LocalEulerAngles() : transform->EulerAngles();
  float& angle = axis == TurnAxis::X ? angles.x : axis == TurnAxis::Y ? angles.y : angles.z;
  // Brings the angle into -180 to 180 before the clamp: 350 becomes -10 and passes a minimum of
  // -30.
  const float turned = Mathf::DeltaAngle(0, angle);
  angle = Mathf::Clamp(turned, hasMin ? minAngle : -180, hasMax ? maxAngle : 180);
  if (angle == turned) return;
  useLocal ? transform->SetLocalEulerAngles(angles) : transform->SetEulerAngles(angles);
}

void ElevationLimiter::LateUpdate() {
  const Vector3 ahead = transform->Forward();
  const Vector3 level = Vector3(ahead.x, 0, ahead.z).Normalized();
  if (Time::timeScale == 0 || level == Vector3::Zero || Vector3::Angle(level, ahead) <= maxAngle)
    return;
  // Starts from the level and tilts towards the old direction by maxAngle at most: 50 degrees down
  // becomes 30, with the heading kept.
  transform->SetRotation(Quaternion::LookRotation(
      Vector3::RotateTowards(level, ahead, maxAngle * Mathf::kDeg2Rad, 0)));
}

}  // namespace halvorn
