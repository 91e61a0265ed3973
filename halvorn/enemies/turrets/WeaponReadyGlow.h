#pragma once

#include <utility>
#include <vector>

#include "engine/base/Color.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class WeaponController;

/// One sees of a gun that it will fire soon: it takes on another colour while it gets ready.
class WeaponReadyGlow : public StunPart {
 public:
  std::vector<Ref<Renderer>> renderers;
  PropertyId colorProperty = "color";
  Color startColor, endColor;
  float glowFraction = 0.5f;  ///< of the time between two shots, at its end

 protected:
  void Start() override;
  void Update() override;

 private:
  void SetColor(Color color) const;

  std::vector<std::pair<Ref<Renderer>, Ref<Material>>> glowing_;
  Ref<WeaponController> weapon_;

  TYPE(WeaponReadyGlow, StunPart)
};

}  // namespace halvorn
