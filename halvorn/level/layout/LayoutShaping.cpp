// How a floor plan takes shape: the whole area is cut up, holes are filled and carved, and what
// lies apart is drawn together.

#include <algorithm>

#include "halvorn/level/layout/LayoutGenerator.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

// Runs the whole shaping in a fixed order and tells whether the plan can be used. The plan starts
// as one cell over the full area; expectedRegions_ starts at regionCount and follows what
// CutDeepestRegion and AddBridge do to the number of separate parts.
bool LayoutGenerator::ShapePlan() {
  expectedRegions_ = regionCount;
  specialHost_ = nullptr;
  grid.Reset(width, height);
  cells = {grid.Make(0, 0, width, height)};

  RandomSplitRounds();
  SplitToRoomShapes();
  // The first cell was made without being stamped. From here on the grid has to know every cell,
  // because filling, carving and growing ask it which squares are free.
  for (LayoutCell* cell : cells) cell->Stamp(grid);
  SnapShapes();
  FillGaps({0, 0}, {width, height});
  Carve();
  GrowCells();
  if (halveLongCells) HalveLongCells();
  // Growing and halving may have put rooms back into the band or centre, so it is carved once
  // more.
  Carve();
  PullStrayRegions();
  ReduceBigRooms();
  MergeBigRooms();
  CloseColumnGaps();
  for (int i = 0; i < cutCount; ++i) CutDeepestRegion();
  if (addBridge) AddBridge();

  // The rebuild stands first so that the neighbour lists read after it belong to the final cells.
  // Too many rooms do not spoil a plan here; only the ring is held to maxCells.
  const bool isWhole =
      RebuildAndValidate() && CellCount() >= minCells &&
      CellsWhere([](const LayoutCell& cell) { return cell.neighbours.empty(); }).empty();
  // When a ring is wanted, a plan that is not already a whole ring within maxCells is thrown away
  // and drawn anew.
  if (!drawRing || (isWhole && CellCount() <= maxCells && IsRing())) return isWhole;
  return DrawRing();
}

// Lays rooms of 2 by 2 squares round a blocked middle. A middle of 2 by 3 gives a frame of 6 by 7,
// whose 36 remaining squares hold nine rooms at most. Random filling may leave holes, so the
// result is still checked for being a ring.
bool LayoutGenerator::DrawRing() {
  const int widest = (maxCells + 1) / 2;  // that so many rooms reach round
  const Vector2Int middle{Random::Range(1, widest), Random::Range(1, widest)};
  const Vector2Int room{2, 2}, size = middle + room * 2;
  cells.clear();
  grid.Reset(width, height);
  if (size.x > width || size.y > height) return false;
  // The upper end of Range is exclusive, hence the added one: with a width of 12 and a frame of 7,
  // from.x is 0 to 5, and 5 + 7 just reaches the edge.
  const Vector2Int from{Random::Range(0, width - size.x + 1),
                        Random::Range(0, height - size.y + 1)};
  // The block is stamped but not added to cells, so FillGaps goes round it and it does not count
  // as a room.
  grid.Make(from.x + room.x, from.y + room.y, middle.x, middle.y)->Stamp(grid);  // to keep it free
  FillGaps(from, from + size);
  return RebuildAndValidate() && CellCount() >= minCells && CellCount() <= maxCells && IsRing();
}

// The count is taken before each round, so pieces made in a round wait for the next. Two rounds
// turn one cell into four at most. Cells are reached by index because push_back may move the
// list's storage.
void LayoutGenerator::RandomSplitRounds() {
  for (int round = 0; round < splitRounds; ++round)
    for (int i = 0, count = CellCount(); i < count; ++i)
      if (LayoutCell* piece = cells[i]->SplitAtRandom(grid)) cells.push_back(piece);
}

