/*
 * Balances a body on its legs by force and torque and decides when which foot steps. A step first
 * works out the push from the feet as they stand, then places the hips and tells the legs how the
 * body moves, then lets urges between the legs choose a foot to lift. The velocity of the ground,
 * found last, serves the next step. Reset belongs before the first Step, since the body reads hips
 * and rest feet that are placed only after it. The wiring functions set who urges whom.
 */
#include "halvorn/animation/walkers/BipedWalker.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/Describe.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/motion/MotionDebugLog.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

RECORD(BipedWalker, positionController, heightController, turnController, standHeight, crouchFactor,
       swingTiltAngle, swingTiltRotationScale, centerHeight, swingLeanGain, leanGain, groundAlign,
       turnTowardFeetGain, scaleTurnByDistance, turnDistance, jumpLead, fallReach, selfStanceGain,
       otherStanceGain, linkStrength, pushWhenBothPlanted, crossLinkFeet, phaseOffset, recordValues,
       visualOffset, visualRotationBlend)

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

// A link gives its target strength times gain plus offset, where the strength is the need to step
// of a standing leg or the progress of a swinging one. Halfway through its swing a leg gives the
// others 0.05 - 2 = -1.95, which holds them down.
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
      // The legs form two halves by their index. A swing gives gain * (progress - 1): with four
      // legs the other half gets -5 at its start and 0 at its end, while its own half gets
      // strength / 4 at first, fading to 0, and so lifts along with it.
      const bool together = (i < legs.size() / 2) == (other < legs.size() / 2);
      const float gain = (together ? -strength : 20) / count;
      legs[i]->stanceLinks.push_back({legs[other], 0, 8 / count, "urge by stance"});
      legs[i]->swingLinks.push_back({legs[other], -gain, gain, "urge by swing"});
    }
  }
}

// Needs two legs. The -100 keeps one down while the other swings. As urges start at -1, a leg that
// has stood long enough lifts by its own link once its need exceeds 0.5.
void LegLinkWiring::WirePair(const Legs& legs) {
  ClearLinks(legs);
  SteppingLeg &a = *legs[0], &b = *legs[1];
  a.swingLinks = {{&b, -100, 0.1f, "urge by swing"}};
  b.swingLinks = {{&a, -100, 0.1f, "urge by swing"}};
  a.stanceLinks = {{&a, 0, 2, "urge by stance"}};
  b.stanceLinks = {{&b, 0, 2, "urge by stance"}};
}

void LegLinkWiring::WireAlternating(const Legs& legs) {
  ClearLinks(legs);
  for (std::size_t i = 0; i < legs.size(); ++i)
    for (std::size_t other = 0; other < legs.size(); ++other) {
      // Flipping the lowest bit pairs 0 with 1 and 2 with 3; the last of an odd number has no
      // partner. A partner gets 1 - progress, so it is urged most just as the other lifts.
      const bool isPartner = other == (i ^ 1);
      if (isPartner)
        legs[i]->swingLinks.push_back({legs[other], 1, -1, "urge by swing"});
      else
        legs[i]->stanceLinks.push_back({legs[other], 0, other == i ? 2 : 0.5f, "urge by stance"});
      // The others wait, or it would hang in the air.
      if (!isPartner && other != i)
        legs[i]->swingLinks.push_back({legs[other], -100, 0.1f, "urge by swing"});
    }
}

// ---- The body ----------------------------------------------------------------------------------

/// Its feet are as far ahead of it in a turn as they can reach.
void BipedWalker::PlaceHips() {
  constexpr float kAhead = 30;  // degrees
  Quaternion heading = Quaternion::LookRotation(Flatten(targetRotation * Vector3::Forward));
  // Seen from above, a target 90 degrees away puts the rest feet 30 degrees round from where the
  // body faces now, and they go on as it turns.
  if (effort == 1) {  // else it may lie on its nose
    const Quaternion now = Quaternion::LookRotation(Flatten(rotation * Vector3::Forward));
    heading = Quaternion::RotateTowards(now, heading, kAhead);
  }
  for (SteppingLeg* leg : legs) {
    leg->frameRotation = heading;
    leg->hipPosition = leg->transform->Position();
    leg->restFoot = position + heading * (leg->hipOffset + leg->footOffset * leg->scale);
  }
}

void BipedWalker::Reset() {
  MotionDebugLog::Log("a walker", "stands anew");
  // Starting from the speed it has, it doesn't brake or push at once for a difference that isn't
  // there.
  desiredVelocity_ = velocity;
  feetRotation_ = rotation;
  visualRelativeRotation_ = Quaternion::Identity;
  groundVelocity_ = catching_ = {};
  imbalance = 0;
  // The legs start on their rest feet, so these must be placed first.
  PlaceHips();
  for (SteppingLeg* leg : legs) leg->Reset(leg->restFoot);
}

