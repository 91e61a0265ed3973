#pragma once

#include "engine/base/Static.h"
#include "engine/base/Vector.h"
#include "halvorn/hud/prompts/PromptTextAccessor.h"

namespace engine {
class Animator;
}

namespace halvorn {

/// Takes the player to the dock's seat: he holds the button, looks at the lever, the picture goes
/// dark, and when it comes back he sits.
class AnimatedHudElement : public PromptTextAccessor {
 public:
  /// None while there is no dock to enter.
  static Ref<AnimatedHudElement> Instance() { return *instance_; }

  Ref<Animator> animator;         ///< of the dock
  Ref<GameObject> revealObject;   ///< is there at the end
  Ref<Transform> focusTarget;     ///< he looks at it first
  Ref<Transform> focusPreset;     ///< and is turned like it
  float focusDuration = 1;        ///< seconds
  float fadeDuration = 0.5f;      ///< seconds until the picture is dark
  float holdDuration = 0.2f;      ///< seconds that it stays dark
  Vector3 cameraOffset;           ///< of the eye while he sits
  Ref<Transform> resetTransform;  ///< the lever, which goes back to where it was
  Ref<Transform> seatTarget, seatPreset;

  void Finish();

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  static inline Static<Ref<AnimatedHudElement>> instance_;

  TYPE(AnimatedHudElement, PromptTextAccessor)
};

}  // namespace halvorn
