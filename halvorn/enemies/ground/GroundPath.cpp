#include "halvorn/enemies/ground/GroundPath.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

#include "engine/physics/Physics.h"
#include "halvorn/enemies/ground/GroundSense.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

// Metres.
constexpr float kApart = 1;  // from place to place
constexpr float kStep = GroundSense::kHighestStep;
constexpr float kSteep = 1.3f;   // that one place may be higher than the last, over stairs
constexpr float kDeep = 1.2f;    // that it goes down wherever it leads
constexpr float kDeepest = 38;   // that it drops down to whom it is after
constexpr float kWidth = 0.65f;  // to each side; any wall between two places touches one of them
constexpr float kWide = 0.9f;    // that the widest needs

static bool IsFree(Vector3 floor, float width = kWidth) {
  return !Physics::CheckSphere(floor + Vector3::Up * (kStep + width), width, kSolidLayers);
}

/// Whether it falls where it drops from that height, and doesn't hang in a crack: between a gallery
/// and its stairs, for one. It rolls off the edge first.
static bool FallsThrough(Vector3 place, Vector3 way) {
  constexpr float kBody = 0.85f, kPart = 0.3f, kFurthest = 1.2f;  // metres
  for (float on = 0; on <= kFurthest; on += kPart)
    if (!Physics::CheckSphere(place + way * on, kBody, kFirmLayers)) return true;
  return false;
}

/// Where it comes down: a little past the edge, or it would hang there by its belly.
static Vector3 Below(Vector3 edge, Vector3 floor) {
  constexpr float kPast = 0.6f;  // of a step
  return floor + SpatialMath::Flatten(floor - edge) * kPast;
}

GroundPath::GroundPath(Vector3 from, Vector3 to, const Bounds& within) : to_(to), within_(within) {
  places_.push_back({.floor = from, .isFree = true});
  columns_[{0, 0}].push_back(0);
  open_.push_back({0, 0});
}

float GroundPath::Left(int place) const { return Vector3::Distance(places_[place].floor, to_); }

/// The one beside another; where there is no floor it isn't free.
int GroundPath::PlaceBeside(const Place& from, int x, int z) {
  x += from.x;
  z += from.z;
  auto& column = columns_[{x, z}];
  const auto find = [&](float height) {
    return std::ranges::find_if(
        column, [&](int it) { return std::abs(places_[it].floor.y - height) < kSteep; });
  };
  if (const auto known = find(from.floor.y); known != column.end()) return *known;
  const Vector3 start = places_[0].floor;
  Place place{.floor = {start.x + kApart * x, from.floor.y, start.z + kApart * z}, .x = x, .z = z};
  const float deepest =
      goesDown_ ? kDeepest : std::clamp(from.floor.y - to_.y + kStep, kDeep, kDeepest);
  if (const auto floor = Physics::Raycast(place.floor + Vector3::Up * kSteep, Vector3::Down,
                                          kSteep + deepest, kFirmLayers)) {
    if (const auto known = find(floor.point.y); known != column.end()) return *known;
    place.floor = floor.point;
    place.isFree = within_.Contains(place.floor) && IsFree(place.floor);
    place.isTight = place.isFree && !IsFree(place.floor, kWide);
  }
  places_.push_back(place);
  return column.emplace_back(static_cast<int>(places_.size()) - 1);
}

bool GroundPath::CanStep(const Place& from, const Place& to) const {
  const float rise = to.floor.y - from.floor.y;
  if (rise < -kDeep) {
    const Vector3 edge{to.floor.x, from.floor.y, to.floor.z};
    return (to.isFree || IsFree(Below(from.floor, to.floor))) && within_.Contains(to.floor) &&
           IsFree(edge) && FallsThrough(edge, (edge - from.floor).Normalized());
  }
  if (!to.isFree || rise > kSteep) return false;
  if (rise < kStep) return true;
  constexpr int kParts = 10;  // stairs or a slope, no wall: none of them rises more than a step
  float height = from.floor.y;
  for (int i = 1; i < kParts; ++i) {
    const Vector3 part = Vector3::Lerp(from.floor, to.floor, static_cast<float>(i) / kParts);
    const auto floor = Physics::Raycast({part.x, height + kSteep, part.z}, Vector3::Down,
                                        kSteep + kStep, kFirmLayers);
    if (!floor || floor.point.y > height + kStep) return false;
    height = floor.point.y;
  }
  return to.floor.y < height + kStep;
}

/// Where one can step to from there; -1 for each of the eight ways that is barred. The first four
/// go straight on.
std::array<int, 8> GroundPath::WaysOn(Place here) {
  constexpr int kWays[][2] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}, {1, 1}, {1, -1}, {-1, -1}, {-1, 1}};
  std::array<int, 8> around;
  around.fill(-1);
  for (int i = 0; i < 8; ++i) {
    if (i >= 4 && (around[i - 4] < 0 || around[(i - 3) % 4] < 0)) continue;  // past a corner
    const int next = PlaceBeside(here, kWays[i][0], kWays[i][1]);
    if (CanStep(here, places_[next])) around[i] = next;
  }
  return around;
}

/// Begins anew where nothing leads on, nor can it leap to him from there: off a terrace or the top
/// of a wall it has to go down first, though he stands higher. False when it needn't, or has tried.
bool GroundPath::GoesDown() {
  constexpr float kLeap = 6;  // metres
  const Vector3 left = to_ - places_[nearest_].floor;
  const bool isNear =
      SpatialMath::Flatten(left).Magnitude() < kLeap && left.y < GroundSense::kHighestLedge;
  if (goesDown_ || isNear) return false;
  *this = GroundPath(places_[0].floor, to_, within_);
  return goesDown_ = true;
}

bool GroundPath::Search(int places) {
  constexpr std::size_t kMost = 30000;              // places that it knows
  constexpr float kArrived = 1.7f, kNarrow = 0.5f;  // metres; what each wall or edge is as bad as
  constexpr float kSqueeze = 8;                     // the same, of a place that is hardly free
  for (; places > 0; --places) {
    if ((open_.empty() && !GoesDown()) || places_.size() > kMost) return false;
    std::ranges::pop_heap(open_, std::greater());
    const int index = open_.back().second;
    open_.pop_back();
    if (std::exchange(places_[index].isDone, true)) continue;
    if (Left(index) < Left(nearest_)) nearest_ = index;
    if (Left(index) < kArrived) return false;

    const Place here = places_[index];
    const std::array<int, 8> around = WaysOn(here);
    const auto narrow = static_cast<float>(std::count(around.begin(), around.begin() + 4, -1));
    for (const int next : around) {
      if (next < 0) continue;
      Place& there = places_[next];
      const float walked = here.walked + Vector3::Distance(here.floor, there.floor) +
                           kNarrow * narrow + (there.isTight ? kSqueeze : 0);
      if (there.isDone || (there.from >= 0 && there.walked <= walked)) continue;
      there.from = index;
      there.walked = walked;
      open_.push_back({walked + Left(next), next});
      std::ranges::push_heap(open_, std::greater());
    }
  }
  return true;
}

std::vector<Vector3> GroundPath::Places() const {
  std::vector<Vector3> way;
  for (int i = nearest_; i > 0; i = places_[i].from) {
    const Vector3 floor = places_[i].floor, before = places_[places_[i].from].floor;
    const bool drops = floor.y < before.y - kDeep;
    way.push_back(drops ? Below(before, floor) : floor);
  }
  std::ranges::reverse(way);
  return way;
}

}  // namespace halvorn
