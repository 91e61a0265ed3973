/*
 * Builds a whole level from a seed, with player, pools and managers, and checks that its machines
 * can hunt in it without getting lost. The fixture steps the world until the level is built, then
 * activates its rooms, so each test starts in a running level. The tests follow hunters from room
 * to room, look at the links between rooms, put machines outside, and leave only two alive to see
 * one sent to the player.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/World.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/level/rooms/LookAtDirector.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/ActionInputReader.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/space/SpatialGridRegistry.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "tests/playtest/Referee.h"

namespace halvorn {
namespace {

/// Whoever hunts through a level stays in it: no machine falls out of the world, or flies through a
/// wall.
struct HuntingGrounds : testing::TestWithParam<int> {
  World world;
  Ref<PlayerCharacter> player;
  // The level gets only a raw pointer to this, so it has to stay alive for as long as the world is
  // stepped.
  std::unique_ptr<ContentRoller> choice;
  Ref<LevelManager> level;

  HuntingGrounds() {
    world.Create<SpatialGridRegistry>();
    world.Create<ObjectPool>();
    world.Create<ActionInputReader>()->gameObject->AddComponent<InputManager>();
    world.Create<LookAtDirector>();
    world.Spawn("levels/roster");
    player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
    CheatCommands::roomCullingDisabled = true;
    const auto settings = ContentRollSettings::Instance();
    choice = std::make_unique<ContentRoller>(GetParam(), 5, settings->floorDefinitions.at(4),
                                             Resources::Load<RewardDefinition>("levels/kiln"));
    level = world.Spawn("levels/level-manager")->GetComponent<LevelManager>();
    level->levelChoice = choice.get();
    level->BeginLevel();
    // The level is built over many frames. After 3000 steps the wait ends even if it isn't done,
    // so that a stuck build fails a test rather than hanging it.
    for (int frame = 0; frame < 3000 && !level->IsBuilt(); ++frame) world.Step();
    level->gameplayActive = level->timeRunning = level->musicStarted = true;
    for (Room& room : Alive(level->levelRooms)) room.Activate(true);
    // So much that no hunter can end the test by beating him; the maximum is raised along with it,
    // to keep his health within its limit.
    player->damageHandler->maxHealth = player->damageHandler->health = 1e9f;
  }
};

TEST_P(HuntingGrounds, HoldWhoHuntsInThem) {
  ASSERT_TRUE(level->IsBuilt());
  Referee referee;
  for (const Room& room : Alive(level->levelRooms)) {
    if (room.actorSpawnPoints.empty()) continue;
    player->motor->SetPosition(room.actorSpawnPoints.front()->transform->Position() + Vector3::Up);
    world.Step();
    StunnableBody::AlertActorsWithin(player->body, 150);
    for (int frame = 0; frame < 300; ++frame) {
      world.Step();
      referee.Watch();
    }
  }
  // Compared with an empty list rather than by its size, so that a failure prints the faults
  // themselves.
  EXPECT_EQ(referee.Faults(), std::vector<std::string>());
}

/// Whoever flies stayed behind a door in four, as none of the next room's nodes was seen from it.
TEST_P(HuntingGrounds, LeadWhoFliesThroughTheirDoors) {
  for (const InteractableDevice& way : Alive(level->typeZeroDevices)) {
    std::set<const Room*> rooms;
    for (const Ref<NavNode> node : way.GetComponentsInChildren<NavNode>())
      for (const NavNode& next : Alive(node->links)) rooms.insert(next.owner.Get());
    // Nodes that belong to no room would count as one. With nullptr gone, two entries mean that
    // the links from this door lead into two different rooms.
    rooms.erase(nullptr);
    EXPECT_GT(rooms.size(), 1u) << way.transform->Position().x << " "
                                << way.transform->Position().z;
  }
}

/// Or the level could never be won.
TEST_P(HuntingGrounds, GetBackOrLoseWhoHasLeftThem) {
  Bounds whole = level->levelRooms.front()->cachedBounds;
  for (const Room& room : Alive(level->levelRooms)) whole.Encapsulate(room.cachedBounds);
  // Beyond the highest corner of all rooms on each axis, so no room can contain it.
  const Vector3 outside = whole.Max() + Vector3::One * 15;
  const Vector3 inside = level->levelRooms.front()->navNodes.front()->transform->Position();
  player->motor->SetPosition(inside);
  for (const char* kind : {"enemies/runner/runner", "enemies/dart/dart", "enemies/burr/stray"})
    for (const bool seesPlayer : {false, true}) {
      const auto machine = world.Spawn(kind, inside)->GetComponent<StunnableBody>();
      if (machine->tracker) machine->tracker->alwaysSeesPlayer = seesPlayer;
      world.Run(0.1f);
      machine->transform->SetPosition(outside);
      // A machine that has been destroyed isn't outside either, so both coming back and being
      // removed end the wait. The test for null has to come first, as the transform is read after
      // it.
      const auto isOutside = [&] {
        return machine && !RoomArea::FindContaining(machine->transform);
      };
      for (int frame = 0; frame < 1800 && isOutside(); ++frame) world.Step();
      EXPECT_FALSE(isOutside()) << kind;
    }
}

/// One after the other, so that nobody has to search for them; the last stays until he fires.
TEST_P(HuntingGrounds, SendTheLastToWhoLooksForThem) {
  const auto& machines = LiveActorRegistry::LiveActors();
  const auto place = [&](const LiveActorRegistry& it) {
    return RoomArea::FindContaining(it.transform);
  };
  Ref<Room> quiet;  // nobody's, and with room for somebody
  for (Room& room : Alive(level->levelRooms))
    if (!room.hostsFixedItems && room.actorSpawnPoints.size() > 2) quiet = &room;
  std::vector<Ref<StunnableBody>> far;
  // Goes through a copy, since machines refers to the registry's own list, which can change as
  // they are destroyed.
  for (const auto& machine : std::vector(machines)) {
    const auto body = machine->GetComponentInParent<StunnableBody>();
    if (far.size() < 2 && body->kind == BodyKind::Machine && place(*machine) != quiet)
      far.push_back(body);
    else
      Object::Destroy(machine->transform->Root()->gameObject);
  }
  player->motor->SetPosition(quiet->actorSpawnPoints.front()->transform->Position());
  world.Run(0.1f);
  const auto countHere = [&] {
    return std::ranges::count_if(machines, [&](const auto& it) { return place(*it) == quiet; });
  };
  int told = 0;                 // that are left
  level->trackedTotalOne = 20;  // two of them are few
  // Both get the same odd health as a mark. Whoever turns up in the quiet room must still have it
  // at the end: being sent there neither heals a machine nor swaps it for a fresh one.
  far.front()->damageBody->health = far.back()->damageBody->health = 0.5f;
  for (int frame = 0; frame < 1800 && countHere() == 0; ++frame) {
    world.Step();
    told = std::max(told, level->MachinesLeft());
  }
  // Time for a second one to follow, if both were sent at once. The highest count told must be 2
  // as well: 3 would mean that the one on its way was counted twice.
  world.Run(0.3f);
  EXPECT_EQ(countHere(), 1);
  EXPECT_EQ(told, 2) << "it is one, on its way";
  for (const auto& machine : machines)
    EXPECT_EQ(machine->GetComponentInParent<StunnableBody>()->damageBody->health, 0.5f);
  EXPECT_EQ(machines.size(), 2u) << "it has left its place";
  EXPECT_FALSE(level->levelCleared);
}

// Each test runs once for each seed and builds its level anew, so nothing in the level carries
// over from one to the next.
INSTANTIATE_TEST_SUITE_P(Seeds, HuntingGrounds, testing::Values(1, 2, 3));

}  // namespace
}  // namespace halvorn
