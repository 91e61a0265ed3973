/*
 * Lays out the board on which a player picks his next level and checks what it offers, how it is
 * drawn and how a run moves along it. The fixture begins a run with a fixed seed and builds the
 * board once; a test can then change the run's record and call BuildRunMap again, which works from
 * that record. Clearing the columns first asks for a new roll, while columns left in place have to
 * bring back what they held. Where the board itself doesn't matter, a ContentRoller is made
 * directly from a seed, a depth, a floor definition and a place.
 */
#include <gmock/gmock.h>

#include <array>
#include <limits>
#include <set>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RewardItemView.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

struct RunMap : testing::Test {
  World world;
  Ref<RunMapManager> map;
  // Borrowed from SaveManager and no copy: what a test writes here is what the map reads.
  RunRecord* run = nullptr;

  // BeginRun has to come before the map and the record are fetched, and the seed before
  // BuildRunMap, so that the board is rolled from 4711.
  RunMap() {
    BeginRun();
    map = RunMapManager::Instance();
    run = SaveManager::CurrentRun();
    run->seed = 4711;
    map->BuildRunMap();
  }

  // Puts seeds, time limits, entries, items and objectives of the current column into one text, so
  // that a single comparison covers them. Order counts, too: the same items in another order give
  // another text.
  std::string Describe() const {
    std::string text;
    for (const auto& node : map->CurrentColumnNodes()) {
      const ContentRoller& choice = *node->choice;
      text += Text(choice.ToString(), ' ', choice.seed, ' ', choice.timeLimit, ' ');
      for (const ContentEntry& entry : choice.entries) text += entry.nameKey + " ";
      for (const auto& item : choice.offeredItems) text += item->Name() + " ";
      for (const RunModifier& objective : choice.modifiers)
        text += Text(objective.title, ' ', objective.reward, ' ');
    }
    return text;
  }
};

TEST_F(RunMap, OffersTheSameLevelsForTheSameSeed) {
  const std::string once = Describe();
  // A set swallows duplicates, so a size of 3 means that the three ways lead to three different
  // places.
  std::set<std::string> contents;
  for (const auto& node : map->CurrentColumnNodes()) contents.insert(node->choice->content->Id());
  EXPECT_EQ(contents.size(), 3u);

  // The shared generator is put into another state first, so a board that drew from it would come
  // out differently. The columns stay, as they do for somebody who comes back.
  Random::InitState(1);
  map->BuildRunMap();
  EXPECT_EQ(Describe(), once);
  // Without this the columns rolled from 4711 would still be there when the new seed is tried.
  run->columns.clear();
  run->seed = 4712;
  map->BuildRunMap();
  EXPECT_NE(Describe(), once);
}

/// The map tells them apart by it.
TEST_F(RunMap, GivesEachPlaceAColourOfItsOwnWhereverThePlayerHasBeen) {
  world.Step();
  const auto& places = ContentRollSettings::Instance()->contentPool;
  for (const auto& visited : places) {
    // Colours are read anew under the palette of each place visited, as two that differ under one
    // palette could fall together under another.
    Palette::UseKey(visited->paletteKey);
    // Compares the exact floats: two places with the same red, green and blue become one element,
    // and the size falls short of the number of places.
    std::set<std::array<float, 3>> colours;
    for (const auto& place : places)
      colours.insert({place->colour.r, place->colour.g, place->colour.b});
    EXPECT_EQ(colours.size(), places.size()) << visited->Name();

    // One column in which nothing is chosen yet (-1), with a single entry that names this place,
    // so node 0 has to show it.
    run->columns = {{-1, {{1, visited->Id()}}}};
    map->BuildRunMap();
    // Nobody walks back to the base here, so the event is raised by hand before the icon's colour
    // is read.
    PlayerCharacter::ReturnedToBase.Raise();
    EXPECT_EQ(map->CurrentColumnNodes()[0]->icon->color, visited->colour) << visited->Name();
  }
}

