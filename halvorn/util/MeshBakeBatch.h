#pragma once

#include <utility>
#include <vector>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Makes few renderers out of many that never move: one for all that look the same, with one
/// material and one way to throw shadows. They are drawn where they were.
class MeshBakeBatch {
 public:
  /// Each counts once.
  void AddRenderer(Ref<Renderer> renderer);
  void AddRenderers(const std::vector<Ref<Renderer>>& renderers);
  /// What has nothing to be merged with stays as it is. The new objects hang below the parent.
  std::vector<Ref<MeshRenderer>> Bake(bool destroySources, Ref<Transform> parent = {});
  void Clear();

 private:
  struct Key {
    Ref<Material> material;
    ShadowCastingMode shadowCastingMode;
    bool operator==(const Key&) const = default;
  };
  struct Entry {
    Ref<MeshRenderer> renderer;
    int subMesh;
  };
  struct Group {
    Key key;
    std::vector<Entry> entries;
  };
  std::vector<Entry>& EntriesOf(const Key& key);
  bool IsWorthIt(const Group& group) const;
  static Ref<MeshRenderer> Merge(const Group& group, Ref<Transform> parent);

  std::vector<Ref<Renderer>> added_;
  std::vector<Group> groups_;  ///< in the order in which they came up
};

/// Makes one renderer out of many, whatever they look like: their colours go into its vertices.
class VertexColourMeshBaker {
 public:
  void AddRenderer(Ref<Renderer> renderer) { renderers_.push_back(renderer); }
  /// The object it makes is gone with the next Clear.
  Ref<GameObject> Bake(bool disableSources);
  void Clear();

 private:
  std::vector<Ref<Renderer>> renderers_;
  Ref<GameObject> result_;
};

}  // namespace halvorn