void BipedWalker::Step(float dt) {
  constexpr int kRecords = 20;
  for (SteppingLeg* leg : legs) {
    if (recordValues != bool(leg->history))
      leg->history = recordValues ? std::make_unique<ValueHistory>(kRecords) : nullptr;
    if (leg->history) leg->history->Advance();
  }
  // The order matters: UpdateLegs hands on the catching that BodyUpdate has found, and sets the
  // urges back before GaitUpdate adds to them.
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
    // A swinging foot counts where it will land, so the body begins to rise before the foot is up
    // on a step. With one of two feet 0.2 higher, the ground is 0.1 higher.
    stance.ground += (leg->planted ? leg->footPosition : leg->stepTarget).y / count;
    if (leg->planted) {
      ++stance.feet;
      stance.spread = std::max(stance.spread, leg->stepNeed);
    } else {
      const Vector3 axis = Vector3::Cross(leg->hipOffset, Vector3::Up);
      const Quaternion tilt = VectorOps::AngleAxisRadians(swingTiltAngle, axis);
      stance.tilt *= VectorOps::AngleAxisRadians(swingTiltAngle * swingTiltRotationScale, axis);
      // How far the tilt shifts a point at centerHeight; BodyUpdate adds it to the wished
      // velocity.
      stance.lean += rotation * Flatten(center - tilt * center) * swingLeanGain;
    }
  }
  return stance;
}

Vector3 BipedWalker::NormalUnderFeet() const {
  Vector3 middle, normal;
  for (const SteppingLeg* leg : legs) middle += leg->stepTarget / static_cast<float>(legs.size());
  for (const SteppingLeg* leg : legs)
    normal += Vector3::ProjectOnPlane(Vector3::Up, leg->stepTarget - middle).Normalized();
  return normal == Vector3::Zero ? Vector3::Up : normal.Normalized();
}

/// Degrees by which the line between its first two feet has turned under it.
float BipedWalker::TurnTowardFeet() const {
  if (turnTowardFeetGain == 0 || legs.size() < 2) return 0;
  const SteppingLeg &a = *legs[0], &b = *legs[1];
  const Vector3 line = Flatten(a.footPosition - b.footPosition), rest = a.restFoot - b.restFoot;
  const float away = Flatten(targetPosition - position).Magnitude();
  // With a turnDistance of 2 and 0.5 left to go, a quarter of the turn remains; at the target the
  // feet no longer twist the body.
  const float share = scaleTurnByDistance ? std::min(away / std::max(turnDistance, 0.01f), 1.f) : 1;
  return turnTowardFeetGain * share *
         SpatialMath::SignedAngleAroundAxis(Flatten(rest), line, Vector3::Up);
}

/// As its hips would be: they go along with each foot, and the side hangs whose foot is in the air
/// or far away.
void BipedWalker::UpdateFeetRotation() {
  // Set before the early returns, so that without hips to follow it is shown as the body is.
  visualPosition = position + rotation * visualOffset;
  visualRotation = rotation;
  if (visualRotationBlend == 0 || legs.size() < 2) return;
  const SteppingLeg &left = *legs[0], &right = *legs[1];
  const float length = (left.legLength + right.legLength) / 2;
  const auto off = [&](const SteppingLeg& leg) {
    const Vector3 way = Flatten(leg.hipPosition - leg.footPosition);
    return length * 0.1f + (leg.planted ? way.Magnitude() : length);
  };
  const float leftOff = off(left), rightOff = off(right);
  // With legs of length 1, the left in the air and the right below its hip, this is (1.1 - 0.1) /
  // 1.2 / 4, about 0.21. The line from left to right then climbs, and the left side hangs.
  const float rise = (leftOff - rightOff) / (leftOff + rightOff) * length / 4;
  const Vector3 feet = Flatten(right.footPosition - left.footPosition);
  const Vector3 side = Flatten(right.restFoot - left.restFoot) + feet + Vector3::Up * rise;
  const Vector3 ahead = Vector3::Cross(side, Vector3::Up).Normalized();
  if (ahead == Vector3::Zero) return;
  const Quaternion hips = Quaternion::LookRotation(ahead, Vector3::Cross(ahead, side));
  feetRotation_ = Quaternion::Slerp(feetRotation_, hips, 0.2f);
  // Eased relative to the body, so a turn of the body shows at once and only the sway of the hips
  // lags behind.
  visualRelativeRotation_ = Quaternion::Slerp(visualRelativeRotation_,
                                              feetRotation_ * Quaternion::Inverse(rotation), 0.1f);
  visualRotation =
      Quaternion::Slerp(rotation, visualRelativeRotation_ * rotation, visualRotationBlend);
}

