/*
 * Reads a setter from JSON and checks that a roller made afterwards follows it.
 */
#include "halvorn/start/LevelFlagSetter.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"

namespace halvorn {
namespace {

TEST(LevelFlagSetter, LetsASceneSayWhatItsLevelHolds) {
  World world;
  const auto setter = world.Create<LevelFlagSetter>();
  // Nobody hands the setter to the roller: it only stands in the world, so it has to be filled
  // before the roller is made. Paths in the text become loaded objects, which is why the entries
  // are tested for null.
  ReadJsonText(R"({
    "modules": ["modules/basin/basin"], "items": ["props/web"],
    "overridesActors": true, "actorListA": ["enemies/dart/dart"],
    "overridesLayout": true, "layoutKind": "Ring" })",
               *setter);
  ASSERT_EQ(setter->modules.size(), 1u);
  EXPECT_TRUE(setter->modules[0]);
  ASSERT_EQ(setter->actorListA.size(), 1u);
  EXPECT_TRUE(setter->actorListA[0]);

  const ContentRoller choice(7, 1, ContentRollSettings::Instance()->floorDefinitions.at(0),
                             Resources::Load<RewardDefinition>("levels/kiln"));
  // The one item listed is the only entry, whatever the seed would have rolled.
  ASSERT_EQ(choice.entries.size(), 1u);
  EXPECT_EQ(choice.entries[0].nameKey, "Web");
  EXPECT_EQ(choice.layoutKind, LayoutKind::Ring);
}

}  // namespace
}  // namespace halvorn
