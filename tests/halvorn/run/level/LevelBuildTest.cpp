/*
 * Builds levels from fixed seeds, floors and content and checks what came out of them. BuiltLevel
 * is the usual path: FloorAt picks the floor definition, a ContentRoller rolls the content from
 * the seed, and a LevelManager builds from that roller while the world steps until the level
 * reports itself built. The cases then read the manager's lists of rooms, bodies, items and
 * devices, or ask the physics of the finished world. One case needs only the roller, and one turns
 * the data path to a damaged copy of the content before it builds.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/graphics/Light.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Resources.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/enemies/AlertSleepSwitch.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/LookAtDirector.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/devices/ScriptedSequenceController.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {
namespace {

// It lies outside of the floors proper, which count from 1: FloorAt turns it into
// singleChoiceFloor, and BuiltLevel still gives the roller a depth of 1.
constexpr int kNewPlayers = 0;

Ref<FloorDefinition> FloorAt(int depth) {
  // Depths count from 1 and the list from 0: with six definitions, depth 6 would read index 5, and
  // depth 7 would get a scaled copy of laterFloor.
  const auto settings = ContentRollSettings::Instance();
  if (depth == kNewPlayers) return settings->singleChoiceFloor;
  const auto& first = settings->floorDefinitions;
  if (depth <= std::ssize(first)) return first.at(depth - 1);
  // The scaling is done on a copy, since laterFloor belongs to the shared settings and the next
  // call for another depth starts from it again.
  const Ref<FloorDefinition> floor = Object::Instantiate(settings->laterFloor);
  floor->depth = depth;
  floor->ScaleFrom(*settings->laterFloor);
  floor->ScaleNested(*settings->laterFloor);
  return floor;
}

/// A level of the game, from its seed to its first frame of play.
struct BuiltLevel {
  // Members are made in this order and destroyed in reverse: the world must exist before the
  // player spawns in it, and it outlives the roller and the references below.
  World world;
  Ref<PlayerCharacter> player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  std::unique_ptr<ContentRoller> choice;
  Ref<LevelManager> level;

  // With othersDraw, a number is taken from the shared random stream before each step, as other
  // code might do while a level is being built.
  BuiltLevel(int seed, int floor, const char* content, bool othersDraw = false) {
    player->gameObject->SetActive(false);
    world.Create<LookAtDirector>();
    world.Spawn("levels/roster");
    choice = std::make_unique<ContentRoller>(seed, std::max(floor, 1), FloorAt(floor),
                                             Resources::Load<RewardDefinition>(content));
    level = world.Spawn("levels/level-manager")->GetComponent<LevelManager>();
    // The manager gets a plain pointer, so the roller has to stay alive as long as the level is in
    // use; that is why it is a member too.
    level->levelChoice = choice.get();
    level->BeginLevel();
    // Building is spread over frames. The limit keeps a level that never gets ready from hanging
    // the run: after 3000 steps the constructor returns anyway, with IsBuilt still false.
    for (int frame = 0; frame < 3000 && !level->IsBuilt(); ++frame) {
      if (othersDraw) Random::value();
      world.Step();
    }
  }

  /// Everything that a player could meet, and where.
  std::string Describe() const {
    // Levels are compared by this text, so a changed order of things counts as a difference, just
    // like another name or position. Devices add only their state, in the order of their list.
    std::string text;
    const auto add = [&](const auto& things) {
      for (const auto& thing : things) {
        const Vector3 at = thing->transform->Position();
        text += Text(thing->Name(), ' ', at.x, ' ', at.y, ' ', at.z, '\n');
      }
    };
    add(level->levelRooms);
    add(level->allBodies);
    add(level->worldItems);
    add(level->itemStands);
    for (const auto& device : level->devices) text += device->IsSpent() ? "spent " : "open ";
    return text;
  }
};

TEST(LevelBuild, FollowsFromItsSeedWhateverElseDrawsNumbers) {
  // Only the text is kept, as its level is gone at the end of the statement. Seed 8 is the
  // counterproof: without it, a description that never changes would pass.
  const std::string once = BuiltLevel(7, 3, "levels/kiln").Describe();
  EXPECT_EQ(BuiltLevel(7, 3, "levels/kiln", true).Describe(), once);
  EXPECT_NE(BuiltLevel(8, 3, "levels/kiln").Describe(), once);
}

TEST(LevelBuild, KeepsTheWayInOpen) {
  for (int seed = 1; seed <= 8; ++seed) {
    // Seeds 1 to 8 give the floors 2, 3, 4, 5, 6, 1, 2 and 3, so each of the first six occurs.
    const BuiltLevel built(seed, 1 + seed % 6, "levels/kiln");
    const InteractableDevice& way = *built.level->startDoorway->door;
    EXPECT_TRUE(way.deviceType == InteractableDevice::Type::WayOut && !way.IsSpent())
        << "seed " << seed;
  }
  const BuiltLevel built(85522, 6, "levels/crown");
  EXPECT_FALSE(built.level->startDoorway->HasRoomAhead()) << "its wall would hide half of it";
}

TEST(LevelBuild, LeavesHallsTheirLamps) {
  const BuiltLevel built(3, 3, "levels/choir");
  int lit = 0;
  for (const auto& room : built.level->levelRooms) {
    room->Activate();
    // The lamps that are switched off have to be in the list as well, or the check below could
    // never fail.
    for (const Ref<Light> lamp : room->GetComponentsInChildren<Light>(true)) {
      // A lamp with an inactive parent isn't judged. What fails is a lamp that is off by itself
      // although all above it is active.
      if (!lamp->transform->Parent()->gameObject->activeInHierarchy()) continue;
      EXPECT_TRUE(lamp->gameObject->activeSelf()) << lamp->Name() << " in " << room->Name();
      ++lit;
    }
  }
  // A level without lamps would pass the loop unchecked, so a few must have been seen.
  EXPECT_GE(lit, 3);
}

/// An old sun hid all machines there from new players who were told to fire at them, and some
/// machines stood so near that they fired at whoever landed.
TEST(LevelBuild, PutsNothingRightBeforeWhoeverComesIn) {
  const auto expectNothing = [](int seed, int floor, const char* content) {
    const BuiltLevel built(seed, floor, content);
    const Transform& way = *built.level->startDoorway->transform;
    const auto look = [&](const auto& thing) {
      // In the way's own space negative z lies ahead of whoever comes in. The forbidden box
      // reaches 17 deep, 3 to either side and up to a height of 10, with no lower end: (2, 0, -10)
      // fails, while (2, 0, 5) lies behind and (4, 0, -10) beside it.
      const Vector3 place = way.InverseTransformPoint(thing.transform->Position());
      EXPECT_FALSE(place.z < 0 && place.z > -17 && std::abs(place.x) < 3 && place.y < 10)
          << thing.Name() << " in the level of seed " << seed << " on floor " << floor;
    };
    for (const auto& item : built.level->worldItems) look(*item);
    for (const auto& body : built.level->allBodies) look(*body);
  };
  const std::vector<int> seeds =
      ContentRollSettings::Instance()->seedList;  // each level reads it anew
  for (const int seed : seeds) expectNothing(seed, kNewPlayers, "levels/gate");
  expectNothing(49, 3, "levels/kiln");  // a Lid
  expectNothing(67, 5, "levels/kiln");  // a Bearer
}

/// Whoever has never played is shown whom to fight, and not from behind.
TEST(LevelBuild, PutsTheFirstMachineOfAllBeforeTheEyes) {
  const std::vector<int> seeds = ContentRollSettings::Instance()->seedList;
  for (const int seed : seeds) {
    const BuiltLevel built(seed, kNewPlayers, "levels/gate");
    const Transform& way = *built.level->startDoorway->transform;
    // Whoever enters looks against the way's forward axis. The eye is put 6 metres further in and
    // 2 below the way's own point.
    const Vector3 ahead = -way.Forward(), eye = way.Position() + ahead * 6 - Vector3::Up * 2;
    // The nearest visible machine decides. One at 30 metres and 20 degrees is kept when another
    // follows at 50, but one at 12 metres and 90 degrees would replace it and fail. If no machine
    // is in sight within 70 metres, aside stays at 180 and the case fails too.
    float nearest = 70, aside = 180;  // metres, and degrees
    for (const auto& body : built.level->allBodies) {
      const Vector3 place = body->GetAimTransform()->Position(), gap = place - eye;
      if (body->kind != BodyKind::Machine || gap.Magnitude() > nearest) continue;
      if (SceneObjectUtility::IsLineBlocked(eye, place)) continue;
      nearest = gap.Magnitude();
      aside = Vector3::Angle(ahead, gap);
    }
    EXPECT_LT(aside, 40) << "Halls have changed: put another seed in the place of " << seed
                         << " in the seedList of ContentRollSettings.asset";
  }
}

/// Nobody is locked out for good: all keys lie where one gets without any, and there is one for
/// each seal, or else one gets at the locks.
TEST(LevelBuild, CanBeOpenedWithWhatLiesBeforeItsSeals) {
  std::ptrdiff_t allSeals = 0;
  for (const int seed : {4, 56, 99, 171}) {
    SCOPED_TRACE(Text("seed ", seed));
    // 56 and 171 leave 1 when divided by 5 and get the cistern; 4 and 99 leave 4 and get the
    // crown.
    const BuiltLevel built(seed, 4, seed % 5 == 1 ? "levels/cistern" : "levels/crown");
    int keys = 0;
    for (const Room& room : Alive(built.level->levelRooms)) {
      // A room may hold several keys, so its entries are counted. Any key in an unreached room
      // fails at once, even if there are enough others.
      const auto held = std::ranges::count(room.placedCategories, FindKind::Key);
      EXPECT_TRUE(held == 0 || !room.unreached) << "a key behind a seal";
      keys += static_cast<int>(held);
    }
    const auto seals = std::ranges::count_if(
        built.level->devices, [](const auto& device) { return device && device->IsSpent(); });
    allSeals += seals;
    // Two keys for two seals end here. One key for two seals needs at least one Sealer among the
    // items, and all of those must stand in rooms that can be reached.
    if (keys >= seals) continue;
    const auto locks = built.level->ItemsOf(WorldItemKind::Sealer);
    EXPECT_FALSE(locks.empty()) << keys << " keys for " << seals << " seals";
    for (const WorldItem& lock : Alive(locks)) EXPECT_FALSE(lock.spawnPoint->owner->unreached);
  }
  // At least one of the four levels must have a seal, or the comparison of keys and seals would
  // have shown nothing.
  EXPECT_GT(allSeals, 0);
}

/// Whoever has entered a cache's signs would look for a sealed way all over the level.
TEST(LevelBuild, HoldsNoKeysWhereNothingIsSealed) {
  const BuiltLevel built(2, 3, "levels/kiln");
  EXPECT_EQ(built.level->CountSeals(), 0);
  int caches = 0;
  for (const Room& room : Alive(built.level->levelRooms)) {
    // The comparison adds 0 or 1, so a room counts once however many controllers it holds. The sum
    // shows that there were caches at all, without which the absence of a TimedTargetToggler would
    // mean little.
    caches += room.GetComponentInChildren<ScriptedSequenceController>(true) != nullptr;
    EXPECT_FALSE(room.GetComponentInChildren<TimedTargetToggler>(true)) << room.Name();
  }
  EXPECT_GT(caches, 0);
}

/// The board tells how many before he chooses it.
TEST(LevelBuild, HoldsAsManyMachinesAsItPromises) {
  for (const int floor : {1, 2, 3, 4, 5, 6, 7, 10, 16}) {
    // The floor serves as the seed as well. 7, 10 and 16 are built from the orchard, the rest from
    // the cistern.
    const BuiltLevel built(floor, floor, floor > 6 ? "levels/orchard" : "levels/cistern");
    const auto& bodies = built.level->allBodies;
    // The roller keeps the number in two parts, CountMachines and the third entry of spawnCounts.
    // The level's bodies hold both together, so the sum is compared, and exactly: one machine too
    // many fails like one too few.
    EXPECT_EQ(
        std::ranges::count(bodies, BodyKind::Machine, [](const auto& it) { return it->kind; }),
        built.choice->CountMachines() + built.choice->spawnCounts[2])
        << "floor " << floor;
  }
}

/// While two waited in the next one. In a store there is no place for any.
TEST(LevelBuild, LeavesNoHallWithoutMachines) {
  for (const int seed : {1, 2, 6, 8}) {
    // One of three grounds is enough for a room: an actor in it, fixed items, or the tag "quiet".
    const BuiltLevel built(seed, 5, "levels/choir");
    for (const Room& room : Alive(built.level->levelRooms))
      EXPECT_TRUE(room.actorCount > 0 || room.hostsFixedItems || room.HasAnyTag({"quiet"}))
          << room.Name() << ", seed " << seed;
  }
}

/// It would take two keys to get there, where a wish allows one.
TEST(LevelBuild, PutsNoLockBehindTheSealsRoundAGreatMachine) {
  for (const int seed : {2, 4}) {
    const BuiltLevel built(seed, 3, "levels/cistern");
    // A lock leads to its room through the spawn point that it took and the owner of that point,
    // so both must still be set after the build.
    for (const auto& lock : built.level->ItemsOf(WorldItemKind::Sealer))
      EXPECT_FALSE(lock->spawnPoint->owner->hostsFixedItems) << "seed " << seed;
  }
}

/// Or it would do nothing there.
TEST(LevelBuild, HoldsSomebodyWhomTheMoonSendsToSleep) {
  const World world;
  // No level is built here. The moon is added to the entries by hand, so that it is there whatever
  // the seed rolled, and only then is the roller asked for its machines: the answer has to take
  // the new entry into account.
  const ContentEntry moon(Resources::Load<GameObject>("props/moon")->GetComponent<WorldItem>());
  for (const int floor : {2, 3, 4, 5, 6, 7, 12}) {
    ContentRoller choice(floor, floor, FloorAt(floor),
                         Resources::Load<RewardDefinition>("levels/orchard"));
    choice.entries.push_back(moon);
    EXPECT_TRUE(std::ranges::any_of(
        choice.MachinesAskedFor(),
        [](const Ref<ModuleIdentity>& it) { return bool(it->GetComponent<AlertSleepSwitch>()); }))
        << "floor " << floor;
  }
}

/// Than its own way: whoever walks into one whose post stands far off does so again.
static bool ReachesAnother(const StunnableBody& wire,
                           const std::vector<Ref<InteractableDevice>>& ways) {
  constexpr float kLong = 40, kNear = 8;  // metres
  // The beam is followed from 1.2 above the wire's foot, so that the ground itself doesn't end it.
  const Vector3 from = wire.transform->Position() + Vector3::Up * 1.2f;
  const Vector3 line = wire.transform->Forward();
  const RaycastHit end = Physics::Raycast(from, line, kLong, kSolidLayers);
  return std::ranges::count_if(ways, [&](const auto& way) {
           const Vector3 there = way->Threshold() - from;
           // Takes the point of the beam nearest to the way, but never behind its start or beyond
           // what it hits. If it ends at 9 metres and a threshold lies 14 along and 3 aside, the
           // point is at 9 and the distance about 5.8, which counts; at 20 along it would be about
           // 11.4, which doesn't. The wire's own way is one of those counted, hence more than one.
           const float along =
               std::clamp(Vector3::Dot(there, line), 0.f, end ? end.distance : kLong);
           return Vector3::Distance(there, line * along) < kNear;
         }) > 1;
}

TEST(LevelBuild, LaysTripwiresAcrossWays) {
  for (int seed = 1; seed <= 6; ++seed) {
    const BuiltLevel built(seed, 1 + seed % 6, seed % 2 == 0 ? "levels/kiln" : "levels/cistern");
    const auto& ways = built.level->typeZeroDevices;
    const auto crossesAWay = [&](const Ref<StunnableBody>& body) {
      // The wire is judged by a point 4.5 metres along it, not by its post, which stands at the
      // side of the way. That point must be within 5.1 metres of a way, measured flat, so that a
      // difference in height doesn't matter.
      constexpr float kHalfWay = 4.5f, kBefore = 5.1f;  // metres
      if (body->nameKey != "Tripwire") return false;
      // These checks sit inside the predicate because count_if calls it once for each body, so
      // each wire is tested once on the way. A tiny sphere at its foot must touch something solid.
      EXPECT_TRUE(Physics::CheckSphere(body->transform->Position(), 0.02f, kSolidLayers))
          << "it hangs above the ground, seed " << seed;
      EXPECT_FALSE(ReachesAnother(*body, ways)) << "seed " << seed;
      const Vector3 line = body->transform->Position() + body->transform->Forward() * kHalfWay;
      return std::any_of(ways.begin(), ways.end(), [&](const auto& way) {
        const Vector3 aside = way->transform->Position() - line;
        return Vector3(aside.x, 0, aside.z).Magnitude() < kBefore;
      });
    };
    const auto& bodies = built.level->allBodies;
    EXPECT_GE(std::count_if(bodies.begin(), bodies.end(), crossesAWay),
              built.choice->floorDefinition->tripwires)
        << "seed " << seed;
  }
}

/// Right below the edge of an arch, to the last bit, he once was taken to be inside of the wall.
TEST(LevelBuild, HoldsNobodyInItsWays) {
  const BuiltLevel built(3, 1, "levels/kiln");
  // The ways lie all over the level, so all rooms are made active before bodies are put into them.
  for (const auto& room : built.level->levelRooms) room->Activate();
  const auto body = GameObject::Create("Body")->AddComponent<CharacterController>();
  // Rounds to eighths of a metre, which a float holds exactly: 1.3 becomes 1.25. Only x and z are
  // rounded; the height keeps its last bits, on which this case depends.
  const auto round = [](float metres) { return std::round(metres * 8) / 8; };
  constexpr float kWall = 2, kFloor = 3.9f, kStep = 0.1f;
  // Each way is tried from both faces and at 25 places across, from -1.5 to 1.5. The step of 0.125
  // is exact in binary, so the loop does reach 1.5.
  for (const InteractableDevice& way : Alive(built.level->typeZeroDevices))
    for (const float face : {-kWall, kWall})
      for (float aside = -1.5f; aside <= 1.5f; aside += 0.125f) {
        const Transform& middle = *way.transform;
        const Vector3 at = middle.Position() + middle.Forward() * face + middle.Right() * aside;
        const Vector3 start{round(at.x), at.y - kFloor, round(at.z)};
        body->transform->SetPosition(start);
        body->Move(middle.Forward() * kStep);
        // A free body gets the whole step of 0.1. One that is held inside of a wall stays where it
        // is, and half a step tells the two apart.
        EXPECT_GT(Vector3::Distance(body->transform->Position(), start), kStep / 2)
            << start.x << " " << start.y << " " << start.z;
      }
}

/// Some guard what the level is about, some stand where one looks down on the room, and something
/// turns on the roofs, seen only from outside.
TEST(LevelBuild, GivesPlacesToThoseThatNeedTheirOwn) {
  int guards = 0, watchers = 0, mounted = 0;
  for (const int seed : {1, 2, 3, 4, 5, 17}) {  // the last has a place under the open sky
    // It has to listen before the level is built, since the message would come during the build.
    LogCapture log;
    const BuiltLevel built(seed, 2, "levels/kiln");
    EXPECT_FALSE(log.Contains("There is no place"));
    for (const auto& body : built.level->allBodies) {
      const auto identity = body->GetComponent<ModuleIdentity>();
      if (!identity) continue;
      guards += identity->HasTag(ActorTag::ByItems);
      watchers += identity->HasTag(ActorTag::OnSpecial);
    }
    for (const auto& spot : built.level->specialActorSpawnPoints)
      EXPECT_LE(spot->count, 1) << "nobody else stands there";
    for (const auto& room : built.level->levelRooms) {
      mounted += static_cast<int>(room->usedMountPoints.size());
      // Each used mount point adds one exterior object to the single one that a room has without
      // any.
      EXPECT_EQ(room->exteriorObjects.size(), 1 + room->usedMountPoints.size());
      for (const auto& mount : room->usedMountPoints) {
        // The ray starts 1 above the mount and goes 2 down, so a roof is found up to 1 below it.
        const Vector3 above = mount->transform->Position() + Vector3::Up;
        EXPECT_TRUE(Physics::Raycast(above, Vector3::Down, 2, 1 << Layer::Solid))
            << "hangs over " << room->Name() << ", which has no roof";
      }
    }
  }
  // The sums run over all six seeds, so a single level may do without guards or watchers.
  EXPECT_GT(guards, 0);
  EXPECT_GT(watchers, 0);
  EXPECT_GE(mounted, 6);
}

/// Or banners and arches would appear before him as he steps outside.
TEST(LevelBuild, IsSeenFromInsideThroughAnOpenWayOut) {
  BuiltLevel built(5, 2, "levels/kiln");
  const Ref<InteractableDevice> way = built.level->startDoorway->door;
  const Ref<Room> room = way->rooms.front();
  // The first exterior object stands for all of them; the room is the first of the two sides of
  // the way out.
  const auto seesOutside = [&] { return room->exteriorObjects.front()->activeSelf(); };
  built.player->currentArea = room;
  // Nothing is decided at the moment of a change: the world must run a little before each look.
  built.world.Run(0.1f);
  EXPECT_FALSE(seesOutside());

  built.player->transform->SetPosition(way->transform->Position());
  built.world.Run(0.05f);
  EXPECT_TRUE(seesOutside()) << "it begins to open";
  built.player->transform->SetPosition(room->transform->Position());
  built.world.Run(0.3f);
  // The outside must still be seen 0.3 seconds after closing begins and be gone at 0.4, so the
  // leaves have to meet between the two.
  way->CloseNow();
  built.world.Run(0.3f);
  EXPECT_TRUE(seesOutside()) << "its leaves haven't met yet";
  built.world.Run(0.1f);
  EXPECT_FALSE(seesOutside());
}

/// The game's content, some of which is gone or damaged.
class GappyContent {
 public:
  // Both paths are set before this body runs, so before_ still holds the real folder when the data
  // path is turned to the copy. Only the copy is ever changed.
  GappyContent() {
    std::filesystem::copy(before_, folder_, std::filesystem::copy_options::recursive);
    Application::SetDataPath(folder_);
  }
  ~GappyContent() {
    // The path goes back first, so that it never points to a folder that is already deleted.
    Application::SetDataPath(before_);
    std::filesystem::remove_all(folder_);
  }
  void Remove(const std::string& file) { std::filesystem::remove(folder_ + "/" + file); }
  void Damage(const std::string& file) { Write(file, "{ \"gone\": "); }
  void Write(const std::string& file, const std::string& text) {
    File::Write(folder_ + "/" + file, text);
  }

 private:
  const std::string before_ = Application::dataPath();
  // The process id keeps test runs side by side from sharing a folder.
  const std::string folder_ = testing::TempDir() + "gappy" + std::to_string(getpid());
};

// The content is declared first and thus destroyed last, so its folder is there for as long as the
// level lives.
TEST(LevelBuild, GoesWithoutWhatIsMissingAndNamesIt) {
  GappyContent content;
  const char* damaged[] = {"modules/hall/hall.prefab", "enemies/runner/runner.prefab",
                           "props/health.prefab", "settings/LevelPrefabSettings.asset"};
  // These are named without an ending, as the log quotes the path that was asked for; a damaged
  // file is named in full with its line.
  const char* missing[] = {"enemies/gunner/gunner", "modules/connector", "modules/exit",
                           "modules/wall", "props/bell"};
  for (const char* file : damaged) content.Damage(file);
  for (const char* file : missing) content.Remove(Text(file, ".prefab"));
  // It can be read without error but holds nothing except an identity, so the fault shows only
  // when an actor is looked for.
  content.Write("levels/guards/gunner.prefab",
                R"({ "name": "Guard", "components": { "ModuleIdentity": {} } })");

  LogCapture log;
  const BuiltLevel built(5, 1, "levels/kiln");
  EXPECT_TRUE(built.level->IsBuilt());
  EXPECT_GE(built.level->levelRooms.size(), 4u);
  for (const char* file : damaged) EXPECT_TRUE(log.Contains(Text(file, ": line 1: "))) << file;
  for (const char* file : missing) EXPECT_TRUE(log.Contains(Text('"', file, '"'))) << file;
  EXPECT_TRUE(log.Contains("Guard has no actor"));
}

}  // namespace
}  // namespace halvorn
