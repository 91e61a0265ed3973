/*
 * Cuts, rounds, bevels and triangulates flat outlines. Cut breaks the edges of both outlines where
 * they cross, keeps pieces by an inside test, and Join chains them into loops again. Fill ties
 * holes to their outer loop by seams and then cuts off ears. Points are matched by exact equality,
 * so a point shared by two edges must be computed once and stored in both. Winding carries
 * meaning: positive area is solid, negative area a hole.
 */
#include "engine/graphics/shapes/recipes/Contour.h"

#include <algorithm>
#include <stdexcept>

namespace engine {

namespace {

// Positive when `b` points to the left of `a`: (1, 0) and (0, 1) give 1. Zero means parallel.
constexpr float Cross(Vector2 a, Vector2 b) { return a.x * b.y - a.y * b.x; }

std::vector<Edge> EdgesOf(const Contour& shape) {
  std::vector<Edge> edges;
  for (const Loop& loop : shape)
    for (std::size_t i = 0; i < loop.size(); ++i)
      edges.push_back({loop[i], loop[(i + 1) % loop.size()]});
  return edges;
}

// Flips for each edge that a ray towards +x meets. Comparing with > on both ends counts a corner
// at the ray's height for one edge only where the outline passes through it, and skips level
// edges, so the division never meets a zero.
bool Contains(const std::vector<Edge>& edges, Vector2 point) {
  bool inside = false;
  for (const Edge& edge : edges)
    if ((edge.from.y > point.y) != (edge.to.y > point.y) &&
        point.x < edge.from.x + (edge.to.x - edge.from.x) * (point.y - edge.from.y) /
                                    (edge.to.y - edge.from.y))
      inside = !inside;
  return inside;
}

/// Both lists broken where they cross, at exactly the same points.
void BreakAtCrossings(std::vector<Edge>& first, std::vector<Edge>& second) {
  std::vector<std::vector<Vector2>> firstPoints(first.size()), secondPoints(second.size());
  for (std::size_t i = 0; i < first.size(); ++i) {
    const Vector2 way = first[i].to - first[i].from;
    for (std::size_t k = 0; k < second.size(); ++k) {
      const Vector2 other = second[k].to - second[k].from;
      const float across = Cross(way, other);
      // Parallel edges stay whole, even where they overlap.
      if (across == 0) continue;
      const Vector2 gap = second[k].from - first[i].from;
      // Both fractions solve from + way * along = from' + other * alongOther. For (0, 0) to (4, 0)
      // and (1, -1) to (1, 1), across is 8, along 2 / 8 and alongOther 4 / 8: they meet at (1, 0).
      const float along = Cross(gap, other) / across;
      const float alongOther = Cross(gap, way) / across;
      // Ends count as crossings too, which can make pieces of no length; Cut drops those.
      if (along < 0 || along > 1 || alongOther < 0 || alongOther > 1) continue;
      const Vector2 point = first[i].from + way * along;
      // The same value goes to both lists. Computed once for each edge, it could differ by
      // rounding, and Join would find no way on.
      firstPoints[i].push_back(point);
      secondPoints[k].push_back(point);
    }
  }
  const auto apply = [](std::vector<Edge>& edges, std::vector<std::vector<Vector2>>& points) {
    std::vector<Edge> pieces;
    for (std::size_t i = 0; i < edges.size(); ++i) {
      const Edge edge = edges[i];
      // Crossings were found in the order of the other list; pieces must run from the edge's start
      // to its end.
      std::ranges::sort(points[i], {},
                        [&](Vector2 point) { return (point - edge.from).SqrMagnitude(); });
      Vector2 from = edge.from;
      for (const Vector2 point : points[i]) {
        pieces.push_back({from, point});
        from = point;
      }
      pieces.push_back({from, edge.to});
    }
    edges = std::move(pieces);
  };
  apply(first, firstPoints);
  apply(second, secondPoints);
}

/// Whether a seam from `start` leaves a loop's corner to its inside.
bool OpensTo(const Loop& loop, std::size_t corner, Vector2 start) {
  // The inside lies left of the loop's edges. At a convex corner it is what lies left of both, at
  // any other what lies left of either. Going by index matters once a seam has put the same point
  // into the loop twice: each copy has its own neighbours and opens to its own side.
  const Vector2 to = loop[corner];
  const Vector2 before = loop[(corner + loop.size() - 1) % loop.size()];
  const Vector2 after = loop[(corner + 1) % loop.size()];
  const bool leftOfIn = Cross(to - before, start - to) > 0;
  const bool leftOfOut = Cross(after - to, start - to) > 0;
  const bool convex = Cross(to - before, after - to) > 0;
  return convex ? leftOfIn && leftOfOut : leftOfIn || leftOfOut;
}

/// Whether an edge of the loop lies across the seam; those that end where it does don't.
bool Blocks(const Loop& loop, Vector2 start, Vector2 to) {
  const auto isEnd = [&](Vector2 point) {
    return ExactlyEqual()(point, start) || ExactlyEqual()(point, to);
  };
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const Vector2 a = loop[i], b = loop[(i + 1) % loop.size()];
    if (isEnd(a) || isEnd(b)) continue;
    // Each segment must have its ends on both sides of the other. Zero counts as across, so
    // touching blocks as well, and so does an edge on the seam's own line.
    if (Cross(to - start, a - start) * Cross(to - start, b - start) <= 0 &&
        Cross(b - a, start - a) * Cross(b - a, to - a) <= 0)
      return true;
  }
  return false;
}

/// The loop with its holes joined to it by seams, ready for cutting off ears.
Loop BridgeHoles(Loop outer, std::vector<Loop> holes) {
  const auto rightmost = [](const Loop& loop) {
    return std::ranges::max_element(loop, {}, &Vector2::x);
  };
  // From right to left. Each hole becomes part of `outer`, so later seams are tested against its
  // edges and may end at its corners.
  std::ranges::sort(holes, std::greater(), [&](const Loop& hole) { return rightmost(hole)->x; });
  for (const Loop& hole : holes) {
    const auto start = rightmost(hole);
    // The nearest corner of the outer loop that the hole's rightmost corner can see.
    std::vector<std::size_t> order(outer.size());
    for (std::size_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::sort(order, {}, [&](std::size_t i) { return (outer[i] - *start).SqrMagnitude(); });
    const auto corner = std::ranges::find_if(order, [&](std::size_t i) {
      return OpensTo(outer, i, *start) && !Blocks(outer, *start, outer[i]) &&
             !Blocks(hole, *start, outer[i]);
    });
    if (corner == order.end()) throw std::invalid_argument("a hole touches the edge");

    // Goes along the outer loop to the corner, over the seam, once round the hole back to its
    // start, and returns over the seam. Both ends of the seam are there twice: 4 corners and a
    // hole of 3 make 9.
    Loop joined(outer.begin(), outer.begin() + *corner + 1);
    joined.insert(joined.end(), start, hole.end());
    joined.insert(joined.end(), hole.begin(), start + 1);
    joined.insert(joined.end(), outer.begin() + *corner, outer.end());
    outer = std::move(joined);
  }
  return outer;
}

// Takes off one corner at a time, so n corners give n - 2 triangles. Needs at least three.
void CutEars(Loop loop, std::vector<Vector2>& triangles) {
  const auto isEar = [&](std::size_t i) {
    const Vector2 a = loop[(i + loop.size() - 1) % loop.size()], b = loop[i];
    const Vector2 c = loop[(i + 1) % loop.size()];
    if (Cross(b - a, c - b) <= 0) return false;
    return std::ranges::none_of(loop, [&](Vector2 p) {
      // Compared by value, because a seam's ends are in the loop twice and the second copy mustn't
      // spoil the ear.
      if (ExactlyEqual()(p, a) || ExactlyEqual()(p, b) || ExactlyEqual()(p, c)) return false;
      // A corner on the border of the ear rules it out as well.
      return Cross(b - a, p - a) >= 0 && Cross(c - b, p - b) >= 0 && Cross(a - c, p - c) >= 0;
    });
  };
  std::size_t i = 0, refused = 0;
  while (loop.size() > 3) {
    i %= loop.size();
    // When rounding leaves no clean ear, any corner will do: the rest is as good as flat.
    if (!isEar(i) && ++refused <= loop.size()) {
      ++i;
      continue;
    }
    // Counts anew after each cut, as the loss of a corner can turn its neighbours into ears.
    refused = 0;
    const std::size_t before = (i + loop.size() - 1) % loop.size(), after = (i + 1) % loop.size();
    triangles.insert(triangles.end(), {loop[before], loop[i], loop[after]});
    loop.erase(loop.begin() + i);
    ++i;  // take the next ear elsewhere, which makes better triangles than a fan
  }
  triangles.insert(triangles.end(), loop.begin(), loop.end());
}

}  // namespace

// Starts with whichever edge is last and takes the first one that goes on from there. Each edge is
// used once.
Contour Join(std::vector<Edge> edges) {
  Contour shape;
  while (!edges.empty()) {
    Loop loop{edges.back().from};
    Vector2 at = edges.back().to;
    edges.pop_back();
    while (!ExactlyEqual()(at, loop.front())) {
      const auto next = std::ranges::find_if(
          edges, [&](const Edge& edge) { return ExactlyEqual()(edge.from, at); });
      if (next == edges.end())
        throw std::invalid_argument("a cut runs along an edge; let it reach further out");
      // Leaves out a corner that == finds no different from the last. `at` still moves on by exact
      // values, so the chain doesn't break.
      if (!(loop.back() == at)) loop.push_back(at);
      at = next->to;
      edges.erase(next);
    }
    if (loop.size() > 1 && loop.back() == loop.front()) loop.pop_back();
    // Fewer than three corners enclose nothing.
    if (loop.size() > 2) shape.push_back(std::move(loop));
  }
  return shape;
}

// Counter-clockwise from the lower left: a size of (4, 2) gives (-2, -1), (2, -1), (2, 1), (-2,
// 1).
Loop RectangleLoop(Vector2 size, Vector2 center) {
  const Vector2 half = size / 2;
  return {center - half, center + Vector2(half.x, -half.y), center + half,
          center + Vector2(-half.x, half.y)};
}

Loop EllipseLoop(Vector2 size, int sides, Vector2 center) {
  Loop loop;
  for (int i = 0; i < sides; ++i) {
    // With 4 sides the first corner is at 45 degrees, not at 0.
    const float angle = (i + 0.5f) * 2 * Mathf::kPi / sides;
    loop.push_back(center + Vector2(std::cos(angle) * size.x, std::sin(angle) * size.y) / 2);
  }
  return loop;
}

Loop SectorLoop(Vector2 size, int sides, float from, float to) {
  // A share of the sides of a full turn, rounded up: 64 sides over 90 degrees make 16 pieces, thus
  // 17 points on the rim.
  const int pieces = Mathf::Max(static_cast<int>(std::ceil(sides * (to - from) / 360)), 1);
  Loop loop{{}};
  for (int i = 0; i <= pieces; ++i) {
    const float angle = Mathf::Lerp(from, to, static_cast<float>(i) / pieces) * Mathf::kDeg2Rad;
    loop.push_back(Vector2(std::cos(angle) * size.x, std::sin(angle) * size.y) / 2);
  }
  return loop;
}

Loop Rounded(const Loop& loop, float radius, bool open) {
  if (radius <= 0) return loop;
  Loop rounded;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const Vector2 corner = loop[i];
    const Vector2 before = loop[(i + loop.size() - 1) % loop.size()] - corner;
    const Vector2 after = loop[(i + 1) % loop.size()] - corner;
    // How far the outline changes direction: 0 on a straight line, 90 at a square's corner.
    const float turn = 180 - Vector2::Angle(before, after);
    // The ends of an open line have no edge on one side, so there is nothing to round.
    if ((open && (i == 0 || i + 1 == loop.size())) || turn < 1) {
      rounded.push_back(corner);
      continue;
    }
    // Along both edges as far as the arc reaches, and a curve between the two.
    const float reach = Mathf::Min(radius * std::tan(turn / 2 * Mathf::kDeg2Rad),
                                   Mathf::Min(before.Magnitude(), after.Magnitude()) * 0.499f);
    // At a right angle a radius of 2 reaches 2 along each edge. The limit of 0.499 of the shorter
    // edge keeps the arcs at its two ends from meeting.
    const Vector2 start = corner + before.Normalized() * reach;
    const Vector2 end = corner + after.Normalized() * reach;
    const float piece = reach > 6 ? 4 : 8;  // degrees; long ones show their corners
    // A right angle gets 11 pieces, or 22 when it reaches further than 6.
    const int pieces = Mathf::Max(static_cast<int>(turn / piece), 2);
    const float weight = std::cos(turn / 2 * Mathf::kDeg2Rad);  // makes it a circle's
    for (int k = 0; k <= pieces; ++k) {
      const float t = static_cast<float>(k) / pieces, s = 1 - t;
      // A rational quadratic curve. With the corner at (0, 0), start (1, 0) and end (0, 1), the
      // weight is 0.707 and t = 0.5 gives about (0.293, 0.293), which is 1 away from the centre
      // (1, 1).
      const float middle = 2 * s * t * weight;
      rounded.push_back((start * (s * s) + corner * middle + end * (t * t)) /
                        (s * s + middle + t * t));
    }
  }
  return rounded;
}

