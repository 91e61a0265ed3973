// The motor's answers to pushes from outside, and the pushes that it gives.
#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {
namespace {

bool IsFinite(Vector3 vector) {
  return std::isfinite(vector.x) && std::isfinite(vector.y) && std::isfinite(vector.z);
}

}  // namespace

/// In slow motion all that moves the body is the greater, since its steps are the shorter. Who
/// jumps then must not be thrown to the roof when time goes on as ever.
void FirstPersonMotor::FollowTimeScale() {
  if (Time::timeScale == 0 || Time::timeScale == timeScale_) return;
  const float ratio = timeScale_ / Time::timeScale;
  timeScale_ = Time::timeScale;
  throttle_ *= ratio;
  externalForce_ *= ratio;
  softForces_.ForEach([=](Vector3& force) { force *= ratio; });
  for (float* speed : {&jumpHoldForce_, &fallSpeed_, &lastFallSpeed_, &lowestFallSpeed_})
    *speed *= ratio;
}

void FirstPersonMotor::Kick(Vector3 push) {
  FollowTimeScale();
  OnSet_MotorThrottle(throttle_ + push / Time::timeScale);
  kick_ = std::max(0.f, push.y);
  kickTime_ = Time::unscaledTime;
}

void FirstPersonMotor::AddForceImmediate(Vector3 force) {
  if (IsProfileActive(PlayerState::kLocked)) return;  // else he flies off once he is free
  FollowTimeScale();
  externalForce_ += force;
}

void FirstPersonMotor::AddForce(Vector3 force) {
  if (Time::timeScale < 1)
    AddSoftForce(force, 1);
  else
    AddForceImmediate(force);
}

void FirstPersonMotor::AddSoftForce(Vector3 force, float steps) {
  // Nothing moves, and nothing can be pushed.
  if (Time::timeScale == 0 || IsProfileActive(PlayerState::kLocked)) return;
  FollowTimeScale();
  // Divided by the time scale, a push goes as far in slow motion. Who pushes in each step has to
  // push the less there, as there are more of them on the same way.
  AddForceImmediate(softForces_.Spread(force / Time::timeScale, steps));
}

void FirstPersonMotor::Usher(Vector3 way) {
  constexpr float kSpeed = 5;                  // metres a second
  constexpr float kGain = 0.4f, kTied = 0.5f;  // shares of what is lacking, and of his own steps
  const float lacking = (kSpeed - Vector3::Dot(Velocity(), way)) / 60;  // metres in 1/60 s
  if (lacking <= 0) return;
  AddForce(way * (lacking * kGain * Time::timeScale));
  // Whoever runs against something would stay there.
  throttle_ -= way * (std::min(0.f, Vector3::Dot(throttle_, way)) * kTied);
}

void FirstPersonMotor::StopPush(Vector3 way) {
  const auto stop = [&](Vector3& force) { force -= way * std::max(0.f, Vector3::Dot(force, way)); };
  stop(externalForce_);
  softForces_.ForEach(stop);
}

void FirstPersonMotor::AdvanceForces() {
  AddForceImmediate(softForces_.Next());
  if (!IsFinite(externalForce_)) {
    Log::Error("A push without end was dropped", this);
    externalForce_ = Vector3::Zero;
  }
  externalForce_ /= 1 + forceDamping * TimeScaleUtility::StepShare();
}

/// After a landing: on steep ground it turns into a slide, and off a wall it bounces.
void FirstPersonMotor::DeflectDownForce() {
  if (GroundAngle() > slideAngle) slideSpeed_ = Time::timeScale * 0.25f * fallImpact_;
  if (GroundAngle() <= 85) return;
  throttle_ += SpatialMath::Flatten(GroundNormal() * fallImpact_);
  grounded_ = false;
}

/// Something above stopped the way up: what is left of the push goes on along it.
void FirstPersonMotor::DeflectUpForce() {
  if (!headContact_) return;
  const Vector3 normal = headHit_.normal;
  const Vector3 along = Vector3::Cross(Vector3::Cross(normal, Vector3::Up), normal);
  const float push = externalForce_.y + throttle_.y;
  AddForce(along * (push * (1 - wallFriction) * Time::timeScale));
  throttle_.y = externalForce_.y = fallSpeed_ = 0;
}

/// Something stopped a push sideways: what is left of it goes on along the wall, or back.
void FirstPersonMotor::DeflectHorizontalForce() {
  const Vector3 position = transform->Position();
  predictedPosition_.y = previousPosition_.y = position.y;
  const Vector3 way = (predictedPosition_ - previousPosition_).Normalized();
  const float radius = Hub()->Radius.Get(), height = Hub()->Height.Get();
  const Vector3 bottom = previousPosition_ + Vector3::Up * radius;
  const Vector3 top = bottom + Vector3::Up * (height - 2 * radius);
  const RaycastHit wall = Physics::CapsuleCast(
      bottom, top, radius, way, Vector3::Distance(previousPosition_, predictedPosition_),
      kCollisionMask);
  if (!wall) return;

  Vector3 onward = Vector3::Cross(wall.normal, Vector3::Up).Normalized();
  const Vector3 side = Vector3::Cross(wall.point - position, previousPosition_ - position);
  if (side.y > 0) onward = -onward;
  float left = std::abs(Vector3::Dot(onward, way)) * (1 - wallFriction);
  if (wallBounce > 0) {
    onward = Vector3::Lerp(onward, Vector3::Reflect(way, wall.normal), wallBounce);
    left = Mathf::Lerp(left, 1, (1 - wallFriction) * wallBounce);
  }
  const float up = externalForce_.y;
  externalForce_ = onward * (SpatialMath::Flatten(externalForce_).Magnitude() * left);
  externalForce_.y = up;
  softForces_.ForEach([=](Vector3& force) { force = onward * (force.Magnitude() * left); });
}

/// Loose things that the body walks into are pushed along, and fall as ever; what it steps down
/// onto is not.
void FirstPersonMotor::OnControllerColliderHit(const ControllerColliderHit& hit) {
  Rigidbody* body = hit.rigidbody.Get();
  if (!body || body->IsKinematic() || hit.moveDirection.y < -0.3f) return;
  const Vector3 push = hit.moveDirection * (pushStrength / body->Mass());
  body->SetVelocity(push + Vector3::Up * std::min(0.f, body->Velocity().y));
}

}  // namespace halvorn
