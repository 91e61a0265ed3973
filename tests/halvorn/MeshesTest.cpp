/*
 * Loads each named mesh and fails it when triangles of different colours visibly overlap in one
 * plane. FacesOf turns a mesh into flat faces sorted by how far along their normals they lie, and
 * FlickeringArea relies on that order to compare only neighbours. For each pair, Shared cuts one
 * triangle down to what the other covers, and IsInside then dismisses an overlap that is buried in
 * a body. The test weighs what remains against the whole surface of the mesh.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/World.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/shapes/recipes/Contour.h"
#include "engine/scene/Resources.h"

namespace halvorn {
namespace {

using namespace engine;

struct Face {
  Vector3 corners[3], normal;
  float plane = 0;  ///< how far along its normal it lies
  Color32 color;
};

std::vector<Face> FacesOf(const Mesh& mesh) {
  std::vector<Face> faces;
  for (int part = 0; !mesh.colors.empty() && part < mesh.SubMeshCount(); ++part) {
    const auto& indices = mesh.Triangles(part);
    for (std::size_t i = 0; i < indices.size(); i += 3) {
      Face face;
      // The first corner's colour stands for the whole triangle.
      face.color = mesh.colors[indices[i]];
      for (int k = 0; k < 3; ++k) face.corners[k] = mesh.vertices[indices[i + k]];
      const auto& [a, b, c] = face.corners;
      face.normal = Vector3::Cross(b - a, c - a).Normalized();
      face.plane = Vector3::Dot(face.normal, a);
      // A proper normal has length 1. A triangle without area has no direction and would spoil the
      // plane comparisons, so it is left out.
      if (face.normal.SqrMagnitude() > 0.5f) faces.push_back(face);
    }
  }
  // FlickeringArea stops at the first face that lies too far on, which works only in this order.
  std::ranges::sort(faces, {}, &Face::plane);
  return faces;
}

float Across(Vector2 a, Vector2 b) { return a.x * b.y - a.y * b.x; }

/// What two faces in one plane share, seen from their front.
Loop Shared(const Face& one, const Face& other) {
  const Vector3 right = (one.corners[1] - one.corners[0]).Normalized(),
                up = Vector3::Cross(one.normal, right);
  const auto flat = [&](const Face& face) {
    Loop outline;
    for (Vector3 corner : face.corners)
      outline.push_back({Vector3::Dot(corner, right), Vector3::Dot(corner, up)});
    return outline;
  };
  Loop rest = flat(one);
  const Loop edges = flat(other);
  // Each edge of the other triangle cuts away what lies outside it. With these axes both outlines
  // run counter-clockwise, so inside is where Across isn't negative; that needs both normals to
  // point the same way, which FlickeringArea checks first.
  for (int i = 0; i < 3; ++i) {
    const Vector2 start = edges[i], way = edges[(i + 1) % 3] - start;
    Loop inside;
    for (std::size_t k = 0; k < rest.size(); ++k) {
      const Vector2 from = rest[k], to = rest[(k + 1) % rest.size()];
      const float a = Across(way, from - start), b = Across(way, to - start);
      if (a >= 0) inside.push_back(from);
      // The edge crosses the cut here. With a = 3 and b = -1 the crossing lies 3/4 of the way; a -
      // b can't be 0, since just one of them is negative.
      if ((a >= 0) != (b >= 0)) inside.push_back(from + (to - from) * (a / (a - b)));
    }
    rest = std::move(inside);
  }
  return rest;
}

/// Whether whoever goes that way comes out of a body first.
bool IsInside(const std::vector<Face>& faces, Vector3 from, Vector3 way) {
  float nearest = INFINITY;
  bool leaves = false;
  for (const Face& face : faces) {
    const float against = Vector3::Dot(way, face.normal);
    const float distance = (face.plane - Vector3::Dot(from, face.normal)) / against;
    // Written as a negation so that a way parallel to the face is skipped too: dividing by 0 gives
    // infinity or NaN, and neither passes.
    if (!(distance > 0 && distance < nearest)) continue;
    const Vector3 hit = from + way * distance;
    const auto isRightOf = [&](int i) {
      const Vector3 start = face.corners[i], edge = face.corners[(i + 1) % 3] - start;
      // Inside the triangle, the hit lies on the inner side of each of its three edges.
      return Vector3::Dot(Vector3::Cross(edge, hit - start), face.normal) >= 0;
    };
    if (!isRightOf(0) || !isRightOf(1) || !isRightOf(2)) continue;
    nearest = distance;
    // Going along with the normal means leaving through a front, so the start was inside.
    leaves = against > 0;
  }
  return leaves;
}

/// How much of it shows two colours in one plane, in square metres. Undersides don't count.
float FlickeringArea(const std::vector<Face>& faces) {
  constexpr float kApart = 0.0005f, kUnderside = -0.9f;  // metres
  float area = 0;
  for (auto one = faces.begin(); one != faces.end(); ++one) {
    // The other face needs no such check, as its normal must nearly equal this one.
    if (one->normal.y < kUnderside) continue;
    for (auto other = one + 1; other != faces.end() && other->plane < one->plane + kApart;
         ++other) {
      if (one->color == other->color || Vector3::Dot(one->normal, other->normal) < 0.99999f)
        continue;
      const Loop shared = Shared(*one, *other);
      const float size = SignedArea(shared);
      // Drops triangles that merely touch or don't meet; 1e-5 is a tenth of a square centimetre.
      if (size < 1e-5f) continue;
      Vector2 middle;
      for (Vector2 corner : shared) middle += corner / static_cast<float>(shared.size());
      const Vector3 right = (one->corners[1] - one->corners[0]).Normalized(),
                    up = Vector3::Cross(one->normal, right);
      // Takes the middle back into space with the axes that Shared used, which must stay the same
      // in both. It starts 1 mm out, in front of both faces, since they are less than 0.5 mm
      // apart.
      const Vector3 before =
          right * middle.x + up * middle.y + one->normal * (one->plane + 2 * kApart);
      if (!IsInside(faces, before, one->normal)) area += size;
    }
  }
  return area;
}

}  // namespace

/// Or they flicker as one walks by.
TEST(Meshes, ShowNoTwoColoursInOnePlane) {
  World world;
  const auto names = Resources::Names(typeid(Mesh));
  EXPECT_GT(names.size(), 300u);
  for (const std::string& name : names) {
    const std::vector<Face> faces = FacesOf(*Resources::Load<Mesh>(name));
    float whole = 0;
    for (const auto& [corners, normal, plane, color] : faces)
      whole += Vector3::Cross(corners[1] - corners[0], corners[2] - corners[0]).Magnitude() / 2;
    // A mesh with 4 square metres of surface may show 0.04; from 10 on the limit stays at 0.1.
    EXPECT_LE(FlickeringArea(faces), std::min(0.1f, whole / 100)) << name;
  }
}

}  // namespace halvorn