// Each cell is cut once at most and then passed over, though its new piece gets its own turn at
// the end of the list. What still lacks a room's shape afterwards is left to SnapShapes.
void LayoutGenerator::SplitToRoomShapes() {
  for (int i = 0; i < CellCount(); ++i) {  // also what is added on the way
    if (cells[i]->HasRoomShape()) continue;
    if (LayoutCell* piece = cells[i]->Split(grid)) cells.push_back(piece);
  }
}

// Brings odd shapes to a room's size and drops those only one square wide or deep. The thinness is
// read and the squares are released before SnapSize, while the cell still has its old size.
void LayoutGenerator::SnapShapes() {
  std::erase_if(cells, [&](LayoutCell* cell) {
    if (cell->HasRoomShape()) return false;
    const bool tooThin = cell->width == 1 || cell->height == 1;
    cell->Unstamp(grid);
    cell->SnapSize();
    if (!tooThin) cell->Stamp(grid);
    return tooThin;
  });
}

// Puts 2 by 2 rooms into the free squares from one corner up to, but not including, the other. In
// a free strip of 3 by 2 both x = 0 and x = 1 are listed; whichever comes first takes its squares,
// the other then fails the second test, and one column stays empty.
void LayoutGenerator::FillGaps(Vector2Int from, Vector2Int to) {
  while (true) {
    std::vector<Vector2Int> gaps;
    for (int x = from.x; x + 2 <= to.x; ++x)
      for (int y = from.y; y + 2 <= to.y; ++y)
        if (grid.IsFree(x, y, 2, 2)) gaps.push_back({x, y});
    if (gaps.empty()) return;
    ListUtility::Shuffle(gaps);
    for (auto [x, y] : gaps) {
      if (!grid.IsFree(x, y, 2, 2)) continue;  // by now
      cells.push_back(grid.Make(x, y, 2, 2));
      cells.back()->Stamp(grid);
    }
  }
}

// A band wins over a centre if both are set. For a plan of 12 by 12 the centre has a reach of 2
// each way from the middle at 6, so squares 4 to 7 are cleared on both axes.
void LayoutGenerator::Carve() {
  const int middleX = Mathf::RoundToInt(width * 0.5f);
  if (carveBand) {
    CarveBlock(middleX - bandWidth / 2, 0, bandWidth, height);
  } else if (carveCentre) {
    const int middleY = Mathf::RoundToInt(height * 0.5f);
    const int reachX = Mathf::RoundToInt(width / 6.f), reachY = Mathf::RoundToInt(height / 6.f);
    CarveBlock(middleX - reachX, middleY - reachY, reachX * 2, reachY * 2);
  }
}

// Quarters what overlaps the block, then removes whatever still holds one of its squares, so the
// far parts of a large room can survive. The grid is asked again at each square, since an earlier
// visit may have changed what lies there.
void LayoutGenerator::CarveBlock(int left, int low, int blockWidth, int blockHeight) {
  auto forEachCell = [&](auto visit) {
    for (int x = left; x < left + blockWidth; ++x)
      for (int y = low; y < low + blockHeight; ++y)
        if (LayoutCell* cell = grid.CellAt(x, y)) visit(cell);
  };
  // Only what really lies there is to go.
  forEachCell([&](LayoutCell* cell) {
    for (LayoutCell* piece : cell->SplitIntoQuarters(grid)) cells.push_back(piece);
  });
  forEachCell([&](LayoutCell* cell) { Remove(cell); });
}

// Growing in a shuffled copy keeps the order of cells and gives no cell a lasting first claim on
// free space.
void LayoutGenerator::GrowCells() {
  std::vector<LayoutCell*> inAnyOrder = cells;
  ListUtility::Shuffle(inAnyOrder);
  for (LayoutCell* cell : inAnyOrder) cell->Grow(grid);
}

// The count is fixed beforehand, so a new half is not halved again in the same pass.
void LayoutGenerator::HalveLongCells() {
  for (int i = 0, count = CellCount(); i < count; ++i)
    if (LayoutCell* piece = cells[i]->Halve(grid)) {
      piece->Stamp(grid);
      cells.push_back(piece);
    }
}

