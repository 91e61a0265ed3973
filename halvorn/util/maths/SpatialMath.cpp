/*
 * Answers questions of distance, sight and angle between points, and turns a rotation towards a
 * direction. The signed angles build on one another: SignedAngleOnPlane flattens its input for
 * SignedAngleTo, and AlignRotation gets yaw and pitch from SignedAngleAroundAxis. Nothing is kept
 * between calls.
 */
#include "halvorn/util/maths/SpatialMath.h"

#include "engine/base/Random.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Transform.h"

namespace halvorn {

Vector3 SpatialMath::RandomDirection() { return (Random::rotation() * Vector3::Up).Normalized(); }

bool SpatialMath::WithinDistance(Vector3 a, Vector3 b, float maxDistance, float& distance) {
  distance = Vector3::Distance(a, b);
  // A distance equal to the limit counts as within.
  return !(maxDistance < distance);
}

float SpatialMath::DistanceToRay(const Ray& ray, Vector3 point) {
  // The cross product is as long as the distance times the length of the direction, so the
  // direction must have length 1.
  return Vector3::Cross(ray.direction, point - ray.origin).Magnitude();
}

bool SpatialMath::IsOnScreen(Ref<Camera> camera, Ref<Renderer> renderer, Vector3 worldPoint,
                             Vector3& screenPoint) {
  // Set before the checks, so a caller reads zero when there is no camera or no visible renderer.
  screenPoint = Vector3::Zero;
  if (!camera || !renderer || !renderer->isVisible()) return false;
  screenPoint = camera->WorldToScreenPoint(worldPoint);
  return screenPoint.z >= 0;
}

bool SpatialMath::HasLineOfSight(Vector3 origin, Ref<Transform> target, Vector3 targetOffset,
                                 LayerMask layerMask) {
  const RaycastHit hit = Physics::Linecast(origin, target->Position() + targetOffset, layerMask);
  // Comparing roots lets a hit on any child of the target count as seeing it.
  return !hit || hit.collider->transform->Root() == target;
}

float SpatialMath::SignedAngleTo(Vector3 from, Vector3 forward, Vector3 to) {
  return Vector3::SignedAngle(forward, (to - from).Normalized(), Vector3::Up);
}

float SpatialMath::SignedAngleOnPlane(Vector3 from, Vector3 forward, Vector3 to) {
  return SignedAngleTo(Flatten(from), Flatten(forward), Flatten(to));
}

float SpatialMath::SignedAngleAroundAxis(Vector3 a, Vector3 b, Vector3 axis) {
  return Vector3::SignedAngle(Vector3::ProjectOnPlane(a, axis), Vector3::ProjectOnPlane(b, axis),
                              axis);
}

Quaternion SpatialMath::AlignRotation(Quaternion current, Quaternion reference, Vector3 direction,
                                      float weight, Vector3 aimAxis, Vector3 upAxis,
                                      Quaternion offset) {
  // From here to `turn` all is in the axes of `reference`. Yaw is measured around the up axis,
  // pitch from the plane across that axis up to the direction.
  const Vector3 local = Quaternion::Inverse(reference) * direction.Normalized();
  const float yaw = SignedAngleAroundAxis(aimAxis, local, upAxis);
  const float pitch = SignedAngleAroundAxis(Vector3::ProjectOnPlane(local, upAxis), local,
                                            Vector3::Cross(upAxis, local));
  // The right factor acts first: pitch while still facing along the aim axis, then yaw.
  const Quaternion turn = Quaternion::AngleAxis(yaw, upAxis) *
                          Quaternion::AngleAxis(pitch, Vector3::Cross(upAxis, aimAxis));

  const Quaternion target = reference * Quaternion::LookRotation(turn * aimAxis, upAxis);
  const Quaternion rest = reference * Quaternion::LookRotation(aimAxis, upAxis);
  // The turn in world space from rest to target. It stands left of `current`, and at weight 0 it
  // is the identity, which leaves `current * offset`.
  const Quaternion delta = target * Quaternion::Inverse(rest);
  return Quaternion::Lerp(Quaternion::Identity, delta, weight) * current * offset;
}

}  // namespace halvorn
