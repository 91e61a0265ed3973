#pragma once

#include "engine/base/Vector.h"

namespace engine {

/// A rotation. All zero, as stored values may be, it turns nothing.
struct Quaternion {
  float x = 0, y = 0, z = 0, w = 0;

  constexpr Quaternion() = default;
  constexpr Quaternion(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}

  static const Quaternion Identity;

  /// Degrees about z, then x, then y.
  static Quaternion Euler(float x, float y, float z);
  static Quaternion Euler(Vector3 degrees) { return Euler(degrees.x, degrees.y, degrees.z); }
  /// Each in [0, 360); x never between 90 and 270. The same rotation always reads the same.
  Vector3 EulerAngles() const;

  /// The axis may have any length; about zero nothing turns.
  static Quaternion AngleAxis(float degrees, Vector3 axis);

  /// Turns z along `forward` and y as near to `up` as that allows; identity along zero.
  static Quaternion LookRotation(Vector3 forward, Vector3 up = Vector3::Up);
  /// The rotation that turns x, y and z into three axes of length 1 at right angles.
  static Quaternion FromAxes(Vector3 right, Vector3 up, Vector3 forward);
  /// The short way from one direction to the other; identity when one of them is zero.
  static Quaternion FromToRotation(Vector3 from, Vector3 to);

  static constexpr float Dot(Quaternion a, Quaternion b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
  }
  /// Degrees, 0 to 180; 0 for equal ones.
  static float Angle(Quaternion a, Quaternion b);
  /// Undoes a rotation.
  static constexpr Quaternion Inverse(Quaternion q) {
    const float square = Dot(q, q);
    return square > 0 ? Quaternion(-q.x, -q.y, -q.z, q.w) * (1 / square) : q;
  }
  /// Identity for all zero.
  Quaternion Normalized() const {
    const float length = std::sqrt(Dot(*this, *this));
    return length > 1e-18f ? *this * (1 / length) : Quaternion(0, 0, 0, 1);
  }

  /// All of these take the short way.
  static Quaternion SlerpUnclamped(Quaternion a, Quaternion b, float t);
  static Quaternion Slerp(Quaternion a, Quaternion b, float t) {
    return SlerpUnclamped(a, b, Mathf::Clamp01(t));
  }
  static Quaternion LerpUnclamped(Quaternion a, Quaternion b, float t) {
    return (a * (1 - t) + b * (Dot(a, b) < 0 ? -t : t)).Normalized();
  }
  static Quaternion Lerp(Quaternion a, Quaternion b, float t) {
    return LerpUnclamped(a, b, Mathf::Clamp01(t));
  }
  static Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegrees);

  /// First b, then this one.
  constexpr Quaternion operator*(Quaternion b) const {
    return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y + y * b.w + z * b.x - x * b.z,
            w * b.z + z * b.w + x * b.y - y * b.x, w * b.w - x * b.x - y * b.y - z * b.z};
  }
  constexpr Quaternion& operator*=(Quaternion b) { return *this = *this * b; }
  constexpr Vector3 operator*(Vector3 v) const {
    const Vector3 axis(x, y, z);
    const Vector3 turn = Vector3::Cross(axis, v) * 2;
    return v + turn * w + Vector3::Cross(axis, turn);
  }

  constexpr Quaternion operator+(Quaternion b) const {
    return {x + b.x, y + b.y, z + b.z, w + b.w};
  }
  constexpr Quaternion operator*(float factor) const {
    return {x * factor, y * factor, z * factor, w * factor};
  }
  /// Equal but for rounding: within a sixth of a degree. All zero equals nothing.
  friend constexpr bool operator==(Quaternion a, Quaternion b) { return Dot(a, b) > kSame; }

 private:
  static constexpr float kSame = 0.999999f;
};

inline constexpr Quaternion Quaternion::Identity{0, 0, 0, 1};

}  // namespace engine
