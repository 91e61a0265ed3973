#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Delegate.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"
#include "halvorn/util/objects/ColourProperty.h"

namespace engine {
class Material;
class ParticleSystem;
class Renderer;
}  // namespace engine

namespace halvorn {

/// Small things that are done to objects in the scene.
struct SceneObjectUtility {
  // Layers. Both leave out layer 31, which belongs to what is held in the first person; see
  // LayerUtility and LayerMask for all 32.

  /// Puts an object and everything below it on a layer. Branches that begin on `skipLayer` stay as
  /// they are; if there is an `onlyFromLayer`, only objects on that one change. -1 for neither.
  static void SetLayerRecursive(Ref<GameObject> object, int layer, int skipLayer = -1,
                                int onlyFromLayer = -1);
  static bool IsInLayerMask(Ref<GameObject> object, LayerMask mask);

  using ColliderPair = std::pair<Ref<Collider>, Ref<Collider>>;
  /// Lets all active colliders of two trees pass through each other, or not any more. Adds the
  /// pairs to a list if there is one.
  static void IgnoreCollisions(Ref<GameObject> a, Ref<GameObject> b, bool ignore = true,
                               std::vector<ColliderPair>* pairs = nullptr);

  // To be started with StartCoroutine. The callback ends with its receiver.
  /// After so many seconds of game time; for 0 at once.
  static Routine DelayRoutine(Delegate<void()> callback, float seconds);
  static Routine DelayRoutineWithInt(Delegate<void(int)> callback, int value, float seconds);
  static Routine DelayedBoolCallRoutine(Delegate<void(bool)> callback, bool value, float seconds);
  static Routine NextFrameRoutine(Delegate<void()> callback);

  /// In all materials of a renderer that have such an input. They become its own.
  static void SetMaterialColor(Ref<Renderer> renderer, PropertyId propertyName, Color colour);
  static void SetColorIfPresent(Ref<Material> material, PropertyId propertyName, Color colour);
  static void SetColorIfPresent(Ref<Material> material, const ColourProperty& property) {
    SetColorIfPresent(material, property.propertyName, property.colour);
  }

  // Particles a second.
  static float GetEmissionRate(Ref<ParticleSystem> particles);
  static void SetEmissionRate(Ref<ParticleSystem> particles, float rate);

  /// The nearest thing on the way, or `fallback`.
  static RaycastHit RaycastNearestSolid(const Ray& ray, float maxDistance, LayerMask layerMask,
                                        bool skipTriggers = true, const RaycastHit& fallback = {});
  /// Whether a wall or floor stands between two points.
  static bool IsLineBlocked(Vector3 from, Vector3 to);
  /// Whether a place lies within a wall or floor.
  static bool IsBuried(Vector3 place);
  /// Whether a ball of this radius has no room there.
  static bool IsTaken(Vector3 place, float radius);
  /// The lift or turning floor that takes along what lies there, on a crate, too; none where the
  /// ground stays.
  static Ref<Transform> CarrierOf(const RaycastHit& ground);

  /// Missing ones count as if they were at zero.
  template <class T>
  static Vector3 AveragePosition(const std::vector<Ref<T>>& components) {
    Vector3 sum;
    for (T& component : Alive(components)) sum += component.transform->Position();
    return components.empty() ? sum : sum / static_cast<float>(components.size());
  }

  template <class T>
  static void DisableAll(const std::vector<Ref<T>>& behaviours) {
    for (T& behaviour : Alive(behaviours)) behaviour.SetEnabled(false);
  }
  template <class T>
  static void EnableAll(const std::vector<Ref<T>>& behaviours) {
    for (T& behaviour : Alive(behaviours)) behaviour.SetEnabled(true);
  }
};

}  // namespace halvorn
