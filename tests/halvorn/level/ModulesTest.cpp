// Every room in assets/modules: it goes together with the others, and one can walk in it. The page
// beside them tells what a room needs.

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <tuple>

#include "engine/World.h"
#include "engine/base/Text.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Resources.h"
#include "halvorn/Layers.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/world/spots/NavNode.h"

using namespace halvorn;

namespace {

constexpr float kStep = 0.8f;  ///< metres that the player climbs without a jump

/// The floor under a place, at most so far below; none gives false.
bool FindFloor(Vector3& place, float reach) {
  const RaycastHit floor = Physics::Raycast(place, Vector3::Down, reach, kSolidLayers);
  if (floor) place = floor.point;
  return bool(floor);
}

bool HasRoomToStand(Vector3 floor) {
  return !Physics::CheckCapsule(floor + Vector3::Up * 0.9f, floor + Vector3::Up * 1.4f, 0.4f,
                                kSolidLayers);
}

/// All places that one can walk to, a metre apart.
class Walk {
 public:
  explicit Walk(Vector3 start) {
    Visit(start);
    for (std::size_t i = 0; i < places_.size(); ++i)
      for (Vector3 way : {Vector3::Forward, Vector3::Back, Vector3::Left, Vector3::Right}) {
        Vector3 next = places_[i] + way + Vector3::Up * kStep;
        if (FindFloor(next, 2 * kStep) && HasRoomToStand(next)) Visit(next);
      }
  }
  bool Reaches(Vector3 place) const { return seen_.count(Key(place)); }

 private:
  static std::tuple<int, int, int> Key(Vector3 place) {
    return {Mathf::RoundToInt(place.x), Mathf::FloorToInt(place.y / 2 + 0.5f),
            Mathf::RoundToInt(place.z)};
  }
  void Visit(Vector3 place) {
    if (seen_.insert(Key(place)).second) places_.push_back(place);
  }
  std::vector<Vector3> places_;
  std::set<std::tuple<int, int, int>> seen_;
};

template <class T>
void ExpectSpots(const Room& room, bool onFloor) {
  const auto spots = room.GetComponentsInChildren<T>();
  EXPECT_FALSE(spots.empty()) << "no " << T::Info().name;
  for (const Ref<T> spot : spots) {
    Vector3 place = spot->transform->Position() + Vector3::Up * 0.5f;
    const bool stands = !onFloor || (FindFloor(place, 2) && HasRoomToStand(place));
    EXPECT_TRUE(stands) << T::Info().name << " at " << place.x << " " << place.y << " " << place.z;
  }
}

}  // namespace

TEST(Modules, CanBeWalkedThrough) {
  World world;
  int count = 0;
  for (const Ref<GameObject> prefab : Resources::LoadAll<GameObject>("modules")) {
    if (!prefab->GetComponent<Room>()) continue;
    SCOPED_TRACE(Resources::NameOf(*prefab));
    ++count;
    const auto object = Object::Instantiate(prefab);
    Room& room = *object->GetComponent<Room>();
    const Vector3 extent = ModuleVolume::Extent(room.moduleVolume.size);
    EXPECT_GE(extent.x, 64);
    EXPECT_EQ(room.Bounds(), Bounds(Vector3::Zero, extent));
    EXPECT_FALSE(room.awakeObjects.empty());

    std::vector<Vector3> thresholds;
    for (const ConnectionPoint& point : room.ConnectionPoints()) {
      SCOPED_TRACE(Text("way ", point.cell.ToString()));
      EXPECT_FALSE(Physics::CheckSphere(point.localPosition + Vector3::Down, 2.5f, kSolidLayers));
      Vector3 inside = point.localPosition + point.localRotation * Vector3::Back * 3;
      EXPECT_TRUE(FindFloor(inside, 5));
      EXPECT_NEAR(inside.y, point.localPosition.y - 4, 0.2f);
      thresholds.push_back(inside);
    }
    ASSERT_FALSE(thresholds.empty());
    const Walk walk(thresholds[0]);
    for (Vector3 place : thresholds)
      EXPECT_TRUE(walk.Reaches(place) || room.HasAnyTag({"lifts"}))
          << "no way on foot to " << place.x << " " << place.y << " " << place.z;

    ExpectSpots<ItemSpawnPoint>(room, true);
    ExpectSpots<ObjectSpawnPoint>(room, true);
    ExpectSpots<ActorSpawnPoint>(room, true);
    ExpectSpots<NavNode>(room, false);
    ExpectSpots<MountSpawnPoint>(room, false);
    Object::DestroyImmediate(object);
  }
  EXPECT_GE(count, 5);
}
