#include "halvorn/animation/walkers/BipedWalker.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Physics.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

constexpr float kGravity = 9.81f;
constexpr float kInAir = 0.3f;  // share of its strength to turn; with none it lands on its side
constexpr auto Flatten = &SpatialMath::Flatten;

Vector3 GroundProbe::Probe(Vector3 position, Vector3 up) {
  const RaycastHit hit = Physics::Raycast(position, -up, maxDistance, layerMask);
  hasHit = bool(hit);
  ground = hit.transform;
  return groundPoint = hit ? hit.point : position - up * maxDistance;
}

// ---- A foot ------------------------------------------------------------------------------------

void SteppingLeg::SupportUpdate(GroundProbe& probe, Vector3 moving, Vector3 catching, float swing) {
  const Vector3 ahead = moving.Normalized();
  const Vector3 lag = planted ? Flatten(restFoot - footPosition) : liftOffset_;
  const float remaining = planted ? swing : swing * (1 - swingProgress);
  // It lands as far ahead of its rest as it was behind when it was lifted.
  const Vector3 offset = ahead * std::max(0.f, Vector3::Dot(lag, ahead)) + catching;
  stepTarget = restFoot + moving * remaining + VectorOps::ClampLength(offset, StrideRadius());
  if (!planted) {
    stepTarget = probe.Probe(VectorOps::WithY(stepTarget, hipPosition.y), Vector3::Up);
    target_ = probe;
  }
  const float away = std::min(Flatten(footPosition - restFoot).Magnitude(),
                              Flatten(footPosition - stepTarget).Magnitude());
  stepNeed = std::min(away / StrideRadius(), 10.f);
}

void SteppingLeg::Lift() {
  planted = false;
  swingProgress = 0;
  liftPosition_ = footPosition;
  liftOffset_ = Flatten(restFoot - footPosition);
}

void SteppingLeg::Plant(const GroundProbe& found) {
  planted = true;
  plantedTime = 0;
  ground_ = found.ground;
  if (ground_) placeOnGround_ = ground_->InverseTransformPoint(footPosition);
}

void SteppingLeg::StandAt(Vector3 place, GroundProbe& probe) {
  constexpr float kAbove = 0.5f;  // metres; whoever lies there has his hips on the ground
  planted = false;
  swingProgress = 1;
  footVelocity = {};
  footPosition = probe.Probe(VectorOps::WithY(place, hipPosition.y + kAbove), Vector3::Up);
  stepTarget = liftPosition_ = footPosition;
  if (probe.hasHit && Stretch() < 1) Plant(probe);
}

void SteppingLeg::StepUpdate(float swing, float dt) {
  const Vector3 before = footPosition;
  if (planted) {
    plantedTime += dt;
    if (ground_) footPosition = ground_->TransformPoint(placeOnGround_);
  } else {
    swingProgress = std::min(1.f, swingProgress + dt / swing);
    Swing();
  }
  footVelocity = (footPosition - before) / dt;
}

/// A path by time, not by speed: it ends on the ground, whenever that is.
void SteppingLeg::Swing() {
  const bool reaches = Vector3::Distance(stepTarget, hipPosition) <= legLength;
  if (swingProgress == 1 && target_.hasHit && reaches) {
    footPosition = stepTarget;
    return Plant(target_);
  }
  const Vector3 step = stepTarget - liftPosition_;
  const float across = Mathf::SmoothStep(0, 1, swingProgress / 0.85f);  // and then straight down
  // Up before it comes to the edge of a stair, down only beyond it.
  const float climb = Mathf::SmoothStep(0, 1, swingProgress * 2 - (step.y > 0 ? 0 : 1));
  const float size = Mathf::Clamp(Flatten(step).Magnitude() / StrideRadius(), 0.3f, 1.f);
  const float arc = std::sin(Mathf::kPi * std::pow(swingProgress, 0.8f)) * liftHeight * size;
  footPosition = liftPosition_ + Flatten(step) * across + Vector3::Up * (step.y * climb + arc);
  footPosition = VectorOps::ClampDistanceMax(footPosition, hipPosition, legLength);
}

