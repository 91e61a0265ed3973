/*
 * Turns shape calls into line segments, passed on to Graphics::DrawLine at once, and into
 * world-space triangles that wait in a list. At the kAudio step each active behaviour is asked to
 * draw, with the static color and matrix reset before its turn. Both are applied at the moment of
 * a call, so a component sets them before it draws. Later the kGizmos overlay projects the waiting
 * triangles through the main camera into one batch, draws that and empties both.
 */
#include "engine/graphics/Gizmos.h"

#include <cmath>

#include "engine/graphics/Camera.h"
#include "engine/graphics/Graphics.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Messenger.h"

namespace engine {
namespace {

/// A circle around `center`, through `center + x` and `center + y`.
void DrawCircle(Vector3 center, Vector3 x, Vector3 y) {
  constexpr int kParts = 24;
  Vector3 last = center + x;
  for (int i = 1; i <= kParts; ++i) {
    // The last step, i = 24, is a full turn and closes the circle. At i = 6 the angle is 90
    // degrees, which gives `center + y`.
    const float angle = 2 * Mathf::kPi * i / kParts;
    const Vector3 next = center + x * std::cos(angle) + y * std::sin(angle);
    Gizmos::DrawLine(last, next);
    last = next;
  }
}

struct Triangle {
  Vector3 corners[3];  ///< in the world
  Color color;
};
// Emptied whenever the overlay runs, with or without a main camera, so that triangles don't pile
// up.
std::vector<Triangle> solids;
Batch filled;

/// As the main camera sees it now.
void Flatten(const Camera& camera, const Triangle& solid) {
  Vector3 seen[3];
  for (int i = 0; i < 3; ++i) {
    seen[i] = camera.WorldToScreenPoint(solid.corners[i]);
    // One corner level with the eye or behind it drops the whole triangle, as nothing here cuts it
    // at the eye.
    if (seen[i].z <= 0) return;
  }
  // DrawScreenTriangle reads the static color, so the one kept with the triangle is put back
  // first.
  Gizmos::color = solid.color;
  Gizmos::DrawScreenTriangle(Vector2(seen[0]), Vector2(seen[1]), Vector2(seen[2]));
}

// Only now the eye may be where LookFrom has put it.
AT_START(Graphics::OnOverlay(Graphics::kGizmos, [] {
  if (const Ref<Camera> camera = Camera::main())
    for (const Triangle& solid : solids) Flatten(*camera, solid);
  solids.clear();
  Graphics::Draw(filled);
  filled.Clear();
}));

// After LateUpdate, when everything stands where it will be seen.
AT_START(Frame::On(Frame::kAudio, [] {
  if (!*Camera::drawGizmos) return;
  for (const Ref<Behaviour>& behaviour : Object::FindObjectsOfType<Behaviour>()) {
    // Tested at its turn and not when the list was made, since the drawing of an earlier one may
    // have disabled it.
    if (!behaviour || !behaviour->isActiveAndEnabled()) continue;
    Gizmos::color = Color::White;
    Gizmos::matrix = Matrix4x4::Identity;
    Messenger::SendTo<&Messenger::OnDrawGizmos>(*behaviour, MessageIndex::OnDrawGizmos);
  }
}));

}  // namespace

Color Gizmos::color = Color::White;
Matrix4x4 Gizmos::matrix = Matrix4x4::Identity;

void Gizmos::DrawLine(Vector3 from, Vector3 to) {
  Graphics::DrawLine(matrix.MultiplyPoint(from), matrix.MultiplyPoint(to), color);
}

void Gizmos::DrawWireCube(Vector3 center, Vector3 size) {
  const Bounds box(center, size);
  // A corner's number has one bit for each axis, and an edge joins two corners that differ in one
  // bit. Starting where that bit is clear gives each of the 12 edges once: corner 0 begins three,
  // corner 7 none.
  for (int i = 0; i < 8; ++i)
    for (const int axis : {1, 2, 4})
      if (!(i & axis)) DrawLine(box.Corner(i), box.Corner(i | axis));
}

void Gizmos::DrawTriangle(Vector3 a, Vector3 b, Vector3 c) {
  solids.push_back(
      {{matrix.MultiplyPoint(a), matrix.MultiplyPoint(b), matrix.MultiplyPoint(c)}, color});
}

void Gizmos::DrawScreenTriangle(Vector2 a, Vector2 b, Vector2 c) {
  const DrawVertex corners[] = {
      {{a.x, a.y, 0}, {}, color}, {{b.x, b.y, 0}, {}, color}, {{c.x, c.y, 0}, {}, color}};
  constexpr std::uint32_t kInOrder[] = {0, 1, 2};
  filled.Add(corners, kInOrder);
}

void Gizmos::DrawCube(Vector3 center, Vector3 size) {
  // Corners go around the rim, so that a face splits along its diagonal: {0, 1, 3, 2} becomes 0,
  // 1, 3 and 0, 3, 2.
  constexpr int kFaces[][4] = {{0, 1, 3, 2}, {4, 5, 7, 6}, {0, 1, 5, 4},
                               {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 3, 7, 5}};
  const Bounds box(center, size);
  for (const auto& face : kFaces) {
    DrawTriangle(box.Corner(face[0]), box.Corner(face[1]), box.Corner(face[2]));
    DrawTriangle(box.Corner(face[0]), box.Corner(face[2]), box.Corner(face[3]));
  }
}

void Gizmos::DrawMesh(const Mesh& mesh) {
  for (int part = 0; part < mesh.SubMeshCount(); ++part) {
    const auto& corners = mesh.Triangles(part);
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3)
      DrawTriangle(mesh.vertices[corners[i]], mesh.vertices[corners[i + 1]],
                   mesh.vertices[corners[i + 2]]);
  }
}

void Gizmos::DrawWireSphere(Vector3 center, float radius) {
  const Vector3 x = Vector3::Right * radius, y = Vector3::Up * radius,
                z = Vector3::Forward * radius;
  DrawCircle(center, x, y);
  DrawCircle(center, y, z);
  DrawCircle(center, z, x);
}

void Gizmos::DrawWireDisc(Vector3 center, Vector3 normal, float radius) {
  // The turn takes forward to `normal`, so its right and up lie in the disc.
  const Quaternion turn = Quaternion::LookRotation(normal);
  DrawCircle(center, turn * Vector3::Right * radius, turn * Vector3::Up * radius);
}

}  // namespace engine
