/*
 * Finds walkable ways by a best-first search over a grid that is probed with rays and spheres as
 * the search spreads. Find and FindView differ just in the condition under which Search may stop.
 * Search takes the neighbours of a place from Ground, which asks StepTo once and remembers the
 * answer for later searches. Each Place also carries notes of the search that touched it last,
 * told apart by a number, so nothing has to be wiped in between. All searches share that one grid.
 */
#include "tests/playtest/Footpath.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <queue>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/base/Time.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/halvorn/level/Walk.h"

namespace halvorn {
namespace {

constexpr float kDrop = 9;  // metres that he jumps down

/// No higher than he climbs with his whole width.
bool StepTo(Vector3& place, Vector3 way) {
  constexpr float kHips = 0.5f, kGap = 0.05f, kRise = 0.1f;
  // One ray passes at the chest and one just above the highest step, so what he can step onto
  // doesn't block him.
  const Vector3 lifted = place + Vector3::Up * (kStep + kGap);
  for (const Vector3 height : {place + Vector3::Up * kChest, lifted})
    if (Physics::Raycast(height, way, way.Magnitude(), kSolidLayers)) return false;
  const float from = place.y;
  // The place is moved even if the answer turns out to be false, so callers pass a copy. It starts
  // a step higher, so that floors above the old one are found too.
  place += way + Vector3::Up * kStep;
  return FindFloor(place, 2 * kStep + kDrop) &&
         (place.y < from + kRise ||
          !Physics::CheckSphere({place.x, lifted.y + kHips, place.z}, kHips, kSolidLayers));
}

// The index into this is also the index into Place::around, and the length is what a step costs: 1
// straight, about 1.41 across.
constexpr Vector3 kWays[] = {{0, 0, 1}, {0, 0, -1}, {1, 0, 0},  {-1, 0, 0},
                             {1, 0, 1}, {1, 0, -1}, {-1, 0, 1}, {-1, 0, -1}};

struct Place {
  Vector3 floor;
  bool hasRoom = true;
  bool isKnown = false;                           ///< what is around it
  std::array<Place*, std::size(kWays)> around{};  ///< a step away; none where he can't go

  // What the last search that came by found out.
  int search = 0;
  // Good only if search is that of the present search; otherwise it may point to the start of an
  // earlier one, which is gone.
  Place* from = nullptr;
  float walked = 0;
  bool done = false;
};

/// A grid of places, a metre apart. Most searches pass the same floor as the one before, and those
/// in vain all of it, so it is kept for a while.
class Ground {
 public:
  /// Forgets what may have changed since. A new grid passes through where he stands.
  void Refresh(Vector3 feet) {
    constexpr float kFresh = 20;  // seconds
    const auto level = LevelManager::Instance();
    // The second condition catches a clock that has begun again at a lower time.
    if (level == level_ && Time::time >= since_ && Time::time < since_ + kFresh) return;
    places_.clear();
    level_ = level;
    since_ = Time::time;
    origin_ = {feet.x, 0, feet.z};
  }

  const std::array<Place*, std::size(kWays)>& Around(Place& place) {
    if (std::exchange(place.isKnown, true)) return place.around;
    const Vector3 from = place.floor - origin_;
    // The start may lie off the grid, and the first step brings him onto it: at 0.3, going to 1,
    // each half is 0.35 long.
    const Vector3 onGrid{std::round(from.x), from.y, std::round(from.z)};
    for (std::size_t i = 0; i < std::size(kWays); ++i) {
      const Vector3 half = (onGrid + kWays[i] - from) / 2;
      Vector3 floor = place.floor;
      if (!StepTo(floor, half) || !StepTo(floor, half)) continue;
      const Vector3 at = floor - origin_;
      // Floors above one another get layers of two metres: heights from 1 up to 3 are layer 1,
      // from 3 up to 5 layer 2. A map keeps its entries where they are, so pointers to them last
      // until Refresh clears it.
      const auto [entry, isNew] = places_.try_emplace(
          {Mathf::RoundToInt(at.x), Mathf::FloorToInt(at.y / 2 + 0.5f), Mathf::RoundToInt(at.z)});
      Place& next = entry->second;
      // Places without room stay in the map, so they are measured once, but no way leads to them.
      if (isNew) next = {.floor = floor, .hasRoom = HasRoomToWalk(floor)};
      if (next.hasRoom) place.around[i] = &next;
    }
    return place.around;
  }

