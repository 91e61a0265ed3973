#include "halvorn/player/motor/SmoothEye.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"

namespace halvorn {

void SmoothEye::Follow(float lift) {
  constexpr float kEase = 8;    // share of what is left that it covers, per second
  constexpr float kFar = 0.8f;  // metres; what is farther behind hurries
  left_ *= std::exp(-kEase * (1 + left_.Magnitude() / kFar) * Time::deltaTime);
  lead_ = Mathf::Lerp(lift, lead_, std::exp(-kEase * Time::deltaTime));
}

void SmoothEye::JumpTo(Vector3 body) {
  seenFrom = body;
  left_ = Vector3::Zero;
  lead_ = 0;
}

void SmoothEye::GoOnFrom(Vector3 eye, Vector3 body) {
  left_ = Vector3::Zero;
  left_ = Above(body) - eye;
}

/// It follows the plane he walks on, and takes a little longer over edges. Stairs are a plane, too,
/// as soon as he has gone some of them.
Vector3 SmoothEye::OverGround(Vector3 covered, Vector3 normal) {
  constexpr float kTrend = 1.5f, kSteepest = 1.2f;  // metres, until he knows them; their slope
  const float rise = -(normal.x * covered.x + normal.z * covered.z) / normal.y;
  const float ahead = Vector2(covered.x, covered.z).Magnitude();
  const float tilt = ahead > 0 ? rise / ahead : 0;
  // What is tilted for a moment only is the rounded edge of a stair.
  const auto [least, most] = std::minmax({tilt, tilts_[0], tilts_[1]});
  tilts_ = {tilt, tilts_[0]};
  const float lasting = (least > 0 ? least : std::min(most, 0.f)) * ahead;
  const float slope = std::clamp(lasting, std::min(0.f, covered.y), std::max(0.f, covered.y));
  const float edge = covered.y - slope;
  if (ahead > 0)
    stairs_ = Mathf::Lerp(stairs_, std::clamp(edge / ahead, -kSteepest, kSteepest),
                          1 - std::exp(-ahead / kTrend));
  const float stair = edge * stairs_ > 0 ? stairs_ * ahead : 0;
  left_.y += edge - stair;
  return {covered.x, slope + stair, covered.z};
}

/// What lifts him may be no ground, such as a wreck that he runs over; it counts as a stair.
Vector3 SmoothEye::OverLift(Vector3 covered, float risen) {
  const float lift = std::max(0.f, covered.y - std::max(0.f, risen));
  left_.y += lift;
  return covered - Vector3::Up * lift;
}

}  // namespace halvorn
