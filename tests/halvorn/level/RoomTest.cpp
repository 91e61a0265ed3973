/*
 * Builds small levels of box-shaped rooms in code and checks how rooms sleep and wake, how
 * doorways become ways, walls or exits, and how meshes are baked and coloured. RowOfRooms makes
 * the rooms and gathers their doorways in the level's manager; its Join settles them once all
 * rooms stand. Tests that destroy or bake something step the world before they look at what is
 * left.
 */
#include "halvorn/level/rooms/Room.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/RoomMeshBaker.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {
namespace {

// Rooms have to be added before Join, which goes through the doorways gathered by then.
struct RowOfRooms {
  World world;
  Ref<LevelManager> manager = world.Create<LevelManager>();

  /// A box of 64 m with a way in the middle of each side.
  Ref<Room> Add(Vector3 place, void (*prepare)(Room&) = nullptr) {
    const auto object = world.Create("Room", place);
    // Kept inactive until its fields are filled, because waking builds the doorways from
    // doorCells; they are read right after SetActive(true).
    object->SetActive(false);
    const auto room = object->AddComponent<Room>();
    room->moduleVolume.size = ModuleSize::Large;
    for (int side = 0; side < 4; ++side) room->doorCells.push_back({.side = side});
    if (prepare) prepare(*room);
    object->SetActive(true);
    for (const Ref<Doorway> doorway : room->doorways) manager->levelDoorways.push_back(doorway);
    return room;
  }
  void Join() {
    // Two passes: whether a doorway gets a door or a wall depends on its connections, so all must
    // be connected before the first is placed.
    for (const Ref<Doorway> doorway : manager->levelDoorways) doorway->Connect();
    for (const Ref<Doorway> doorway : manager->levelDoorways) doorway->PlaceDoorOrWall();
  }
};

// In the order of the sides. As the tests below show, side 2 looks towards greater x and side 3
// towards smaller x.
std::vector<int> DoorTypes(const Room& room) {
  std::vector<int> types;
  for (const Ref<Doorway> doorway : room.doorways) types.push_back(doorway->door->deviceType);
  return types;
}

// Static, which sets these cubes apart from moving parts when meshes are baked.
Ref<MeshRenderer> AddCube(Ref<Transform> parent, Ref<Material> paint) {
  const auto cube = GameObject::Create("Cube", parent)->AddComponent<MeshRenderer>();
  cube->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  cube->SetMaterial(paint);
  cube->gameObject->isStatic = true;
  return cube;
}

constexpr int kWay = 0, kWall = 1, kExit = 2;

}  // namespace

/// A key in a cache is needed from afar, too.
TEST(Room, KeepsItsSignsOnTheMapWhileItSleeps) {
  RowOfRooms level;
  const auto room = level.Add(
      {}, [](Room& room) { room.awakeObjects = {GameObject::Create("Finds", room.transform)}; });
  // The sign hangs below an awake object, so it is switched off along with it, and its icon has to
  // outlast that.
  const auto sign =
      GameObject::Create("Key", room->awakeObjects[0]->transform)->AddComponent<MapIconView>();
  const Ref<GameObject> icon = sign->GetIconObject();
  // Twice, so that an icon made anew at a later waking would be noticed.
  for (int time = 0; time < 2; ++time) {
    room->Deactivate();
    level.world.Step();
    EXPECT_TRUE(icon);
    room->Activate();
    EXPECT_EQ(sign->GetIconObject(), icon);
  }
  // Destroyed while the room sleeps: the icon must go with its sign even then.
  room->Deactivate();
  Object::Destroy(sign->gameObject);
  level.world.Step();
  EXPECT_FALSE(icon);
  EXPECT_TRUE(MapIconView::All().empty());
}

TEST(RoomMeshBaker, KeepsTogetherWhatSleepsTogether) {
  RowOfRooms level;
  const auto room = level.Add({}, [](Room& room) {
    const Ref<Material> paint = new Material;
    const auto cover = GameObject::Create("Cover", room.transform);
    room.awakeObjects = {cover};
    // Two cubes below the cover and two in the room itself, all of one material, so nothing but
    // their sleeping keeps the pairs apart.
    for (const auto& parent : {cover->transform, cover->transform, room.transform, room.transform})
      AddCube(parent, paint);
  });
  const auto lamp = GameObject::Create("Lamp", room->transform)->AddComponent<Light>();
  const auto moving = GameObject::Create("Leaf", room->transform)->AddComponent<MeshRenderer>();
  const auto platform =
      AddCube(room->transform, room->GetComponentInChildren<MeshRenderer>()->sharedMaterial());
  // A static cube of the same material, but with a Rigidbody it can move and has to stay on its
  // own.
  platform->gameObject->AddComponent<Rigidbody>();
  level.manager->gameObject->AddComponent<RoomMeshBaker>()->BakeRooms({room});
  level.world.Step();
  // One mesh for the cover, one for the room, the leaf and the platform.
  EXPECT_EQ(room->GetComponentsInChildren<MeshRenderer>().size(), 4u);
  EXPECT_TRUE(moving);
  EXPECT_TRUE(platform);
  EXPECT_TRUE(lamp);
  room->Deactivate(true);
  // The cover sleeps and takes its baked mesh along; were all four cubes one mesh, it would stay
  // or vanish as a whole.
  EXPECT_EQ(room->GetComponentsInChildren<MeshRenderer>().size(), 3u);
}

