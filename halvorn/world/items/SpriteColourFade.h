#pragma once

#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

/// An icon that blinks while the map is open.
class SpriteColourFade : public MapIconView {
 public:
  Color blinkColour = Color::White;
  float onTime = 0.6f, offTime = 0.3f;  ///< seconds of real time

 protected:
  void Start() override { Show(false); }
  void Update() override;

 private:
  void Show(bool visible);

  bool visible_ = false, started_ = false;
  float elapsed_ = 0;

  TYPE(SpriteColourFade, MapIconView)
};

}  // namespace halvorn
