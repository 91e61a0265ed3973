#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <span>

namespace halvorn {

// How a surface cuts through a cell of a grid, for each of the 256 ways in which its corners can
// lie inside. Corner c lies at (c & 1, c >> 1 & 1, c >> 2). An edge is 4 * axis + a + 2 * b, where
// a and b are its places along the two axes that follow its own.

/// A corner of a cell, or a step from one to another.
struct CubeVector {
  std::array<int, 3> components{};

  static CubeVector Along(int axis, int length);
  /// The one axis along which it runs; -1 when there is none or more than one.
  int Axis() const;

  int operator[](int axis) const { return components[axis]; }
  CubeVector operator+(CubeVector v) const;
  CubeVector operator*(int factor) const;
};

/// Which corners of a cell are inside: a bit each.
struct CubeCorners {
  std::uint8_t bits = 0;

  int Count() const { return std::popcount(bits); }
  bool Get(CubeVector p) const { return bits >> (p[0] + 2 * p[1] + 4 * p[2]) & 1; }
};

/// The triangles within a cell: the edges that their corners lie on, three by three. Seen from
/// outside they turn clockwise.
struct CaseEntry {
  std::uint8_t length = 0;
  std::uint8_t edges[15] = {};

  constexpr CaseEntry() = default;
  constexpr CaseEntry(std::initializer_list<std::uint8_t> list) {
    for (const std::uint8_t edge : list) edges[length++] = edge;
  }
  static CaseEntry Build(CubeCorners corners);

  std::span<const std::uint8_t> Edges() const { return {edges, length}; }
};

/// One of the 15 cases from which all others come by turning the cell, and by exchanging inside and
/// outside.
struct BaseCase {
  CubeCorners corners;
  CaseEntry triangles;
  /// For the exchange. Where two opposite corners of a face are inside, neighbours only meet if all
  /// cells keep those two apart; exchanged, they are the ones that `triangles` joins.
  CaseEntry alternativeTriangles;
};

/// How a base case has to be turned to become another one.
struct CubeSymmetry {
  int baseCase = 0;
  bool inverted = false;  ///< inside and outside are exchanged
  CubeVector offset;      ///< where corner 0 goes
  CubeVector axes[3];     ///< where steps along x, y and z go

  static CubeSymmetry FindFor(CubeCorners corners);

  CubeVector TransformPoint(CubeVector p) const;
  int TransformEdge(int edge) const;
  const CaseEntry& GetBaseTriangles() const;

 private:
  bool Fits(CubeCorners from, CubeCorners to) const;
};

}  // namespace halvorn
