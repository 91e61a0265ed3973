#include "tests/playtest/Footpath.h"

#include <algorithm>
#include <map>
#include <queue>
#include <tuple>

#include "tests/halvorn/level/Walk.h"

namespace halvorn {
namespace {

using Cell = std::tuple<int, int, int>;
Cell CellOf(Vector3 place) {
  return {Mathf::RoundToInt(place.x), Mathf::FloorToInt(place.y / 2 + 0.5f),
          Mathf::RoundToInt(place.z)};
}

constexpr float kDrop = 9;  // metres that he jumps down

/// No higher than he climbs with his whole width.
bool StepTo(Vector3& place, Vector3 way) {
  constexpr float kHips = 0.5f, kGap = 0.05f, kRise = 0.1f;
  const Vector3 lifted = place + Vector3::Up * (kStep + kGap);
  for (const Vector3 height : {place + Vector3::Up * kChest, lifted})
    if (Physics::Raycast(height, way, way.Magnitude(), kSolidLayers)) return false;
  const float from = place.y;
  place += way + Vector3::Up * kStep;
  return FindFloor(place, 2 * kStep + kDrop) &&
         (place.y < from + kRise ||
          !Physics::CheckSphere({place.x, lifted.y + kHips, place.z}, kHips, kSolidLayers));
}

struct Visit {
  Vector3 place;
  int from = -1;
  float walked = 0;
  bool done = false;
};

/// Ends at the first place found that will do, or else at the nearest one.
template <class Condition>
Footpath Search(Vector3 from, Vector3 to, const engine::Bounds& within, Condition isThere) {
  constexpr std::size_t kMostPlaces = 45000;
  const Vector3 ways[] = {{0, 0, 1}, {0, 0, -1}, {1, 0, 0},  {-1, 0, 0},
                          {1, 0, 1}, {1, 0, -1}, {-1, 0, 1}, {-1, 0, -1}};
  const auto distance = [&](Vector3 place) {
    return Vector3::Distance(place, to) + std::abs(place.y - to.y);
  };

  std::vector<Visit> visits{{from}};
  std::map<Cell, int> known{{CellOf(from), 0}};
  using Next = std::pair<float, int>;
  std::priority_queue<Next, std::vector<Next>, std::greater<>> queue;
  queue.push({distance(from), 0});
  int best = 0;
  bool arrives = false;
  while (!queue.empty() && !arrives && visits.size() < kMostPlaces) {
    const int index = queue.top().second;
    queue.pop();
    if (std::exchange(visits[index].done, true)) continue;
    const Vector3 here = visits[index].place;
    if (distance(here) < distance(visits[best].place)) best = index;
    arrives = isThere(here);
    if (arrives) {
      best = index;
      break;
    }
    for (const Vector3 way : ways) {
      Vector3 next = here;
      if (!StepTo(next, way / 2) || !StepTo(next, way / 2) || !within.Contains(next)) continue;
      const Cell cell = CellOf(next);
      constexpr float kHardship = 5;  // metres he would rather walk than drop by one
      const float drop = std::max(0.f, here.y - next.y - 2 * kStep);
      const float walked = visits[index].walked + way.Magnitude() + drop * kHardship;
      const auto [entry, isNew] = known.try_emplace(cell, static_cast<int>(visits.size()));
      if (isNew) {
        if (!HasRoomToWalk(next)) {
          entry->second = -1;
          continue;
        }
        visits.push_back({next, index, walked});
      } else if (entry->second < 0 || visits[entry->second].done ||
                 visits[entry->second].walked <= walked) {
        continue;
      } else {
        visits[entry->second] = {next, index, walked};
      }
      queue.push({walked + distance(next), entry->second});
    }
  }

  Footpath path;
  path.arrives = arrives;
  for (int i = best; i > 0; i = visits[i].from) path.places.push_back(visits[i].place);
  std::reverse(path.places.begin(), path.places.end());
  return path;
}

}  // namespace

bool HasRoomToWalk(Vector3 floor) {
  constexpr float kShoulders = 0.7f;
  return !Physics::CheckSphere(floor + Vector3::Up * (kStep + kShoulders), kShoulders,
                               kSolidLayers);
}

bool IsNearEdge(Vector3 place) {
  constexpr float kGlide = 3;  // metres
  for (const Vector3 way : {Vector3::Forward, Vector3::Back, Vector3::Left, Vector3::Right}) {
    Vector3 beside = place + way * kGlide + Vector3::Up * kChest;
    if (!Physics::Raycast(place + Vector3::Up * kChest, way, kGlide, kSolidLayers) &&
        !FindFloor(beside, kChest + 2 * kStep))
      return true;
  }
  return false;
}

bool IsInSight(Vector3 eye, const Transform& part) {
  constexpr float kSize = 0.9f;  // of the thing around it
  const Vector3 goal = part.Position();
  const Vector3 face = goal + (eye - goal).Normalized() * kSize;
  const RaycastHit wall = Physics::Linecast(eye, face, kSolidLayers);
  return !wall || wall.transform->Root() == part.Root();
}

Footpath Footpath::Find(Vector3 from, Vector3 to, const engine::Bounds& within) {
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