// ---- The body ----------------------------------------------------------------------------------

void BipedWalker::WireFew(float selfGain, float otherGain) {
  const int count = static_cast<int>(legs.size());
  for (int i = 0; i < count; ++i) {
    legs[i].stanceLinks.clear();
    legs[i].swingLinks.clear();
    for (int other = 0; other < count; ++other) {
      legs[i].stanceLinks.push_back({other, 0, other == i ? selfGain : otherGain});
      if (other != i) legs[i].swingLinks.push_back({other, -2, 0.1f});
    }
  }
}

void BipedWalker::WireMany(float strength) {
  const int count = static_cast<int>(legs.size());
  for (int i = 0; i < count; ++i) {
    legs[i].stanceLinks = {{i, 0, 2}};
    legs[i].swingLinks.clear();
    for (int other = 0; other < count; ++other) {
      if (other == i) continue;
      const bool together = (i < count / 2) == (other < count / 2);
      const float gain = (together ? -strength : 20) / static_cast<float>(count);
      legs[i].stanceLinks.push_back({other, 0, 8.f / static_cast<float>(count)});
      legs[i].swingLinks.push_back({other, -gain, gain});
    }
  }
}

void BipedWalker::Reset() {
  desiredVelocity_ = velocity;
  groundVelocity_ = catching_ = {};
  imbalance = 0;
  for (SteppingLeg& leg : legs) {
    leg.hipPosition = leg.transform->Position();
    leg.restFoot = position + targetRotation * leg.hipOffset;
    leg.StandAt(leg.restFoot, groundProbe);
  }
}

void BipedWalker::Step(float dt) {
  BodyUpdate(dt);
  UpdateLegs();
  GaitUpdate(dt);
}

/// Of the plane through its feet.
Vector3 BipedWalker::GroundNormal() const {
  Vector3 middle, normal;
  for (const SteppingLeg& leg : legs) middle += leg.stepTarget / static_cast<float>(legs.size());
  for (const SteppingLeg& leg : legs)
    normal += Vector3::ProjectOnPlane(Vector3::Up, leg.stepTarget - middle).Normalized();
  return Vector3::Lerp(Vector3::Up, normal.Normalized(), groundAlign);
}

