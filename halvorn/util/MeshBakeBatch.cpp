/*
 * Merges many renderers into few in two ways. MeshBakeBatch sorts sub-meshes into groups by
 * material and shadow mode when they are added, and its Bake makes one object for each group that
 * is worth it. VertexColourMeshBaker puts everything into one object and keeps the colours apart
 * in the vertices. Both collect their pieces in Parts, with matrices that lead into world space,
 * and let Show build the new renderer. Baking leaves the collected renderers listed until Clear.
 */
#include "halvorn/util/MeshBakeBatch.h"

#include <algorithm>

#include "engine/scene/Resources.h"

namespace halvorn {
namespace {

/// Meshes as they can be merged: those that lack normals or a colour are copied for the time being.
struct Parts {
  std::vector<CombineInstance> parts;
  std::vector<Ref<Mesh>> copies;

  void Add(const MeshRenderer& from, int subMesh, const Color* colour = nullptr) {
    Ref<Mesh> mesh = from.sharedMesh();
    const bool lacksColour = colour && mesh->colors.empty();
    // The mesh is shared with other renderers, so what it lacks is added to a copy. Colours that
    // it already has are kept, and the given one is then not used.
    if (mesh->normals.empty() || lacksColour) {
      mesh = copies.emplace_back(Object::Instantiate(mesh));
      if (mesh->normals.empty()) mesh->RecalculateNormals();
      if (lacksColour) mesh->colors.assign(mesh->vertices.size(), Color32(*colour));
    }
    parts.push_back({mesh, subMesh, from.transform->LocalToWorld()});
  }
  // The parts refer to these copies, so a Parts has to outlive the Combine that reads them.
  ~Parts() {
    for (const Ref<Mesh>& copy : copies) Object::Destroy(copy);
  }
};

Ref<MeshRenderer> Show(const std::string& name, const std::vector<CombineInstance>& parts) {
  const auto renderer = GameObject::Create(name)->AddComponent<MeshRenderer>();
  renderer->mesh()->Combine(parts);
  return renderer;
}

}  // namespace

void MeshBakeBatch::AddRenderer(Ref<Renderer> renderer) {
  if (std::find(added_.begin(), added_.end(), renderer) != added_.end()) return;
  added_.push_back(renderer);
  const Ref<MeshRenderer> shape = dynamic_cast<MeshRenderer*>(renderer.Get());
  if (!shape || !shape->sharedMesh()) return;
  const auto& materials = shape->sharedMaterials();
  // Only sub-meshes that have a material of their own count: three materials on two sub-meshes
  // give two entries.
  const int count = std::min<int>(std::ssize(materials), shape->sharedMesh()->SubMeshCount());
  for (int i = 0; i < count; ++i)
    if (materials[i]) EntriesOf({materials[i], shape->shadowCastingMode}).push_back({shape, i});
}

void MeshBakeBatch::AddRenderers(const std::vector<Ref<Renderer>>& renderers) {
  for (const Ref<Renderer>& renderer : renderers) AddRenderer(renderer);
}

// The reference holds only until another group is added, which may move them all; use it at once.
std::vector<MeshBakeBatch::Entry>& MeshBakeBatch::EntriesOf(const Key& key) {
  const auto found = std::find_if(groups_.begin(), groups_.end(),
                                  [&](const Group& group) { return group.key == key; });
  return found != groups_.end() ? found->entries : groups_.emplace_back(Group{key, {}}).entries;
}

/// Several parts are. So is a single one when the rest of its renderer is merged elsewhere.
bool MeshBakeBatch::IsWorthIt(const Group& group) const {
  if (group.entries.size() > 1) return true;
  // Say a window has a frame whose material others share, and a pane whose material nobody shares.
  // Merging the frame can destroy the whole renderer, so the pane needs a merged object too or it
  // would vanish.
  return std::any_of(groups_.begin(), groups_.end(), [&](const Group& other) {
    return other.entries.size() > 1 &&
           std::any_of(other.entries.begin(), other.entries.end(), [&](const Entry& entry) {
             return entry.renderer == group.entries.front().renderer;
           });
  });
}

Ref<MeshRenderer> MeshBakeBatch::Merge(const Group& group, Ref<Transform> parent) {
  Parts parts;
  for (const auto& [renderer, subMesh] : group.entries) parts.Add(*renderer, subMesh);
  const auto merged = Show("Merged " + group.key.material->Name(), parts.parts);
  merged->gameObject->layer = group.entries.front().renderer->gameObject->layer;
  merged->gameObject->isStatic = true;
  merged->SetMaterial(group.key.material);
  merged->shadowCastingMode = group.key.shadowCastingMode;
  if (parent) merged->transform->SetParent(parent);
  return merged;
}

std::vector<Ref<MeshRenderer>> MeshBakeBatch::Bake(bool destroySources, Ref<Transform> parent) {
  std::vector<Ref<MeshRenderer>> merged;
  std::vector<Ref<MeshRenderer>> sources;
  for (const Group& group : groups_) {
    if (!IsWorthIt(group)) continue;
    merged.push_back(Merge(group, parent));
    // The sources are only noted here, since later groups may still read other sub-meshes of the
    // same renderer. One with several merged sub-meshes is noted once for each.
    for (const Entry& entry : group.entries) sources.push_back(entry.renderer);
  }
  if (destroySources)
    for (const Ref<MeshRenderer>& source : sources) {
      source->SetEnabled(false);  // it is still there until the end of the frame
      Object::Destroy(source);
    }
  return merged;
}

void MeshBakeBatch::Clear() {
  added_.clear();
  groups_.clear();
}

Ref<GameObject> VertexColourMeshBaker::Bake(bool disableSources) {
  Parts parts;
  int layer = 0;
  auto casts = ShadowCastingMode::Off;
  for (Renderer& renderer : Alive(renderers_)) {
    const auto* shape = dynamic_cast<MeshRenderer*>(&renderer);
    if (!shape || !shape->sharedMesh()) continue;
    const auto material = shape->sharedMaterial();
    // One colour serves all sub-meshes of a renderer, and white stands in where there is no
    // material.
    const Color colour = material ? material->color() : Color::White;
    for (int i = 0; i < shape->sharedMesh()->SubMeshCount(); ++i) parts.Add(*shape, i, &colour);
    // The last renderer that is merged decides the layer, whereas a single one that throws shadows
    // is enough to make the whole throw them.
    layer = renderer.gameObject->layer;
    if (shape->shadowCastingMode != ShadowCastingMode::Off) casts = ShadowCastingMode::On;
    if (disableSources) renderer.SetEnabled(false);
  }
  const auto merged = Show("Merged colours", parts.parts);
  merged->SetMaterial(Resources::Load<Material>("paint"));
  merged->gameObject->layer = layer;
  merged->gameObject->isStatic = true;
  merged->shadowCastingMode = casts;
  return result_ = merged->gameObject;
}

// Sources that Bake has switched off stay off.
void VertexColourMeshBaker::Clear() {
  Object::Destroy(result_);
  renderers_.clear();
}

}  // namespace halvorn