/// The board moves aside with the way he took, and its rim cut off what lay farthest.
TEST_F(RunMap, ShowsEachWayOnWhicheverHeTookBefore) {
  // The record's own floor is the loop variable, so each pass moves the run itself. Ways 0 and 2
  // are the outer ones of three, which push the board farthest to either side.
  for (run->floor = 2; run->floor <= 7; ++run->floor)
    for (const int taken : {0, 2}) {
      map->BuildRunMap();
      // Columns count from 0 within a segment. On its first floor this gives -1: there is no
      // earlier way to mark, and the check below keeps the index in range. The board is built
      // beforehand so that the column exists.
      const int last = run->IndexInSegment() - 1;
      if (last >= 0) run->columns[last].selectedIndex = taken;
      RunResultsPresenter::Instance()->PlaceForMode();
      world.Step();
      for (const auto& node : map->CurrentColumnNodes())
        EXPECT_EQ(node->group->Alpha(), 1) << run->floor << ", " << node->Name();
    }
}

/// On floors 7 and 13 one of the next three ways stood there, another one was half gone.
TEST_F(RunMap, ShowsAllWaysOfAFloorThatIsStillAheadOrNone) {
  // Steps from floor 7 to 13, the first floors of the second and third segments; the columns are
  // cleared for each seed so that it really rolls a new board.
  for (run->floor = 7; run->floor <= 13; run->floor += 6)
    for (run->seed = 1; run->seed <= 8; ++run->seed) {
      run->columns.clear();
      map->BuildRunMap();
      RunResultsPresenter::Instance()->PlaceForMode();
      world.Step();
      // Finds a node by its name, column first and then way: "Node 1.0" to "Node 1.2" are the
      // three ways of the column after the first.
      const auto alphaOf = [](const char* node) {
        return GameObject::Find(node)->GetComponent<RewardItemView>()->group->Alpha();
      };
      // Compares neighbours and not a fixed value, since it is as good to show all three as to
      // hide all three; one at 1 beside one at 0.5 fails.
      EXPECT_NEAR(alphaOf("Node 1.0"), alphaOf("Node 1.1"), 0.01f) << run->seed;
      EXPECT_NEAR(alphaOf("Node 1.1"), alphaOf("Node 1.2"), 0.01f) << run->seed;
    }
}

/// The deeper a floor, the larger its discs.
TEST_F(RunMap, DrawsTheRingRoundTheDiscOnEachFloor) {
  // Measures one side between two corners in world space, so that the scale of whatever the thing
  // hangs on counts as well.
  const auto width = [](const Component& thing) {
    const auto corners = RectTransform::Of(thing)->WorldCorners();
    return Vector3::Distance(corners[0], corners[3]);
  };
  for (run->floor = 1; run->floor <= 13; run->floor += 3) {
    run->columns.clear();
    map->BuildRunMap();
    const auto node = map->CurrentColumnNodes().at(1);
    node->ShowNow();
    // Strictly greater: a ring just as wide as its disc would lie hidden on the rim.
    EXPECT_GT(width(*node->halo), width(*node)) << run->floor;
  }
}

/// In a first run, which has a floor more, and on deep floors, whose nodes are larger.
TEST_F(RunMap, DrawsAnArcRoundTheNodesOfEachFloor) {
  for (const int floor : {1, 6, 7, 13, 19}) {
    run->floor = floor;
    // True for floor 7 alone and set back to false by the next pass, so 13 and 19 are again
    // measured in segments of the usual length.
    run->extraFirstFloor = floor == 7;
    run->columns.clear();
    map->BuildRunMap();
    world.Step();
    std::vector<float> tops;
    // The arcs hang side by side under one parent, so the search starts there and finds one for
    // each floor of the segment.
    for (const auto& arc : map->floorArc->transform->Parent()->GetComponentsInChildren<Image>()) {
      const auto place = RectTransform::Of(*arc);
      // The upper edge is the middle plus half the scaled height: with y 10, height 40 and scale
      // 0.5 it lies at 10 + 20 * 0.5 = 20.
      tops.push_back(place->LocalPosition().y + place->Height() / 2 * place->LocalScale().y);
    }
    // Has to stop the test when it fails, since the index within the segment is looked up in this
    // list next.
    ASSERT_EQ(std::ssize(tops), run->SegmentLength()) << floor;
    for (const auto& node : map->CurrentColumnNodes())
      EXPECT_NEAR(node->transform->LocalPosition().y, tops.at(run->IndexInSegment()), 2.5f)
          << floor;
  }
}

