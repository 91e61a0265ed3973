#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
}

namespace halvorn {

/// A mark on a surface: each time it is enabled it shows a tile of its sheet, drawn by chance, and
/// fades at the end of its time. Its object shows a quad.
class SpriteSheetDecal : public Behaviour {
 public:
  float lifetime = 10;          ///< seconds
  float fadePercent = 80;       ///< the last part of that, in which it fades
  float columns = 1, rows = 1;  ///< of tiles
  bool randomRotation = false;  ///< about its own z

 protected:
  void Awake() override;
  void OnEnable() override;

 private:
  Routine FadeRoutine();

  Ref<Material> material_;
  std::vector<Vector2> tileCorners_;  ///< 0 or 1, as the quad has its vertices
  Color tint_;
  float startAlpha_ = 1, timeLeft_ = 0;

  TYPE(SpriteSheetDecal, Behaviour)
};

}  // namespace halvorn
