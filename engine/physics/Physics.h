#pragma once

#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/base/Shapes.h"
#include "engine/base/Static.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Layers.h"

namespace engine {

/// What a ray or a sweep meets. Tests as false when it meets nothing:
/// `if (const RaycastHit hit = Physics::Raycast(eye, ahead, 10)) ...`
struct RaycastHit {
  Ref<Collider> collider;
  Ref<Rigidbody> rigidbody;  ///< that the collider belongs to; may be none
  Ref<Transform> transform;  ///< of that body, or else of the collider
  Vector3 point;
  Vector3 normal;      ///< away from the collider
  float distance = 0;  ///< metres along the way

  explicit operator bool() const { return bool(collider); }
};

/// The way out of an overlap: `direction` times `distance`. Tests as false when there is none.
struct Penetration {
  Vector3 direction;
  float distance = 0;

  explicit operator bool() const { return distance > 0; }
};

/// Whether a query sees triggers.
enum class Triggers { Ignore, Include };

/// Questions to the world of colliders, and its settings. What was moved, made or switched just
/// before counts already. A mask has a bit for each layer; 0 meets nothing.
///
/// Rays and single sweeps pass over what they start in and over the back faces of meshes. Overlaps,
/// checks and sweeps that give all hits include what they start in, at distance 0. Hits come
/// nearest first, overlaps in order of creation.
struct Physics {
  static constexpr LayerMask kAllLayers = ~0;
  static constexpr int kIgnoreRaycastLayer = 2;
  static constexpr LayerMask kDefaultRaycastLayers = ~(1 << kIgnoreRaycastLayer);

  static inline Static<Vector3> gravity{Vector3(0, -9.81f, 0)};

  static RaycastHit Raycast(Vector3 origin, Vector3 direction, float maxDistance = Mathf::kInfinity,
                            LayerMask layerMask = kDefaultRaycastLayers,
                            Triggers triggers = Triggers::Ignore);
  static RaycastHit Raycast(const Ray& ray, float maxDistance = Mathf::kInfinity,
                            LayerMask layerMask = kDefaultRaycastLayers,
                            Triggers triggers = Triggers::Ignore) {
    return Raycast(ray.origin, ray.direction, maxDistance, layerMask, triggers);
  }
  static RaycastHit Linecast(Vector3 start, Vector3 end,
                             LayerMask layerMask = kDefaultRaycastLayers,
                             Triggers triggers = Triggers::Ignore) {
    return Raycast(start, end - start, Vector3::Distance(start, end), layerMask, triggers);
  }
  static RaycastHit SphereCast(Vector3 origin, float radius, Vector3 direction,
                               float maxDistance = Mathf::kInfinity,
                               LayerMask layerMask = kDefaultRaycastLayers,
                               Triggers triggers = Triggers::Ignore) {
    return CapsuleCast(origin, origin, radius, direction, maxDistance, layerMask, triggers);
  }
  /// `bottom` and `top` are the centres of the round ends.
  static RaycastHit CapsuleCast(Vector3 bottom, Vector3 top, float radius, Vector3 direction,
                                float maxDistance = Mathf::kInfinity,
                                LayerMask layerMask = kDefaultRaycastLayers,
                                Triggers triggers = Triggers::Ignore);
  static RaycastHit BoxCast(Vector3 center, Vector3 halfExtents, Vector3 direction,
                            Quaternion rotation = Quaternion::Identity,
                            float maxDistance = Mathf::kInfinity,
                            LayerMask layerMask = kDefaultRaycastLayers,
                            Triggers triggers = Triggers::Ignore);

  /// One hit for each collider.
  static std::vector<RaycastHit> RaycastAll(Vector3 origin, Vector3 direction,
                                            float maxDistance = Mathf::kInfinity,
                                            LayerMask layerMask = kDefaultRaycastLayers,
                                            Triggers triggers = Triggers::Ignore);
  static std::vector<RaycastHit> SphereCastAll(Vector3 origin, float radius, Vector3 direction,
                                               float maxDistance = Mathf::kInfinity,
                                               LayerMask layerMask = kDefaultRaycastLayers,
                                               Triggers triggers = Triggers::Ignore) {
    return CapsuleCastAll(origin, origin, radius, direction, maxDistance, layerMask, triggers);
  }
  static std::vector<RaycastHit> CapsuleCastAll(Vector3 bottom, Vector3 top, float radius,
                                                Vector3 direction,
                                                float maxDistance = Mathf::kInfinity,
                                                LayerMask layerMask = kDefaultRaycastLayers,
                                                Triggers triggers = Triggers::Ignore);

  static std::vector<Ref<Collider>> OverlapSphere(Vector3 center, float radius,
                                                  LayerMask layerMask = kAllLayers,
                                                  Triggers triggers = Triggers::Ignore) {
    return OverlapCapsule(center, center, radius, layerMask, triggers);
  }
  static std::vector<Ref<Collider>> OverlapCapsule(Vector3 bottom, Vector3 top, float radius,
                                                   LayerMask layerMask = kAllLayers,
                                                   Triggers triggers = Triggers::Ignore);
  static std::vector<Ref<Collider>> OverlapBox(Vector3 center, Vector3 halfExtents,
                                               Quaternion rotation = Quaternion::Identity,
                                               LayerMask layerMask = kAllLayers,
                                               Triggers triggers = Triggers::Ignore);

  static bool CheckSphere(Vector3 center, float radius, LayerMask layerMask = kDefaultRaycastLayers,
                          Triggers triggers = Triggers::Ignore) {
    return CheckCapsule(center, center, radius, layerMask, triggers);
  }
  static bool CheckCapsule(Vector3 bottom, Vector3 top, float radius,
                           LayerMask layerMask = kDefaultRaycastLayers,
                           Triggers triggers = Triggers::Ignore);

  /// As if the collider were there; the point itself when it lies inside.
  static Vector3 ClosestPoint(Vector3 point, const Collider& collider, Vector3 position,
                              Quaternion rotation);
  /// How to move `a`, as if both were there, so that it just leaves `b`.
  static Penetration ComputePenetration(const Collider& a, Vector3 positionA, Quaternion rotationA,
                                        const Collider& b, Vector3 positionB, Quaternion rotationB);

  /// Whether things on two layers pass through each other without a word.
  static void IgnoreLayerCollision(int layerA, int layerB, bool ignore = true);
  static bool GetIgnoreLayerCollision(int layerA, int layerB);
  /// The same for two colliders, as long as both live.
  static void IgnoreCollision(Ref<Collider> a, Ref<Collider> b, bool ignore = true);
};

}  // namespace engine