/// Or he would stand before the board for ever.
TEST_F(RunMap, OffersALevelWhateverIsLostOfItsRecord) {
  // A way without its level, a column without ways, nine columns where a segment has six floors,
  // and the largest int as floor and seed, where adding even 1 would overflow.
  constexpr void (*kDamages[])(RunRecord&) = {
      [](RunRecord& run) { run.columns.back().entries[1].levelId.clear(); },
      [](RunRecord& run) { run.columns.back().entries.clear(); },
      [](RunRecord& run) { run.columns.resize(9, run.columns.back()); },
      [](RunRecord& run) { run.floor = run.seed = std::numeric_limits<int>::max(); }};
  // The record isn't renewed between passes, so each damage strikes what Clamp and BuildRunMap
  // made of the one before.
  for (const auto damage : kDamages) {
    damage(*run);
    run->Clamp();
    map->BuildRunMap();
    ASSERT_EQ(map->CurrentColumnNodes().size(), 3u);
    for (const auto& node : map->CurrentColumnNodes()) EXPECT_TRUE(node->choice->content);
    // The mended column must still take a choice, and the map must find the node by it. The -1
    // afterwards leaves the next pass with nothing chosen.
    run->CurrentFloorChoice()->selectedIndex = 1;
    EXPECT_EQ(map->SelectedNode(), map->CurrentColumnNodes()[1]);
    run->CurrentFloorChoice()->selectedIndex = -1;
  }
}

/// Whoever writes a floor makes a slip, and would wait in the lift for ever.
TEST_F(RunMap, OffersLevelsOnFloorsWhoseFilesCantBeRead) {
  const auto settings = ContentRollSettings::Instance();
  // Floor 6 uses the definition at index 5, so with five left just its own is gone, and with 0
  // there is none to fall back on. The larger number comes first because resize would otherwise
  // add empty ones.
  for (const int left : {5, 0}) {
    settings->floorDefinitions.resize(left);
    run->columns.clear();
    run->floor = 6;
    map->BuildRunMap();
    EXPECT_EQ(map->CurrentColumnNodes().size(), 3u) << left;
  }
}

TEST_F(RunMap, KeepsItsLevelsWhateverThePlayerTakesMeanwhile) {
  const auto settings = ContentRollSettings::Instance();
  // Leaves offeredItems out on purpose: what lies on the stands may depend on what he carries, but
  // the level, its time and its entries may not. Depth 4 goes with index 3, as the definitions
  // count from 0.
  const auto describe = [&](int seed) {
    const ContentRoller choice(seed, 4, settings->floorDefinitions.at(3), settings->contentPool[0]);
    std::string text = Text(choice.ToString(), ' ', choice.timeLimit);
    for (const ContentEntry& entry : choice.entries) text += " " + entry.nameKey;
    return text;
  };
  std::vector<std::string> offered;
  for (int seed = 1; seed <= 20; ++seed) offered.push_back(describe(seed));
  for (const char* weapon : {"jay", "stork", "shrike"})
    run->AddOrUpdateEntry(ItemPoolManager::Instance()->Find(weapon), 1);
  for (int seed = 1; seed <= 20; ++seed) EXPECT_EQ(describe(seed), offered[seed - 1]);
}

TEST_F(RunMap, OffersTheSameToWhoComesBackWithMore) {
  const std::string once = Describe();
  const auto pools = ItemPoolManager::Instance();
  // He now has everything that the board offers, and more. As the columns aren't cleared, the same
  // offers must come back although a new roll would look for things he lacks.
  for (const auto& choice : map->CurrentColumnNodes())
    for (const auto& item : choice->choice->offeredItems) run->AddOrUpdateEntry(item, 1);
  for (const char* weapon : {"finch", "kingfisher"}) {
    run->AddOrUpdateEntry(pools->Find(weapon), 1);
    SaveManager::Instance()->profile.ownedNames.push_back(weapon);
  }
  // The slot is stored as the number of its WeaponSlotKind, written as text.
  run->loadout = {{"finch", Text(static_cast<int>(WeaponSlotKind::Weapon1))}};
  map->BuildRunMap();
  EXPECT_EQ(Describe(), once);
}

