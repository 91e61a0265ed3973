/*
 * Draws random plans until one passes: once the settings are made, Run shapes and finishes a plan
 * per attempt and measures its longest way. The list of cells is the plan, and the grid tells
 * which cell covers a square. After cells have changed, RebuildAndValidate brings squares, links
 * and regions back in line with that list. Its walk through the regions draws random numbers too,
 * so one rebuild more or less changes what a seed gives.
 */
#include "halvorn/level/layout/LayoutGenerator.h"

#include <algorithm>
#include <numeric>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

// A width of 40 becomes 30, and a bigRoomCount of -1 becomes 0, at which FinishPlan splits the big
// rooms.
void LayoutGenerator::ApplyParameters(const LayoutParameters& parameters) {
  constexpr int kSmallest = 2, kLargest = 30;  // squares: a room, and what is soon drawn
  splitRounds = std::min(parameters.splitRounds, kLargest);  // nothing is left to cut after that
  width = std::clamp(parameters.width, kSmallest, kLargest);
  height = std::clamp(parameters.height, kSmallest, kLargest);
  minCells = parameters.minCells;
  maxCells = parameters.maxCells;
  bigRoomCount = std::max(parameters.bigRoomCount, 0);
  trimCorners = parameters.trimCorners;
}

// Sets only what its kind needs and resets nothing else, so it counts on a fresh generator. It
// reads maxCells and overrides trimCorners, which is why the parameters come before it.
void LayoutGenerator::ApplyLayoutKind(LayoutKind kind) {
  switch (kind) {
    case LayoutKind::Standard:
      trimCorners = false;
      regionCount = 1;
      return;
    case LayoutKind::Ring:
      carveCentre = true;
      trimCorners = false;
      regionCount = 1;
      drawRing = maxCells < 8;  // so few reach round no middle as large as a room
      // Others reach round no larger one than this. A special room needs the space.
      if (!drawRing && !addSpecialRoom) {
        // With maxCells at 10, this allows 10 / 2 + 3 = 8 squares.
        width = std::min(width, maxCells / 2 + 3);
        height = std::min(height, maxCells / 2 + 3);
      }
      return;
    case LayoutKind::TwoParts:
      carveBand = true;
      makeLoops = false;
      regionCount = 2;
      maxEmptyColumns = 1;
      return;
    case LayoutKind::BridgedParts:
      carveBand = true;
      makeLoops = false;
      regionCount = 2;
      addBridge = true;
      maxEmptyColumns = 2;
      return;
    case LayoutKind::ThreeParts:
      carveBand = true;
      regionCount = 2;
      cutCount = 1;
      maxEmptyColumns = 1;
      return;
  }
}

/// Rooms that one may have to pass from one end to the other; else large plans are mostly one row.
static int ShortEnough(int rooms) { return std::max(5, 2 + rooms / 3); }

// Cells out of reach have a distance of -1 and never raise the maximum, so each part is measured
// on its own.
int LayoutGenerator::LongestWay() {
  int longest = 0;
  for (LayoutCell* start : cells) {
    ComputeDistancesFrom(start);
    for (const LayoutCell* cell : cells) longest = std::max(longest, cell->distance);
  }
  return longest;
}

bool LayoutGenerator::Run(bool log) {
  constexpr int kAttempts = 41, kRetries = 101;
  constexpr int kPatience = 3;  // attempts until a way may be one room longer
  log_ = log;
  // The grid's Reset goes on with the numbers; starting here gives a seed the same ids on each
  // run.
  grid.nextId = 100;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    // After 101 tries the last shape goes on to FinishPlan even though it failed, and the checks
    // there decide.
    int retries = 1;
    while (!ShapePlan() && retries < kRetries) ++retries;
    // In a plan of 12 rooms the way may be 6 long, with 9 or fewer only 5. The allowance grows by
    // one every three attempts, up to 13 at the last.
    if (FinishPlan() && LongestWay() <= ShortEnough(CellCount()) + attempt / kPatience) {
      LogPlan(Text("The plan after ", attempt + 1, " attempts, the last with ", retries, " tries"));
      return true;
    }
  }
  Log::Info("No plan has passed; the last one stays");
  return false;
}

// All cells are stamped before the first one looks for neighbours, since only stamped cells are
// found. Links are cut before the count, because the count follows them.
bool LayoutGenerator::RebuildAndValidate() {
  grid.Clear();
  for (LayoutCell* cell : cells) cell->Stamp(grid);
  for (LayoutCell* cell : cells) cell->ComputeNeighbours(grid);
  CutImpossibleLinks();
  return FindRegions() == expectedRegions_;
}

void LayoutGenerator::CutImpossibleLinks() {
  for (LayoutCell* cell : cells) {
    // A copy, because Unlink changes the list that is being walked.
    const std::vector<LayoutCell*> others = cell->neighbours;
    for (LayoutCell* other : others) {
      const bool tooHigh = std::abs(cell->layer - other->layer) > 1;
      if (tooHigh || (cell->isSpecial && other != specialHost_)) cell->Unlink(other);
    }
  }
}

