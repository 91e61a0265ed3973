// What a floor plan that holds together still needs: its size, heights, the special room and loops.

#include <algorithm>
#include <map>

#include "engine/base/Random.h"
#include "halvorn/level/layout/LayoutGenerator.h"
#include "halvorn/run/level/LevelPrefabSettings.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

// Heights are set before the special room, which takes over its host's. BreakTriangles comes last
// because it only cuts links: a rebuild after it would find them again on the grid.
bool LayoutGenerator::FinishPlan() {
  MergeBigRooms();
  if (bigRoomCount == 0) SplitBigRooms();
  if (trimCorners) TrimCorners();
  // A cell that holds its region together is put back, so one pass may not remove enough.
  for (int i = 0; i < 7 && CellCount() > maxCells; ++i) PruneCells();
  CloseColumnGaps();
  RebuildAndValidate();
  AssignLayers();
  if (addSpecialRoom && !PlaceSpecialRoom()) return false;
  SlideTowardBigRooms();
  if (makeLoops) MakeLoops();
  BreakTriangles();
  // Big rooms far apart leave a long row of small ones between them, which nobody wants to walk.
  constexpr int kTooMany = 4;
  // FindRegions counts the links as they are, without a rebuild. With maxCells at 10, up to 13
  // rooms pass.
  return FindRegions() == expectedRegions_ && CellCount() >= minCells &&
         CellCount() < maxCells + kTooMany && (!drawRing || IsRing());
}

void LayoutGenerator::SplitBigRooms() {
  for (LayoutCell* cell : CellsWhere([](const LayoutCell& cell) { return cell.IsBig(); }))
    for (LayoutCell* piece : cell->SplitIntoQuarters(grid)) cells.push_back(piece);
}

void LayoutGenerator::TrimCorners() {
  RebuildAndValidate();
  for (int x : {0, width - 1})
    for (int y : {0, height - 1})
      if (LayoutCell* cell = grid.CellAt(x, y); cell && cell->IsSmall()) RemoveIfWhole(cell);
}

// The map goes by region number, so ties keep their order for a given seed. Sizes of 5, 8 and 8
// leave the two of 8, and one of them is drawn.
std::vector<LayoutCell*> LayoutGenerator::LargestRegion() const {
  std::map<int, std::vector<LayoutCell*>> regions;
  for (LayoutCell* cell : cells) regions[cell->region].push_back(cell);
  std::vector<std::vector<LayoutCell*>> largest;
  for (const auto& [region, all] : regions) {
    if (!largest.empty() && all.size() < largest[0].size()) continue;
    if (!largest.empty() && all.size() > largest[0].size()) largest.clear();
    largest.push_back(all);
  }
  return SharedHelpers::RandomElement(largest);
}

// Takes small dead ends first, then small cells further in, and stops at minCells. RemoveIfWhole
// renumbers regions and depths at each try, so the depth read below is current, while the lists
// walked here are copies.
void LayoutGenerator::PruneCells() {
  RebuildAndValidate();
  std::vector<LayoutCell*> ends = LargestRegion();
  std::erase_if(ends,
                [](const LayoutCell* cell) { return !cell->IsDeadEnd() || !cell->IsSmall(); });
  if (ends.size() > 1) {
    ListUtility::Shuffle(ends);
    for (LayoutCell* end : ends) {
      if (CellCount() <= minCells) return;
      // What hangs on it alone goes first, or the two would stay behind together.
      if (end->IsDeadEnd() && !end->neighbours.front()->IsDeadEnd()) RemoveIfWhole(end);
    }
  }

  for (LayoutCell* cell : LargestRegion()) {
    if (CellCount() <= minCells) return;
    if (!cell->IsSmall()) continue;
    // Above maxCells, dead ends are tried as well. After that they stay, and other small cells
    // have a chance of 0.3, drawn only then.
    const bool enoughGone = CellCount() <= maxCells;
    if (enoughGone && (Random::value() > 0.3f || cell->IsDeadEnd())) continue;
    if (cell->depth >= 2) RemoveIfWhole(cell);
  }
}

// Walks outward from a dead end drawn at random; ends that were reached already start no walk. A
// region without dead ends keeps the layers it has.
void LayoutGenerator::AssignLayers() {
  std::vector<LayoutCell*> ends =
      CellsWhere([](const LayoutCell& cell) { return cell.IsDeadEnd(); });
  ListUtility::Shuffle(ends);
  for (LayoutCell* cell : cells) cell->visited = false;
  for (LayoutCell* end : ends) {
    if (end->visited) continue;
    end->visited = true;
    std::vector<LayoutCell*> queue{end};
    for (std::size_t i = 0; i < queue.size(); ++i) StepLayers(queue[i], queue);
  }
  // Where two branches of a loop meet, their heights can lie more than one layer apart.
  CutImpossibleLinks();
}

// A cell that has just stepped, or a dead end, passes its layer on unchanged, so two steps never
// follow each other directly.
void LayoutGenerator::StepLayers(LayoutCell* from, std::vector<LayoutCell*>& queue) {
  const int furthest = LevelPrefabSettings::Instance()->maxLayerOffset;
  bool stepped = from->layerStepped || from->IsDeadEnd();  // at most one of its neighbours steps
  for (LayoutCell* next : from->neighbours) {
    if (next->visited) continue;
    next->layer = from->layer;
    if (!stepped && !next->IsDeadEnd() && Random::value() > layerStayChance) {
      const int step = Random::value() > 0.5f ? -1 : 1;
      next->layer = Mathf::Clamp(from->layer + step, -furthest, furthest);
      next->layerStepped = stepped = true;
    }
    next->visited = true;
    queue.push_back(next);
  }
}

