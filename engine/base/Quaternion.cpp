#include "engine/base/Quaternion.h"

namespace engine {

Quaternion Quaternion::Euler(float x, float y, float z) {
  constexpr float kHalf = Mathf::kDeg2Rad / 2;
  const float sx = std::sin(x * kHalf), cx = std::cos(x * kHalf);
  const float sy = std::sin(y * kHalf), cy = std::cos(y * kHalf);
  const float sz = std::sin(z * kHalf), cz = std::cos(z * kHalf);
  return {cy * sx * cz + sy * cx * sz, sy * cx * cz - cy * sx * sz, cy * cx * sz - sy * sx * cz,
          cy * cx * cz + sy * sx * sz};
}

Vector3 Quaternion::EulerAngles() const {
  // Half the sum and half the difference of y and z stay exact however near x is to 90 degrees.
  const float nearDown = std::hypot(w + x, y - z), nearUp = std::hypot(w - x, y + z);
  if (nearDown == 0 && nearUp == 0) return {};
  float difference = std::atan2(y - z, w + x);
  float sum = std::atan2(y + z, w - x);
  // Straight up or down only one of them means anything, and z is taken as 0.
  constexpr float kStraight = 1e-5f;
  if (nearUp < kStraight * nearDown) sum = difference;
  if (nearDown < kStraight * nearUp) difference = sum;

  auto wrapped = [](float radians) {
    const float degrees = Mathf::Repeat(radians * Mathf::kRad2Deg, 360);
    return degrees < 360 ? degrees : 0;
  };
  return {wrapped(2 * std::atan2(nearDown, nearUp) - Mathf::kPi / 2), wrapped(sum + difference),
          wrapped(sum - difference)};
}

Quaternion Quaternion::AngleAxis(float degrees, Vector3 axis) {
  axis = axis.Normalized();
  if (ExactlyEqual()(axis, Vector3::Zero)) return Identity;
  const float half = degrees * Mathf::kDeg2Rad / 2;
  const float sine = std::sin(half);
  return {axis.x * sine, axis.y * sine, axis.z * sine, std::cos(half)};
}

Quaternion Quaternion::FromAxes(Vector3 right, Vector3 up, Vector3 forward) {
  // Four times the square of one component. The largest is taken, so that no digits are lost.
  const float trace = right.x + up.y + forward.z;
  float square;
  Quaternion q;
  if (trace > 0) {
    square = 1 + trace;
    q = {up.z - forward.y, forward.x - right.z, right.y - up.x, square};
  } else if (right.x > up.y && right.x > forward.z) {
    square = 1 + right.x - up.y - forward.z;
    q = {square, right.y + up.x, right.z + forward.x, up.z - forward.y};
  } else if (up.y > forward.z) {
    square = 1 + up.y - right.x - forward.z;
    q = {right.y + up.x, square, up.z + forward.y, forward.x - right.z};
  } else {
    square = 1 + forward.z - right.x - up.y;
    q = {right.z + forward.x, up.z + forward.y, square, right.y - up.x};
  }
  return q * (0.5f / std::sqrt(square));
}

Quaternion Quaternion::LookRotation(Vector3 forward, Vector3 up) {
  forward = forward.Normalized();
  if (ExactlyEqual()(forward, Vector3::Zero)) return Identity;
  const Vector3 right = Vector3::Cross(up.Normalized(), forward).Normalized();
  if (ExactlyEqual()(right, Vector3::Zero)) return FromToRotation(Vector3::Forward, forward);
  return FromAxes(right, Vector3::Cross(forward, right), forward);
}

Quaternion Quaternion::FromToRotation(Vector3 from, Vector3 to) {
  from = from.Normalized();
  to = to.Normalized();
  if (ExactlyEqual()(from, Vector3::Zero) || ExactlyEqual()(to, Vector3::Zero)) return Identity;
  // Sine and cosine of half the angle, from the sides of the rhombus that the two span.
  const float sine = (from - to).Magnitude() / 2, cosine = (from + to).Magnitude() / 2;
  Vector3 axis = Vector3::Cross(from, to).Normalized();
  if (cosine < sine) {
    // Almost opposite the product has few good digits, and opposite any axis across will do.
    if (ExactlyEqual()(axis, Vector3::Zero))
      axis = Mathf::Abs(from.x) < 0.9f ? Vector3::Right : Vector3::Up;
    axis = Vector3::ProjectOnPlane(axis, from).Normalized();
  }
  return Quaternion(axis.x * sine, axis.y * sine, axis.z * sine, cosine).Normalized();
}

float Quaternion::Angle(Quaternion a, Quaternion b) {
  const float cosine = Mathf::Abs(Dot(a, b));
  return cosine > kSame ? 0 : 2 * std::acos(cosine) * Mathf::kRad2Deg;
}

Quaternion Quaternion::SlerpUnclamped(Quaternion a, Quaternion b, float t) {
  float dot = Dot(a, b);
  if (dot < 0) {
    b = b * -1;
    dot = -dot;
  }
  if (dot > 0.9995f) return LerpUnclamped(a, b, t);
  const float angle = std::acos(dot);
  return (a * std::sin((1 - t) * angle) + b * std::sin(t * angle)).Normalized();
}

Quaternion Quaternion::RotateTowards(Quaternion from, Quaternion to, float maxDegrees) {
  const float angle = Angle(from, to);
  return angle <= maxDegrees || angle == 0 ? to : SlerpUnclamped(from, to, maxDegrees / angle);
}

}  // namespace engine
