#pragma once

#include <vector>

#include "engine/base/Vector.h"

namespace engine {

/// Corners of a flat shape, the next to the last joined to the first.
using Loop = std::vector<Vector2>;

/// A flat shape of any form: what is solid lies on the left of its loops. So outer edges run
/// counter-clockwise and the edges of holes clockwise.
using Contour = std::vector<Loop>;

struct Edge {
  Vector2 from, to;
};
/// Follows edges from end to start until they close. Throws std::invalid_argument when they don't.
Contour Join(std::vector<Edge> edges);

Loop RectangleLoop(Vector2 size, Vector2 center = {});
/// Starts half a side off the axes, so that a cut through the middle meets no corner.
Loop EllipseLoop(Vector2 size, int sides, Vector2 center = {});
/// A slice of an ellipse between two angles, in degrees from the x axis: its middle, then its rim.
Loop SectorLoop(Vector2 size, int sides, float from, float to);
/// With arcs in place of its corners. They shrink where edges are too short.
Loop Rounded(const Loop& loop, float radius, bool open = false);
float SignedArea(const Loop& loop);  ///< positive when it runs counter-clockwise

/// What is left of `shape` without the area inside `hole`, which may stick out of it.
Contour Cut(const Contour& shape, Loop hole);

/// Corners of triangles, counter-clockwise, that fill the outline and use no other points.
std::vector<Vector2> Fill(const Contour& shape);

/// A loop moved inwards by `width`, and what lies between the two: its bevel. Corners that stick
/// out are cut off, so that the bevel goes round them too.
struct Bevel {
  struct Side {
    Vector2 start, end;  ///< on the old edge
    bool cutBefore;      ///< the corner before it is cut off
  };
  std::vector<Side> sides;
  Loop inner;  ///< the inner edge of each side runs from the point of its place to the next
};
/// Throws std::invalid_argument when the shape is too thin for it.
Bevel MakeBevel(const Loop& loop, float width);

/// Whether the corner between two edges sticks out sharply enough to be seen as an edge.
bool IsSharp(Vector2 before, Vector2 after);

}  // namespace engine
