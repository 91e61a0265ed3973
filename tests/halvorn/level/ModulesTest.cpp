// Every room in assets/modules: it goes together with the others, and one can walk in it. The page
// beside them tells what a room needs.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/combat/pickups/Pickups.h"
#include "halvorn/level/modules/RandomChildActivator.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/world/FlashToggler.h"
#include "halvorn/world/devices/ScriptedSequenceController.h"
#include "halvorn/world/zones/AlertMaterialSwap.h"
#include "halvorn/world/zones/LaunchPad.h"
#include "tests/halvorn/level/Walk.h"

namespace halvorn {
namespace {

/// There are enough, and one can walk to each if a way is given.
template <class T>
void ExpectSpots(const Room& room, std::size_t least, const Walk* walk = nullptr) {
  // Without a walk the spots may hang in the air, and the checks for a floor and a way on foot are
  // left out.
  const auto spots = room.GetComponentsInChildren<T>();
  EXPECT_GE(spots.size(), least) << "too few of " << T::Info().name;
  for (const Ref<T> spot : spots) {
    const Vector3 at = spot->transform->Position();
    const std::string name = Text(T::Info().name, " at ", at.x, " ", at.y, " ", at.z);
    // Raised a little, so that the floor on which the spot lies doesn't count as burying it.
    Vector3 place = at + Vector3::Up * 0.3f;
    EXPECT_FALSE(SceneObjectUtility::IsBuried(place)) << "in something: " << name;
    if (!walk) continue;
    // FindFloor moves place down onto the floor, so this has to come before Reaches, which is
    // asked about the lowered place.
    EXPECT_TRUE(FindFloor(place, 2) && HasRoomToStand(place)) << "nobody can stand: " << name;
    EXPECT_TRUE(walk->Reaches(place) || room.HasAnyTag({"lifts"})) << "no way on foot: " << name;
  }
}

/// The nodes to which no node leads that is seen from one of these places.
std::vector<Vector3> NodesOutOfReach(const Room& room, std::vector<Vector3> seen) {
  // Spreads from the given places like a flood: a node once seen becomes a place to see from. With
  // free sight from 0 and nodes at 40, 80 and 140 m in a row, the first round takes 40, the second
  // 80, and the third nothing, since 140 is 60 m from the nearest; so 140 is returned.
  constexpr float kWayOn = 50;  // metres
  std::vector<Vector3> left;
  for (const Ref<NavNode> node : room.GetComponentsInChildren<NavNode>())
    left.push_back(node->transform->Position());
  for (bool goesOn = true; goesOn;) {
    const auto isSeen = [&](Vector3 node) {
      return std::ranges::any_of(seen, [&](Vector3 from) {
        return Vector3::Distance(from, node) < kWayOn &&
               !Physics::Linecast(from, node, kSolidLayers);
      });
    };
    // Puts the unseen nodes first and the newly seen ones from rest on. They are copied to seen
    // before they are erased from left, and a round that finds none ends the loop.
    const auto rest = std::partition(left.begin(), left.end(), std::not_fn(isSeen));
    goesOn = rest != left.end();
    seen.insert(seen.end(), rest, left.end());
    left.erase(rest, left.end());
  }
  return left;
}

/// Machines wait in the air where one can get at them, and come from there to wherever he is.
void ExpectNodesWithinReach(const Room& room, std::vector<Vector3> places) {
  // The places given lie near the ground, but one looks for a dart from the height of one's eyes.
  constexpr float kEyes = 1.6f;  // metres
  for (Vector3& place : places) place += Vector3::Up * kEyes;
  for (const Vector3 node : NodesOutOfReach(room, places))
    ADD_FAILURE() << "nobody gets at a dart at " << node.x << " " << node.y << " " << node.z;
  // One node is enough to start from: if the nodes fall into groups that don't see each other,
  // those outside its group are left over.
  const Vector3 first = room.GetComponentInChildren<NavNode>()->transform->Position();
  for (const Vector3 node : NodesOutOfReach(room, {first}))
    ADD_FAILURE() << "a dart stays away from " << node.x << " " << node.y << " " << node.z;
}

/// As light as a dart, and as fast.
Ref<Rigidbody> AddFlyer(World& world, Vector3 place) {
  // Without gravity just the velocity and forces that a test gives it move it, apart from what it
  // hits.
  const auto ball = world.Create("Ball", place);
  ball->layer = Layer::Actor;
  ball->AddComponent<SphereCollider>()->SetRadius(0.6f);
  const auto body = ball->AddComponent<Rigidbody>();
  body->SetMass(2);
  body->useGravity = false;
  body->continuous = true;
  return body;
}

/// Wherever one falls to, one gets out again.
void ExpectNoTraps(const Walk& walk, Vector3 start) {
  // Compares two searches: anywhere starts with kHeight and so finds places that the plain walk
  // may not. For each place that the plain walk lacks, there must be a way back to start.
  constexpr float kHeight = 64;
  const Walk anywhere(start, kHeight);
  std::vector<Walk> fallen;
  for (const Vector3 place : anywhere.Places()) {
    // A place that an earlier fallen walk reaches needs no search of its own, which keeps the
    // number of long searches small.
    const auto holds = [&](const Walk& known) { return known.Reaches(place); };
    if (holds(walk) || std::any_of(fallen.begin(), fallen.end(), holds)) continue;
    fallen.emplace_back(place);
    EXPECT_TRUE(Walk(place, kHeight, &start).Reaches(start))
        << "no way out of " << place.x << " " << place.y << " " << place.z;
  }
}

/// Coins hang where one sees and gets them, whatever stands beside them or is put there.
void ExpectFreeCoins(const Room& room) {
  // For each kind of spawn point the list holds a place at the floor; the distance is then
  // measured from a metre above it. A coin 1.5 m over such a place is 0.5 m from that point and
  // fails, one 2.5 m over it is 1.5 m away and passes.
  constexpr float kCoin = 0.3f, kStand = 1.2f;  // metres
  std::vector<Vector3> taken;
  for (const Ref<ItemSpawnPoint> spot : room.GetComponentsInChildren<ItemSpawnPoint>())
    taken.push_back(spot->transform->Position());
  for (const Ref<ObjectSpawnPoint> spot : room.GetComponentsInChildren<ObjectSpawnPoint>())
    taken.push_back(spot->transform->Position());
  for (const Ref<ActorSpawnPoint> spot : room.GetComponentsInChildren<ActorSpawnPoint>())
    taken.push_back(spot->transform->Position() + Vector3::Down);  // it lies a metre up
  for (const Ref<TokenPickup> coin : room.GetComponentsInChildren<TokenPickup>()) {
    const Vector3 at = coin->transform->Position();
    EXPECT_FALSE(SceneObjectUtility::IsTaken(at, kCoin))
        << "a coin in something at " << at.x << " " << at.y << " " << at.z;
    for (const Vector3 spot : taken)
      EXPECT_GT(Vector3::Distance(at, spot + Vector3::Up), kStand)
          << "a coin in what stands at " << spot.x << " " << spot.y << " " << spot.z;
  }
}

/// Who comes from the hall sees on a terminal how many rows of signs it asks for.
void ExpectTerminalsToFaceTheHall(const Room& room) {
  for (const Ref<ScriptedSequenceController> terminal :
       room.GetComponentsInChildren<ScriptedSequenceController>(true)) {
    const Vector3 at = terminal->transform->Position();
    // The room stands at the origin, so a position is also the direction away from the middle.
    // Forward has to point outwards: at (10, 0, 0) a forward of (1, 0, 0) gives 10, its opposite
    // -10.
    EXPECT_GT(Vector3::Dot(terminal->transform->Forward(), at), 0)
        << "a terminal's back at " << at.x << " " << at.y << " " << at.z;
  }
}

/// Launch pads throw over what stands there, not against it, and above springs there is nothing.
void ExpectFreeFlights(const Room& room) {
  constexpr float kBody = 0.5f, kThrow = 10;  // metres, with a jump on top
  for (const Ref<LaunchPad> pad : room.GetComponentsInChildren<LaunchPad>(true)) {
    // The points are read from the pad below, so they have to be computed first for where it
    // stands now.
    pad->RebuildPreview();
    const std::vector<Vector3>& way = pad->PreviewPoints();
    // Leaves out the start and the last third, where the flight comes down to the ground again. Of
    // 30 points it looks at 1 to 19.
    for (std::size_t i = 1; i < way.size() * 2 / 3; ++i)
      EXPECT_FALSE(Physics::CheckSphere(way[i] + Vector3::Up, kBody, kSolidLayers))
          << "a launch pad throws against something at " << way[i].x << " " << way[i].y << " "
          << way[i].z;
  }
  for (const Ref<AlertMaterialSwap> spring : room.GetComponentsInChildren<AlertMaterialSwap>()) {
    const Vector3 at = spring->transform->Position();
    // With its round ends the capsule reaches from 0.7 to 10.5 m above the spring, so the spring's
    // own low parts stay out of it.
    EXPECT_FALSE(Physics::CheckCapsule(at + Vector3::Up * 1.2f, at + Vector3::Up * kThrow, kBody,
                                       kSolidLayers))
        << "a spring throws against something above " << at.x << " " << at.y << " " << at.z;
  }
}

/// Who climbs ever higher stays in it, also under the open sky.
void ExpectNoWayOverTheWalls(Vector3 extent) {
  constexpr float kApart = 4, kFrom = 10;  // metres
  // What lies on the IgnoreRaycast layer counts as a roof here as well.
  constexpr LayerMask kHolds = kSolidLayers | 1 << Layer::IgnoreRaycast;
  const float x = extent.x / 2, z = extent.z / 2;
  // A grid of rays from 10 m up to the top of the room, beginning 1 m inside the walls. A room 64
  // m wide gets 16 columns, from -31 to 29; the inner loop sets z anew for each.
  for (Vector3 at(1 - x, kFrom, 0); at.x < x; at.x += kApart)
    for (at.z = 1 - z; at.z < z; at.z += kApart)
      EXPECT_TRUE(Physics::Raycast(at, Vector3::Up, extent.y / 2 - kFrom, kHolds))
          << "a way out over the walls at " << at.x << " " << at.z;
}

/// Each has a floor, and nothing stands in it. Gives a place just inside each.
std::vector<Vector3> ExpectWaysIn(Room& room) {
  // Local positions serve as world positions throughout, which holds because the room is
  // instantiated at the origin without a turn.
  std::vector<Vector3> thresholds;
  for (const ConnectionPoint& point : room.ConnectionPoints()) {
    SCOPED_TRACE(Text("the way of side, row and column ", point.cell.ToString()));
    // A way's point lies 4 m above its floor, so this sphere spans 0.5 to 5.5 m over the floor and
    // doesn't touch it.
    EXPECT_FALSE(Physics::CheckSphere(point.localPosition + Vector3::Down, 2.5f, kSolidLayers))
        << "the wall has no hole there, or something stands in it";
    // The point's forward looks out of the room, so Back leads inside. FindFloor then lowers the
    // place, and the height compared after it is that of the floor.
    Vector3 inside = point.localPosition + point.localRotation * Vector3::Back * 3;
    EXPECT_TRUE(FindFloor(inside, 5)) << "no floor behind it";
    EXPECT_NEAR(inside.y, point.localPosition.y - 4, 0.2f) << "a step behind it";
    thresholds.push_back(inside);
    // Further in than the threshold, as whoever arrives needs room to stand there and not just a
    // floor.
    Vector3 arrival = point.localPosition + point.localRotation * Vector3::Back * 7;
    EXPECT_TRUE(FindFloor(arrival, 5) && HasRoomToStand(arrival))
        << "whoever is carried into the level is set down in something";
  }
  return thresholds;
}

void ExpectRoomForThings(const Room& room, const Walk& walk) {
  ExpectSpots<ItemSpawnPoint>(room, 3, &walk);
  for (const Ref<ItemSpawnPoint> spot : room.GetComponentsInChildren<ItemSpawnPoint>()) {
    constexpr float kThing = 1.5f;
    const Vector3 at = spot->transform->Position();
    // The sphere begins 0.2 m above the spot, so an uneven floor doesn't count, and ends at 3.2 m.
    EXPECT_FALSE(Physics::CheckSphere(at + Vector3::Up * (kThing + 0.2f), kThing, kSolidLayers))
        << "a sun would stick in something at " << at.x << " " << at.y << " " << at.z;
    const float aside = spot->excludesFlaggedItems ? 0 : -2.3f;  // a coffer's terminal stands there
    // TransformPoint applies the spot's turn, so this looks the way the thing will face: from 1.4
    // to 4.2 m before it, at 1.5 m height.
    EXPECT_FALSE(Physics::Raycast(spot->transform->TransformPoint({aside, 1.5f, 1.4f}),
                                  spot->transform->Forward(), 2.8f, kSolidLayers))
        << "a thing's front to the wall at " << at.x << " " << at.y << " " << at.z;
    constexpr float kRound = 1.6f, kStep = 0.3f;  // metres; whatever is higher isn't the floor
    // Taken from the prefab, so that the check follows when the ring is moved there. Were it at
    // 0.05 m, each ray would go from 0.3 m down to 0.05 m, and a hit would mean floor above the
    // ring.
    const float ring = Resources::Load<GameObject>("props/life")->transform->LocalPosition().y;
    for (const Vector3 way : {Vector3::Left, Vector3::Right, Vector3::Forward, Vector3::Back})
      EXPECT_FALSE(Physics::Raycast(at + way * kRound + Vector3::Up * kStep, Vector3::Down,
                                    kStep - ring, kSolidLayers))
          << "the floor hides how much is left of what stands at " << at.x << " " << at.z;
  }
  ExpectSpots<ObjectSpawnPoint>(room, 3, &walk);
}

void ExpectRoomForMachines(const Room& room, const Walk& walk,
                           const std::vector<Vector3>& thresholds) {
  // A quiet room may do without machines, but the spots that it has are checked below like all
  // others.
  if (!room.HasAnyTag({"quiet"})) ExpectSpots<ActorSpawnPoint>(room, 4, &walk);
  for (const Ref<ActorSpawnPoint> spot : room.GetComponentsInChildren<ActorSpawnPoint>()) {
    constexpr float kMachine = 1.5f;
    const Vector3 at = spot->transform->Position();
    // The sphere's lowest point is the spot itself, which lies a metre above the ground.
    EXPECT_FALSE(Physics::CheckSphere(at + Vector3::Up * kMachine, kMachine, kSolidLayers))
        << "a machine would stick in something at " << at.x << " " << at.y << " " << at.z;
    for (Vector3 place : thresholds)
      EXPECT_GT(Vector3::Distance(spot->transform->Position(), place), 9)
          << "a machine right behind the way at " << place.x << " " << place.y << " " << place.z;
    for (const Ref<FlashToggler> ring : room.GetComponentsInChildren<FlashToggler>())
      EXPECT_GT(Vector3::Distance(at, ring->transform->Position()), 3.6f)
          << "a machine on a ring of fire at " << at.x << " " << at.y << " " << at.z;
  }
}

void ExpectRoomForFlyers(const Room& room, const std::vector<Vector3>& thresholds) {
  // No walk is passed, since nodes hang where nobody walks.
  ExpectSpots<NavNode>(room, 1);
  // Darts must be in sight from the ways in or from where the machines stand, taken together.
  std::vector<Vector3> places = thresholds;
  for (const Ref<ActorSpawnPoint> spot : room.GetComponentsInChildren<ActorSpawnPoint>())
    places.push_back(spot->transform->Position());
  ExpectNodesWithinReach(room, places);
  for (const Ref<NavNode> node : room.GetComponentsInChildren<NavNode>()) {
    const Vector3 at = node->transform->Position();
    EXPECT_FALSE(Physics::CheckSphere(at, 1, kFirmLayers))
        << "a lantern would hang in something at " << at.x << " " << at.y << " " << at.z;
  }
}

/// Each room, or that which ROOM names, and several times if the seed decides what stands in it:
/// of one room nearly all that there may be.
std::vector<Ref<GameObject>> FurnishedRooms() {
  const char* only = std::getenv("ROOM");
  // Rooms without a RandomChildActivator look the same under each seed and come once.
  const int furnishings = only ? 48 : 3;
  std::vector<Ref<GameObject>> rooms;
  // ROOM matches a part of the name, so it may choose several rooms. A prefab's copies differ in
  // their index alone, which the test uses as seed.
  for (const Ref<GameObject> prefab : Resources::LoadAll<GameObject>("modules"))
    if (prefab->GetComponent<Room>() &&
        (!only || Resources::NameOf(*prefab).find(only) != std::string::npos))
      rooms.insert(
          rooms.end(),
          prefab->GetComponentsInChildren<RandomChildActivator>(true).empty() ? 1 : furnishings,
          prefab);
  return rooms;
}

/// They take minutes, so processes share them: each test looks at one part. Most faults of a room
/// are in all its furnishings, so one test looks at it alone, and tells of them once.
const int kParts = std::getenv("ROOM") ? 1 : 8;
// The parameter is the number of the part, from 0 to kParts - 1.
class EachRoom : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Part, EachRoom, testing::Range(0, kParts));

}  // namespace

