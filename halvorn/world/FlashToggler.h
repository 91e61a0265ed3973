#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class FlashFeedbackSettings;
class TagTriggerRelay;

/// A flash that comes again and again, each time with a warning before it. Those with the same
/// times and phase flash together.
struct RendererFlash {
  Ref<GameObject> root;                         ///< all of it
  Ref<GameObject> flashObject;                  ///< there while it flashes; sinks when that is over
  Ref<GameObject> warningObject;                ///< grows in width before
  Ref<GameObject> light;                        ///< there while the level is played
  std::vector<Ref<Renderer>> renderers;         ///< take the flash's colours
  Ref<TagTriggerRelay> linkedRelay;             ///< ends with the flash
  Ref<FlashFeedbackSettings> settingsOverride;  ///< times of its own; the colours are everybody's

  float onTime = 1;       ///< seconds
  float offTime = 3;      ///< seconds
  float phaseOffset = 0;  ///< seconds ahead of the game's clock

  bool flashing = false;
  bool waitForOffPhase = true;  ///< it doesn't begin in the middle of a flash

  void Setup();
  void Tick();
  void Trigger() { flashing = waitForOffPhase = true; }
  void ResetColour();
  void Show();
  void Hide();

 private:
  void Flash(float t);
  void Rest(float d);
  void SetColour(Color colour);
  void SetGlow(float glow);
  void SetHeight(float part);
  void EndRelay();
  const FlashFeedbackSettings& Settings() const;

  bool isLit_ = false;                    ///< or fades
  std::vector<Ref<Material>> materials_;  ///< its own
  Ref<Material> warningMaterial_;
};

/// A lamp that flashes without end, with a warning before each flash. Its room sets it going.
class FlashToggler : public Behaviour {
 public:
  RendererFlash flash;
  bool on = false;

  void TurnOn();
  void TurnOff();

 protected:
  void Start() override { flash.Setup(); }
  void Update() override;

 private:
  TYPE(FlashToggler, Behaviour)
};

}  // namespace halvorn
