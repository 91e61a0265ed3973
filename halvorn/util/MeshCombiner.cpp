#include "halvorn/util/MeshCombiner.h"

#include <algorithm>
#include <map>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(MeshCombiner)

void MeshCombiner::Start() {
  const Matrix4x4 toLocal = transform->WorldToLocal();
  std::map<Ref<Material>, std::vector<CombineInstance>> partsOf;
  for (const Ref<MeshRenderer> renderer : GetComponentsInChildren<MeshRenderer>()) {
    const Ref<Mesh> mesh = renderer->sharedMesh();
    if (!renderer->enabled() || !mesh) continue;
    // Materials beyond the last sub-mesh draw that one again.
    for (int slot = 0; const Ref<Material> material : renderer->sharedMaterials())
      partsOf[material].push_back({mesh, std::min(slot++, mesh->SubMeshCount() - 1),
                                   toLocal * renderer->transform->LocalToWorld()});
    renderer->SetEnabled(false);
  }

  for (const auto& [material, parts] : partsOf) {
    const Ref<GameObject> object =
        partsOf.size() == 1 ? gameObject : GameObject::Create("Combined", transform);
    Ref<MeshRenderer> renderer = object->GetComponent<MeshRenderer>();
    if (!renderer) renderer = object->AddComponent<MeshRenderer>();
    renderer->mesh()->Combine(parts);
    renderer->SetMaterials({material});
    renderer->SetEnabled(true);
  }
}

}  // namespace halvorn