TEST_P(EachRoom, CanBeWalkedThrough) {
  World world;
  const std::vector<Ref<GameObject>> rooms = FurnishedRooms();
  ASSERT_FALSE(rooms.empty()) << "No room is called that";
  // Every kParts-th entry: of 20 rooms, part 3 of 8 takes 3, 11 and 19. The copies of a room are
  // neighbours in the list and so go to different processes.
  for (auto i = static_cast<std::size_t>(GetParam()); i < rooms.size(); i += kParts) {
    const Ref<GameObject> prefab = rooms[i];
    SCOPED_TRACE(Resources::NameOf(*prefab));
    // Has to come before Instantiate. Seeding by the index furnishes an entry alike in each run,
    // however the parts are shared out, so a fault can be found again.
    Random::InitState(static_cast<int>(i));
    const auto object = Object::Instantiate(prefab);
    Room& room = *object->GetComponent<Room>();
    const Vector3 extent = ModuleVolume::Extent(room.moduleVolume.size);
    EXPECT_GE(extent.x, 64);
    // The checks below rely on this: they take the origin for the middle of the room.
    EXPECT_EQ(room.Bounds(), Bounds(Vector3::Zero, extent));
    EXPECT_FALSE(room.awakeObjects.empty());
    // These are switched off while the room sleeps and on again later, when a machine may stand in
    // their place; so solid parts have to be low.
    for (const Ref<GameObject> small : room.awakeObjects)
      for (const Ref<Collider> part : small->GetComponentsInChildren<Collider>())
        EXPECT_TRUE(!kSolidLayers.Contains(part->gameObject->layer) ||
                    part->WorldBounds().Size().y < 3.5f)
            << part->Name() << " would come back around a machine";

    const std::vector<Vector3> thresholds = ExpectWaysIn(room);
    // Stops here, as the first threshold is where the walks start.
    ASSERT_FALSE(thresholds.empty());
    // One search serves the thresholds, the traps and the spots below.
    const Walk walk(thresholds[0]);
    for (Vector3 place : thresholds)
      EXPECT_TRUE(walk.Reaches(place) || room.HasAnyTag({"lifts"}))
          << "no way on foot to " << place.x << " " << place.y << " " << place.z;
    ExpectNoTraps(walk, thresholds[0]);

    ExpectRoomForThings(room, walk);
    ExpectRoomForMachines(room, walk, thresholds);
    ExpectRoomForFlyers(room, thresholds);
    ExpectSpots<MountSpawnPoint>(room, 1);
    ExpectFreeFlights(room);
    ExpectFreeCoins(room);
    ExpectTerminalsToFaceTheHall(room);
    ExpectNoWayOverTheWalls(extent);
    // At once and not at the end of the frame, or the next room would be built into this one.
    Object::DestroyImmediate(object);
    // Ends after the first furnishing with a fault, so the same fault isn't told up to 48 times.
    if (std::getenv("ROOM") && HasFailure()) return;
  }
}

