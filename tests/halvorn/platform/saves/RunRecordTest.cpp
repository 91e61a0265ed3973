/*
 * Checks the arithmetic of RunRecord: how a floor falls into segments, with and without an extra
 * first floor, and how amounts of carried items add up, run out and take their loadout slot with
 * them.
 */
#include "halvorn/platform/saves/RunRecord.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/combat/weapons/WeaponItem.h"

namespace halvorn {
namespace {

TEST(RunRecord, KnowsWhereInItsSegmentItIs) {
  struct {
    bool extra;
    // Segments have six floors, but the extra one makes the first seven long. Floor 13 is then the
    // sixth of the second segment: 8 + 6 - 1 = 13. Without it, 13 starts the third.
    int floor, segment, start, inSegment, length;
  } const cases[] = {
      {false, 1, 1, 1, 1, 6},   {false, 6, 1, 1, 6, 6},  {false, 7, 2, 7, 1, 6},
      {false, 13, 3, 13, 1, 6}, {true, 7, 1, 1, 7, 7},   {true, 8, 2, 8, 1, 6},
      {true, 13, 2, 8, 6, 6},   {true, 14, 3, 14, 1, 6},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.floor);
    RunRecord run;
    run.floor = it.floor;
    run.extraFirstFloor = it.extra;
    EXPECT_EQ(run.SegmentNumber(), it.segment);
    EXPECT_EQ(run.SegmentStartFloor(), it.start);
    EXPECT_EQ(run.FloorInSegment(), it.inSegment);
    EXPECT_EQ(run.SegmentLength(), it.length);
  }
}

struct Grenade : WeaponItem {
  bool IsConsumable() const override { return true; }
};

TEST(RunRecord, KeepsCountOfWhatIsCarried) {
  World world;
  const Ref<WeaponItem> rifle = new WeaponItem, grenade = new Grenade;
  rifle->id = "rifle";
  grenade->id = "grenade";
  RunRecord run;
  run.AddOrUpdateEntry(rifle, 5);
  // With true the amount is added, 5 + 3 = 8.
  run.AddOrUpdateEntry(rifle, 3, true);
  EXPECT_EQ(run.items.at(0).amount, 8);
  run.AddOrUpdateEntry(rifle, 0);
  EXPECT_TRUE(run.HasEntryFor(rifle)) << "it can be filled again";

  run.AddOrUpdateEntry(grenade, 1);
  run.loadout = {{"rifle", "5"}, {"grenade", "6"}};
  // A consumable at zero loses its entry and its loadout slot, unlike the rifle.
  run.AddOrUpdateEntry(grenade, 0);
  EXPECT_FALSE(run.HasEntryFor(grenade));
  EXPECT_EQ(run.loadout[1].contentId, "");
  EXPECT_EQ(run.loadout[0].contentId, "rifle");
}

}  // namespace
}  // namespace halvorn