void BipedWalker::BodyUpdate(float dt) {
  const Stance stance = Stand();
  const float feet = stance.feet;

  // Along. What it wants changes no faster than its legs can push, so whatever else lies between
  // that and what it does came from outside.
  const CascadedGainController& move = positionController;
  const Vector3 way = Flatten(targetPosition - position) * move.positionGain;
  Vector3 wish = VectorOps::ClampLength(way, move.speedLimit) + stance.lean;
  // Takes out what leads into a barred way and leaves what leads along it or back.
  for (const SteppingLeg* leg : legs)
    wish -= leg->barredWay * std::max(0.f, Vector3::Dot(wish, leg->barredWay));
  desiredVelocity_ = feet > 0
                         ? Vector3::MoveTowards(desiredVelocity_, wish, move.accelerationLimit * dt)
                         : Flatten(velocity);
  const Vector3 error = Flatten(desiredVelocity_ + groundVelocity_ - velocity);
  // The limit counts per standing foot, so in the air there is no push.
  force = VectorOps::ClampLength(error * move.speedGain, move.accelerationLimit * feet);

  // Round.
  const Vector3 lean = Vector3::Up + force * (leanGain / kGravity);
  const Vector3 ground = Vector3::Lerp(Vector3::Up, NormalUnderFeet(), groundAlign);
  // Read from the right: the tilt of the swing in the body's own space, then the target, the turn
  // toward the feet, the ground, and last the lean in the world.
  const Quaternion wanted = Quaternion::FromToRotation(Vector3::Up, lean) *
                            Quaternion::FromToRotation(Vector3::Up, ground) *
                            Quaternion::AngleAxis(TurnTowardFeet(), Vector3::Up) * targetRotation *
                            stance.tilt;
  // A copy, or effort would shrink the limit further at each step.
  CascadedGainController turn = turnController;
  turn.speedLimit *= effort;
  torque = turn.AngularAcceleration(wanted, rotation, angularVelocity,
                                    std::max(feet / static_cast<float>(legs.size()), kInAir));

  // Up.
  const CascadedGainController& rise = heightController;
  const float height = stance.ground + standHeight * Mathf::Lerp(1, crouchFactor, stance.spread);
  // How far it would rise without a push within jumpLead seconds. At rest and with 0.2 seconds it
  // would fall by 0.2, so on one foot it aims that much higher.
  const float bounce = feet == 1 ? jumpLead * velocity.y - kGravity / 2 * jumpLead * jumpLead : 0;
  const float climb = Mathf::Clamp((height - position.y - bounce) * rise.positionGain,
                                   -rise.speedLimit, rise.speedLimit * effort);
  // Gravity is added to carry its weight. Legs can push but not pull, hence the 0, and without a
  // standing foot the upper limit is 0, too.
  force.y = Mathf::Clamp((climb + groundVelocity_.y - velocity.y) * rise.speedGain + kGravity, 0.f,
                         rise.accelerationLimit * feet);

  // A body that goes on like this comes to rest above a foot that stands so far away. Whoever only
  // presses against a wall isn't moving, and needs no catching.
  const float speed = Flatten(velocity - groundVelocity_).Magnitude();
  // At a standHeight of 1, an unwanted speed of 2 needs a foot about 0.64 ahead.
  catching_ = -VectorOps::ClampLength(error, speed) * std::sqrt(standHeight / kGravity);
  const float lying = Vector3::Angle(rotation * Vector3::Up, Vector3::Up) / 70;
  // Reaches 1 when the catching foot would have to stand fallReach leg lengths away, or when the
  // body is tilted by 70 degrees. In the air it is 0.
  imbalance = feet > 0 ? std::max(catching_.Magnitude() / (fallReach * stance.length), lying) : 0;
  UpdateFeetRotation();
}

// ---- The legs ----------------------------------------------------------------------------------

void BipedWalker::KeepFeetApart() {
  const bool avoids = crossLinkFeet && legs.size() == 2;
  for (SteppingLeg* leg : legs) leg->avoidOtherFoot = avoids;
  if (!avoids) return;
  SteppingLeg &a = *legs[0], &b = *legs[1];
  const Vector3 side = Flatten(b.hipPosition - a.hipPosition).Normalized();
  const auto place = [](const SteppingLeg& leg) {
    return leg.planted ? leg.footPosition : leg.stepTarget;
  };
  a.otherFootPosition = place(b);
  b.otherFootPosition = place(a);
  // Each axis points away from the other foot.
  a.sideAxis = -side;
  b.sideAxis = side;
}

