#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// When a warning flash is lit. Those with the same times and phase flash together.
struct RendererFlash {
  float onTime = 1;       ///< seconds
  float offTime = 3;      ///< seconds
  float phaseOffset = 0;  ///< seconds ahead of the game's clock

  bool flashing = false;
  bool waitForOffPhase = true;  ///< it doesn't begin in the middle of a flash

  void Trigger() { flashing = waitForOffPhase = true; }
};

/// A lamp that flashes without end, with a warning before each flash.
class FlashToggler : public Behaviour {
 public:
  RendererFlash flash;

  TYPE(FlashToggler, Behaviour)
};

}  // namespace halvorn
