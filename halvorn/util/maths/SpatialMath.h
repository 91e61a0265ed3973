#pragma once

#include "engine/base/Quaternion.h"
#include "engine/base/Shapes.h"
#include "engine/base/Tracked.h"
#include "engine/scene/Layers.h"
#include "halvorn/Engine.h"

namespace engine {
class Camera;
class Renderer;
class Transform;
}  // namespace engine

namespace halvorn {

/// Where things are as seen from one another. Angles are in degrees.
struct SpatialMath {
  static constexpr Vector3 Flatten(Vector3 v) { return {v.x, 0, v.z}; }
  static Vector3 RandomDirection();  ///< takes as many draws as Random::rotation

  static bool WithinDistance(Vector3 a, Vector3 b, float maxDistance, float& distance);
  static float DistanceToRay(const Ray& ray, Vector3 point);  ///< to its whole line

  /// Whether the renderer is drawn and the point lies in front of the camera.
  static bool IsOnScreen(Ref<Camera> camera, Ref<Renderer> renderer, Vector3 worldPoint,
                         Vector3& screenPoint);
  /// Whether nothing stands between, or only the target, which must be a root for that.
  static bool HasLineOfSight(Vector3 origin, Ref<Transform> target, Vector3 targetOffset,
                             LayerMask layerMask);

  // How far one has to turn: positive to the right.
  static float SignedAngleTo(Vector3 from, Vector3 forward, Vector3 to);
  static float SignedAngleOnPlane(Vector3 from, Vector3 forward, Vector3 to);  ///< heights ignored
  static float SignedAngleAroundAxis(Vector3 a, Vector3 b, Vector3 axis);

  /// Turns `current` so that its aim axis points along `direction`, by a weight of 0 to 1. The axes
  /// are those of `reference`; `offset` is added last.
  static Quaternion AlignRotation(Quaternion current, Quaternion reference, Vector3 direction,
                                  float weight, Vector3 aimAxis, Vector3 upAxis, Quaternion offset);
};

}  // namespace halvorn