TEST(RoomMeshBaker, TakesOnlyWhatAGroupLists) {
  World world;
  const Ref<Material> paint = new Material;
  const auto baker = world.Create<RoomMeshBaker>();
  const auto group = GameObject::Create("Group", baker->transform)->AddComponent<MeshBakeGroup>();
  // Alike in parent and material, so the group's list alone makes the difference.
  const auto first = AddCube(group->transform, paint), second = AddCube(group->transform, paint),
             loose = AddCube(group->transform, paint);
  group->objects = {first->gameObject, second->gameObject};
  baker->BakeOwnChildren();
  world.Step();
  EXPECT_FALSE(first || second);
  EXPECT_TRUE(loose);
}

TEST(Doorway, LeadsToTheNextRoomOrOnceOutside) {
  RowOfRooms level;
  const auto west = level.Add({});
  // The rooms are 64 m wide, so this leaves a gap of 0.3 m between the two ways.
  const auto east = level.Add({64.3f, 0, 0});  // near enough
  const auto forced = level.Add({0, 0, 500}, [](Room&) {});
  forced->doorways[3]->forceDoor = true;
  level.Join();

  // Side 0 becomes the way outside in each room, side 2 of west meets side 3 of east, and the
  // remaining sides are closed. The third room has no neighbour, and forceDoor gives it a second
  // exit at side 3.
  EXPECT_EQ(DoorTypes(*west), (std::vector{kExit, kWall, kWay, kWall}));
  EXPECT_EQ(DoorTypes(*east), (std::vector{kExit, kWall, kWall, kWay}));
  EXPECT_EQ(DoorTypes(*forced), (std::vector{kExit, kWall, kWall, kExit}));
  // Both sides share one door, and each room lists the other once.
  EXPECT_EQ(west->doorways[2]->door, east->doorways[3]->door);
  EXPECT_EQ(west->neighbours, std::vector{east});
  EXPECT_EQ(east->neighbours, std::vector{west});

  east->doorways[0]->WallOff();
  EXPECT_EQ(DoorTypes(*east)[0], kWall);
}

TEST(Doorway, KeepsTheSceneryOfWhatItBecomes) {
  RowOfRooms level;
  const auto room = level.Add({}, [](Room& room) {
    for (ConnectionCell& cell : room.doorCells) {
      cell.wallObjects = {GameObject::Create("Plaster", room.transform)};
      cell.openingObjects = {GameObject::Create("Steps", room.transform)};
    }
  });
  level.Join();
  const auto hasWay = [&](int cell) {
    const ConnectionCell& it = room->doorCells[cell];
    // Just one of the two may be visible, whatever the doorway has become.
    EXPECT_NE(it.openingObjects[0]->activeSelf(), it.wallObjects[0]->activeSelf());
    return it.openingObjects[0]->activeSelf();
  };
  // The room stands alone, so cell 0 is its exit, and an exit shows the opening's scenery, too.
  EXPECT_TRUE(hasWay(0));
  EXPECT_FALSE(hasWay(1));
  room->doorways[0]->WallOff();
  EXPECT_FALSE(hasWay(0));
}

TEST(Doorway, TakesNoMoreNeighboursThanItsRoomWants) {
  RowOfRooms level;
  // Both neighbours would fit, but side 2 gets the single connection and side 3 is walled up.
  const auto middle = level.Add({}, [](Room& room) { room.maxConnections = 1; });
  level.Add({64, 0, 0});
  level.Add({-64, 0, 0});
  level.Join();
  EXPECT_EQ(middle->connections.size(), 1);
  EXPECT_EQ(DoorTypes(*middle), (std::vector{kExit, kWall, kWay, kWall}));
}

