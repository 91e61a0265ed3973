#include "halvorn/animation/walkers/BipedWalker.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/Describe.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

RECORD(BipedWalker, positionController, heightController, turnController, standHeight, crouchFactor,
       swingTiltAngle, centerHeight, swingLeanGain, leanGain, groundAlign, turnTowardFeetGain,
       jumpLead, fallReach)

constexpr float kGravity = 9.81f;
constexpr float kInAir = 0.3f;  // share of its strength to turn; with none it lands on its side
constexpr auto Flatten = &SpatialMath::Flatten;

// ---- Which leg is next -------------------------------------------------------------------------

void LegLinkWiring::ClearLinks(const Legs& legs) {
  for (SteppingLeg* leg : legs) {
    leg->stanceLinks.clear();
    leg->swingLinks.clear();
  }
}

void LegLinkWiring::WireFew(const Legs& legs, float selfGain, float otherGain) {
  ClearLinks(legs);
  for (SteppingLeg* leg : legs) {
    for (SteppingLeg* other : legs) {
      leg->stanceLinks.push_back({other, 0, other == leg ? selfGain : otherGain, "urge by stance"});
      if (other != leg) leg->swingLinks.push_back({other, -2, 0.1f, "urge by swing"});
    }
  }
}

void LegLinkWiring::WireMany(const Legs& legs, float strength) {
  ClearLinks(legs);
  const float count = static_cast<float>(legs.size());
  for (std::size_t i = 0; i < legs.size(); ++i) {
    legs[i]->stanceLinks.push_back({legs[i], 0, 2, "urge by stance"});
    for (std::size_t other = 0; other < legs.size(); ++other) {
      if (other == i) continue;
      const bool together = (i < legs.size() / 2) == (other < legs.size() / 2);
      const float gain = (together ? -strength : 20) / count;
      legs[i]->stanceLinks.push_back({legs[other], 0, 8 / count, "urge by stance"});
      legs[i]->swingLinks.push_back({legs[other], -gain, gain, "urge by swing"});
    }
  }
}

// ---- The body ----------------------------------------------------------------------------------

void BipedWalker::PlaceHips() {
  const Quaternion heading = Quaternion::LookRotation(Flatten(targetRotation * Vector3::Forward));
  for (SteppingLeg* leg : legs) {
    leg->frameRotation = heading;
    leg->hipPosition = leg->transform->Position();
    leg->restFoot = position + heading * (leg->hipOffset + leg->footOffset * leg->scale);
  }
}

void BipedWalker::Reset() {
  desiredVelocity_ = velocity;
  groundVelocity_ = catching_ = {};
  imbalance = 0;
  PlaceHips();
  for (SteppingLeg* leg : legs) leg->Reset(leg->restFoot);
}

void BipedWalker::Step(float dt) {
  for (SteppingLeg* leg : legs)
    if (leg->history) leg->history->Advance();
  BodyUpdate(dt);
  UpdateLegs();
  GaitUpdate(dt);
}

BipedWalker::Stance BipedWalker::Stand() const {
  Stance stance;
  const float count = static_cast<float>(legs.size());
  const Vector3 center = Vector3::Up * centerHeight;
  for (const SteppingLeg* leg : legs) {
    stance.length += leg->legLength / count;
    stance.ground += (leg->planted ? leg->footPosition : leg->stepTarget).y / count;
    if (leg->planted) {
      ++stance.feet;
      stance.spread = std::max(stance.spread, leg->stepNeed);
    } else {
      const Vector3 axis = Vector3::Cross(leg->hipOffset, Vector3::Up);
      const Quaternion tilt = VectorOps::AngleAxisRadians(swingTiltAngle, axis);
      stance.tilt *= tilt;
      stance.lean += rotation * Flatten(center - tilt * center) * swingLeanGain;
    }
  }
  return stance;
}

/// Of the plane through its feet.
Vector3 BipedWalker::GroundNormal() const {
  if (groundAlign == 0) return Vector3::Up;
  Vector3 middle, normal;
  for (const SteppingLeg* leg : legs) middle += leg->stepTarget / static_cast<float>(legs.size());
  for (const SteppingLeg* leg : legs)
    normal += Vector3::ProjectOnPlane(Vector3::Up, leg->stepTarget - middle).Normalized();
  return Vector3::Lerp(Vector3::Up, normal.Normalized(), groundAlign);
}

/// Degrees by which the line between its first two feet has turned under it.
float BipedWalker::TurnTowardFeet() const {
  if (turnTowardFeetGain == 0 || legs.size() < 2) return 0;
  const SteppingLeg &a = *legs[0], &b = *legs[1];
  const Vector3 line = Flatten(a.footPosition - b.footPosition), rest = a.restFoot - b.restFoot;
  return turnTowardFeetGain * SpatialMath::SignedAngleAroundAxis(Flatten(rest), line, Vector3::Up);
}

