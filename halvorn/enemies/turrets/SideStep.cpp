/*
 * A hit makes the body slide sideways to a free spot. OnHurt chooses the spot and sets way_, which
 * is both the step to take and the sign that one is under way. FixedUpdate carries it out, clears
 * way_ and starts the pause; switching off clears it too, so a step that was cut short is not
 * resumed.
 */
#include "halvorn/enemies/turrets/SideStep.h"

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(SideStep, FIELDS(distance, duration, pause))

void SideStep::Start() {
  body_ = GetComponent<Rigidbody>();
  if (const auto health = GetComponent<DamageableBody>())
    health->AddDamagedCallback(Bind<&SideStep::OnHurt>(this));
}

/// Across the line to whom it is after.
void SideStep::OnHurt(float) {
  const auto tracker = GetComponent<TargetTracker>();
  // The callback stays registered while this is switched off, so it has to ask.
  if (!isActiveAndEnabled() || !body_ || !tracker || !tracker->HasTarget()) return;
  if (way_ != Vector3::Zero || Time::time < nextAt_) return;
  const Vector3 ahead = SpatialMath::Flatten(tracker->TargetPoint() - transform->Position());
  const Vector3 aside = Vector3::Cross(Vector3::Up, ahead.Normalized()) * distance;
  side_ = Random::value() < 0.5f ? -1 : 1;
  // If neither side is free it stays, and as nextAt_ is untouched, the next hit may try again.
  for (const Vector3 way : {aside * side_, aside * -side_}) {
    if (!IsFree(way)) continue;
    from_ = transform->Position();
    way_ = way;
    begin_ = Time::time;
    return;
  }
}

/// Nothing stands there, and the ground goes on as it is under all its feet.
bool SideStep::IsFree(Vector3 way) const {
  // The ball's lowest point is 0.3 m above its position, so level ground doesn't count as an
  // obstacle.
  constexpr float kRadius = 1, kFeet = 0.9f, kLevel = 0.15f, kHigh = 1.3f;  // metres
  constexpr LayerMask kOthers = 1 << Layer::Solid | 1 << Layer::SolidDetail | 1 << Layer::Actor |
                                1 << Layer::Breakable | 1 << Layer::Player;
  const Vector3 middle = transform->Position() + Vector3::Up * kHigh;
  for (const RaycastHit& hit :
       Physics::SphereCastAll(middle, kRadius, way, way.Magnitude(), kOthers))
    if (hit.collider->transform->Root() != transform->Root()) return false;
  const Vector3 along = way.Normalized(), across(along.z, 0, -along.x);
  // Middle, front and both sides of the new place. A floor more than 0.15 m higher or lower at one
  // of them, or none within the ray, refuses the step.
  for (const Vector3 foot : {Vector3::Zero, along, across, -across}) {
    const RaycastHit floor =
        Physics::Raycast(middle + way + foot * kFeet, Vector3::Down, 2 * kHigh, kSolidLayers);
    if (!floor || std::abs(floor.point.y - transform->Position().y) > kLevel) return false;
  }
  return true;
}

void SideStep::FixedUpdate() {
  if (way_ == Vector3::Zero) return;
  const float part = Mathf::Clamp01((Time::time - begin_) / duration);
  // Reckoned from from_ each time, so errors don't add up. A quarter through the duration
  // SmoothStep gives 0.16, or 0.34 m of 2.2.
  body_->MovePosition(from_ + way_ * Mathf::SmoothStep(0, 1, part));
  if (part < 1) return;
  way_ = {};
  nextAt_ = Time::time + pause;
}

}  // namespace halvorn
