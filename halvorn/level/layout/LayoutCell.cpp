/*
 * Cuts, resizes, moves and links rectangular cells on a grid of squares. A cell holds its corner
 * and size, and the grid's slots point back to the cell that covers them; Stamp and Unstamp keep
 * the two in step. SplitAlong, Halve and SnapSize change only the numbers, so their caller has to
 * stamp afterwards, while moving, resizing, growing and quartering stamp by themselves. Neighbours
 * and contacts are read from the slots and are right only once these are stamped.
 */
#include "halvorn/level/layout/LayoutCell.h"

#include <algorithm>

#include "engine/base/Random.h"
#include "engine/base/Text.h"

namespace halvorn {

namespace {

/// Squares that a move along one axis would cover anew.
struct Strip {
  int x, y, width, height;
};

// Of a slanted move only dy counts. A cell of 4 by 2 at (3, 5) gives {3, 7, 4, 2} for dy = 2 and
// {2, 5, 1, 2} for dx = -1.
Strip StripAhead(const LayoutCell& cell, int dx, int dy) {
  if (dy > 0) return {cell.x, cell.y + cell.height, cell.width, dy};
  if (dy < 0) return {cell.x, cell.y + dy, cell.width, -dy};
  if (dx > 0) return {cell.x + cell.width, cell.y, dx, cell.height};
  return {cell.x + dx, cell.y, -dx, cell.height};
}

/// The outermost row or column of that strip.
Strip FarEdge(const LayoutCell& cell, int dx, int dy) {
  // Towards lower x or y the strip already begins at its outermost line; the other way it has to
  // be shifted there. For a strip {3, 7, 4, 2} and dy = 2, y goes from 7 to 8.
  Strip strip = StripAhead(cell, dx, dy);
  if (dy > 0) strip.y += dy - 1;
  if (dy == 0 && dx > 0) strip.x += dx - 1;
  (dy ? strip.height : strip.width) = 1;
  return strip;
}

bool StaysInside(const LayoutGrid& grid, const Strip& strip) {
  return grid.Contains(strip.x, strip.y, strip.width, strip.height);
}

/// Calls `visit` with what lies across each of the cell's outer edges, one square long: column by
/// column below and above, then row by row to the left and right.
template <class Visit>
void ForEachEdge(const LayoutCell& cell, const LayoutGrid& grid, Visit visit) {
  // A cell that shares two edges is visited twice, which is what SharedEdges and Contacts count
  // by.
  auto look = [&](int x, int y) {
    if (LayoutCell* other = grid.CellAt(x, y)) visit(other);
  };
  for (int x = cell.x; x < cell.x + cell.width; ++x) {
    look(x, cell.y - 1);
    look(x, cell.y + cell.height);
  }
  for (int y = cell.y; y < cell.y + cell.height; ++y) {
    look(cell.x - 1, y);
    look(cell.x + cell.width, y);
  }
}

int SharedEdges(const LayoutCell& cell, const LayoutGrid& grid, const LayoutCell* other) {
  int count = 0;
  ForEachEdge(cell, grid, [&](const LayoutCell* touched) { count += touched == other; });
  return count;
}

/// What a side of any length becomes.
int SnappedSide(int side) { return side <= 2 || side == 4 ? side : side < 5 ? 2 : 4; }

}  // namespace

LayoutCell::LayoutCell(int id, int x, int y, int width, int height)
    : x(x), y(y), width(width), height(height), id(id), debugColour(Random::ColorHSV()) {}

// Passes 2 by 2, 4 by 2, 2 by 4 and 4 by 4; the first test keeps out 8 by 1, which has a fitting
// area too.
bool LayoutCell::HasRoomShape() const {
  if (width > 4 || height > 4) return false;
  return Area() == 8 || Area() == 16 || (width == 2 && height == 2);
}

std::string LayoutCell::IdText() const { return isSpecial ? "***" : Text(id); }

std::string LayoutCell::Describe() const {
  const Color32 colour = debugColour;
  return Text("\x1b[48;2;", int(colour.r), ";", int(colour.g), ";", int(colour.b), "m", IdText(),
              "\x1b[0m");
}

void LayoutCell::Stamp(LayoutGrid& grid) {
  for (int row = y; row < y + height; ++row)
    for (int column = x; column < x + width; ++column) grid.At(column, row).cell = this;
}

void LayoutCell::Unstamp(LayoutGrid& grid) {
  for (int row = y; row < y + height; ++row)
    for (int column = x; column < x + width; ++column) grid.At(column, row).cell = nullptr;
}

// Doesn't ask whether there is room: Stamp would take over the squares of another cell, so
// CanMoveBy comes first. Unstamp needs the old place, and so runs before x and y change.
void LayoutCell::MoveBy(LayoutGrid& grid, int dx, int dy) {
  Unstamp(grid);
  x += dx;
  y += dy;
  Stamp(grid);
}

void LayoutCell::Resize(LayoutGrid& grid, int newWidth, int newHeight) {
  Unstamp(grid);
  width = newWidth;
  height = newHeight;
  Stamp(grid);
}

bool LayoutCell::IsAreaFree(const LayoutGrid& grid) const {
  return grid.IsFree(x, y, width, height);
}

bool LayoutCell::CanMoveBy(const LayoutGrid& grid, int dx, int dy) const {
  if (dx == 0 && dy == 0) return false;
  const Strip ahead = StripAhead(*this, dx, dy);
  return StaysInside(grid, ahead) && grid.IsFree(ahead.x, ahead.y, ahead.width, ahead.height);
}

// Looks only at the row or column farthest out, at the full distance of dx or dy. What lies
// nearer, empty squares and cells of its own region don't count.
bool LayoutCell::TouchesOtherRegion(const LayoutGrid& grid, int dx, int dy) const {
  if (dx == 0 && dy == 0) return false;
  const Strip edge = FarEdge(*this, dx, dy);
  if (!StaysInside(grid, edge)) return false;
  for (int row = edge.y; row < edge.y + edge.height; ++row)
    for (int column = edge.x; column < edge.x + edge.width; ++column)
      if (const LayoutCell* cell = grid.CellAt(column, row); cell && cell->region != region)
        return true;
  return false;
}

bool LayoutCell::IsLinkedTo(const LayoutCell* other) const {
  return std::find(neighbours.begin(), neighbours.end(), other) != neighbours.end();
}

// Links one way only; the other cell has to add this one itself. Where one of them is big, a
// single shared edge is too little.
void LayoutCell::AddNeighbour(const LayoutGrid& grid, LayoutCell* other) {
  if (!other || other == this || IsLinkedTo(other)) return;
  if ((IsBig() || other->IsBig()) && SharedEdges(*this, grid, other) < 2) return;
  neighbours.push_back(other);
}

void LayoutCell::ComputeNeighbours(const LayoutGrid& grid) {
  neighbours.clear();
  ForEachEdge(*this, grid, [&](LayoutCell* other) { AddNeighbour(grid, other); });
  if (IsSmall()) return;
  std::erase_if(neighbours,
                [&](const LayoutCell* other) { return SharedEdges(*this, grid, other) == 1; });
}

void LayoutCell::Unlink(LayoutCell* other) {
  std::erase(neighbours, other);
  std::erase(other->neighbours, this);
}

LayoutCell* LayoutCell::Split(LayoutGrid& grid) {
  // A side over 4 is cut if it is the only one: 6 by 3 in its width, 3 by 6 in its height. With 6
  // by 6 chance decides.
  if (width > 4 && height <= 4) return SplitAlong(grid, Axis::Width);
  if (height > 4 && width <= 4) return SplitAlong(grid, Axis::Height);
  return width > 4 || IsBig() ? SplitAtRandom(grid) : nullptr;
}

LayoutCell* LayoutCell::SplitAtRandom(LayoutGrid& grid) {
  splitRatio = Random::Range(0.2f, 0.4f);
  if (Random::value() > 0.5f) splitRatio = 1 - splitRatio;
  // The longer side is the likelier one to be cut.
  const float widthShare = static_cast<float>(width) / static_cast<float>(width + height);
  // A cell of 8 by 6 has a share of 0.571, which makes 0.643: its width is cut about 64 times in
  // 100. A square one gets 0.5.
  const bool cutsWidth = 2 * (widthShare - 0.5f) + 0.5f > Random::Range(0.f, 1.f);
  if (width == 2 && height == 2) return nullptr;
  return SplitAlong(grid, cutsWidth ? Axis::Width : Axis::Height);
}

LayoutCell* LayoutCell::SplitAlong(LayoutGrid& grid, Axis axis) {
  int& side = axis == Axis::Width ? width : height;
  if (side == 1) return nullptr;
  const int low = Mathf::Max(2, Mathf::RoundToInt(side * splitRatio));
  const int high = Mathf::Min(Mathf::RoundToInt((1 - splitRatio) * side), side - 2);
  const int cutOff = Random::Range(low, high);
  if (cutOff == 0 || cutOff == side) return nullptr;
  // Has to shrink before Make, which places the new piece behind what is left: a width of 10 with
  // a cutOff of 3 keeps 7, and the piece starts at x + 7.
  side -= cutOff;
  return axis == Axis::Width ? grid.Make(x + width, y, cutOff, height)
                             : grid.Make(x, y + height, width, cutOff);
}

LayoutCell* LayoutCell::Halve(LayoutGrid& grid) {
  // Both halves are left for the caller to stamp; until then the slots show the cell as it was.
  if (width == 4 && height == 2) {
    width = 2;
    return grid.Make(x + 2, y, 2, 2);
  }
  if (width == 2 && height == 4) {
    height = 2;
    return grid.Make(x, y + 2, 2, 2);
  }
  return nullptr;
}

void LayoutCell::SnapSize() {
  auto snap = [](int& side, int& start) {
    // 3 becomes 2, and 5 or more becomes 4. The start then moves by chance within what is cut off,
    // so the low end isn't favoured.
    const int snapped = SnappedSide(side);
    if (snapped == side) return;
    start += Random::Range(0, side - snapped + 1);
    side = snapped;
  };
  snap(width, x);
  snap(height, y);
}

std::vector<LayoutCell*> LayoutCell::SplitIntoQuarters(LayoutGrid& grid) {
  std::vector<LayoutCell*> pieces;
  if (IsSmall()) return pieces;
  Unstamp(grid);
  // Reads width and height while they are still the old ones. A cell of 4 by 4 makes three pieces
  // and one of 4 by 2 a single piece; the cell itself stays as the 2 by 2 at its low corner.
  if (width == 4) pieces.push_back(grid.Make(x + 2, y, 2, 2));
  if (height == 4) pieces.push_back(grid.Make(x, y + 2, 2, 2));
  if (IsBig()) pieces.push_back(grid.Make(x + 2, y + 2, 2, 2));
  width = height = 2;
  Stamp(grid);
  for (LayoutCell* piece : pieces) piece->Stamp(grid);
  return pieces;
}

void LayoutCell::WidenToFour(LayoutGrid& grid) {
  // In a grid 10 wide x may be 1 to 6: from 6 it comes to cover columns 5 to 8, and column 9 stays
  // outside it.
  if (width != 2 || x < 1 || x + 2 >= grid.Width() - 1) return;
  if (!grid.IsFree(x - 1, y, 1, height) || !grid.IsFree(x + 2, y, 1, height)) return;
  Unstamp(grid);
  --x;
  width = 4;
  Stamp(grid);
}

void LayoutCell::HeightenToFour(LayoutGrid& grid) {
  if (height != 2 || y < 1 || y + 2 >= grid.Height() - 1) return;
  if (!grid.IsFree(x, y - 1, width, 1) || !grid.IsFree(x, y + 2, width, 1)) return;
  Unstamp(grid);
  --y;
  height = 4;
  Stamp(grid);
}

void LayoutCell::Grow(LayoutGrid& grid) {
  if (IsBig()) return;
  // The order matters: once a 2 by 2 cell has grown one way, the other way needs free lines four
  // squares long instead of two.
  const bool widthFirst = Random::value() > 0.5f;
  if (widthFirst) WidenToFour(grid);
  HeightenToFour(grid);
  if (!widthFirst) WidenToFour(grid);
}

std::vector<LayoutCellContact> LayoutCell::Contacts(const LayoutGrid& grid) const {
  std::vector<LayoutCellContact> contacts;
  ForEachEdge(*this, grid, [&](LayoutCell* other) {
    for (LayoutCellContact& contact : contacts)
      if (contact.cell == other) return void(++contact.edgeCount);
    contacts.push_back({other});
  });
  return contacts;
}

std::vector<LayoutMoveCandidate> LayoutCell::SlideTowardBigCandidates(
    const LayoutGrid& grid) const {
  std::vector<LayoutMoveCandidate> candidates;
  if (NeighbourCount() > 2 || IsBig()) return candidates;
  for (const auto& [other, edgeCount] : Contacts(grid)) {
    if (!other->IsBig() || edgeCount > 1) continue;
    const int wayX = other->x - x, wayY = other->y - y;
    // A 2 by 2 cell at (3, 2) shares one edge with a big one at (4, 4). The way is (1, 2), so it
    // steps by dx = 1 and then shares two.
    const bool sideways = std::abs(wayY) > std::abs(wayX);
    const LayoutMoveCandidate step{other, sideways ? (wayX >= 0 ? 1 : -1) : 0,
                                   sideways ? 0 : (wayY >= 0 ? 1 : -1)};
    if (CanMoveBy(grid, step.dx, step.dy)) candidates.push_back(step);
  }
  return candidates;
}

std::vector<LayoutMoveCandidate> LayoutCell::DeadEndSlideCandidates(const LayoutGrid& grid) const {
  std::vector<LayoutMoveCandidate> candidates;
  if (NeighbourCount() != 1 || IsBig()) return candidates;

  auto propose = [&](bool hasRoom, int dx, int dy) {
    if (!hasRoom || !CanMoveBy(grid, dx, dy)) return;
    // After one step it touches what now lies two away: at x = 5 with a width of 2 and dx = 1 that
    // is column 8. hasRoom keeps these squares within the grid.
    const Strip beyond = FarEdge(*this, dx * 2, dy * 2);
    for (int row = beyond.y; row < beyond.y + beyond.height; ++row)
      for (int column = beyond.x; column < beyond.x + beyond.width; ++column) {
        LayoutCell* target = grid.CellAt(column, row);
        const bool known = std::any_of(candidates.begin(), candidates.end(),
                                       [&](const auto& other) { return other.target == target; });
        if (target && !known) candidates.push_back({target, dx, dy});
      }
  };
  const LayoutCell& only = *neighbours.front();
  if (std::abs(x - only.x) < std::abs(y - only.y)) {
    propose(x > 2, -1, 0);
    propose(x + width < grid.Width() - 3, 1, 0);
  } else {
    propose(y > 2, 0, -1);
    propose(y + height < grid.Height() - 3, 0, 1);
  }
  return candidates;
}

LayoutCell* LayoutCell::FindAttachNeighbour(const LayoutGrid& grid) const {
  if (!IsBig()) return nullptr;
  LayoutCell* found = nullptr;
  // A small cell has to sit in the middle of the side, a big one right across from it.
  auto look = [&](bool hasRoom, Vector2Int square, Vector2Int small, Vector2Int big) {
    LayoutCell* cell = hasRoom ? grid.CellAt(square.x, square.y) : nullptr;
    if (!cell) return;
    const Vector2Int corner{cell->x, cell->y};
    const bool isSmall = cell->width == 2 && cell->height == 2;
    // A later match replaces an earlier one, so of several the last look wins.
    if ((isSmall && corner == small) || (cell->IsBig() && corner == big)) found = cell;
  };
  look(x >= 2, {x - 1, y + 1}, {x - 2, y + 1}, {x - 4, y});
  look(y < grid.Height() - 5, {x + 1, y + 4}, {x + 1, y + 4}, {x, y + 4});
  look(x < grid.Width() - 5, {x + 4, y + 1}, {x + 4, y + 1}, {x + 4, y});
  look(y >= 2, {x + 1, y - 1}, {x + 1, y - 2}, {x, y - 4});
  return found;
}

std::string LayoutGridSlot::Describe() const { return cell ? cell->Describe() : " . "; }

void LayoutGrid::Reset(int width, int height) {
  width_ = width;
  height_ = height;
  slots_.assign(static_cast<std::size_t>(width) * height, {});
  // Destroys the cells, so pointers from Make end here, whereas Clear only empties the slots.
  made_.clear();
}

void LayoutGrid::Clear() { std::fill(slots_.begin(), slots_.end(), LayoutGridSlot()); }

bool LayoutGrid::IsFree(int x, int y, int width, int height) const {
  for (int row = y; row < y + height; ++row)
    for (int column = x; column < x + width; ++column)
      if (!At(column, row).IsEmpty()) return false;
  return true;
}

LayoutCell* LayoutGrid::Make(int x, int y, int width, int height) {
  // The grid owns the cell, which covers no squares until it is stamped.
  return &made_.emplace_back(nextId++, x, y, width, height);
}

}  // namespace halvorn
