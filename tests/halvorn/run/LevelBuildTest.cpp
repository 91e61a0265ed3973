/*
 * Builds whole levels from a seed and checks two promises: the same seed gives the same level,
 * whoever else draws random numbers, and the way in is never sealed. BuiltLevel does the work: it
 * sets up a world, rolls the content, starts the level and steps the world until it is ready.
 * Describe then turns the outcome into text, so that two levels can be compared as strings.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Resources.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/LookAtDirector.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/ContentRollSettings.h"
#include "halvorn/run/ContentRoller.h"
#include "halvorn/run/FloorDefinition.h"
#include "halvorn/run/ItemRoster.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/world/bodies/StunnableBody.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {
namespace {

/// A level of the game, from its seed to its first frame of play.
struct BuiltLevel {
  // Has to stay the first member, as the player below is spawned from it while the members are
  // being initialised in order.
  World world;
  Ref<PlayerCharacter> player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  std::unique_ptr<ContentRoller> choice;
  Ref<LevelManager> level;

  BuiltLevel(int seed, int floor, const char* content, bool othersDraw = false) {
    player->gameObject->SetActive(false);
    world.Create<LookAtDirector>();
    world.Spawn("levels/roster");
    const auto settings = ContentRollSettings::Instance();
    // Floors count from 1 but the list from 0, so floor 3 reads entry 2; at() throws for a floor
    // that doesn't exist.
    choice = std::make_unique<ContentRoller>(seed, floor, settings->floorDefinitions.at(floor - 1),
                                             Resources::Load<RewardDefinition>(content));
    level = world.Spawn("levels/level-manager")->GetComponent<LevelManager>();
    // The level gets a bare pointer, so choice has to live as long as the level uses it.
    level->levelChoice = choice.get();
    level->BeginLevel();
    for (int frame = 0; frame < 3000 && !level->ready; ++frame) {
      // Takes one number per frame from the shared source, which would shift every later draw of a
      // build that relied on it.
      if (othersDraw) Random::value();
      world.Step();
    }
  }

  /// Everything that a player could meet, and where.
  std::string Describe() const {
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
    // Devices add only their state, so their order in the list is part of what is compared.
    for (const auto& device : level->devices) text += device->IsSpent() ? "spent " : "open ";
    return text;
  }
};

TEST(LevelBuild, FollowsFromItsSeedWhateverElseDrawsNumbers) {
  const std::string once = BuiltLevel(7, 3, "levels/kiln").Describe();
  EXPECT_EQ(BuiltLevel(7, 3, "levels/kiln", true).Describe(), once);
  // Shows that the comparison can fail at all: another seed must give another text.
  EXPECT_NE(BuiltLevel(8, 3, "levels/kiln").Describe(), once);
}

TEST(LevelBuild, KeepsTheWayInOpen) {
  for (int seed = 1; seed <= 8; ++seed) {
    // Seeds 1 to 8 fall on floors 2, 3, 4, 5, 6, 1, 2 and 3, so each of the six floors is tried.
    const BuiltLevel built(seed, 1 + seed % 6, "levels/kiln");
    const InteractableDevice& way = *built.level->startDoorway->door;
    EXPECT_TRUE(way.deviceType == 2 && !way.IsSpent()) << "seed " << seed;
  }
}

}  // namespace
}  // namespace halvorn