/// What his kit brings gives way to something else.
TEST_F(RunMap, OffersWhatStoodThereToWhoComesBackToHisLevel) {
  // The record and the map both have to know the choice before NoteOffer is called.
  run->columns.back().selectedIndex = 0;
  const auto choice = map->selectedChoice = map->CurrentColumnNodes().front()->choice;
  // Changes the choice in memory; NoteOffer is what lets the change outlast it.
  choice->ReplaceOffer(choice->offeredItems[0], ItemPoolManager::Instance()->Find("kingfisher"));
  map->NoteOffer();
  const std::string left = Describe();
  EXPECT_THAT(left, testing::HasSubstr("kingfisher"));
  // Lets go of the altered object, so that the rebuilt board can't simply show it again and has to
  // work from the record.
  map->selectedChoice = nullptr;
  map->BuildRunMap();
  EXPECT_EQ(Describe(), left);
}

/// It asked for the new one, or the wish was gone.
TEST_F(RunMap, AsksToKeepTheSameWeaponOfWhoComesBackWithAnother) {
  run->loadout = {ContentIdEntry::In(WeaponSlotKind::Weapon1, "finch")};
  run->columns.back().selectedIndex = 0;
  const auto choice = map->selectedChoice = map->CurrentColumnNodes().front()->choice;
  const auto keep = Resources::Load<RunModifierDefinition>("objectives/old-friend");
  // The objective is made while the finch is in his slot and takes the name from there, so the
  // wish is fixed before the loadout changes below.
  choice->modifiers = {RunModifier(*choice, keep)};
  map->NoteOffer();
  const std::string left = Describe();
  EXPECT_THAT(left, testing::HasSubstr("KEEP THE FINCH"));
  map->selectedChoice = nullptr;
  for (const char* weapon : {"flock", "spider"}) {
    run->loadout = {ContentIdEntry::In(WeaponSlotKind::Weapon1, weapon)};
    map->BuildRunMap();
    EXPECT_EQ(Describe(), left);
  }
}

TEST_F(RunMap, OffersNothingTwiceInALevelToWhoHasNearlyAll) {
  const auto settings = ContentRollSettings::Instance();
  const auto pools = ItemPoolManager::Instance();
  // Leaves him at most three things that he hasn't got. Since more than three are offered, some
  // must be things he has, which is where one could easily come up twice.
  for (const auto& item : pools->pool)
    if (item->Id() != "jay" && item->Id() != "snail" && item->Id() != "hen")
      run->AddOrUpdateEntry(item, 1);
  for (int seed = 1; seed <= 20; ++seed) {
    const ContentRoller choice(seed, 6, settings->floorDefinitions.at(5), settings->lastContent);
    // Duplicates fall together in the set: five offers with one of them twice give 4 against 5.
    const std::set<Ref<ContentDefinition>> offered(choice.offeredItems.begin(),
                                                   choice.offeredItems.end());
    EXPECT_GT(offered.size(), 3u);
    EXPECT_EQ(offered.size(), choice.offeredItems.size()) << seed;
  }
}

/// The stands of the level he comes from are left out, too; of seven weapons that left one.
TEST_F(RunMap, OffersWhatTheLastLevelHadRatherThanWhatIsWithHim) {
  const auto settings = ContentRollSettings::Instance();
  const auto pools = ItemPoolManager::Instance();
  const auto level = GameObject::Create("Level")->AddComponent<LevelManager>();
  for (const auto& item : pools->pool) {
    // Locked items go neither to him nor on a stand. Of the unlocked weapons he has finch and
    // flock, jay is nowhere yet, and the others stand in the last level.
    if (ItemPoolManager::IsLocked(item)) continue;
    if (item->Id() == "finch" || item->Id() == "flock") {
      run->AddOrUpdateEntry(item, 1);
    } else if (auto* weapon = dynamic_cast<WeaponItem*>(item.Get());
               weapon && item->Id() != "jay") {
      level->itemStands.push_back(GameObject::Create("Stand")->AddComponent<ItemDisplayStand>());
      level->itemStands.back()->weapon = weapon;
    }
  }
  for (int seed = 1; seed <= 20; ++seed) {
    const ContentRoller choice(seed, 4, settings->floorDefinitions.at(3), settings->lastContent);
    // When jay alone can't fill the places, a weapon from the last level's stands has to come
    // before one that he carries.
    for (const auto& item : choice.offeredItems) EXPECT_FALSE(run->HasEntryFor(item)) << seed;
  }
}

