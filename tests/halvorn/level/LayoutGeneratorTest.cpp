/*
 * Makes floor plans from seeds and checks what has to hold for each of them, not what a single one
 * looks like. MakePlan seeds the random numbers and runs the generator; the tests then go through
 * its cells for size, overlap, links, layers and the number of separate parts. Describe() turns a
 * plan into text, both to compare plans and to show the one that failed. The last test does
 * without the generator and puts cells on a grid by hand.
 */
#include "halvorn/level/layout/LayoutGenerator.h"

#include <gtest/gtest.h>

#include <set>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"

namespace halvorn {
namespace {

LayoutGenerator MakePlan(int seed, const LayoutParameters& parameters, LayoutKind kind,
                         bool withSpecialRoom = false) {
  // Seeded before the generator exists, so that whatever it draws follows from the seed. A Run()
  // that fails is reported here, but the plan is returned all the same.
  Random::InitState(seed);
  LayoutGenerator generator;
  generator.addSpecialRoom = withSpecialRoom;
  generator.ApplyParameters(parameters);
  generator.ApplyLayoutKind(kind);
  generator.SetLayerChangeChance(0.2f);
  EXPECT_TRUE(generator.Run());
  return generator;
}

// Counts the groups of cells that are linked to one another: a cell that hasn't been seen begins a
// new part, and the walk from it marks everything within reach.
int CountParts(const LayoutGenerator& plan) {
  int parts = 0;
  std::set<const LayoutCell*> seen;
  for (const LayoutCell* first : plan.cells) {
    if (!seen.insert(first).second) continue;
    ++parts;
    std::vector<const LayoutCell*> walk{first};
    // walk grows while it is gone through. An index stays valid when push_back moves the elements,
    // an iterator wouldn't.
    for (std::size_t i = 0; i < walk.size(); ++i)
      for (const LayoutCell* next : walk[i]->neighbours)
        if (seen.insert(next).second) walk.push_back(next);
  }
  return parts;
}

// Cells that merely touch don't overlap: with x 0 and width 2 beside x 2, the comparison 2 < 2 is
// false.
bool Overlap(const LayoutCell& a, const LayoutCell& b) {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

}  // namespace

TEST(LayoutGenerator, MakesSoundPlansOfAnySeedKindAndSize) {
  World world;
  const struct {
    LayoutParameters parameters;
    bool withSpecialRoom;
    int seeds = 60;
  } floors[] = {
      {{.splitRounds = 1, .width = 8, .height = 8, .minCells = 4, .maxCells = 6, .bigRoomCount = 0},
       false},
      {{.trimCorners = true}, true},
      {{.splitRounds = 3,
        .width = 18,
        .height = 16,
        .minCells = 22,
        .maxCells = 32,
        .bigRoomCount = 4},
       true},
      // Much more room than is asked for.
      {{.width = 22, .height = 20, .minCells = 10, .maxCells = 15, .bigRoomCount = 2}, false, 12},
  };
  // By the number of the kind: 2 falls into two parts and 4 into three, the others hang together.
  const int partsByKind[] = {1, 1, 2, 1, 3};

  for (const auto& [parameters, withSpecialRoom, seeds] : floors)
    for (int kind = 0; kind < 5; ++kind)
      for (int seed = 1; seed <= seeds; ++seed) {
        const LayoutGenerator plan = MakePlan(seed, parameters, LayoutKind(kind), withSpecialRoom);
        SCOPED_TRACE(Text("seed ", seed, ", kind ", kind, "\n", plan.Describe()));

        EXPECT_EQ(CountParts(plan), partsByKind[kind]);
        EXPECT_GE(plan.cells.size(), parameters.minCells);
        // A plan may exceed its maximum somewhat: 32 allows up to 41 cells, and 6 up to 8.
        EXPECT_LE(plan.cells.size(), parameters.maxCells * 1.25f + 1);
        int special = 0;
        for (const LayoutCell* cell : plan.cells) {
          EXPECT_NE(cell->RoomSizeCode(), 0);
          EXPECT_TRUE(plan.grid.Contains(cell->x, cell->y, cell->width, cell->height));
          for (const LayoutCell* other : plan.cells)
            EXPECT_TRUE(cell == other || !Overlap(*cell, *other));
          for (const LayoutCell* next : cell->neighbours) {
            EXPECT_TRUE(next->IsLinkedTo(cell));
            EXPECT_LE(std::abs(next->layer - cell->layer), 1);
          }
          if (!cell->isSpecial) continue;
          ++special;
          // Stops the test if it fails, because front() below needs the neighbour that a dead end
          // has.
          ASSERT_TRUE(cell->IsBig() && cell->IsDeadEnd());
          EXPECT_EQ(cell->layer, cell->neighbours.front()->layer);
        }
        EXPECT_EQ(special, withSpecialRoom);
        // One bad plan is enough; its seed and drawing are in the trace.
        if (HasFailure()) return;
      }
}

TEST(LayoutGenerator, ClosesARingOfHoweverFewRooms) {
  World world;
  const struct {
    LayoutParameters parameters;
    bool withSpecialRoom;
  } floors[] = {
      {{.width = 7, .height = 8, .minCells = 4, .maxCells = 4, .bigRoomCount = 1}, false},
      {{.width = 9, .height = 8, .minCells = 4, .maxCells = 5, .bigRoomCount = 1}, true},
      {{.width = 10, .height = 9, .minCells = 8, .maxCells = 8, .bigRoomCount = 2}, false},
  };
  for (const auto& [parameters, withSpecialRoom] : floors)
    for (int seed = 1; seed <= 60; ++seed) {
      const LayoutGenerator plan = MakePlan(seed, parameters, LayoutKind::Ring, withSpecialRoom);
      // In a closed ring one comes in by one room and leaves by another, so fewer than two
      // neighbours mean a gap. Only the special room may be a dead end.
      for (const LayoutCell* cell : plan.cells)
        ASSERT_TRUE(cell->isSpecial || cell->NeighbourCount() >= 2) << "seed " << seed << "\n"
                                                                    << plan.Describe();
    }
}

TEST(LayoutGenerator, RebuildsAPlanFromItsSeed) {
  World world;
  const std::string plan = MakePlan(7, {}, LayoutKind::Ring).Describe();
  EXPECT_EQ(MakePlan(7, {}, LayoutKind::Ring).Describe(), plan);
  EXPECT_NE(MakePlan(8, {}, LayoutKind::Ring).Describe(), plan);
}

TEST(LayoutCell, JoinsBigRoomsOnlyAlongTwoSquares) {
  LayoutGrid grid;
  grid.Reset(8, 8);
  // big covers 2 to 5 in x and y. corner reaches from 5 to 6 in y and so meets it at 5 only, while
  // side reaches from 3 to 4 and meets it at both.
  LayoutCell* big = grid.Make(2, 2, 4, 4);
  LayoutCell* corner = grid.Make(0, 5, 2, 2);  // touches it along one square
  LayoutCell* side = grid.Make(0, 3, 2, 2);
  // All of them are stamped before the first looks for its neighbours, since it finds them through
  // the grid.
  for (LayoutCell* cell : {big, corner, side}) cell->Stamp(grid);
  for (LayoutCell* cell : {big, corner, side}) cell->ComputeNeighbours(grid);

  EXPECT_EQ(big->neighbours, std::vector{side});
  EXPECT_EQ(corner->neighbours, std::vector{side});  // small rooms are content with one
}

}  // namespace halvorn
