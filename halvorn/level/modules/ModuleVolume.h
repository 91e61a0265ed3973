#pragma once

#include <string>
#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/GameObject.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Size classes of boxes, by the numbers that floor plans use.
enum class ModuleSize {
  None = 0,
  Small = 4096,    ///< 16 metres each way
  Medium = 32000,  ///< 32
  Large = 125000,  ///< 64
  Huge = 525000,   ///< 128 wide and deep, 64 high
};

/// A place on a face of a box where there may be a way on.
struct ConnectionCell {
  bool closed = false;  ///< there is none after all
  int side = 0;         ///< 0 north (+z), 1 south, 2 east (+x), 3 west, 4 top, 5 bottom
  int row = 0;     ///< -1, 0 or 1: a quarter of the box lower or higher; north on top and bottom
  int column = 0;  ///< the same towards east; on the east and west faces towards north
  std::vector<Ref<GameObject>> wallObjects = {};     ///< stay where the way is walled off
  std::vector<Ref<GameObject>> openingObjects = {};  ///< stay where it is open

  /// The same place, whatever stands there.
  bool operator==(const ConnectionCell& other) const {
    return SameSideAndColumn(other) && row == other.row;
  }
  bool SameSideAndColumn(const ConnectionCell& other) const {
    return side == other.side && column == other.column;
  }
  std::string ToString() const;
};

/// A connection cell in metres, from the middle of its box.
struct ConnectionPoint {
  ConnectionCell cell;
  Vector3 localPosition;
  Quaternion localRotation;  ///< looks out of the box

  Vector3 WorldPosition(const Transform& box) const;
};

/// How large a room is and where its ways on are.
class ModuleVolume {
 public:
  ModuleSize size = ModuleSize::None;
  std::vector<ConnectionCell> cells;  ///< none means nine on each of the four sides

  static Vector3 Extent(ModuleSize size);  ///< metres from face to face
  static Vector3 HalfExtent(ModuleSize size) { return Extent(size) / 2; }
  bool IsHuge() const { return size == ModuleSize::Huge; }

  /// Where its cells lie. The list is kept until the size changes.
  const std::vector<ConnectionPoint>& GetConnectionPoints();
  /// Where other cells would lie on a box of this size.
  std::vector<ConnectionPoint> GetConnectionPoints(const std::vector<ConnectionCell>& cells) const;

  /// Whether two places in the world count as the same: less than half a metre apart.
  static bool PointsCoincide(Vector3 a, Vector3 b) { return (a - b).SqrMagnitude() < 0.25f; }

 private:
  /// Copies work theirs out anew, since a copied room has scenery of its own.
  struct Points {
    std::vector<ConnectionPoint> list;
    ModuleSize size = ModuleSize::None;
    Points() = default;
    Points(const Points&) {}
    Points& operator=(const Points&) { return *this = Points(); }
    Points& operator=(Points&&) = default;
  };
  Points points_;
};

}  // namespace halvorn