// Flyers start at 16 m over the middle of the gallery's width and push down at about 28 m/s and
// sideways at about 11, each from another angle and in another direction.
TEST(Modules, KeepOutWhoChargesAtAFloor) {
  World world;
  world.Spawn("modules/shaft/shaft");  // its gallery lies between 10.8 and 12 m
  for (int i = 0; i < 150; ++i) {
    const float angle = i * 0.7f;
    const auto body = AddFlyer(world, {25 * std::cos(angle), 16, 25 * std::sin(angle)});
    const Vector3 way = Quaternion::Euler(0, i * 50, 0) * Vector3(0.4f, -1, 0).Normalized() * 30;
    for (int frame = 0; frame < 40; ++frame) {
      // Set anew in each frame, so that a bounce doesn't end the charge.
      body->SetVelocity(way);
      world.Step();
      const Vector3 at = body->transform->Position();
      const float out = std::hypot(at.x, at.z);
      // Beside the gallery a flyer may go down as far as it likes. Over it the ball's middle would
      // rest at 12.6 m, so below 11.9 it has gone into the floor.
      const bool isOver = out > 21.7f && out < 29.3f;
      ASSERT_TRUE(!isOver || at.y > 11.9f) << "flyer " << i << " at " << at.y;
    }
    Object::DestroyImmediate(body->gameObject);
  }
}

