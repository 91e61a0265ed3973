#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/scene/Resources.h"
#include "halvorn/level/modules/ModulePlacer.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/ContentRoller.h"
#include "halvorn/run/FloorDefinition.h"
#include "halvorn/run/LevelManager.h"

using namespace halvorn;

namespace {

/// The rooms of a level, built from its seed as far as they stand side by side.
struct Level {
  World world;
  Ref<LevelManager> manager = world.Create<LevelManager>();
  Ref<FloorDefinition> floor = new FloorDefinition;
  ContentRoller choice;

  Level(int seed, LayoutKind kind, const std::string& modules = "modules") {
    choice.seed = seed;
    choice.layoutKind = kind;
    choice.floorDefinition = floor;
    manager->levelChoice = &choice;
    manager->slotPrefab = Resources::Load<GameObject>("modules/slot")->GetComponent<ModulePlacer>();
    for (const Ref<GameObject> prefab : Resources::LoadAll<GameObject>(modules))
      if (const auto room = prefab->GetComponent<Room>()) manager->moduleList.push_back(room);
    manager->GenerateLayout();
  }

  void Place() {
    manager->PlaceModules();
    for (int frame = 0; !manager->placementDone && frame < 1000; ++frame) world.Step();
  }
  void Join() {
    for (const Room& room : Alive(manager->levelRooms))
      for (const Ref<Doorway> doorway : room.doorways) manager->levelDoorways.push_back(doorway);
    for (Doorway& doorway : Alive(manager->levelDoorways)) doorway.Connect();
    for (Doorway& doorway : Alive(manager->levelDoorways)) doorway.PlaceDoorOrWall();
  }
  std::string Describe() const {
    std::string text;
    for (const Room& room : Alive(manager->levelRooms)) {
      const Vector3 place = room.transform->Position();
      text += Text(room.Name(), " at ", place.x, " ", place.y, " ", place.z, " turned by ",
                   Mathf::RoundToInt(room.transform->EulerAngles().y), "\n");
    }
    return text;
  }
};

}  // namespace

TEST(LevelLayout, JoinsAllRoomsOfAnyLevel) {
  int frames = 0;
  for (int seed = 1; seed <= 40; ++seed)
    for (int kind = 0; kind < 5; ++kind) {
      Level level(seed, LayoutKind(kind));
      level.Place();
      level.Join();
      SCOPED_TRACE(Text("seed ", seed, ", kind ", kind, "\n", level.Describe()));
      std::set<Ref<Room>> reached;
      int parts = 0;
      for (const Ref<Room> first : level.manager->levelRooms) {
        if (!reached.insert(first).second) continue;
        ++parts;
        std::vector<Ref<Room>> walk{first};
        for (std::size_t i = 0; i < walk.size(); ++i)
          for (const Ref<Room> next : walk[i]->neighbours)
            if (reached.insert(next).second) walk.push_back(next);
      }
      const int partsByKind[] = {1, 1, 2, 1, 3};
      EXPECT_EQ(parts, partsByKind[kind]);
      EXPECT_EQ(level.manager->levelRooms.size(), level.manager->moduleSlots.size());
      if (HasFailure()) return;
    }
}
