/*
 * Keeps a small ball outside or inside a sphere or a capsule by moving its centre. Collide takes
 * the shape into the world anew at each call, and the capsule functions reduce it to a sphere
 * around that point of the middle line which is nearest to the ball. So a plain sphere is a
 * capsule whose ends meet. The gizmo draws the same volume that Collide uses.
 */
#include "halvorn/animation/springs/SpringBoneCollider.h"

#include <algorithm>
#include <cmath>

#include "engine/graphics/Gizmos.h"
#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(SpringColliderDirection, X, Y, Z)
ENUM(SpringColliderBound, Outside, Inside)
DESCRIBE(SpringBoneCollider, FIELDS(center, radius, height, direction, bound))

static Vector3 NearestBetween(Vector3 start, Vector3 end, Vector3 position) {
  const Vector3 axis = end - start;
  const float length = Vector3::Dot(axis, axis);
  // The ends of a ball coincide, and there is no length to divide by.
  if (length <= 0) return start;
  return start + axis * Mathf::Clamp01(Vector3::Dot(position - start, axis) / length);
}

void SpringBoneCollider::PushOutOfSphere(Vector3& position, float pointRadius, Vector3 center,
                                         float radius) {
  const float least = radius + pointRadius, distance = Vector3::Distance(position, center);
  // Radii of 0.5 and 0.1 make 0.6, so a point 0.3 from the centre goes twice as far out. One right
  // at the centre has no way out to follow and stays.
  if (distance > 0 && distance < least)
    position = center + (position - center) * (least / distance);
}

void SpringBoneCollider::KeepInsideSphere(Vector3& position, float pointRadius, Vector3 center,
                                          float radius) {
  // A ball too big for the room has 0 left and goes to the centre.
  const float most = std::max(0.f, radius - pointRadius);
  const float distance = Vector3::Distance(position, center);
  if (distance > most) position = center + (position - center) * (most / distance);
}

void SpringBoneCollider::PushOutOfCapsule(Vector3& position, float pointRadius, Vector3 start,
                                          Vector3 end, float radius) {
  PushOutOfSphere(position, pointRadius, NearestBetween(start, end, position), radius);
}

void SpringBoneCollider::KeepInsideCapsule(Vector3& position, float pointRadius, Vector3 start,
                                           Vector3 end, float radius) {
  KeepInsideSphere(position, pointRadius, NearestBetween(start, end, position), radius);
}

SpringBoneCollider::Volume SpringBoneCollider::InWorld() const {
  // Height 2 and radius 0.5 put the ends 0.5 to either side of the centre.
  const float half = std::max(0.f, height / 2 - radius);
  // In the order of SpringColliderDirection, whose value is the index.
  const Vector3 axes[] = {Vector3::Right, Vector3::Up, Vector3::Forward};
  const Vector3 way = axes[static_cast<int>(direction)] * half;
  return {transform->TransformPoint(center - way), transform->TransformPoint(center + way),
          radius * std::fabs(transform->LossyScale().x)};
}

void SpringBoneCollider::Collide(Vector3& position, float pointRadius) const {
  const Volume volume = InWorld();
  const auto move = bound == SpringColliderBound::Outside ? &PushOutOfCapsule : &KeepInsideCapsule;
  move(position, pointRadius, volume.start, volume.end, volume.radius);
}

void SpringBoneCollider::OnFieldsChanged() {
  radius = std::max(0.f, radius);
  height = std::max(0.f, height);
}

void SpringBoneCollider::OnDrawGizmos() {
  const Volume volume = InWorld();
  Gizmos::color =
      bound == SpringColliderBound::Outside ? Color(1, 0.92156863f, 0.015686275f) : Color(1, 0, 1);
  Gizmos::DrawWireSphere(volume.start, volume.radius);
  if (volume.start != volume.end) Gizmos::DrawWireSphere(volume.end, volume.radius);
}

}  // namespace halvorn
