#pragma once

#include <string_view>
#include <vector>

#include "engine/base/Kind.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class Mesh;
}

namespace halvorn {

struct HierarchyUtility {
  /// The nearest component of this kind, from the object itself upwards, inactive ones included.
  template <class T>
  static Ref<T> FindInSelfOrParents(Ref<Transform> transform) {
    return transform->template GetComponentInParent<T>(true);
  }

  /// The first component of this kind of every object of the tree, parents before children.
  template <class T>
  static std::vector<Ref<T>> GetComponentsInHierarchy(Ref<Transform> transform) {
    std::vector<Ref<T>> all;
    if (const Ref<T> own = transform->template GetComponent<T>()) all.push_back(own);
    for (Transform* child : transform->Children())
      for (Ref<T> below : GetComponentsInHierarchy<T>(child)) all.push_back(below);
    return all;
  }

  /// They leave at once and are destroyed at the end of the frame.
  static void DestroyChildren(Transform& transform);
  /// The same for one object, which may be none. Destroy alone leaves it in this frame's picture,
  /// where its successor is already.
  static void DestroyUnseen(Ref<GameObject> object);

  /// Lets something grow or shrink that may be hit meanwhile, to a share of its full scale. Shots
  /// and marks that have come to hang on it would grow with it; `parts` tells them from the others.
  static void Resize(Transform& whole, float share, std::vector<Ref<Transform>>& parts,
                     Vector3 full = Vector3::One);

  /// Leaves only the edges of the triangles in the first sub-mesh; shared ones are there twice.
  static void ConvertToLines(Mesh& mesh);

  /// A value by its name; throws when there is none of that name. No text gives `fallback`.
  template <class E>
  static E ParseEnum(std::string_view text, E fallback) {
    return text.empty() ? fallback : static_cast<E>(EnumValue(typeid(E), text));
  }

 private:
  static std::int64_t EnumValue(const std::type_info& type, std::string_view name);
};

}  // namespace halvorn
