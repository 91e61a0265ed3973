#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

/// Blends colours of all materials of its renderers to others, and back.
class RendererTint : public Behaviour {
 public:
  std::vector<Ref<Renderer>> renderers;
  std::vector<PropertyId> propertyNames;  ///< which colours of the materials
  std::vector<Color> targetColours;       ///< one for each
  float duration = 1;                     ///< seconds of a fade

  void FadeIn() { Fade(true); }
  void FadeOut() { Fade(false); }
  /// Paints all of them, for good.
  void SetColor(Color color);
  /// Takes the colours of this moment as those to go back to.
  void CaptureColours();

 protected:
  void Start() override { CaptureColours(); }
  void Update() override;

 private:
  struct Entry {
    Ref<Renderer> renderer;
    Ref<Material> material;
    std::size_t property;
    Color own;
  };
  void Fade(bool towardTarget);

  std::vector<Entry> recorded_;
  bool running_ = false, towardTarget_ = false;
  float elapsed_ = 0;

  TYPE(RendererTint, Behaviour)
};

}  // namespace halvorn
