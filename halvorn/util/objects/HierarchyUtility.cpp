/*
 * Removes objects from the scene, scales a tree without spoiling what has been hung on it, turns
 * triangles into lines and looks up enum values by name. Resize keeps its memory in the caller's
 * `parts`, so the same list must come back with each call for the same tree.
 */
#include "halvorn/util/objects/HierarchyUtility.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "engine/base/Text.h"
#include "engine/graphics/shapes/Mesh.h"

namespace halvorn {

void HierarchyUtility::DestroyChildren(Transform& transform) {
  // A copy, since detaching takes the children away from the transform before the loop runs.
  const std::vector<Transform*> children = transform.Children();
  transform.DetachChildren();
  for (const Transform* child : children) DestroyUnseen(child->gameObject);
}

void HierarchyUtility::DestroyUnseen(Ref<GameObject> object) {
  if (object) object->SetActive(false);
  Object::Destroy(object);
}

void HierarchyUtility::Resize(Transform& whole, float share, std::vector<Ref<Transform>>& parts,
                              Vector3 full) {
  const float before = whole.LocalScale().x / full.x;
  if (share == before) return;
  auto now = whole.GetComponentsInChildren<Transform>(true);
  const auto isNew = [&](const Ref<Transform>& part) { return !std::ranges::count(parts, part); };
  // Only the topmost of the new parts is adjusted; those below it follow their parent. One that
  // came at half size with a local scale of 2 gets 2 * 0.5 = 1, and so has at full size the size
  // it came with. With an empty `parts` nothing is adjusted, only recorded.
  for (const Ref<Transform>& part : now)
    if (before != 1 && isNew(part) && !isNew(part->Parent()))
      part->SetLocalScale(part->LocalScale() * before);
  parts = std::move(now);
  whole.SetLocalScale(full * share);
}

void HierarchyUtility::ConvertToLines(Mesh& mesh) {
  const std::vector<std::uint32_t>& triangles = mesh.Triangles();
  if (triangles.empty()) return;
  std::vector<std::uint32_t> lines;
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const std::uint32_t a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
    lines.insert(lines.end(), {a, b, b, c, c, a});
  }
  mesh.SetIndices(std::move(lines), MeshTopology::Lines);
}

std::int64_t HierarchyUtility::EnumValue(const std::type_info& type, std::string_view name) {
  for (const EnumName& entry : EnumNames(type))
    if (entry.name == name) return entry.value;
  throw std::invalid_argument(Text("\"", name, "\" is none of the values of ", TypeName(type)));
}

}  // namespace halvorn