// Moves cells outside any region one square at a time until the plan validates, or gives up after
// 31 rounds. Cells without neighbours are removed first, since nothing could be dragged along with
// them.
void LayoutGenerator::PullStrayRegions() {
  if (RebuildAndValidate()) return;
  for (LayoutCell* lonely :
       CellsWhere([](const LayoutCell& cell) { return cell.neighbours.empty(); }))
    Remove(lonely);
  std::vector<LayoutCell*> strays =
      CellsWhere([](const LayoutCell& cell) { return cell.region < 0; });
  RebuildAndValidate();

  constexpr int kRounds = 31;
  for (int round = 0; round < kRounds && !strays.empty(); ++round) {
    ListUtility::Shuffle(strays);
    // The loop walks a copy because a stray that has moved is erased from strays. Those that found
    // no step stay in it for the next round, when others may have made room.
    const std::vector<LayoutCell*> inTurn = strays;
    for (LayoutCell* stray : inTurn) {
      const Vector2Int way = StepTowardOtherRegion(stray);
      if (way == Vector2Int()) continue;
      // The neighbours are noted before the move, because the rebuild after it may no longer list
      // them.
      const std::vector<LayoutCell*> followers = stray->neighbours;
      stray->MoveBy(grid, way.x, way.y);
      if (RebuildAndValidate()) return;
      std::erase(strays, stray);
      if (Drag(followers, way) && RebuildAndValidate()) return;
    }
  }
}

// Tries north, south, east and west and takes the first free step after which one more square
// would bring the cell against another region. A zero step means that there is none.
Vector2Int LayoutGenerator::StepTowardOtherRegion(const LayoutCell* cell) const {
  for (Vector2Int step : {Vector2Int(0, 1), Vector2Int(0, -1), Vector2Int(1, 0), Vector2Int(-1, 0)})
    if (cell->CanMoveBy(grid, step.x, step.y) &&
        cell->TouchesOtherRegion(grid, step.x * 2, step.y * 2))
      return step;
  return {};
}

// The list grows while it is walked, so the pull spreads from neighbour to neighbour, and the
// search keeps a cell from being listed twice. A blocked cell does not pass the pull on.
bool LayoutGenerator::Drag(std::vector<LayoutCell*> followers, Vector2Int way) {
  bool moved = false;
  for (std::size_t i = 0; i < followers.size(); ++i) {
    LayoutCell* cell = followers[i];
    if (!cell->CanMoveBy(grid, way.x, way.y)) continue;
    cell->MoveBy(grid, way.x, way.y);
    moved = true;
    for (LayoutCell* next : cell->neighbours)
      if (std::find(followers.begin(), followers.end(), next) == followers.end())
        followers.push_back(next);
  }
  return moved;
}

void LayoutGenerator::ReduceBigRooms() {
  std::vector<LayoutCell*> big = CellsWhere([](const LayoutCell& cell) { return cell.IsBig(); });
  // Quarters are not put back into big, so each turn shortens the list by one and the loop ends.
  while (static_cast<int>(big.size()) > bigRoomCount) {
    LayoutCell* cell = SharedHelpers::TakeRandomElement(big);
    for (LayoutCell* piece : cell->SplitIntoQuarters(grid)) cells.push_back(piece);
    Remove(cell);  // a gap keeps the plan from becoming one block
  }
}

