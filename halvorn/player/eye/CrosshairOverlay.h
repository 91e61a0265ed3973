#pragma once

#include "engine/base/Color.h"
#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Texture;
}

namespace halvorn {

class PlayerEventHub;

/// Marks where a shot would go.
class CrosshairOverlay : public Behaviour {
 public:
  Ref<Texture> crosshairTexture;  ///< drawn at its own size
  bool hideWhileAiming = true;    ///< in first person
  bool hideWhileDead = true;
  bool crosshairHidden = false;  ///< by the player

  /// White in each new frame, until something that it points at dyes it.
  static inline Static<Color> crosshairColor{Color::White};
  static void ResetColor() { crosshairColor = Color::White; }

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnGUI() override;

 private:
  Ref<PlayerEventHub> hub_;

  TYPE(CrosshairOverlay, Behaviour)
};

}  // namespace halvorn
