#pragma once

#include "engine/base/Color.h"
#include "engine/base/Matrix4x4.h"

namespace engine {

class Mesh;

/// Lines for who builds: what a component reaches, where it aims, how far it may bend. Draw them in
/// OnDrawGizmos, which runs each frame while `drawGizmos on` stands in the console. Each component
/// begins with white lines in the space of the world.
struct Gizmos {
  static Color color;
  static Matrix4x4 matrix;  ///< from the space that the lines are given in to the world

  static void DrawLine(Vector3 from, Vector3 to);
  static void DrawRay(Vector3 from, Vector3 way) { DrawLine(from, from + way); }
  static void DrawWireCube(Vector3 center, Vector3 size);
  static void DrawWireSphere(Vector3 center, float radius);
  static void DrawWireDisc(Vector3 center, Vector3 normal, float radius);

  // Filled, over the picture as the main camera sees it. What reaches behind it is left out.
  static void DrawTriangle(Vector3 a, Vector3 b, Vector3 c);
  static void DrawCube(Vector3 center, Vector3 size);
  static void DrawMesh(const Mesh& mesh);
  /// The same in pixels of the screen, from the bottom left.
  static void DrawScreenTriangle(Vector2 a, Vector2 b, Vector2 c);
};

}  // namespace engine
