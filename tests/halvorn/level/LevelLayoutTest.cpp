/*
 * Builds whole levels out of room prefabs and checks that they hold together: the rooms join,
 * don't overlap, can be walked through and suit their place. A level takes two steps, first
 * GenerateLayout, which makes the slots, then the placing of rooms in them, which needs frames to
 * pass. Some tests stop after the first step, some use the Level helper, which also fits the
 * doors, and others spawn the real manager and wait for its stage. Each manager is given a pointer
 * to its choice and is destroyed before the next level is built.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/level/modules/ModulePlacer.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "tests/halvorn/level/Walk.h"

namespace halvorn {
namespace {

/// The rooms of a level, built from its seed as far as they stand side by side and have their
/// doors.
struct Level {
  Ref<LevelManager> manager;
  Ref<FloorDefinition> floor = new FloorDefinition;
  // The manager keeps a pointer to this member, so a Level may be neither copied nor moved.
  ContentRoller choice;

  Level(World& world, int seed, LayoutKind kind, bool othersDraw = false)
      : manager(world.Create<LevelManager>()) {
    choice.seed = seed;
    choice.layoutKind = kind;
    choice.floorDefinition = floor;
    // Every fourth seed gets a larger floor. As the tests choose the kind by seed % 5, and 4 and 5
    // have no common divisor, twenty seeds in a row bring each kind in both sizes.
    if (seed % 4 == 0)
      floor->layoutParameters = {.splitRounds = 3,
                                 .width = 16,
                                 .height = 16,
                                 .minCells = 18,
                                 .maxCells = 26,
                                 .bigRoomCount = 3};
    manager->levelChoice = &choice;
    manager->slotPrefab = Resources::Load<GameObject>("modules/slot")->GetComponent<ModulePlacer>();
    manager->moduleList = Room::Prefabs();

    manager->GenerateLayout();
    // The coroutine goes on only while the world steps. The limit of 1000 frames keeps a placement
    // that never ends from hanging the tests.
    manager->StartCoroutine(manager->PlaceModules());
    for (int frame = 0; !manager->Stands() && frame < 1000; ++frame) {
      // Uses up a number from the shared generator between the frames, as other things in the game
      // would.
      if (othersDraw) Random::value();
      world.Step();
    }
    for (const Room& room : Alive(Rooms()))
      for (const Ref<Doorway> doorway : room.doorways) manager->levelDoorways.push_back(doorway);
    // Two loops, not one: each doorway has been connected before the first is given its door or
    // wall, so none is judged while the other side is still unknown.
    for (Doorway& doorway : Alive(manager->levelDoorways)) doorway.Connect();
    for (Doorway& doorway : Alive(manager->levelDoorways)) doorway.PlaceDoorOrWall();
  }

  // This body runs before the members go, so the manager never outlives the choice that it points
  // to. It is destroyed at once, so that the next level finds the place empty.
  ~Level() { Object::DestroyImmediate(manager->gameObject); }

  const std::vector<Ref<Room>>& Rooms() const { return manager->levelRooms; }
  std::string Describe() const {
    std::string text;
    for (const Room& room : Alive(Rooms())) {
      const Vector3 place = room.transform->Position();
      // Rounded to whole degrees, so that a tiny error in the angle doesn't make two equal levels
      // differ.
      text += Text(room.Name(), " at ", place.x, " ", place.y, " ", place.z, " turned by ",
                   Mathf::RoundToInt(room.transform->EulerAngles().y), ", ways to ",
                   room.connections.size(), "\n");
    }
    return text;
  }
};

// Goes by the neighbours of the rooms as they were built, not by the plan, so a way that didn't
// come about shows up as one part too many.
int CountParts(const std::vector<Ref<Room>>& rooms) {
  int parts = 0;
  std::set<Ref<Room>> seen;
  for (const Ref<Room> first : rooms) {
    if (!seen.insert(first).second) continue;
    ++parts;
    std::vector<Ref<Room>> walk{first};
    for (std::size_t i = 0; i < walk.size(); ++i)
      for (const Ref<Room> next : walk[i]->neighbours)
        if (seen.insert(next).second) walk.push_back(next);
  }
  return parts;
}

}  // namespace

TEST(LevelLayout, JoinsTheRoomsOfAnyLevel) {
  World world;
  const int partsByKind[] = {1, 1, 2, 1, 3};
  for (int seed = 1; seed <= 300; ++seed) {
    const int kind = seed % 5;
    const Level level(world, seed, LayoutKind(kind));
    SCOPED_TRACE(Text("seed ", seed, ", kind ", kind, "\n", level.Describe()));

    // Each slot has to have its room; one that nothing fitted would be missing here.
    EXPECT_EQ(level.Rooms().size(), level.manager->moduleSlots.size());
    EXPECT_EQ(CountParts(level.Rooms()), partsByKind[kind]);
    for (Room& room : Alive(level.Rooms())) {
      // Made a little smaller, because rooms that stand wall to wall touch and would otherwise
      // count as intersecting.
      Bounds inside = room.Bounds();
      inside.Expand(-1);
      for (Room& other : Alive(level.Rooms()))
        EXPECT_TRUE(&room == &other || !inside.Intersects(other.Bounds()));
      for (const Ref<Doorway> doorway : room.doorways) EXPECT_TRUE(doorway->door);
    }
    if (HasFailure()) return;
  }
}

TEST(LevelLayout, AlwaysHasAPlaceForAGreatMachine) {
  World world;
  ContentRoller choice;
  choice.floorDefinition = Resources::Load<FloorDefinition>("levels/floor-3");
  choice.leadFromPool = true;
  choice.layoutKind = LayoutKind::ThreeParts;
  choice.seed = 340;  // its small area can't be cut so
  const auto manager = world.Create<LevelManager>();
  manager->levelChoice = &choice;
  manager->slotPrefab = Resources::Load<GameObject>("modules/slot")->GetComponent<ModulePlacer>();
  manager->GenerateLayout();
  // Counted in the slots, before any room is placed: the layout has to mark exactly one of them.
  EXPECT_EQ(std::ranges::count(manager->moduleSlots, true, &ModulePlacer::useHostItemModules), 1);
}

TEST(LevelLayout, HasRoomsHoweverFewSquaresItIsGiven) {
  World world;
  for (const auto& [width, height] : {std::pair{5, 3}, {1, 5}, {5, 5}}) {
    const Ref<FloorDefinition> floor = new FloorDefinition;
    // Only the size is changed. The number of rooms asked for stays at its default, however little
    // space there is for them.
    floor->layoutParameters.width = width;
    floor->layoutParameters.height = height;
    ContentRoller choice;
    choice.floorDefinition = floor;
    choice.seed = 1;
    const auto manager = world.Create<LevelManager>();
    manager->levelChoice = &choice;
    manager->slotPrefab = Resources::Load<GameObject>("modules/slot")->GetComponent<ModulePlacer>();
    manager->GenerateLayout();
    EXPECT_FALSE(manager->moduleSlots.empty()) << width << " x " << height;
    Object::DestroyImmediate(manager->gameObject);
  }
}

TEST(LevelLayout, ShowsRoomsThatOnlyItsPlaceHas) {
  World world;
  world.Spawn("levels/roster");
  const auto floor = Resources::Load<FloorDefinition>("levels/floor-4");
  constexpr int kLevels = 60;
  for (const char* place : {"kiln", "cistern", "choir", "orchard", "crown"}) {
    const auto content = Resources::Load<RewardDefinition>(Text("levels/", place));
    int known = 0;
    for (int seed = 1; seed <= kLevels; ++seed) {
      ContentRoller choice(seed, floor->depth, floor, content);
      const auto manager = world.Spawn("levels/level-manager")->GetComponent<LevelManager>();
      manager->levelChoice = &choice;
      manager->BeginLevel();
      while (manager->stage < LevelManager::Stage::Placed) world.Step();
      // Adds at most 1 for each level, however many of its rooms have the tag, which is
      // "only-kiln" for the kiln. So more than 20 of the 60 levels have to show such a room.
      known += std::ranges::any_of(manager->moduleSlots, [&](const Ref<ModulePlacer>& slot) {
        return slot->chosenModule->HasAnyTag({Text("only-", place)});
      });
      Object::DestroyImmediate(manager->gameObject);
    }
    EXPECT_GT(known, kLevels / 3) << place;
  }
}

/// One level in three had a hall that he had just seen.
TEST(LevelLayout, HasOtherRoomsThanTheLevelThatHeHasWonBefore) {
  World world;
  world.Spawn("levels/roster");
  world.Create<SaveManager>();
  const auto floor = Resources::Load<FloorDefinition>("levels/floor-4");
  const auto content = Resources::Load<RewardDefinition>("levels/choir");
  // Holds the rooms of the level just before and no others, as it is replaced each time. A room
  // may come back after one level without it.
  std::set<Ref<Room>> before;
  for (int seed = 1; seed <= 20; ++seed) {
    ContentRoller choice(seed, floor->depth, floor, content);
    const auto manager = world.Spawn("levels/level-manager")->GetComponent<LevelManager>();
    manager->levelChoice = &choice;
    manager->BeginLevel();
    while (manager->stage < LevelManager::Stage::Placed) world.Step();
    std::set<Ref<Room>> rooms;
    for (const ModulePlacer& slot : Alive(manager->moduleSlots)) {
      rooms.insert(slot.chosenModule);
      EXPECT_FALSE(before.contains(slot.chosenModule)) << seed << ", " << slot.chosenModule->Name();
    }
    before = std::move(rooms);
    // Ends the level before it is destroyed, so that the next one has a finished level to differ
    // from.
    manager->AbortLevel();
    Object::DestroyImmediate(manager->gameObject);
  }
}

TEST(LevelLayout, LetsOneWalkFromRoomToRoom) {
  World world;
  const Level level(world, 2, LayoutKind::Standard);
  // The first place for items stands for the middle of a room. With at(), a room that has none
  // throws instead of reading beyond the end.
  auto centre = [](Room& room) { return room.itemSpawnPoints.at(0)->transform->Position(); };
  // The walk starts in the first room and has to reach all the others, so a layout that falls into
  // parts wouldn't do here.
  const Walk walk(centre(*level.Rooms()[0]));
  for (Room& room : Alive(level.Rooms())) EXPECT_TRUE(walk.Reaches(centre(room))) << room.Name();
}

TEST(LevelLayout, LeavesRoomBeforeWaysOutside) {
  World world;
  for (int seed = 1; seed <= 60; ++seed) {
    const Level level(world, seed, LayoutKind(seed % 5));
    for (const Doorway& way : Alive(level.manager->levelDoorways)) {
      if (way.door->deviceType != 2) continue;
      // The sphere covers what lies from 3.5 to 8.5 ahead of the doorway, so its own frame isn't
      // in the way, but anything solid in front of it is found.
      const Vector3 ahead = way.transform->Position() + way.transform->Forward() * 6;
      EXPECT_FALSE(Physics::CheckSphere(ahead, 2.5f, kSolidLayers))
          << "seed " << seed << ", " << way.room->Name() << " at " << ahead.x << " " << ahead.z;
    }
  }
}

TEST(LevelLayout, FollowsFromTheSeedWhateverElseDrawsNumbers) {
  World world;
  // Each Level here is a temporary that is gone by the end of its statement, so no two of them
  // stand in the same place.
  const std::string level = Level(world, 12, LayoutKind::Ring).Describe();
  // With the last argument true, other draws come between the frames, and yet every room has to
  // stand where it stood. The 13 below isn't divisible by 4, so its floor differs in size as well.
  EXPECT_EQ(Level(world, 12, LayoutKind::Ring, true).Describe(), level);
  EXPECT_NE(Level(world, 13, LayoutKind::Ring).Describe(), level);
}

}  // namespace halvorn
