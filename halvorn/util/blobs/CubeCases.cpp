/*
 * Works out which edges of a cube the surface cuts, and in which triangles, for a given set of
 * corners. A short table holds the base cases; FindFor looks for one of them and a way to turn the
 * cube that together give the wanted corners. CaseEntry::Build then carries the base triangles
 * over edge by edge. Cells with more than four corners set are treated as the inverse of emptier
 * ones.
 */
#include "halvorn/util/blobs/CubeCases.h"

#include <algorithm>
#include <stdexcept>

namespace halvorn {
namespace {

// No entry has more than four corners set, as fuller cells are looked up by their inverse. The
// edges stand in threes, one triangle each, and baseCase is an index into this table.
constexpr BaseCase kBaseCases[] = {
    {{0b00000000}, {}, {}},
    {{0b00000001}, {0, 4, 8}, {}},
    {{0b00000101}, {0, 1, 8, 1, 10, 8}, {}},
    {{0b01000001}, {0, 4, 8, 3, 5, 10}, {0, 4, 3, 4, 10, 3, 0, 3, 5, 0, 5, 8}},
    {{0b10000001}, {0, 4, 8, 3, 11, 7}, {}},
    {{0b00001110}, {0, 9, 11, 0, 11, 4, 11, 10, 4}, {}},
    {{0b10000101}, {0, 1, 8, 1, 10, 8, 3, 11, 7}, {0, 1, 11, 0, 11, 7, 0, 7, 8, 7, 3, 8, 3, 10, 8}},
    {{0b10010100}, {1, 10, 4, 2, 8, 5, 3, 11, 7}, {1, 11, 2, 11, 7, 2, 1, 2, 4, 2, 8, 4, 3, 10, 5}},
    {{0b00001111}, {8, 9, 10, 9, 11, 10}, {}},
    {{0b00101011}, {1, 4, 2, 4, 8, 2, 1, 2, 7, 1, 7, 11}, {}},
    {{0b10011001}, {0, 4, 2, 4, 5, 2, 1, 6, 3, 6, 7, 3}, {}},
    {{0b10001011}, {1, 4, 3, 4, 8, 3, 8, 9, 7, 8, 7, 3}, {}},
    {{0b00011110}, {0, 9, 11, 0, 11, 4, 11, 10, 4, 2, 8, 5}, {}},
    {{0b01101001}, {0, 4, 8, 1, 6, 11, 2, 7, 9, 3, 5, 10}, {}},
    {{0b00101110}, {0, 2, 4, 2, 7, 10, 7, 11, 10, 2, 10, 4}, {}},
};

}  // namespace

CubeVector CubeVector::Along(int axis, int length) {
  CubeVector v;
  v.components[axis] = length;
  return v;
}

int CubeVector::Axis() const {
  if (std::count(components.begin(), components.end(), 0) != 2) return -1;
  return components[0] ? 0 : components[1] ? 1 : 2;
}

CubeVector CubeVector::operator+(CubeVector v) const {
  return {{components[0] + v[0], components[1] + v[1], components[2] + v[2]}};
}

CubeVector CubeVector::operator*(int factor) const {
  return {{components[0] * factor, components[1] * factor, components[2] * factor}};
}

CubeSymmetry CubeSymmetry::FindFor(CubeCorners corners) {
  CubeSymmetry it;
  it.inverted = corners.Count() > 4;
  const int count = it.inverted ? 8 - corners.Count() : corners.Count();
  for (const BaseCase& base : kBaseCases) {
    if (base.corners.Count() != count) continue;
    it.baseCase = static_cast<int>(&base - kBaseCases);
    // All 24 ways to turn a cube: an odd number of reversed axes goes with an odd exchange of them.
    for (int way = 0; way < 24; ++way) {
      // A reversed axis starts from 1 instead of 0, so that coordinates stay 0 or 1. Way 4 gives
      // the offset (0, 0, 1) and next = 2: x and y change places and z is reversed.
      it.offset = {{way / 12, way / 6 % 2, way / 3 % 2}};
      const int next = (it.offset[0] + it.offset[1] + it.offset[2]) % 2 + 1;
      for (int k = 0; k < 3; ++k) {
        const int axis = (way + k * next) % 3;
        it.axes[k] = CubeVector::Along(axis, it.offset[axis] ? -1 : 1);
      }
      if (it.Fits(base.corners, corners)) return it;
    }
  }
  throw std::logic_error("A way to cut a cell has no base case");
}

bool CubeSymmetry::Fits(CubeCorners from, CubeCorners to) const {
  for (int c = 0; c < 8; ++c) {
    const CubeVector corner{{c & 1, c >> 1 & 1, c >> 2}};
    // With inverted set, all corners have to differ instead of agree.
    if ((from.Get(corner) != to.Get(TransformPoint(corner))) != inverted) return false;
  }
  return true;
}

CubeVector CubeSymmetry::TransformPoint(CubeVector p) const {
  return offset + axes[0] * p[0] + axes[1] * p[1] + axes[2] * p[2];
}

int CubeSymmetry::TransformEdge(int edge) const {
  // An edge is 4 times its axis, plus its place along the next axis, plus twice that along the one
  // after. Edge 9 runs along z at x = 1, y = 0; way 4 moves its start to (0, 1, 1), which makes it
  // 8 + 0 + 2 = 10.
  const int axis = edge / 4;
  const CubeVector start =
      offset + axes[(axis + 1) % 3] * (edge & 1) + axes[(axis + 2) % 3] * (edge >> 1 & 1);
  const int to = axes[axis].Axis();
  // A reversed edge starts from its other end, which doesn't matter, because the place along its
  // own axis isn't used.
  return 4 * to + start[(to + 1) % 3] + 2 * start[(to + 2) % 3];
}

const CaseEntry& CubeSymmetry::GetBaseTriangles() const {
  const BaseCase& base = kBaseCases[baseCase];
  return inverted && base.alternativeTriangles.length ? base.alternativeTriangles : base.triangles;
}

CaseEntry CaseEntry::Build(CubeCorners corners) {
  const CubeSymmetry symmetry = CubeSymmetry::FindFor(corners);
  CaseEntry entry;
  for (const std::uint8_t edge : symmetry.GetBaseTriangles().Edges())
    entry.edges[entry.length++] = static_cast<std::uint8_t>(symmetry.TransformEdge(edge));
  // What was inside is outside now, so the triangles have to turn the other way.
  if (symmetry.inverted) std::reverse(entry.edges, entry.edges + entry.length);
  return entry;
}

}  // namespace halvorn