TEST(Room, PutsToSleepWhatIsInIt) {
  RowOfRooms level;
  const auto room = level.Add({}, [](Room& room) {
    GameObject::Create("Lamp", room.transform)->AddComponent<Light>();
    room.awakeObjects = {GameObject::Create("Cover", room.transform)};
  });
  // The room reaches from -32 to 32 m, so 10 is in it and 40 is not.
  const auto inside = level.world.Create<StunnableBody>({10, 0, 0});
  const auto outside = level.world.Create<StunnableBody>({40, 0, 0});
  level.manager->allBodies = {inside, outside};

  room->Deactivate();
  EXPECT_TRUE(inside->isAsleep && !outside->isAsleep);
  EXPECT_FALSE(room->sleepingLights.at(0)->activeSelf());
  EXPECT_FALSE(room->awakeObjects[0]->activeSelf());

  room->Activate();
  EXPECT_FALSE(inside->isAsleep);
  EXPECT_TRUE(room->sleepingLights[0]->activeSelf() && room->awakeObjects[0]->activeSelf());

  // Put to sleep by itself while the room is awake: a plain Activate changes nothing then, a
  // forced one wakes what is inside.
  inside->Sleep();
  room->Activate();  // it is awake already
  EXPECT_TRUE(inside->isAsleep);
  room->Activate(true);
  EXPECT_FALSE(inside->isAsleep);

  const auto lamp = room->sleepingLights[0];
  // Waking must restore what the room itself switched off, and not what somebody else had switched
  // off before.
  lamp->SetActive(false);  // for good, as over a cache that has been opened
  room->Activate(true);
  EXPECT_FALSE(lamp->activeSelf());
  room->Deactivate();
  room->Activate();
  EXPECT_FALSE(lamp->activeSelf());
}

TEST(Room, SetsFreeWhoActsInIt) {
  RowOfRooms level;
  const auto room = level.Add({100, 0, 0}, [](Room& room) {
    GameObject::Create("Machine", room.transform)->AddComponent<StunnableBody>();
  });
  const auto machine = Object::FindObjectOfType<StunnableBody>();
  // It leaves the room's hierarchy, but still counts as in the room, where it stands.
  EXPECT_FALSE(machine->transform->Parent());
  EXPECT_TRUE(room->ContainsComponent(machine));
}

TEST(Room, TakesAwayWhatStandsInAnotherRoom) {
  RowOfRooms level;
  const auto room = level.Add({}, [](Room& room) {
    // The walls are at 32 m, so both stick out; the neighbour's volume covers x from 32 to 96 and
    // holds the first one alone.
    for (float x : {40.f, -40.f}) {
      const auto fin = GameObject::Create("Fin", room.transform);
      fin->transform->SetLocalPosition({x, 0, 0});
      fin->AddComponent<BoxCollider>();
      room.exteriorObjects.push_back(fin);
    }
  });
  level.Add({64, 0, 0}, [](Room& room) {
    const auto volume = room.gameObject->AddComponent<BoxCollider>();
    volume->SetSize({64, 64, 64});
    // Switched off as a collider, it still has to count as part of the room.
    volume->SetEnabled(false);
    room.extraVolumes = {volume};
  });
  room->TrimExteriorObjects();
  EXPECT_FALSE(room->exteriorObjects[0]->activeSelf());
  EXPECT_TRUE(room->exteriorObjects[1]->activeSelf());
}

TEST(Room, TakesTheColoursOfItsLevel) {
  RowOfRooms level;
  const auto map = level.world.Create<RunMapManager>();
  ContentRoller choice;
  Ref<RewardDefinition> content =
      Ref<RewardDefinition>::From((new RewardDefinition)->Tracked::Id());
  // The entry "Trail" has to fit the object "Trail 1" below.
  content->palette = {{"Trail", Color::Red}};
  choice.content = content;
  map->selectedChoice = &choice;

  const auto room = level.Add({}, [](Room& room) {
    const auto trail = GameObject::Create("Trail 1", room.transform)->AddComponent<MeshRenderer>();
    trail->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
    trail->SetMaterial(Resources::Load<Material>("paint"));
    room.bakedRenderers = {trail};
  });
  room->ApplyPalette();
  const auto trail = room->GetComponentInChildren<MeshRenderer>();
  const auto mesh = trail->sharedMesh();
  // The colours go into a mesh of its own, as painting the shared cube would colour each user of
  // it.
  EXPECT_NE(mesh, Mesh::Primitive(PrimitiveType::Cube));
  // Six faces of two triangles with three corners each make 36.
  EXPECT_EQ(mesh->vertices.size(), 36);  // no face shares a corner with another
  EXPECT_EQ(mesh->colors.at(0), Color32(Color::Red));
}

}  // namespace halvorn
