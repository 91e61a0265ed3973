/*
 * Start gathers the sub-meshes of all enabled renderers by material, switches those renderers off
 * and then builds one renderer for each material. Renderers that were off already are left out and
 * stay off.
 */
#include "halvorn/util/MeshCombiner.h"

#include <algorithm>
#include <map>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(MeshCombiner)

void MeshCombiner::Start() {
  // Parts go from their own space to the world and from there into this object's space, so the
  // result moves along with it.
  const Matrix4x4 toLocal = transform->WorldToLocal();
  struct Group {
    Ref<MeshRenderer> first;
    std::vector<CombineInstance> parts;
  };
  std::map<Ref<Material>, Group> groups;
  for (const Ref<MeshRenderer> renderer : GetComponentsInChildren<MeshRenderer>()) {
    const Ref<Mesh> mesh = renderer->sharedMesh();
    if (!renderer->enabled() || !mesh) continue;
    // Materials beyond the last sub-mesh draw that one again.
    for (int slot = 0; const Ref<Material> material : renderer->sharedMaterials()) {
      Group& group = groups[material];
      if (!group.first) group.first = renderer;
      // Two sub-meshes with three materials give the sub-meshes 0, 1 and 1.
      group.parts.push_back({mesh, std::min(slot++, mesh->SubMeshCount() - 1),
                             toLocal * renderer->transform->LocalToWorld()});
    }
    renderer->SetEnabled(false);
  }

  for (const auto& [material, group] : groups) {
    // A single material needs no extra object: the result goes onto this one. Several get a child
    // each.
    const Ref<GameObject> object =
        groups.size() == 1 ? gameObject : GameObject::Create("Combined", transform);
    object->layer = gameObject->layer;
    Ref<MeshRenderer> renderer = object->GetComponent<MeshRenderer>();
    if (!renderer) renderer = object->AddComponent<MeshRenderer>();
    renderer->mesh()->Combine(group.parts);
    renderer->SetMaterials({material});
    renderer->shadowCastingMode = group.first->shadowCastingMode;
    renderer->receiveShadows = group.first->receiveShadows;
    // This object's own renderer may be reused here, and the loop above has switched it off.
    renderer->SetEnabled(true);
  }
}

}  // namespace halvorn
