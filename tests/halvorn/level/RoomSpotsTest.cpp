// Finds places for a new room's things, machines and flying ways, which every furnishing leaves
// free.
//
//   ROOM_SPOTS=cellar build/bin/game_tests --gtest_filter='RoomSpots*'
//
// prints them as its prefab wants them below "Spots".

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "engine/scene/Resources.h"
#include "halvorn/level/rooms/Room.h"
#include "tests/halvorn/level/Walk.h"

namespace halvorn {
namespace {

using Places = std::vector<Vector3>;

/// Level ground with room for a machine, and for whoever stands before a terminal.
bool IsFree(Vector3 place) {
  // Feels for the floor in eight directions, 2.4 m away. FindFloor moves beside down to it, so the
  // heights can be compared; place itself must already lie on the floor.
  constexpr float kAround = 2.4f, kUneven = 0.12f;
  for (float turn = 0; turn < 360; turn += 45) {
    Vector3 beside =
        place + Quaternion::Euler(0, turn, 0) * Vector3::Forward * kAround + Vector3::Up * 0.5f;
    if (!FindFloor(beside, 1) || std::abs(beside.y - place.y) > kUneven) return false;
  }
  // The sphere spans 0.7 to 4.5 m above the place, so low bumps are left to the check of the
  // ground.
  return !SceneObjectUtility::IsBuried(place + Vector3::Up * 0.5f) &&
         !Physics::CheckSphere(place + Vector3::Up * 2.6f, 1.9f, kSolidLayers);
}

// Infinity for an empty list, so that the first place chosen passes each test for a least
// distance.
float Nearest(const Places& places, Vector3 place) {
  float nearest = Mathf::kInfinity;
  for (Vector3 other : places) nearest = std::min(nearest, Vector3::Distance(place, other));
  return nearest;
}

// Collects candidates in the first furnishing and strikes out what a later one blocks. Print then
// chooses among those left.
class SpotFinder {
 public:
  explicit SpotFinder(const Ref<GameObject>& prefab) {
    constexpr int kFurnishings = 30;
    for (int i = 0; i < kFurnishings; ++i) {
      const auto object = Object::Instantiate(prefab);
      // The later furnishings can just take places away; ground that appears first in one of them
      // isn't considered.
      if (i == 0) Explore(*object->GetComponent<Room>());
      std::erase_if(ground_, [](Vector3 place) { return !IsFree(place); });
      std::erase_if(air_, [](Vector3 place) {
        return SceneObjectUtility::IsBuried(place) ||
               Physics::CheckSphere(place, 2.2f, kSolidLayers);
      });
      // Has to happen before the last object is destroyed, since the lines of sight need its
      // walls.
      if (i == kFurnishings - 1) PrintNodes();
      Object::DestroyImmediate(object);
    }
  }

  /// As far from each other as can be. What one may take stays on the ground, where the fights are;
  /// every other machine waits above it where there is a way up.
  void Print(const char* type, int count, float fromWays, float up) {
    // Picks one place at a time, the one with the best score. Distance counts up to 30 m; each
    // second pick gets 15 more for a place above kHigh, so a high one 20 m off (35) beats a low
    // one 30 m off (30).
    constexpr float kApart = 4, kHigh = -17, kFarEnough = 30;
    Places own;
    for (int i = 0; i < count; ++i) {
      float best = 0;
      Vector3 chosen;
      for (Vector3 place : ground_) {
        // taken_ holds the picks of earlier calls, too, so different kinds keep apart and the
        // order of the calls decides who chooses first.
        if (Nearest(ways_, place) < fromWays || Nearest(taken_, place) < kApart) continue;
        if (up == 0 && place.y > kHigh) continue;
        const float score =
            std::min(Nearest(own, place), kFarEnough) + (i % 2 && place.y > kHigh ? 15 : 0);
        if (score > best) best = score, chosen = place;
      }
      // Nothing suitable is left, so fewer than count are printed.
      if (best == 0) return;
      own.push_back(chosen);
      taken_.push_back(chosen);
      Print(type, chosen + Vector3::Up * up);
    }
  }

