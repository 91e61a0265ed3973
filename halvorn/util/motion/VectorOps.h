#pragma once

#include <stdexcept>
#include <string_view>

#include "engine/base/Quaternion.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Thrown when an operation is given something outside its domain.
struct MathAssertException : std::runtime_error {
  using runtime_error::runtime_error;

  [[noreturn]] static void Raise(std::string_view message);
  [[noreturn]] static void RaiseWith(std::string_view detail = "a condition does not hold");
  [[noreturn]] static void RaiseUnsupported();
};

/// The vocabulary of the motion solvers. Lengths of 1e-5 or less have no direction: normalising
/// them gives zero.
struct VectorOps {
  static constexpr Vector3 Copy(Vector3 v) { return v; }
  static constexpr Vector3 Copy(Quaternion q) { return {q.x, q.y, q.z}; }
  static constexpr Vector3 Add(Vector3 a, Vector3 b) { return a + b; }
  static constexpr Vector3 AddXYZ(Vector3 v, float x, float y, float z) {
    return v + Vector3(x, y, z);
  }
  static constexpr Vector3 Subtract(Vector3 a, Vector3 b) { return a - b; }
  static constexpr Vector3 SubtractXYZ(Vector3 v, float x, float y, float z) {
    return v - Vector3(x, y, z);
  }
  static constexpr Vector3 Scale(Vector3 v, float factor) { return v * factor; }
  static constexpr Vector3 ScaleXYZ(Vector3 v, float x, float y, float z) {
    return Multiply(v, {x, y, z});
  }
  static constexpr Vector3 Multiply(Vector3 a, Vector3 b) { return Vector3::Scale(a, b); }
  static constexpr Vector3 DivideByScalar(Vector3 v, float divisor) { return v / divisor; }
  static constexpr Vector3 Divide(Vector3 a, Vector3 b) {
    return {a.x / b.x, a.y / b.y, a.z / b.z};
  }
  static Vector3 PowXYZ(Vector3 v, float x, float y, float z);
  static constexpr float Dot(Vector3 a, Vector3 b) { return Vector3::Dot(a, b); }
  static constexpr Vector3 Cross(Vector3 a, Vector3 b) { return Vector3::Cross(a, b); }
  static float Length(Vector3 v) { return v.Magnitude(); }
  static float Distance(Vector3 a, Vector3 b) { return Vector3::Distance(a, b); }
  /// Not limited to 0 to 1.
  static constexpr Vector3 Lerp(Vector3 a, Vector3 b, float t) {
    return Vector3::LerpUnclamped(a, b, t);
  }
  static constexpr Vector3 LerpUnclamped3(Vector3 a, Vector3 b, float t) { return Lerp(a, b, t); }
  static Vector3 Normalize(Vector3 v) { return v.Normalized(); }
  static Vector3 WithLength(Vector3 v, float length) { return Normalize(v) * length; }

  static constexpr Vector2 ToXY(Vector3 v) { return {v.x, v.y}; }
  static constexpr Vector2 ToXZ(Vector3 v) { return {v.x, v.z}; }
  static constexpr Vector3 FromXYAndZ(Vector2 xy, float z) { return {xy.x, xy.y, z}; }
  static constexpr Vector3 FromXZAndY(Vector2 xz, float y) { return {xz.x, y, xz.y}; }
  static constexpr Vector3 WithX(Vector3 v, float x) { return {x, v.y, v.z}; }
  static constexpr Vector3 WithY(Vector3 v, float y) { return {v.x, y, v.z}; }
  static constexpr Vector3 WithZ(Vector3 v, float z) { return {v.x, v.y, z}; }

  static Vector3 ClampLength(Vector3 v, float max) { return ClampLengthRange(v, 0, max); }
  /// Nothing as short as `shortest` is made longer: it has no direction worth keeping.
  static Vector3 ClampLengthRange(Vector3 v, float min, float max, float shortest = 0.001f);
  static Vector3 ClampLengthMin(Vector3 v, float min) {
    return ClampLengthRange(v, min, Mathf::kInfinity, 0.01f);
  }
  static Vector3 ClampDistance(Vector3 point, Vector3 centre, float min, float max) {
    return centre + ClampLengthRange(point - centre, min, max);
  }
  static Vector3 ClampDistanceMax(Vector3 point, Vector3 centre, float max) {
    return centre + ClampLength(point - centre, max);
  }

  // Here n has a length of 1.
  static constexpr Vector3 ProjectOnUnit(Vector3 v, Vector3 n) { return n * Dot(v, n); }
  static constexpr Vector3 ProjectOnPlaneUnit(Vector3 v, Vector3 n) {
    return v - ProjectOnUnit(v, n);
  }
  /// The direction in which v leaves n. Throws when the two are parallel.
  static Vector3 PerpendicularUnit(Vector3 v, Vector3 n);

