#pragma once

#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace engine {
class GameObject;
}

namespace halvorn {

/// Shapes for who builds bodies, to be drawn in OnDrawGizmos in the colour of Gizmos. Long ones lie
/// along x, round ones around y; angles are in radians. What isn't called a unit puts the matrix of
/// Gizmos back to that of the world.
struct KitDebugDraw {
  static void DrawUnitArrow();
  static void DrawArrow(Vector3 from, Vector3 to);
  static void DrawUnitBone();  ///< thickest at a fifth of its length
  static void DrawBone(Vector3 from, Vector3 to);
  /// Draws nothing when that is no rotation.
  static void DrawBone(Vector3 position, Quaternion rotation, float scale);

  /// From `x0` to `x1`, with a radius at each.
  static void DrawUnitCylinder(int segments, float x0 = -1, float x1 = 1, float r0 = 1,
                               float r1 = 1);
  static void DrawCylinder(Vector3 position, Quaternion rotation, Vector3 scale, int segments,
                           float x0 = -1, float x1 = 1, float r0 = 1, float r1 = 1);
  static void DrawCylinder(Vector3 position, Vector3 forward, Vector3 up, Vector3 scale,
                           int segments, float x0 = -1, float x1 = 1, float r0 = 1, float r1 = 1);

  static void DrawCircle(Vector3 position, Quaternion rotation, float radius, int segments);
  static void DrawUnitEllipse(int segments, float radiusX, float radiusZ);
  static void DrawArc(Vector3 position, Quaternion rotation, int segments, float radius, float from,
                      float to);
  static void DrawUnitArc(int segments, float radius, float from, float to);

  // Filled, over the picture. Without a camera nothing is drawn.
  static void DrawFilledSector(int segments, float radius, float from, float to);
  // These are given in pixels from the bottom left.
  static void DrawScreenDisc(Vector2 center, float radius);
  static void DrawScreenRing(Vector2 center, float radiusA, float radiusB, int segments);
  static void DrawScreenArc(Vector2 center, float radiusA, float radiusB, int segments, float from,
                            float to);
  static void DrawScreenLine(Vector2 from, Vector2 to, float width);
  /// Between two lines of as many points.
  static void DrawScreenStrip(const std::vector<Vector2>& a, const std::vector<Vector2>& b);

  /// They are gone when it returns. With `keep` they stay.
  static void DestroyChildren(Ref<GameObject> root, bool keep = false);
};

}  // namespace halvorn
