#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Renderer;
}

namespace halvorn {

class WeaponController;

/// One sees of a gun that it will fire soon: it takes on another colour while it gets ready.
class WeaponReadyGlow : public Behaviour {
 public:
  std::vector<Ref<Renderer>> renderers;
  std::string colorProperty = "color";
  Color startColor, endColor;
  float glowFraction = 0.5f;  ///< of the time between two shots, at its end

 protected:
  void Start() override;
  void Update() override;

 private:
  void SetColor(Color color) const;

  Ref<WeaponController> weapon_;

  TYPE(WeaponReadyGlow, Behaviour)
};

}  // namespace halvorn