// Free blocks of 4 by 4 come first. The first one with a host decides: if MakeSpecial fails there,
// no other is tried and FinishPlan gives false.
bool LayoutGenerator::PlaceSpecialRoom() {
  std::vector<Vector2Int> gaps;
  for (int x = 0; x + 4 <= width; ++x)
    for (int y = 0; y + 4 <= height; ++y)
      if (grid.IsFree(x, y, 4, 4)) gaps.push_back({x, y});
  ListUtility::Shuffle(gaps);
  for (auto [x, y] : gaps) {
    LayoutCell* room = grid.Make(x, y, 4, 4);
    LayoutCell* host = room->FindAttachNeighbour(grid);
    if (!host) continue;
    cells.push_back(room);
    return MakeSpecial(room, host);
  }

  // Else one of the big rooms, if nobody has to pass through it.
  std::vector<LayoutCell*> big = CellsWhere([](const LayoutCell& cell) {
    return cell.IsBig() && cell.NeighbourCount() <= 2 && cell.depth >= 2;
  });
  ListUtility::Shuffle(big);
  return std::any_of(big.begin(), big.end(), [&](LayoutCell* room) {
    LayoutCell* host = room->FindAttachNeighbour(grid);
    return host && MakeSpecial(room, host);
  });
}

// Flag, height and host are set before the rebuild, because CutImpossibleLinks reads them. If
// others needed a way through this room, the number of regions no longer fits, and flag and height
// are put back.
bool LayoutGenerator::MakeSpecial(LayoutCell* room, LayoutCell* host) {
  const int layer = room->layer;
  room->isSpecial = true;
  room->layer = host->layer;
  specialHost_ = host;
  if (RebuildAndValidate()) return true;
  room->isSpecial = false;
  room->layer = layer;
  RebuildAndValidate();
  return false;
}

// The cell stays moved only if it still touches all it was linked to. New links may join two
// regions, which the count in FinishPlan finds.
bool LayoutGenerator::Slide(LayoutCell* cell, const LayoutMoveCandidate& step) {
  const std::vector<LayoutCell*> before = cell->neighbours;
  cell->MoveBy(grid, step.dx, step.dy);
  cell->ComputeNeighbours(grid);
  const bool keepsAll = std::all_of(before.begin(), before.end(), [&](const LayoutCell* neighbour) {
    return cell->IsLinkedTo(neighbour);
  });
  if (keepsAll) {
    RebuildAndValidate();
  } else {
    cell->MoveBy(grid, -step.dx, -step.dy);
    cell->neighbours = before;
  }
  return keepsAll;
}

void LayoutGenerator::SlideTowardBigRooms() {
  std::vector<LayoutCell*> small = CellsWhere(
      [](const LayoutCell& cell) { return cell.IsSmall() && cell.NeighbourCount() < 3; });
  ListUtility::Shuffle(small);
  for (LayoutCell* cell : small)
    for (const LayoutMoveCandidate& step : cell->SlideTowardBigCandidates(grid))
      if (Slide(cell, step)) break;
}

// Goes breadth first, so a distance is the shortest way. What can't be reached stays at -1, and
// the next call overwrites everything.
void LayoutGenerator::ComputeDistancesFrom(LayoutCell* start) {
  for (LayoutCell* cell : cells) cell->distance = -1;
  start->distance = 0;
  std::vector<LayoutCell*> queue{start};
  for (std::size_t i = 0; i < queue.size(); ++i)
    for (LayoutCell* next : queue[i]->neighbours) {
      if (next->distance != -1 || !next->IsLinkedTo(queue[i])) continue;
      next->distance = queue[i]->distance + 1;
      queue.push_back(next);
    }
}

void LayoutGenerator::MakeLoops() {
  std::vector<LayoutCell*> ends =
      CellsWhere([](const LayoutCell& cell) { return cell.NeighbourCount() < 3; });
  ListUtility::Shuffle(ends);
  for (LayoutCell* cell : ends) {
    ComputeDistancesFrom(cell);
    std::vector<LayoutMoveCandidate> steps = cell->DeadEndSlideCandidates(grid);
    ListUtility::Shuffle(steps);
    for (const LayoutMoveCandidate& step : steps) {
      // A target 4 rooms away closes a loop of 5 rooms; one at 2 would make a triangle. Distances
      // are out of date after a slide, hence the break.
      const bool wouldClose = step.target->distance == -1 || step.target->distance > 3;
      if (wouldClose && Slide(cell, step)) break;
    }
  }
}

// The neighbour that is cut off still gets here through the other one.
void LayoutGenerator::BreakTriangles() {
  for (LayoutCell* big : CellsWhere([](const LayoutCell& cell) { return cell.IsBig(); })) {
    // Two neighbours that are joined themselves: one of them loses its way here.
    for (int i = big->NeighbourCount() - 1; i >= 0; --i) {
      LayoutCell* first = big->neighbours[i];
      const auto second =
          std::find_if(first->neighbours.begin(), first->neighbours.end(),
                       [&](const LayoutCell* other) { return big->IsLinkedTo(other); });
      if (second == first->neighbours.end()) continue;
      big->Unlink(Random::value() < 0.5f ? first : *second);
      // Unlinking changes the list, so the search starts over: with 2 neighbours left, i becomes 2
      // and the loop's own step takes it to 1, the last.
      i = big->NeighbourCount();
    }
  }
}

}  // namespace halvorn
