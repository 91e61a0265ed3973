#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

/// Lets a machine look switched off: its eye and seams take the colour of stunned machines, and its
/// lamp goes dark.
class ColourHighlightSwitch : public Behaviour {
 public:
  std::vector<Ref<Renderer>> renderers;
  Ref<Light> glowLight;                         ///< may be none
  PropertyId colorProperty = "highlightColor";  ///< "color" would be mixed with that of the mesh

  // At once, or within the time that the settings give it.
  void TurnOn(bool immediate = false) { Turn(1, immediate); }
  void TurnOff(bool immediate = false) { Turn(0, immediate); }

 protected:
  void Awake() override;
  void Update() override;

 private:
  struct Entry {
    Ref<Renderer> renderer;
    Ref<Material> material;
    Color own;
  };
  void Turn(float target, bool immediate);
  void Apply(float amount);

  std::vector<Entry> entries_;
  float baseIntensity_ = 0;
  float current_ = 0, target_ = 0;  ///< 0 as it is by itself, 1 stunned

  TYPE(ColourHighlightSwitch, Behaviour)
};

}  // namespace halvorn
