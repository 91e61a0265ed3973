#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class RendererStateCache;

/// Recolours everything that is seen of an object as one, and puts it back. Where another group
/// begins below it, that one looks after its own part.
class TintGroup : public Behaviour {
 public:
  Ref<Transform> root;  ///< what it covers; itself if none

  const std::vector<Ref<Renderer>>& Renderers() const { return renderers_; }

  /// Another material on all, until RestoreAll.
  void SetMaterialOnAll(Ref<Material> material);
  void RestoreAll();

  void SetColor(Color color);
  // These two reach the groups below it too.
  void SetColorRecursive(Color color);
  void ResetColorsRecursive();
  /// The way back from the colour that was set, 0 to 1.
  void FadeToCaptured(float amount);
  /// How something great ends: it goes black, and pales until it is white.
  static Routine PaleRoutine(Ref<TintGroup> group, float seconds);

 protected:
  void Awake() override;

 private:
  void Collect(Transform& from);
  template <class ColorOf>
  void Paint(ColorOf colorOf);

  std::vector<Ref<Renderer>> renderers_;
  std::vector<Ref<RendererStateCache>> caches_;  ///< of the renderers at the same places
  std::vector<Ref<TintGroup>> childGroups_;
  Color tintColor_{0, 0, 0, 0};
  bool isCovered_ = false;  ///< by another material

  TYPE(TintGroup, Behaviour)
};

}  // namespace halvorn