  static constexpr Quaternion QuaternionMultiply(Quaternion a, Quaternion b) { return a * b; }
  static constexpr Quaternion QuaternionConjugate(Quaternion q) { return {-q.x, -q.y, -q.z, q.w}; }
  static constexpr Quaternion QuaternionMultiplyConjugate(Quaternion a, Quaternion b) {
    return a * QuaternionConjugate(b);
  }
  /// `a` as seen from `b`: the conjugate of the second stands on the left.
  static constexpr Quaternion QuaternionConjugateMultiply(Quaternion a, Quaternion b) {
    return QuaternionConjugate(b) * a;
  }
  static constexpr Quaternion QuaternionMultiplyInverse(Quaternion a, Quaternion b) {
    return QuaternionConjugateMultiply(a, b);
  }
  static constexpr float QuaternionSqrNorm(Quaternion q) { return Quaternion::Dot(q, q); }
  static float QuaternionLength(Quaternion q) { return std::sqrt(QuaternionSqrNorm(q)); }
  /// Not to be called with all zero.
  static Quaternion QuaternionNormalize(Quaternion q) { return q * (1 / QuaternionLength(q)); }
  static constexpr Quaternion Scale4(Quaternion q, float factor) { return q * factor; }
  static constexpr Quaternion QuaternionWithW(Quaternion q, float w) { return {q.x, q.y, q.z, w}; }
  static Quaternion QuaternionLerp(Quaternion a, Quaternion b, float t) {
    return Quaternion::Lerp(a, b, t);
  }
  static Quaternion QuaternionExp(Quaternion q);
  static Quaternion QuaternionLog(Quaternion q);
  static Quaternion QuaternionPow(Quaternion q, float t) {
    return QuaternionExp(QuaternionLog(q) * t);
  }
  /// Throws when w is not within -1 to 1.
  static Quaternion QuaternionFromAxisAndW(Vector3 axis, float w);
  static Quaternion AngleAxisRadians(float angle, Vector3 axis) {
    return Quaternion::AngleAxis(angle * Mathf::kRad2Deg, axis);
  }
  static constexpr Vector3 Rotate(Quaternion q, Vector3 v) { return q * v; }

  /// Follows y and z; the identity when one of them is shorter than 0.0001. x isn't looked at.
  static Quaternion RotationFromAxes(Vector3 x, Vector3 y, Vector3 z);
  /// Takes the axes as they are, also those that are no rotation.
  static Quaternion RotationFromMatrixAxes(Vector3 x, Vector3 y, Vector3 z) {
    return Quaternion::FromAxes(x, y, z);
  }
  // The first axis is kept and the second turned until they are at right angles. Both arguments
  // come back as the axes of the rotation.
  static Quaternion OrthoRotationZY(Vector3& z, Vector3& y);
  static Quaternion OrthoRotationXY(Vector3& x, Vector3& y);
  static Quaternion OrthoRotationXZ(Vector3& x, Vector3& z);
  static Quaternion OrthoRotationYX(Vector3& y, Vector3& x);
  /// x along `direction` and y towards `hint`.
  static Quaternion LookRotationX(Vector3 direction, Vector3 hint) {
    return OrthoRotationXY(direction, hint);
  }
  static Quaternion ProjectHelper(Vector3 direction, Vector3 hint) {
    return LookRotationX(direction, hint);
  }
  /// x along `direction` and z towards `hint`, unlike the engine's.
  static Quaternion LookRotation(Vector3 direction, Vector3 hint) {
    return OrthoRotationXZ(direction, hint);
  }

  /// What drives an angular velocity so that a turns into b.
  static Vector3 RotationErrorFeedback(Quaternion a, Quaternion b, Vector3 velocity, float gain,
                                       float scale);

  /// Always throws.
  [[noreturn]] static void Unsupported(Quaternion, Quaternion) {
    MathAssertException::RaiseUnsupported();
  }
};

/// Where a line through two points cuts a circle around the origin.
struct LineCircleIntersection {
  float discriminant = 0;  ///< negative when the line passes by; the points then stay as they were
  float x1 = 0, y1 = 0;
  float x2 = 0, y2 = 0;

  void Compute(float radius, float ax, float ay, float bx, float by);
  void Solve(float radius, float ax, float ay, float bx, float by) {
    Compute(radius, ax, ay, bx, by);
  }

  static LineCircleIntersection Shared;  ///< to compute into and read at once
};
using CircleLineIntersection = LineCircleIntersection;

}  // namespace halvorn