float SignedArea(const Loop& loop) {
  float area = 0;
  for (std::size_t i = 0; i < loop.size(); ++i)
    area += Cross(loop[i], loop[(i + 1) % loop.size()]) / 2;
  return area;
}

Contour Cut(const Contour& shape, Loop hole) {
  // Clockwise, the hole's edges have the remaining solid on their left and can join the shape's
  // edges as they are.
  if (SignedArea(hole) > 0) std::ranges::reverse(hole);
  std::vector<Edge> edges = EdgesOf(shape), cut = EdgesOf({hole});
  // The tests below need the outlines as they were before BreakAtCrossings replaces both lists.
  const std::vector<Edge> wholeShape = edges, wholeCut = cut;
  BreakAtCrossings(edges, cut);

  std::vector<Edge> kept;
  const auto keep = [&](const std::vector<Edge>& pieces, const std::vector<Edge>& other,
                        bool inside) {
    // The middle of a piece decides, since its ends may lie on the other outline. When a 2 x 2
    // hole sits centred on the right edge of a 4 x 4 square, that edge falls into three; the
    // middle piece is inside the hole and goes.
    for (const Edge& piece : pieces)
      if (!ExactlyEqual()(piece.from, piece.to) &&
          Contains(other, (piece.from + piece.to) / 2) == inside)
        kept.push_back(piece);
  };
  keep(edges, wholeCut, false);
  keep(cut, wholeShape, true);
  return Join(std::move(kept));
}