 private:
  void Explore(Room& room) {
    for (const ConnectionPoint& way : room.ConnectionPoints()) {
      // The same 3 m inside the way at which the rooms' test measures its distances; FindFloor
      // lowers the stored place.
      ways_.push_back(way.localPosition + way.localRotation * Vector3::Back * 3);
      FindFloor(ways_.back(), 5);
    }
    // In a room 64 m wide inside is 26.5 and across 8, so the air gets 7 by 7 places at three
    // heights, 147 in all.
    const float half = room.Bounds().extents.x, inside = half - 5.5f, across = half / 4;
    const Walk walk(ways_[0]);
    for (Vector3 place : walk.Places())
      if (std::max(std::abs(place.x), std::abs(place.z)) < inside) ground_.push_back(place);
    for (float x = -3 * across; x <= 3 * across; x += across)
      for (float z = -3 * across; z <= 3 * across; z += across)
        for (float y : {-14.f, -2.f, 18.f}) air_.push_back({x, y, z});
  }

  /// Each sees an older one, and most of what none saw before.
  void PrintNodes() {
    // Shorter than the 50 m that the rooms' test allows, which leaves a margin.
    constexpr float kFar = 40;
    const auto sees = [](Vector3 from, Vector3 to) {
      return Vector3::Distance(from, to) < kFar && !Physics::Linecast(from, to, kSolidLayers);
    };
    Places nodes, unseen = air_;
    while (true) {
      // A place sees itself, so one that sees nothing else new counts 1 and isn't chosen. Each
      // node thus takes at least two from unseen, and the loop ends.
      std::ptrdiff_t most = 1;
      Vector3 best;
      for (Vector3 place : air_) {
        const auto isSeen = [&](Vector3 other) { return sees(place, other); };
        // The first node is free of this; each later one has to see a node already chosen, which
        // keeps them connected.
        if (!nodes.empty() && std::none_of(nodes.begin(), nodes.end(), isSeen)) continue;
        const auto count = std::count_if(unseen.begin(), unseen.end(), isSeen);
        if (count > most) most = count, best = place;
      }
      if (most == 1) return;
      nodes.push_back(best);
      std::erase_if(unseen, [&](Vector3 place) { return sees(best, place); });
      Print("NavNode", best);
    }
  }

  static void Print(const char* type, Vector3 at) {
    // Compared as string_view, because two char pointers would compare addresses.
    const bool isTurned = at.z > 0 && type == std::string_view("ItemSpawnPoint");  // to the middle
    std::printf("      { \"position\": [%.0f, %.4g, %.0f], %s\"components\": { \"%s\": {} } },\n",
                at.x, std::round(at.y * 10) / 10, at.z,
                isTurned ? "\"rotation\": [0, 180, 0], " : "", type);
  }

  Places ways_, ground_, air_, taken_;
};

}  // namespace

TEST(RoomSpots, AreFoundForANewRoom) {
  const char* name = std::getenv("ROOM_SPOTS");
  if (!name) GTEST_SKIP() << "ROOM_SPOTS names no room";
  World world;
  // A fixed seed, so the same room gets the same proposals again.
  Random::InitState(1);
  bool isThere = false;
  for (const Ref<GameObject> prefab : Resources::LoadAll<GameObject>("modules")) {
    if (!prefab->GetComponent<Room>() || !Resources::NameOf(*prefab).ends_with(name)) continue;
    isThere = true;
    SpotFinder finder(prefab);
    // Each kind keeps further from the ways than it must: machines 13 m where the rooms' test asks
    // for more than 9. They also get more spots than the least number.
    finder.Print("ActorSpawnPoint", 6, 13, 1);
    finder.Print("ItemSpawnPoint", 5, 7, 0);
    finder.Print("ObjectSpawnPoint", 4, 7, 0);
  }
  EXPECT_TRUE(isThere) << "There is no room " << name;
}

}  // namespace halvorn
