/*
 * Works out where a room of a given size can be joined to others. Each open cell, given by side,
 * row and column, becomes a point on the face of the box with a rotation looking outwards. The
 * points are local to the box, and WorldPosition carries them through a transform for comparison
 * with those of other rooms.
 */
#include "halvorn/level/modules/ModuleVolume.h"

#include <algorithm>

#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

ENUM(ModuleSize, None, Small, Medium, Large, Huge)
RECORD(ConnectionCell, closed, side, row, column, wallObjects, openingObjects)
RECORD(ModuleVolume, size, cells)

namespace {

// Rows and columns lie a quarter of the box from the middle of a face. On a medium box of 32
// metres, side 0 with row -1 and column 1 gives (8, -8, 16). On top and bottom the row runs along
// z instead of upwards.
ConnectionPoint PointOf(const ConnectionCell& cell, Vector3 extent) {
  // Anything other than -1 or 1 counts as the middle.
  auto step = [](int place) { return place == 1 || place == -1 ? float(place) : 0.f; };
  const Vector3 half = extent / 2;
  const float height = step(cell.row) * extent.y / 4;
  const float alongX = step(cell.column) * extent.x / 4;
  const float alongZ = step(cell.column) * extent.z / 4;
  const float back = step(cell.row) * extent.z / 4;
  switch (cell.side) {
    case 0:
      return {cell, {alongX, height, half.z}, Quaternion::Identity};
    case 1:
      return {cell, {alongX, height, -half.z}, Quaternion::Euler({0, 180, 0})};
    case 2:
      return {cell, {half.x, height, alongZ}, Quaternion::Euler({0, 90, 0})};
    case 3:
      return {cell, {-half.x, height, alongZ}, Quaternion::Euler({0, -90, 0})};
    case 4:
      return {cell, {alongX, half.y, back}, Quaternion::Euler({-90, 0, 0})};
    case 5:
      return {cell, {alongX, -half.y, back}, Quaternion::Euler({90, 0, 0})};
    default:
      return {cell, {0, height, 0}, Quaternion::Identity};
  }
}

// Gives 4 sides by 3 rows by 3 columns, 36 cells, with none on top or bottom.
std::vector<ConnectionCell> AllSideCells() {
  std::vector<ConnectionCell> cells;
  for (int side = 0; side < 4; ++side)
    for (int row = -1; row <= 1; ++row)
      for (int column = -1; column <= 1; ++column)
        cells.push_back({.side = side, .row = row, .column = column});
  return cells;
}

}  // namespace

std::string ConnectionCell::ToString() const { return Text("(", side, " ", row, " ", column, ")"); }

Vector3 ConnectionPoint::WorldPosition(const Transform& box) const {
  return box.TransformPoint(localPosition);
}

Vector3 ModuleVolume::Extent(ModuleSize size) {
  switch (size) {
    case ModuleSize::Small:
      return {16, 16, 16};
    case ModuleSize::Medium:
      return {32, 32, 32};
    case ModuleSize::Large:
      return {64, 64, 64};
    case ModuleSize::Huge:
      return {128, 64, 128};
    default:
      return {};
  }
}

// An empty cell list is filled for good with the default. Changing cells later does not renew a
// list already worked out, and the returned reference shows new contents once the size changes.
const std::vector<ConnectionPoint>& ModuleVolume::GetConnectionPoints() {
  if (cells.empty()) cells = AllSideCells();
  if (points_.list.empty() || points_.size != size) {
    points_.list = GetConnectionPoints(cells);
    points_.size = size;
  }
  return points_.list;
}

// Closed cells are skipped without being remembered, so an open cell at the same place still
// counts. Of several open ones the first is kept.
std::vector<ConnectionPoint> ModuleVolume::GetConnectionPoints(
    const std::vector<ConnectionCell>& cells) const {
  const Vector3 extent = Extent(size);
  std::vector<ConnectionPoint> points;
  for (const ConnectionCell& cell : cells) {
    const bool known = std::any_of(points.begin(), points.end(), [&](const ConnectionPoint& point) {
      return point.cell == cell;
    });
    if (!cell.closed && !known) points.push_back(PointOf(cell, extent));
  }
  return points;
}

}  // namespace halvorn