 private:
  std::map<std::tuple<int, int, int>, Place> places_;
  Ref<LevelManager> level_;
  Vector3 origin_;
  float since_ = 0;
};

/// Ends at the first place found that will do, or else at the nearest one.
template <class Condition>
Footpath Search(Vector3 from, Vector3 to, const engine::Bounds& within, Condition isThere) {
  constexpr int kMostPlaces = 45000;
  static Ground ground;
  static int searches = 0;
  ground.Refresh(from);
  const int search = ++searches;
  const auto distance = [&](const Place& place) {
    return Vector3::Distance(place.floor, to) + std::abs(place.floor.y - to.y);
  };

  Place start{.floor = from, .search = search};
  // Stays the start unless a place is nearer, so a search in vain from the nearest spot gives an
  // empty path.
  Place* best = &start;
  using Next = std::tuple<float, int, Place*>;  // of two as good ones the first
  std::priority_queue<Next, std::vector<Next>, std::greater<>> queue;
  queue.push({distance(start), 0, &start});
  int seen = 1, order = 0;
  bool arrives = false;
  while (!queue.empty() && seen < kMostPlaces) {
    Place& here = *std::get<Place*>(queue.top());
    queue.pop();
    // A place is queued again when a shorter way to it turns up; the worse entries come out later
    // and are passed over here.
    if (std::exchange(here.done, true)) continue;
    arrives = isThere(here.floor);
    if (arrives || distance(here) < distance(*best)) best = &here;
    if (arrives) break;
    const auto& around = ground.Around(here);
    for (std::size_t i = 0; i < around.size(); ++i) {
      if (!around[i] || !within.Contains(around[i]->floor)) continue;
      Place& next = *around[i];
      constexpr float kHardship = 5;  // metres he would rather walk than drop by one
      const float drop = std::max(0.f, here.floor.y - next.floor.y - 2 * kStep);
      const float walked = here.walked + kWays[i].Magnitude() + drop * kHardship;
      // What an earlier search noted counts as unseen, and the lines below overwrite it before it
      // is used.
      const bool isNew = std::exchange(next.search, search) != search;
      if (!isNew && (next.done || next.walked <= walked)) continue;
      seen += isNew;
      next.from = &here;
      next.walked = walked;
      next.done = false;
      queue.push({walked + distance(next), ++order, &next});
    }
  }

  Footpath path;
  path.arrives = arrives;
  // The start is left out, as he stands there already.
  for (const Place* place = best; place != &start; place = place->from)
    path.places.push_back(place->floor);
  std::reverse(path.places.begin(), path.places.end());
  return path;
}

}  // namespace

bool HasRoomToWalk(Vector3 floor) {
  constexpr float kShoulders = 0.7f;
  // The sphere's lowest point is kStep above the floor, so low things that he steps over don't
  // take his room.
  return !Physics::CheckSphere(floor + Vector3::Up * (kStep + kShoulders), kShoulders,
                               kSolidLayers);
}

bool IsNearEdge(Vector3 place) {
  constexpr float kGlide = 3;  // metres
  for (const Vector3 way : {Vector3::Forward, Vector3::Back, Vector3::Left, Vector3::Right}) {
    Vector3 beside = place + way * kGlide + Vector3::Up * kChest;
    // A wall on the way keeps him from falling. Otherwise the floor is looked for at one point,
    // three metres out.
    if (!Physics::Raycast(place + Vector3::Up * kChest, way, kGlide, kSolidLayers) &&
        !FindFloor(beside, kChest + 2 * kStep))
      return true;
  }
  return false;
}

bool IsInSight(Vector3 eye, const Transform& part) {
  constexpr float kSize = 0.9f;  // of the thing around it
  const Vector3 goal = part.Position();
  // The line ends 0.9 metres before the part, so what closely surrounds it doesn't hide it.
  const Vector3 face = goal + (eye - goal).Normalized() * kSize;
  const RaycastHit wall = Physics::Linecast(eye, face, kSolidLayers);
  return !wall || wall.transform->Root() == part.Root();
}

Footpath Footpath::Find(Vector3 from, Vector3 to, const engine::Bounds& within) {
  // The middle of a square metre is 0.71 from its corners, so 0.8 reaches a grid place from any
  // spot between four of them.
  constexpr float kArrived = 0.8f, kHeight = 1.8f;
  return Search(from, to, within, [=](Vector3 place) {
    return Vector2::Distance({place.x, place.z}, {to.x, to.z}) < kArrived &&
           std::abs(place.y - to.y) < kHeight;
  });
}

Footpath Footpath::FindView(Vector3 from, const Transform& part, float farthest,
                            const engine::Bounds& within) {
  constexpr float kEyes = 1.7f;
  return Search(from, part.Position(), within, [&](Vector3 place) {
    return Vector3::Distance(place, part.Position()) < farthest &&
           IsInSight(place + Vector3::Up * kEyes, part);
  });
}

}  // namespace halvorn
