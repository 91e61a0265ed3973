/*
 * Carries out the vector and quaternion operations that need more than one expression, and the
 * errors they throw. Exponential and logarithm together make powers of rotations, and the
 * functions that build a rotation from two axes share one step that sets them at right angles.
 * Most work on their arguments alone; the line and circle solver keeps its results in its own
 * fields.
 */
#include "halvorn/util/motion/VectorOps.h"

#include "engine/base/Text.h"
#include "halvorn/util/maths/ComponentMath.h"

namespace halvorn {

void MathAssertException::Raise(std::string_view message) {
  throw MathAssertException(std::string(message));
}
void MathAssertException::RaiseWith(std::string_view detail) {
  Raise(Text("Impossible in mathematics: ", detail));
}
void MathAssertException::RaiseUnsupported() { Raise("This operation is not supported"); }

Vector3 VectorOps::PowXYZ(Vector3 v, float x, float y, float z) {
  return ComponentMath::Pow(v, Vector3(x, y, z));
}

Vector3 VectorOps::ClampLengthRange(Vector3 v, float min, float max, float shortest) {
  const float length = Length(v);
  // The upper limit is tested first and wins for a longer vector. Between 2 and 5, a length of 8
  // becomes 5 and one of 1 becomes 2.
  if (max < length) return WithLength(v, max);
  if (min > length && length > shortest) return WithLength(v, min);
  return v;
}

Vector3 VectorOps::PerpendicularUnit(Vector3 v, Vector3 n) {
  const Vector3 across = ProjectOnPlaneUnit(v, n);
  // The limit is for the squared length, so about 0.003 in length. Written as a negation it also
  // catches a result that is not a number.
  if (!(across.SqrMagnitude() > 0.00001f))
    MathAssertException::Raise("A vector has no perpendicular part to one parallel to it");
  return Normalize(across);
}

Quaternion VectorOps::QuaternionExp(Quaternion q) {
  const float angle = Length(Copy(q));
  const float scale = std::exp(q.w);
  // Below the limit the vector part becomes zero, which avoids 0 / 0.
  const float k = angle >= 0.00001f ? std::sin(angle) * scale / angle : 0;
  return {q.x * k, q.y * k, q.z * k, std::cos(angle) * scale};
}

Quaternion VectorOps::QuaternionLog(Quaternion q) {
  const float sine = Length(Copy(q));
  // This is half the angle of the rotation. For 90 degrees it is 0.785; QuaternionPow with 0.5
  // halves that, and QuaternionExp gives 45 degrees.
  const float k = sine > 0.00001f ? std::atan2(sine, q.w) / sine : 0;
  return {q.x * k, q.y * k, q.z * k, 0.5f * std::log(QuaternionSqrNorm(q))};
}

Quaternion VectorOps::QuaternionFromAxisAndW(Vector3 axis, float w) {
  if (w > 1 || w < -1)
    MathAssertException::Raise(Text("No rotation about (", axis.x, ", ", axis.y, ", ", axis.z,
                                    ") has a w of ", w, "; it lies within -1 and 1"));
  // Fills the length up to 1: a w of 0.6 leaves 0.8 for the axis, however long that was.
  const Vector3 v = WithLength(axis, std::sqrt(1 - w * w));
  return {v.x, v.y, v.z, w};
}

Quaternion VectorOps::RotationFromAxes(Vector3, Vector3 y, Vector3 z) {
  if (Length(z) < 0.0001f || Length(y) < 0.0001f) return Quaternion::Identity;
  return Quaternion::LookRotation(z, y);
}

/// Gives both a length of 1 and turns the second until it stands across. Returns second x first.
static Vector3 Straighten(Vector3& first, Vector3& second) {
  first = first.Normalized();
  // Parallel axes give zero here and so a zero second axis, for which RotationFromAxes returns the
  // identity.
  const Vector3 third = Vector3::Cross(second, first).Normalized();
  second = Vector3::Cross(first, third).Normalized();
  return third;
}

Quaternion VectorOps::OrthoRotationZY(Vector3& z, Vector3& y) {
  const Vector3 x = Straighten(z, y);
  return RotationFromAxes(x, y, z);
}
Quaternion VectorOps::OrthoRotationXY(Vector3& x, Vector3& y) {
  // y x x points against z, so this order alone needs the minus.
  const Vector3 z = -Straighten(x, y);
  return RotationFromAxes(x, y, z);
}
Quaternion VectorOps::OrthoRotationXZ(Vector3& x, Vector3& z) {
  const Vector3 y = Straighten(x, z);
  return RotationFromAxes(x, y, z);
}
Quaternion VectorOps::OrthoRotationYX(Vector3& y, Vector3& x) {
  const Vector3 z = Straighten(y, x);
  return RotationFromAxes(x, y, z);
}

Vector3 VectorOps::RotationErrorFeedback(Quaternion a, Quaternion b, Vector3 velocity, float gain,
                                         float scale) {
  const Quaternion turn = QuaternionMultiplyConjugate(b, a);
  // The negative gain takes the short way when w is negative. The result is zero once the velocity
  // equals the vector part times the gain.
  return (Copy(turn) * (turn.w < 0 ? -gain : gain) - velocity) * scale;
}

LineCircleIntersection LineCircleIntersection::Shared;

// The two points must differ, because their squared distance divides. For radius 5 and the line
// from (0, 3) to (1, 3) the discriminant is 16, and the cuts are (4, 3) and (-4, 3).
void LineCircleIntersection::Compute(float radius, float ax, float ay, float bx, float by) {
  const float dx = bx - ax, dy = by - ay;
  const float square = dx * dx + dy * dy;
  const float cross = ax * by - bx * ay;
  discriminant = radius * radius * square - cross * cross;
  if (discriminant < 0) return;

  const float root = std::sqrt(discriminant);
  // A dy of 0 counts as positive, or a level line would lose its way along x.
  const float alongX = (dy < 0 ? -dx : dx) * root, alongY = std::fabs(dy) * root;
  x1 = (cross * dy + alongX) / square;
  x2 = (cross * dy - alongX) / square;
  y1 = (-cross * dx + alongY) / square;
  y2 = (-cross * dx - alongY) / square;
}

}  // namespace halvorn