void LayoutGenerator::MergeBigRooms() {
  int count =
      static_cast<int>(CellsWhere([](const LayoutCell& cell) { return cell.IsBig(); }).size());
  for (int x = 0; x + 2 <= width; ++x)
    for (int y = 0; y + 2 <= height; ++y) {
      // Four rooms become one, which costs three: with minCells at 6, nine rooms allow a merge and
      // eight do not.
      if (CellCount() - 3 < minCells || count >= bigRoomCount) return;
      // Four small ones that meet in a point.
      LayoutCell* corners[] = {grid.CellAt(x, y), grid.CellAt(x + 1, y), grid.CellAt(x, y + 1),
                               grid.CellAt(x + 1, y + 1)};
      // Each corner must be a different cell. A room that covers two of the squares would be
      // counted twice and fails the test.
      const bool meet = std::all_of(std::begin(corners), std::end(corners), [&](LayoutCell* cell) {
        return cell && cell->IsSmall() &&
               std::count(std::begin(corners), std::end(corners), cell) == 1;
      });
      if (!meet) continue;
      // The other three go first so that their squares are free when the remaining one takes 4 by
      // 4.
      for (int i = 1; i < 4; ++i) Remove(corners[i]);
      corners[0]->Resize(grid, 4, 4);
      ++count;
    }
}

// Moves cells west until no gap between them is wider than maxEmptyColumns. With a limit of 1 and
// columns 2 to 4 empty, closed rises at 3 and 4, so a cell at column 5 moves to 3 and one empty
// column remains.
void LayoutGenerator::CloseColumnGaps() {
  std::vector<int> shift(width);
  int closed = 0, emptyColumns = maxEmptyColumns;  // nothing stays empty before the first cell
  bool begun = false;
  for (int x = 0; x < width; ++x) {
    if (grid.IsFree(x, 0, 1, height)) {
      if (begun && ++emptyColumns > maxEmptyColumns) ++closed;
    } else {
      begun = true;
      emptyColumns = 0;
    }
    shift[x] = closed;
  }
  for (LayoutCell* cell : cells) cell->x -= shift[cell->x];
  // All cells are shifted before any is stamped, since a moved cell may lie on squares that
  // another has just left.
  grid.Clear();
  for (LayoutCell* cell : cells) cell->Stamp(grid);
}

// Removes the cells along the middle row of the region that holds the deepest cell, as long as
// more than minCells remain. A region in rows 2 to 9 is cut at row 5.
void LayoutGenerator::CutDeepestRegion() {
  if (cells.empty()) return;
  const LayoutCell& deepest = **std::max_element(
      cells.begin(), cells.end(), [](const auto* a, const auto* b) { return a->depth < b->depth; });
  const int region = deepest.region;
  int low = height, high = 0;
  for (const LayoutCell* cell : cells) {
    if (cell->region != region) continue;
    low = Mathf::Min(low, cell->y);
    high = Mathf::Max(high, cell->y + cell->height - 1);
  }
  for (int x = 0; x < width && CellCount() > minCells; ++x)
    if (LayoutCell* cell = grid.CellAt(x, (low + high) / 2); cell && cell->region == region)
      Remove(cell);
  // The expected number goes up before the rebuild, which is to find one region more.
  ++expectedRegions_;
  RebuildAndValidate();
}

// Joins two regions with a 2 by 2 room across the middle. A cell left of it qualifies if it could
// move two squares east and would meet another region at three: one in columns 2 and 3 gets its
// bridge in 4 and 5.
void LayoutGenerator::AddBridge() {
  const int middleX = Mathf::RoundToInt(width * 0.5f), middleY = Mathf::RoundToInt(height * 0.5f);
  std::vector<LayoutCell*> heads;
  for (int y = middleY - 1; y <= middleY; ++y)
    for (int x = 0; x < middleX; ++x) {
      LayoutCell* cell = grid.CellAt(x, y);
      const bool known = std::find(heads.begin(), heads.end(), cell) != heads.end();
      if (cell && !known && cell->CanMoveBy(grid, 2, 0) && cell->TouchesOtherRegion(grid, 3, 0))
        heads.push_back(cell);
    }
  // Lowered even when no place for a bridge is found, so the final check in ShapePlan expects the
  // joined plan either way.
  --expectedRegions_;
  LayoutCell* head = ListUtility::FirstOfShuffledCopy(heads);
  if (!head) return;
  cells.push_back(grid.Make(head->x + head->width, head->y, 2, 2));
  cells.back()->Stamp(grid);
}

}  // namespace halvorn
