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

  // For who changes a renderer for longer than a flash lasts, which then goes back to that.
  /// Gives it others, and back what it had but for a flash that goes on.
  static std::vector<Ref<Material>> PutOn(Renderer& renderer, std::vector<Ref<Material>> materials);
  /// Its own copies of its materials; to be asked for while it looks as usual.
  static std::vector<Ref<Material>> OwnMaterials(Renderer& renderer);
  /// Gives one of them another colour.
  static void Recolour(const Renderer& renderer, Material& material, PropertyId property,
                       Color colour);

 protected:
  void Awake() override { Capture(); }

 private:
  TYPE(RendererStateCache, Behaviour)
};

}  // namespace halvorn