void BipedWalker::BodyUpdate(float dt) {
  const float count = static_cast<float>(legs.size());
  float feet = 0, ground = 0, length = 0, spread = 0;
  Quaternion tilt = Quaternion::Identity;
  for (const SteppingLeg& leg : legs) {
    length += leg.legLength / count;
    ground += (leg.planted ? leg.footPosition : leg.stepTarget).y / count;
    if (leg.planted) {
      ++feet;
      spread = std::max(spread, leg.stepNeed);
    } else {
      const Vector3 axis = Vector3::Cross(leg.hipOffset, Vector3::Up);
      tilt *= VectorOps::AngleAxisRadians(swingTiltAngle, axis);
    }
  }

  // Along. What it wants changes no faster than its legs can push, so whatever else lies between
  // that and what it does came from outside.
  const CascadedGainController& move = positionController;
  const Vector3 way = Flatten(targetPosition - position) * move.positionGain;
  desiredVelocity_ = feet > 0 ? Vector3::MoveTowards(desiredVelocity_,
                                                     VectorOps::ClampLength(way, move.speedLimit),
                                                     move.accelerationLimit * dt)
                              : Flatten(velocity);
  const Vector3 error = Flatten(desiredVelocity_ + groundVelocity_ - velocity);
  force = VectorOps::ClampLength(error * move.speedGain, move.accelerationLimit * feet);

  // Round.
  const CascadedGainController& turn = turnController;
  const Vector3 lean = Vector3::Up + force * (leanGain / kGravity);
  const Quaternion wanted = Quaternion::FromToRotation(Vector3::Up, lean) *
                            Quaternion::FromToRotation(Vector3::Up, GroundNormal()) *
                            targetRotation * tilt;
  Quaternion rest = wanted * Quaternion::Inverse(rotation);
  if (rest.w < 0) rest = rest * -1;
  const Vector3 spin = VectorOps::ClampLength(
      Vector3(rest.x, rest.y, rest.z) * 2 * turn.positionGain, turn.speedLimit * effort);
  torque = VectorOps::ClampLength((spin - angularVelocity) * turn.speedGain,
                                  turn.accelerationLimit * std::max(feet / count, kInAir));

  // Up.
  const CascadedGainController& rise = heightController;
  const float height = ground + standHeight * Mathf::Lerp(1, crouchFactor, spread);
  const float climb = Mathf::Clamp((height - position.y) * rise.positionGain, -rise.speedLimit,
                                   rise.speedLimit * effort);
  force.y = Mathf::Clamp((climb + groundVelocity_.y - velocity.y) * rise.speedGain + kGravity, 0.f,
                         rise.accelerationLimit * feet);

  // A body that goes on like this comes to rest above a foot that stands so far away. Whoever only
  // presses against a wall isn't moving, and needs no catching.
  const float speed = Flatten(velocity - groundVelocity_).Magnitude();
  catching_ = -VectorOps::ClampLength(error, speed) * std::sqrt(standHeight / kGravity);
  const float lying = Vector3::Angle(rotation * Vector3::Up, Vector3::Up) / 70;
  imbalance = feet > 0 ? std::max(catching_.Magnitude() / (fallReach * length), lying) : 0;
}

void BipedWalker::UpdateLegs() {
  const Vector3 moving = Flatten(velocity - groundVelocity_);
  const Quaternion heading = Quaternion::LookRotation(Flatten(targetRotation * Vector3::Forward));
  // It has to be back before the body has gone on by a stride.
  const SteppingLeg& first = legs.front();
  const float least = 1.4f * first.StrideRadius() / std::max(moving.Magnitude(), 0.01f);
  swing_ = Mathf::Clamp(least, first.swingDuration / 3, first.swingDuration);
  for (SteppingLeg& leg : legs) {
    leg.hipPosition = leg.transform->Position();
    leg.restFoot = position + heading * leg.hipOffset;
    leg.SupportUpdate(groundProbe, moving, catching_, swing_);
    leg.stepUrge = -1;
  }
}

void BipedWalker::GaitUpdate(float dt) {
  for (SteppingLeg& leg : legs) {
    const float time = leg.plantedTime * 0.3f / swing_;  // 1 after some three steps of any length
    leg.stepUrge += std::min(1.f, time) - 1;
    if (leg.planted && time < 0.5f) leg.stepUrge += (2 * time - 1) * 5;
    const float strength = leg.planted ? leg.stepNeed : leg.swingProgress;
    for (const SteppingLeg::Link& link : leg.planted ? leg.stanceLinks : leg.swingLinks)
      legs[link.leg].stepUrge += strength * link.gain + link.offset;
  }
  SteppingLeg* next = nullptr;
  for (SteppingLeg& leg : legs)
    if (leg.planted && leg.stepUrge > (next ? next->stepUrge : 0)) next = &leg;
  if (next) next->Lift();

  Vector3 carried;
  float standing = 0;
  for (SteppingLeg& leg : legs) {
    if (leg.planted && leg.Stretch() > 1) leg.Lift();  // rather than slide
    const bool stands = leg.planted;
    leg.StepUpdate(swing_, dt);
    if (!stands) continue;
    carried += leg.footVelocity;
    ++standing;
  }
  if (standing > 0) groundVelocity_ = carried / standing;
}

}  // namespace halvorn