/// Of two feet the one that comes too late swings faster, up to half as fast again. Whoever gets up
/// takes his time to gather them.
void BipedWalker::KeepRhythm() {
  for (SteppingLeg* leg : legs)  // a foot that is on its way then goes on as it began
    if (effort < 1 || leg->planted) leg->haste = effort < 1 ? 0.5f : 1;
  if (legs.size() != 2 || effort < 1) return;
  constexpr float kHaste = 2, kMost = 0.5f;
  SteppingLeg &a = *legs[0], &b = *legs[1];
  const float apart = b.GaitPhase() - a.GaitPhase() - phaseOffset;
  // Rounding takes away whole cycles. With phases 0.1 and 0.8 and an offset of 0.5 the first is
  // 0.2 late and gets a haste of 1.4, while the second keeps 1. From 0.25 on it stays at 1.5.
  const float late = apart - std::round(apart);  // of the first one
  a.haste = 1 + Mathf::Clamp(kHaste * late, 0.f, kMost);
  b.haste = 1 + Mathf::Clamp(-kHaste * late, 0.f, kMost);
}

/// Whoever has left both feet behind shouldn't wait for one of them to be due.
void BipedWalker::UrgeBoth() {
  if (!pushWhenBothPlanted || legs.size() < 2 || !legs[0]->planted || !legs[1]->planted) return;
  const Vector3 moving = Flatten(velocity - groundVelocity_);
  const float length = (legs[0]->legLength + legs[1]->legLength) / 2;
  if (moving.Magnitude() <= 0.2f * length) return;
  const auto ahead = [&](const SteppingLeg& leg) {
    // Not normalized, so the urge grows with speed: a foot 0.3 behind at speed 2 gives 0.6 for
    // legs of length 1.
    return Vector3::Dot(leg.footPosition - position, moving) / length;
  };
  const float first = ahead(*legs[0]), second = ahead(*legs[1]);
  if (first >= 0 || second >= 0) return;
  legs[0]->AddUrge(-first, MotionChannels::kBehindBodyUrge);
  legs[1]->AddUrge(-second, MotionChannels::kBehindBodyUrge);
}

void BipedWalker::UpdateLegs() {
  const Vector3 moving = Flatten(velocity - groundVelocity_);
  PlaceHips();
  KeepFeetApart();
  KeepRhythm();
  for (SteppingLeg* leg : legs) {
    leg->leaps = leaps;
    leg->leap = leaps ? velocity : Vector3();
    leg->fall = std::max(0.f, groundVelocity_.y - velocity.y);
    leg->SupportUpdate(moving, catching_);
    // A foot lifts above 0, so the urges of this step must come to more than 1.
    leg->stepUrge = -1;
  }
}

/// A foot that has just come down wants to stay, and each tells the others how far it is.
void BipedWalker::UrgeEach() {
  for (SteppingLeg* leg : legs) {
    const float time =
        leg->plantedTime * 0.3f / leg->SwingTime();  // 1 after some three steps of any length
    leg->AddUrge(std::min(1.f, time) - 1, MotionChannels::kPlantedTimeUrge);
    // A second brake for the first half of that time: -5 on landing, -4 at a time of 0.1 and gone
    // at 0.5.
    if (leg->planted && time < 0.5f)
      leg->AddUrge((2 * time - 1) * 5, MotionChannels::kFreshPlantUrge);
    const float strength = leg->planted ? leg->stepNeed : leg->swingProgress;
    for (const SteppingLeg::Link& link : leg->planted ? leg->stanceLinks : leg->swingLinks)
      link.target->AddUrge(strength * link.gain + link.offset, link.label);
  }
}

void BipedWalker::GaitUpdate(float dt) {
  UrgeEach();
  UrgeBoth();
  SteppingLeg* next = nullptr;
  // Urges lift one foot a step, the strongest; on a tie the earlier leg goes.
  for (SteppingLeg* leg : legs)
    if (leg->planted && leg->stepUrge > (next ? next->stepUrge : 0)) next = leg;
  if (next) next->Lift();

  Vector3 carried;
  float standing = 0;
  for (SteppingLeg* leg : legs) {
    leg->overstretched = leg->Stretch() > 1;
    if (leg->planted && (leg->overstretched || leaps)) leg->Lift();  // rather than slide
    // Noted before the leg moves on, so a foot that lands in this step carries the ground's
    // velocity only from the next.
    const bool stands = leg->planted;
    leg->StepUpdate(dt);
    if (!stands) continue;
    carried += leg->footVelocity;
    ++standing;
  }
  // Without a standing foot the last value stays, so whoever jumps off moving ground is still
  // measured against it.
  if (standing > 0) groundVelocity_ = carried / standing;
}

}  // namespace halvorn
