/*
 * Casts into the physics scene and puts the hits to use: a marker laid on a surface, a blow to the
 * body that was hit, a thing hovering over the ground. SurfaceProbe casts in the kit's pass and
 * keeps its last hit; ProbeImpulse casts nothing and works from that hit when Push is called.
 * GroundFollower does its own cast in each frame, and ScaleProbe only measures and draws its
 * width.
 */
#include "halvorn/animation/kit/SurfaceProbe.h"

#include "engine/base/Time.h"
#include "engine/graphics/Gizmos.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

DESCRIBE(SurfaceProbe, FIELDS(marker, layerMask, maxDistance), MUST_HAVE(marker))
DESCRIBE(ProbeImpulse, FIELDS(probe, strength), CALLS(Push))
DESCRIBE(ScaleProbe, FIELDS(scaleX))
DESCRIBE(GroundFollower, FIELDS(hoverTarget, radius, followSpeed, layerMask),
         MUST_HAVE(hoverTarget))

void SurfaceProbe::KitUpdate(float) {
  const Matrix4x4 seen = SmoothMotion::BackOf(*transform);
  const Vector3 from = seen.MultiplyPoint3x4(transform->Position());
  const Vector3 way = seen.MultiplyVector(transform->Right());
  const RaycastHit hit = Physics::Raycast(from, way, maxDistance, layerMask);
  found = bool(hit);
  if (!found) return;
  // Hit and origin are stored together and outlast a miss, so found alone tells whether they
  // belong to the latest cast.
  bestHit = hit;
  probeOrigin = from;
  if (!marker) return;
  marker->SetRotation(Quaternion::FromToRotation(Vector3::Up, hit.normal));
  SmoothMotion::PutWhereSeen(*marker, hit.point);
}

void SurfaceProbe::OnDrawGizmos() {
  Gizmos::DrawLine(transform->Position(),
                   found ? bestHit.point : transform->Position() + transform->Right());
}

void ProbeImpulse::Awake() {
  if (!probe) probe = GetComponent<SurfaceProbe>();
}

void ProbeImpulse::Push() {
  // A surface without a body has nothing to push.
  if (!probe || !probe->bestHit.rigidbody) return;
  const RaycastHit& hit = probe->bestHit;
  // Both ends come from the same cast, so this is the ray's direction even if the probe has turned
  // since.
  const Vector3 way = (hit.point - probe->probeOrigin).Normalized();
  hit.rigidbody->AddForceAtPosition(way * strength, hit.point, ForceMode::Impulse);
}

void ScaleProbe::Update() { scaleX = transform->LossyScale().x; }

void ScaleProbe::OnDrawGizmos() {
  const Vector3 half = transform->Right() * (scaleX / 2);
  Gizmos::color = Color(1, 0.8f, 0.3f);
  Gizmos::DrawLine(transform->Position() - half, transform->Position() + half);
}

void GroundFollower::Update() {
  constexpr float kAbove = 10, kReach = 100;  // metres
  if (!hoverTarget) return;
  const Vector3 own = transform->Position();
  // Starting 10 m up finds ground that has risen above the thing itself; the reach counts from
  // there, so it ends about 90 m below.
  const RaycastHit hit =
      Physics::SphereCast(own + Vector3::Up * kAbove, radius, Vector3::Down, kReach, layerMask);
  if (!hit) return;  // it waits over an abyss
  // The centre of a ball lying on level ground: a hit at 2 m with a radius of 0.5 gives 2.5.
  const Vector3 place = VectorOps::WithY(own, hit.point.y + radius);
  // Goes a share of what is left: a speed of 5 in a frame of 0.02 s covers a tenth of it.
  hoverTarget->SetPosition(
      Vector3::Lerp(hoverTarget->Position(), place, Time::deltaTime * followSpeed));
}

void GroundFollower::OnDrawGizmos() {
  Gizmos::color = {0.7f, 0.5f, 0.5f};
  Gizmos::DrawWireSphere(transform->Position(), radius);
  if (hoverTarget) Gizmos::DrawWireSphere(hoverTarget->Position(), radius);
}

}  // namespace halvorn
