#include "halvorn/enemies/ground/GroundSense.h"

#include <algorithm>

#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

constexpr float kJump = 6;     // metres below its eye; it leaps no deeper
constexpr float kDrop = 40;    // the same, where it lets itself fall after somebody
constexpr float kAbove = 1;    // metres that it needs over an edge
constexpr float kWall = 0.6f;  // a face that looks up less than this is no ground

bool GroundSense::IsClear(Vector3 way, float distance) const {
  return !Physics::Raycast(eye_->Position(), way, distance, kSolidLayers);
}

RaycastHit GroundSense::FindWall(Vector3 from, Vector3 way, float radius) const {
  const RaycastHit hit =
      Physics::SphereCast(from, radius, way.Normalized(), way.Magnitude(), kSolidLayers);
  return hit && hit.normal.y <= kWall && !IsStep(hit.point) ? hit : RaycastHit();
}

/// Whether what stands there is no higher than it is away: stairs, for one.
bool GroundSense::IsStep(Vector3 point) const {
  constexpr float kInwards = 0.1f;  // metres
  const Vector3 way = SpatialMath::Flatten(point - feet_->Position());
  const Vector3 above = feet_->Position() + way + way.Normalized() * kInwards +
                        Vector3::Up * (way.Magnitude() + kInwards);
  return bool(Physics::Raycast(above, Vector3::Down, way.Magnitude(), kFirmLayers));
}

bool GroundSense::IsStepUp(Vector3 way) const {
  constexpr float kBefore = 1, kLeast = 0.05f;  // metres
  const Vector3 above = feet_->Position() + SpatialMath::Flatten(way).Normalized() * kBefore +
                        Vector3::Up * kHighestStep;
  return bool(Physics::Raycast(above, Vector3::Down, kHighestStep - kLeast, kFirmLayers));
}

constexpr float kAhead = 1.2f;  // metres

bool GroundSense::IsGroundAhead(Vector3 way) const {
  return IsGround(eye_->Position() + SpatialMath::Flatten(way).Normalized() * kAhead);
}

bool GroundSense::IsStepDown(Vector3 way) const {
  const Vector3 place = eye_->Position() + SpatialMath::Flatten(way).Normalized() * kAhead;
  const float deepest = eye_->Position().y - feet_->Position().y + kHighestStep;
  return !Physics::Raycast(place, Vector3::Down, deepest, kFirmLayers);
}

bool GroundSense::IsGround(Vector3 place, float deepest) const {
  return bool(Physics::Raycast(place, Vector3::Down, Deepest(place, deepest), kFirmLayers));
}

/// It goes down steps, and jumps down to whom it is after: from a gallery wherever there is ground,
/// else never lower than he is.
float GroundSense::Deepest(Vector3 place, float deepest) const {
  constexpr float kStep = 0.5f;  // metres
  const float below =
      tracker_->target ? place.y - tracker_->target->transform->Position().y + kStep : 0;
  return below < kDrop ? std::max(deepest, below > kJump ? kDrop : below) : deepest;
}

// ---- Leaping at him ----------------------------------------------------------------------------

/// Ground is looked for from above, also where he stands higher than its eye: as deep as its own,
/// for what he stands on may be a drum or a crate.
static Vector3 NeverDown(Vector3 way) { return {way.x, std::max(way.y, 0.f), way.z}; }
static float DownToItsOwn(Vector3 way) { return GroundSense::kDeepest + std::max(way.y, 0.f); }

/// An edge holds him, though a ray falls past it.
bool GroundSense::IsGroundBelowHim(Vector3 way) const {
  const Vector3 his = eye_->Position() + NeverDown(way);
  return bool(Physics::SphereCast(his, kHisFoot, Vector3::Down, Deepest(his, DownToItsOwn(way)),
                                  kFirmLayers));
}

bool GroundSense::IsOpenAboveHim(Vector3 way) const {
  return !Physics::Raycast(eye_->Position() + SpatialMath::Flatten(way), Vector3::Down, -way.y,
                           kFirmLayers);
}

bool GroundSense::IsOpenUpTo(Vector3 way) const {
  const Vector3 level = SpatialMath::Flatten(way);
  return way.y <= kHighestLedge && IsClear(Vector3::Up, way.y) &&
         !Physics::Raycast(eye_->Position() + Vector3::Up * way.y, level, level.Magnitude(),
                           kSolidLayers);
}

/// Neither short of him nor behind him it would fall: there is a wall, or ground. An edge along its
/// way is ground enough.
bool GroundSense::CanLand(Vector3 from, Vector3 way) const {
  constexpr float kAside = 0.4f;  // metres
  const Vector3 level = SpatialMath::Flatten(way), ahead = level.Normalized();
  const Vector3 his = from + NeverDown(way), beyond = his + ahead * kOvershoot;
  const Vector3 aside = Vector3::Cross(Vector3::Up, ahead) * kAside;
  return IsGround(his, DownToItsOwn(way)) &&
         (IsGround(beyond + aside, kJump) || IsGround(beyond - aside, kJump) ||
          Physics::Raycast(his, ahead, kOvershoot, kSolidLayers));
}

// ---- Up to him ---------------------------------------------------------------------------------

/// Stairs it walks, and what is low it leaps over from afar.
GroundSense::Ledge GroundSense::FindLedge(Vector3 way, float reach) const {
  constexpr float kLow = 1.1f, kHighest = kHighestLedge, kShin = 0.5f, kOnto = 0.2f;  // metres
  constexpr float kLevel = 0.4f;  // metres; stairs rise on
  if (way.y < kHighestStep) return {};
  const Vector3 feet = feet_->Position(), ahead = SpatialMath::Flatten(way).Normalized();
  reach = std::min(reach, SpatialMath::Flatten(way).Magnitude());
  const auto wall = Physics::Raycast(feet + Vector3::Up * kShin, ahead, reach, kSolidLayers);
  if (!wall || wall.normal.y > kWall || !IsClear(Vector3::Up, kHighest)) return {};
  const Vector3 into = -SpatialMath::Flatten(wall.normal).Normalized();
  const Vector3 above = Vector3::Up * (kHighest + kAbove);
  const auto heightAt = [&](float distance) {
    const auto top = Physics::Raycast(wall.point + into * distance + above, Vector3::Down,
                                      kHighest + kAbove, kFirmLayers);
    return top && top.normal.y > kWall ? top.point.y - feet.y : 0;
  };
  const Vector3 over = wall.point + into * (kOnto + kAbove) - feet;
  if (Physics::Raycast(feet + above, SpatialMath::Flatten(over), over.Magnitude(), kSolidLayers))
    return {};
  const float height = heightAt(kOnto), lowest = wall.distance < kRunUp ? kHighestStep : kLow;
  const bool leadsUp = height > lowest && height < std::min(kHighest, way.y + kAbove);
  const float further = heightAt(kOnto + kAbove);
  return leadsUp && further > lowest && further < height + kLevel
             ? Ledge{height, wall.distance, into}
             : Ledge{};
}

}  // namespace halvorn