// Here the push is added to what the collision has left of the speed, instead of replacing it as
// in the test above.
TEST(Modules, KeepOutWhoIsPushedOnWhileHeTouchesAFloor) {
  World world;
  world.Spawn("modules/hall/gate");  // its floor is at -20
  for (int i = 0; i < 400; ++i) {
    // The start rises by 3.1 mm each time, from -17 to about -15.8, so the flyers meet the floor
    // at many different moments within a step.
    const auto body = AddFlyer(world, {1 + i * 0.02f, -17 + i * 0.0031f, 1});
    world.Step();
    body->SetVelocity({0, -20, 0});
    for (int frame = 0; frame < 30; ++frame) {
      // VelocityChange leaves the mass out: 1.3 m/s more in each frame, 39 m/s in all if nothing
      // held it.
      body->AddForce(Vector3::Down * 1.3f, ForceMode::VelocityChange);
      world.Step();
    }
    ASSERT_GT(body->transform->Position().y, -20) << "flyer " << i;
    Object::DestroyImmediate(body->gameObject);
  }
}

TEST(Modules, HoldDropsThatFallFarOntoTheirFloor) {
  World world;
  world.Spawn("modules/hall/gate");  // its floor is at -20
  std::vector<Ref<GameObject>> drops;
  // Three rows of eight, 2 m apart, at heights from 5 to 8 m: they fall 25 to 28 m and reach the
  // floor at slightly different speeds. The division by 8 is meant to be whole.
  for (int i = 0; i < 24; ++i)
    drops.push_back(world.Spawn("props/drop", {i % 8 * 2.f - 7, 5 + i * 0.13f, i / 8 * 2.f - 7}));
  world.Run(4);
  for (const Ref<GameObject> drop : drops) EXPECT_GT(drop->transform->Position().y, -20.1f);
}

}  // namespace halvorn
