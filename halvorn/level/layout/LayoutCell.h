#pragma once

#include <deque>
#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

class LayoutGrid;
struct LayoutCell;

/// A cell that touches another one, and along how many squares.
struct LayoutCellContact {
  LayoutCell* cell;
  int edgeCount = 1;
};

/// A step that would bring a cell beside its target.
struct LayoutMoveCandidate {
  LayoutCell* target;
  int dx = 0, dy = 0;  ///< one of them is 1 or -1, the other 0
};

/// A room to be, on a floor plan: a rectangle of squares, x to the east and y to the north. In the
/// end it is 2 or 4 squares wide and deep. What follows for the game is a function of a seed: where
/// random numbers are drawn, their order counts.
struct LayoutCell {
  LayoutCell(int id, int x, int y, int width, int height);  ///< draws its colour

  bool isSpecial = false;  ///< the dead end for what the level is about
  int x, y;                ///< its lower left square
  int width, height;
  std::vector<LayoutCell*> neighbours;  ///< in the order in which they were found
  int layer = 0;                        ///< 32 metres higher each
  bool visited = false;                 ///< by the walk that is under way
  bool layerStepped = false;            ///< its layer differs from the one it was reached from
  int distance = -1;                    ///< rooms away from where a walk began
  int depth = -1;                       ///< rooms away from where its region begins
  int region = -1;                      ///< from 1 on; negative in regions beyond those wanted
  int id;
  Color debugColour;
  float splitRatio = 0.1f;

  int Area() const { return width * height; }
  int NeighbourCount() const { return static_cast<int>(neighbours.size()); }
  bool IsDeadEnd() const { return neighbours.size() == 1; }
  bool IsSmall() const { return Area() < 5; }
  bool IsBig() const { return Area() == 16; }
  bool HasRoomShape() const;
  /// Metres from the plan's lower left corner.
  Vector2Int WorldCentre() const { return {(x + width / 2) * 32, (y + height / 2) * 32}; }
  /// The ModuleSize of such a room; 0 for what is no room.
  int RoomSizeCode() const { return Area() == 4 ? 125000 : IsBig() ? 525000 : 0; }
  std::string IdText() const;
  std::string Describe() const;  ///< for a terminal, in its colour

  // On the grid. Only a stamped cell is found there.
  void Stamp(LayoutGrid& grid);
  void Unstamp(LayoutGrid& grid);
  void MoveBy(LayoutGrid& grid, int dx, int dy);
  void Resize(LayoutGrid& grid, int newWidth, int newHeight);
  bool IsAreaFree(const LayoutGrid& grid) const;

  // Of dx and dy one is looked at: dy unless it is 0.
  /// Whether there is room for a move, all the way.
  bool CanMoveBy(const LayoutGrid& grid, int dx, int dy) const;
  /// Whether the far end of such a move lies in another region.
  bool TouchesOtherRegion(const LayoutGrid& grid, int dx, int dy) const;

  // Links. Each cell has its own list: only what both list is a way.
  bool IsLinkedTo(const LayoutCell* other) const;
  void AddNeighbour(const LayoutGrid& grid, LayoutCell* other);
  void ComputeNeighbours(const LayoutGrid& grid);
  void Unlink(LayoutCell* other);  ///< on both sides

  // Shapes. A new piece is not stamped unless it says so; null when there is none.
  LayoutCell* Split(LayoutGrid& grid);
  LayoutCell* SplitAtRandom(LayoutGrid& grid);
  LayoutCell* Halve(LayoutGrid& grid);  ///< a long cell into two squares
  void SnapSize();                      ///< cuts it to sides of 2 or 4
  /// Into cells of 2 by 2, all stamped; gives the new ones.
  std::vector<LayoutCell*> SplitIntoQuarters(LayoutGrid& grid);
  void Grow(LayoutGrid& grid);  ///< to sides of 4, where there is room on both sides

  // Where it could go.
  /// Beside a big cell that it touches with a corner of its side only.
  std::vector<LayoutMoveCandidate> SlideTowardBigCandidates(const LayoutGrid& grid) const;
  /// A dead end beside another cell across one free row, along the one it hangs on.
  std::vector<LayoutMoveCandidate> DeadEndSlideCandidates(const LayoutGrid& grid) const;
  /// What a big cell could be joined to in the middle of one of its sides.
  LayoutCell* FindAttachNeighbour(const LayoutGrid& grid) const;

 private:
  enum class Axis { Width, Height };
  LayoutCell* SplitAlong(LayoutGrid& grid, Axis axis);
  void WidenToFour(LayoutGrid& grid);
  void HeightenToFour(LayoutGrid& grid);
  std::vector<LayoutCellContact> Contacts(const LayoutGrid& grid) const;
};

/// A square of the plan.
struct LayoutGridSlot {
  LayoutCell* cell = nullptr;  ///< that covers it

  bool IsEmpty() const { return !cell; }
  std::string Describe() const;
};

/// The squares of a plan, and all cells that were ever made for it.
class LayoutGrid {
 public:
  int nextId = 100;

  void Reset(int width, int height);  ///< forgets all cells, but goes on with their numbers
  void Clear();                       ///< of all that is stamped

  int Width() const { return width_; }
  int Height() const { return height_; }
  LayoutGridSlot& At(int x, int y) { return slots_[y * width_ + x]; }
  const LayoutGridSlot& At(int x, int y) const { return slots_[y * width_ + x]; }
  /// Null outside the plan.
  LayoutCell* CellAt(int x, int y) const {
    return x >= 0 && y >= 0 && x < width_ && y < height_ ? At(x, y).cell : nullptr;
  }
  bool Contains(int x, int y, int width, int height) const {
    return x >= 0 && y >= 0 && x + width <= width_ && y + height <= height_;
  }
  bool IsFree(int x, int y, int width, int height) const;

  /// A new cell, which isn't on the plan yet.
  LayoutCell* Make(int x, int y, int width, int height);

 private:
  int width_ = 0, height_ = 0;
  std::vector<LayoutGridSlot> slots_;
  std::deque<LayoutCell> made_;
};

}  // namespace halvorn
