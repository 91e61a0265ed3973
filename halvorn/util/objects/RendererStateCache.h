#pragma once

#include <vector>

#include "engine/graphics/Renderer.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Remembers how the renderer of its object looked when it woke, for whoever tints it and puts it
/// back.
class RendererStateCache : public Behaviour {
 public:
  // As captured.
  std::vector<Ref<Material>> materials;  ///< those that it shares with others
  ShadowCastingMode shadowCastingMode{};
  bool receiveShadows = false;
  std::vector<Color> baseColours;  ///< of each material; black for those without a colour
  Ref<Renderer> targetRenderer;

  std::vector<Ref<Material>> workingMaterials;  ///< for those who use the cache

  /// Looks anew.
  void Capture();

 protected:
  void Awake() override { Capture(); }

 private:
  TYPE(RendererStateCache, Behaviour)
};

}  // namespace halvorn