// Walks each region breadth first from one of its loneliest cells and numbers the regions from 1
// as they are found. The result counts strays too.
int LayoutGenerator::FindRegions() {
  for (LayoutCell* cell : cells) {
    cell->visited = false;
    cell->depth = cell->region = -1;
  }
  std::vector<int> sizes;
  std::vector<LayoutCell*> left = cells, queue;
  while (!left.empty()) {
    const int region = static_cast<int>(sizes.size()) + 1;
    queue = {PickStartCell(left)};
    queue.front()->depth = 0;
    for (std::size_t i = 0; i < queue.size(); ++i) {
      LayoutCell* cell = queue[i];
      cell->visited = true;
      cell->region = region;
      for (LayoutCell* next : cell->neighbours) {
        if (next->depth != -1 || !next->IsLinkedTo(cell)) continue;
        next->depth = cell->depth + 1;
        queue.push_back(next);
      }
    }
    sizes.push_back(static_cast<int>(queue.size()));
    std::erase_if(left, [](const LayoutCell* cell) { return cell->visited; });
  }

  // Those beyond the wanted number, the smallest, are strays.
  std::vector<int> ranked(sizes.size());
  std::iota(ranked.begin(), ranked.end(), 1);
  std::stable_sort(ranked.begin(), ranked.end(),
                   [&](int a, int b) { return sizes[a - 1] > sizes[b - 1]; });
  // Sizes of 3, 9 and 5 rank the regions 2, 3, 1. With regionCount at 1, regions 3 and 1 become -3
  // and -1.
  for (std::size_t rank = regionCount; rank < ranked.size(); ++rank)
    for (LayoutCell* cell : cells)
      if (cell->region == ranked[rank]) cell->region = -ranked[rank];
  return static_cast<int>(sizes.size());
}

// The list must not be empty. Neighbour counts of 2, 1, 3 and 1 leave the two cells with 1, and
// one of them is drawn.
LayoutCell* LayoutGenerator::PickStartCell(const std::vector<LayoutCell*>& from) {
  std::vector<LayoutCell*> loneliest;
  for (LayoutCell* cell : from) {
    if (!loneliest.empty() && cell->NeighbourCount() > loneliest.front()->NeighbourCount())
      continue;
    if (!loneliest.empty() && cell->NeighbourCount() < loneliest.front()->NeighbourCount())
      loneliest.clear();
    loneliest.push_back(cell);
  }
  return SharedHelpers::RandomElement(loneliest);
}

bool LayoutGenerator::IsRing() const {
  return std::ranges::all_of(
      cells, [](const LayoutCell* cell) { return cell->isSpecial || cell->NeighbourCount() > 1; });
}

// Other cells may list this one until the next rebuild. The grid still keeps the cell itself, so
// RemoveIfWhole can put it back.
void LayoutGenerator::Remove(LayoutCell* cell) {
  cell->Unstamp(grid);
  std::erase(cells, cell);
}

// Measures against expectedRegions_, not against the count before. The cell goes back to its old
// place, because the order of cells affects what later draws pick.
bool LayoutGenerator::RemoveIfWhole(LayoutCell* cell) {
  const auto place = std::find(cells.begin(), cells.end(), cell) - cells.begin();
  Remove(cell);
  if (RebuildAndValidate()) return true;
  cells.insert(cells.begin() + place, cell);
  RebuildAndValidate();
  return false;
}

int LayoutGenerator::CellCount() const { return static_cast<int>(cells.size()); }

std::vector<LayoutCell*> LayoutGenerator::CellsWhere(bool (*holds)(const LayoutCell&)) const {
  std::vector<LayoutCell*> found;
  for (LayoutCell* cell : cells)
    if (holds(*cell)) found.push_back(cell);
  return found;
}

void LayoutGenerator::LogPlan(std::string_view title) const {
  if (log_) Log::Info(Text(title, "\n", Describe()));
}

std::string LayoutGenerator::Describe() const {
  constexpr int kWide = 4, kHigh = 2;  // characters to a square
  // The extra line and column hold the last wall: 12 by 12 squares give 25 lines of 49 characters.
  std::vector<std::string> lines(height * kHigh + 1, std::string(width * kWide + 1, ' '));
  auto at = [&](int x, int y) -> char& { return lines[height * kHigh - y][x]; };
  for (const LayoutCell* cell : cells) {
    const int left = cell->x * kWide, right = left + cell->width * kWide;
    const int low = cell->y * kHigh, high = low + cell->height * kHigh;
    for (int x = left; x <= right; ++x) at(x, low) = at(x, high) = '-';
    for (int y = low; y <= high; ++y) at(left, y) = at(right, y) = '|';
    for (int x : {left, right}) at(x, low) = at(x, high) = '+';
    const std::string layer = cell->layer ? Text(cell->layer > 0 ? "+" : "", cell->layer) : "";
    const std::string name = cell->IdText() + layer;
    // A room 2 squares wide spans 8 characters, which leaves 7 between its walls.
    for (std::size_t i = 0; i < name.size() && i < 7; ++i)
      at(left + 1 + i, (low + high) / 2) = name[i];
  }
  // Gaps come after all the walls, or a room drawn later would close them again.
  for (const LayoutCell* cell : cells)
    for (const LayoutCell* other : cell->neighbours) {
      // A way lies in the middle of what both sides share.
      const int left = Mathf::Max(cell->x, other->x) * kWide;
      const int right = Mathf::Min(cell->x + cell->width, other->x + other->width) * kWide;
      const int low = Mathf::Max(cell->y, other->y) * kHigh;
      const int high = Mathf::Min(cell->y + cell->height, other->y + other->height) * kHigh;
      // For rooms at x 0 and 2, each 2 wide, left and right are both 8, so the gap falls on the
      // wall they share.
      at((left + right) / 2, (low + high) / 2) = ' ';
    }
  std::string text;
  for (const std::string& line : lines) text += line + "\n";
  return text;
}

}  // namespace halvorn