void BipedWalker::BodyUpdate(float dt) {
  const Stance stance = Stand();
  const float feet = stance.feet;

  // Along. What it wants changes no faster than its legs can push, so whatever else lies between
  // that and what it does came from outside.
  const CascadedGainController& move = positionController;
  const Vector3 way = Flatten(targetPosition - position) * move.positionGain;
  const Vector3 wish = VectorOps::ClampLength(way, move.speedLimit) + stance.lean;
  desiredVelocity_ = feet > 0
                         ? Vector3::MoveTowards(desiredVelocity_, wish, move.accelerationLimit * dt)
                         : Flatten(velocity);
  const Vector3 error = Flatten(desiredVelocity_ + groundVelocity_ - velocity);
  force = VectorOps::ClampLength(error * move.speedGain, move.accelerationLimit * feet);

  // Round.
  const Vector3 lean = Vector3::Up + force * (leanGain / kGravity);
  const Quaternion wanted = Quaternion::FromToRotation(Vector3::Up, lean) *
                            Quaternion::FromToRotation(Vector3::Up, GroundNormal()) *
                            Quaternion::AngleAxis(TurnTowardFeet(), Vector3::Up) * targetRotation *
                            stance.tilt;
  CascadedGainController turn = turnController;
  turn.speedLimit *= effort;
  torque = turn.AngularAcceleration(wanted, rotation, angularVelocity,
                                    std::max(feet / static_cast<float>(legs.size()), kInAir));

  // Up.
  const CascadedGainController& rise = heightController;
  const float height = stance.ground + standHeight * Mathf::Lerp(1, crouchFactor, stance.spread);
  const float bounce = feet == 1 ? jumpLead * velocity.y - kGravity / 2 * jumpLead * jumpLead : 0;
  const float climb = Mathf::Clamp((height - position.y - bounce) * rise.positionGain,
                                   -rise.speedLimit, rise.speedLimit * effort);
  force.y = Mathf::Clamp((climb + groundVelocity_.y - velocity.y) * rise.speedGain + kGravity, 0.f,
                         rise.accelerationLimit * feet);

  // A body that goes on like this comes to rest above a foot that stands so far away. Whoever only
  // presses against a wall isn't moving, and needs no catching.
  const float speed = Flatten(velocity - groundVelocity_).Magnitude();
  catching_ = -VectorOps::ClampLength(error, speed) * std::sqrt(standHeight / kGravity);
  const float lying = Vector3::Angle(rotation * Vector3::Up, Vector3::Up) / 70;
  imbalance = feet > 0 ? std::max(catching_.Magnitude() / (fallReach * stance.length), lying) : 0;
}

// ---- The legs ----------------------------------------------------------------------------------

void BipedWalker::UpdateLegs() {
  const Vector3 moving = Flatten(velocity - groundVelocity_);
  // It has to be back before the body has gone on by a stride.
  const SteppingLeg& first = *legs.front();
  const float stride = 1.4f * first.StrideRadius();
  const float speed = std::max({moving.Magnitude(), first.minFootSpeed, 0.01f});
  swing_ = Mathf::Clamp(stride / speed, first.swingDuration / 3, first.swingDuration);
  PlaceHips();
  for (SteppingLeg* leg : legs) {
    leg->SupportUpdate(moving, catching_, swing_);
    leg->stepUrge = -1;
  }
}

void BipedWalker::GaitUpdate(float dt) {
  for (SteppingLeg* leg : legs) {
    const float time = leg->plantedTime * 0.3f / swing_;  // 1 after some three steps of any length
    leg->AddUrge(std::min(1.f, time) - 1, MotionChannels::kPlantedTimeUrge);
    if (leg->planted && time < 0.5f)
      leg->AddUrge((2 * time - 1) * 5, MotionChannels::kFreshPlantUrge);
    const float strength = leg->planted ? leg->stepNeed : leg->swingProgress;
    for (const SteppingLeg::Link& link : leg->planted ? leg->stanceLinks : leg->swingLinks)
      link.target->AddUrge(strength * link.gain + link.offset, link.label);
  }
  SteppingLeg* next = nullptr;
  for (SteppingLeg* leg : legs)
    if (leg->planted && leg->stepUrge > (next ? next->stepUrge : 0)) next = leg;
  if (next) next->Lift();

  Vector3 carried;
  float standing = 0;
  for (SteppingLeg* leg : legs) {
    leg->overstretched = leg->Stretch() > 1;
    if (leg->planted && leg->overstretched) leg->Lift();  // rather than slide
    const bool stands = leg->planted;
    leg->StepUpdate(swing_, dt);
    if (!stands) continue;
    carried += leg->footVelocity;
    ++standing;
  }
  if (standing > 0) groundVelocity_ = carried / standing;
}

}  // namespace halvorn