TEST_F(RunMap, OffersElsewhereWhatOnePlaceLacks) {
  const auto place = [](const char* name) {
    return Resources::Load<RewardDefinition>(Text("levels/", name));
  };
  for (const auto& floor : ContentRollSettings::Instance()->floorDefinitions) {
    // Relies on the definitions lying in order of depth, as it leaves the loop and doesn't skip.
    if (floor->depth == 6) break;  // all ways lead to one place
    // Seed, depth and floor are the same for all three, so a difference can come from the place
    // alone.
    const ContentRoller orchard(1, floor->depth, floor, place("orchard"));
    const ContentRoller kiln(1, floor->depth, floor, place("kiln"));
    const ContentRoller choir(1, floor->depth, floor, place("choir"));
    EXPECT_GT(orchard.entryBonus, kiln.entryBonus) << floor->Name();
    EXPECT_GT(kiln.weaponPicks, orchard.weaponPicks) << floor->Name();
    EXPECT_GT(choir.firstItemPicks, orchard.firstItemPicks) << floor->Name();
  }
}

/// Deep levels are fuller, not longer.
TEST_F(RunMap, GivesNoMoreTimeOnFloor20ThanOnFloor9) {
  constexpr float kLimit = 9 * 40 * 1.6f;  // seconds: 40 for each thing, by the floors' timeRate
  for (const int floor : {9, 14, 20})
    for (int seed = 1; seed <= 10; ++seed) {
      const ContentRoller choice(seed, floor, map->MakeFloorDefinition(floor, false),
                                 ContentRollSettings::Instance()->lastContent);
      EXPECT_EQ(std::ssize(choice.entries), floor);
      // The limit is 576 seconds and the margin 149, so 427 to 725 pass. Were time to grow with
      // depth, floor 14 would give 896 and floor 20 would give 1280.
      EXPECT_NEAR(choice.timeLimit, kLimit, kLimit / 4 + 5) << floor;
    }
}

// Two whole segments and the first floor of the next.
TEST_F(RunMap, LeadsFromFloorToFloor) {
  const auto settings = ContentRollSettings::Instance();
  for (int floor = 1; floor <= 12; ++floor) {
    SCOPED_TRACE(floor);
    ASSERT_EQ(run->floor, floor);
    ASSERT_EQ(map->CurrentColumnNodes().size(), 3u);
    EXPECT_FALSE(map->SelectedNode());
    run->columns.back().selectedIndex = 0;
    // AdvanceFloor is called with both set: the index in the record and the choice on the map.
    map->selectedChoice = map->SelectedNode()->choice;
    const std::string played = map->selectedChoice->content->Id();
    // Floors 6 and 12 close their segments, and there every way leads to the last place.
    EXPECT_EQ(map->selectedChoice->content == settings->lastContent, floor % 6 == 0);
    // Floor 8 is held against index (8 - 1) % 6 = 1, the definition of floor 2.
    EXPECT_EQ(map->selectedChoice->floorDefinition->leadFromPool,
              settings->floorDefinitions.at((floor - 1) % 6)->leadFromPool)
        << "great machines wait on the same floors of each segment";
    map->AdvanceFloor();
    EXPECT_TRUE(map->selectedChoice) << "its results are still to be told";
    ASSERT_EQ(run->segmentComplete, floor % 6 == 0);
    // Within a segment AdvanceFloor brings up the next column by itself. After the sixth floor it
    // only marks the segment as complete, and the new one has to be begun before the board is
    // built.
    if (run->segmentComplete) {
      run->BeginSegment();
      map->BuildRunMap();
    }
    for (const auto& node : map->CurrentColumnNodes())
      EXPECT_NE(node->choice->content->Id(), played);
  }
  ASSERT_EQ(map->CurrentColumnNodes().size(), 3u);
  // Twelve floors are done, so the board now stands at the thirteenth, the first of the third
  // segment.
  const auto choice = map->CurrentColumnNodes()[0]->choice;
  EXPECT_EQ(choice->floorDefinition->depth, 13);
  EXPECT_EQ(choice->layoutKind, LayoutKind::Standard);
  EXPECT_EQ(choice->entries.at(1).nameKey, choice->content->mainEntry.nameKey);
}

}  // namespace
}  // namespace halvorn
