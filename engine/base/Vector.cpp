/*
 * Turns one Vector3 towards another by applying a share of the rotation between them to the first,
 * then scales the result to a length blended separately.
 */
#include "engine/base/Quaternion.h"

namespace engine {

Vector3 Vector3::SlerpUnclamped(Vector3 a, Vector3 b, float t) {
  const float lengthA = a.Magnitude(), lengthB = b.Magnitude();
  // So short a vector has no reliable direction, and lengthA divides below.
  if (lengthA < 1e-5f || lengthB < 1e-5f) return LerpUnclamped(a, b, t);
  const Quaternion turn = Quaternion::FromToRotation(a, b);
  return Quaternion::SlerpUnclamped(Quaternion::Identity, turn, t) * a *
         (Mathf::LerpUnclamped(lengthA, lengthB, t) / lengthA);
}

Vector3 Vector3::RotateTowards(Vector3 current, Vector3 target, float maxRadians, float maxLength) {
  const float length = current.Magnitude(), targetLength = target.Magnitude();
  if (length < 1e-5f || targetLength < 1e-5f) return MoveTowards(current, target, maxLength);
  const float angle = std::atan2(Cross(current, target).Magnitude(), Dot(current, target));
  // With maxRadians 0.5 and an angle of 2 it makes a quarter of the turn; an angle within the
  // limit is turned fully.
  const Quaternion turn =
      Quaternion::SlerpUnclamped(Quaternion::Identity, Quaternion::FromToRotation(current, target),
                                 angle > maxRadians ? maxRadians / angle : 1);
  return turn * current * (Mathf::MoveTowards(length, targetLength, maxLength) / length);
}

}  // namespace engine