std::vector<Vector2> Fill(const Contour& shape) {
  std::vector<Vector2> triangles;
  for (const Loop& outer : shape) {
    if (SignedArea(outer) <= 0) continue;
    // One corner stands for the whole hole, which relies on loops that don't cross.
    const std::vector<Edge> edges = EdgesOf({outer});
    std::vector<Loop> holes;
    for (const Loop& hole : shape)
      if (SignedArea(hole) < 0 && Contains(edges, hole[0])) holes.push_back(hole);
    CutEars(BridgeHoles(outer, std::move(holes)), triangles);
  }
  return triangles;
}

// Corners that point inwards never count. A circle of 16 sides turns by 22.5 degrees and stays
// smooth; one of 12 turns by 30 and is sharp.
bool IsSharp(Vector2 before, Vector2 after) {
  return Cross(before, after) > 0 && Vector2::Angle(before, after) > 25;
}

// Treats edges as endless lines, so that when one is dropped its neighbours simply meet further
// on. The result can therefore have fewer sides than the loop has corners, and its places needn't
// match the loop's.
Bevel MakeBevel(const Loop& loop, float width) {
  struct Line {
    Vector2 from, way;  // `way` has length 1
  };
  std::vector<Line> lines;
  for (std::size_t i = 0; i < loop.size(); ++i)
    lines.push_back({loop[i], (loop[(i + 1) % loop.size()] - loop[i]).Normalized()});

  // Where two edges meet once they have moved inwards by `depth`.
  const auto meet = [](const Line& a, const Line& b, float depth) {
    const Vector2 fromA = a.from + Vector2::Perpendicular(a.way) * depth;
    const Vector2 fromB = b.from + Vector2::Perpendicular(b.way) * depth;
    // Nearly parallel lines meet far away or nowhere; the moved start of the second one serves
    // instead.
    const float across = Cross(a.way, b.way);
    return Mathf::Abs(across) < 1e-4f ? fromB
                                      : fromA + a.way * (Cross(fromB - fromA, b.way) / across);
  };
  const auto bevelLines = [&] {
    Bevel bevel;
    const int count = static_cast<int>(lines.size());
    for (int i = 0; i < count; ++i) {
      const Line &before = lines[(i + count - 1) % count], &line = lines[i];
      bevel.inner.push_back(meet(before, line, width));
      bevel.sides.push_back({{}, {}, IsSharp(before.way, line.way)});
    }
    for (int i = 0; i < count; ++i) {
      const Line &line = lines[i], &after = lines[(i + 1) % count];
      Bevel::Side &side = bevel.sides[i], &next = bevel.sides[(i + 1) % count];
      // Sets the end of one side and the start of the next; the last round wraps to side 0.
      side.end = next.start = meet(line, after, 0);
      if (!next.cutBefore) continue;
      const Vector2 corner = bevel.inner[(i + 1) % count];
      // Straight out from the inner corner to each edge. For a square from (0, 0) to (4, 4) and
      // width 1, the corner (4, 0) gives way to (3, 0) and (4, 1).
      side.end = corner - Vector2::Perpendicular(line.way) * width;
      next.start = corner - Vector2::Perpendicular(after.way) * width;
    }
    return bevel;
  };
  while (lines.size() >= 3) {
    Bevel bevel = bevelLines();
    // Edges that are too short for the bevel give way to their neighbours, the shortest first.
    std::size_t shortest = 0;
    float length = Mathf::kInfinity;
    for (std::size_t i = 0; i < lines.size(); ++i) {
      const Vector2 inner = bevel.inner[(i + 1) % lines.size()] - bevel.inner[i];
      const Vector2 outer = bevel.sides[i].end - bevel.sides[i].start;
      // Measured along the edge's old direction, so an edge that has turned round counts as
      // negative: a side of 4 keeps 2 at width 1, but has -2 at width 3.
      const float rest =
          Mathf::Min(Vector2::Dot(inner, lines[i].way), Vector2::Dot(outer, lines[i].way));
      if (rest >= length) continue;
      length = rest;
      shortest = i;
    }
    // The areas must agree in sign, or the inner loop has turned inside out.
    if (length > width * 1e-3f && SignedArea(bevel.inner) * SignedArea(loop) > 0) return bevel;
    lines.erase(lines.begin() + shortest);
  }
  throw std::invalid_argument("the bevel is too wide");
}

}  // namespace engine
