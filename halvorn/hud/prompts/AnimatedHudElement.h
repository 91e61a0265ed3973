#pragma once

#include "engine/base/Static.h"
#include "engine/base/Vector.h"
#include "halvorn/hud/prompts/PromptTextAccessor.h"

namespace engine {
class Animator;
class GameObject;
class Transform;
}  // namespace engine

namespace halvorn {

class IndicatorTarget;

/// The way back before a level begins: he holds the button and is taken to the seat, the picture
/// goes dark, and when it comes back he stands before the lever, as if he had not sat down yet. The
/// AimProbe beside it shows its prompt.
class AnimatedHudElement : public PromptTextAccessor {
 public:
  /// None while there is no dock to enter.
  static Ref<AnimatedHudElement> Instance() { return *instance_; }

  Ref<IndicatorTarget> target;              ///< marked while he can choose another kit; may be none
  Ref<Animator> animator;                   ///< of the dock; may be none
  Ref<GameObject> revealObject;             ///< is there at the end; may be none
  Ref<Transform> focusTarget, focusPreset;  ///< where he is taken first, and looks to
  Ref<Transform> seatTarget, seatPreset;    ///< the same for where he is free again
  Vector3 cameraOffset;                     ///< of his eye on the way: he sits
  Ref<Transform> resetTransform;            ///< turns back to where it was; may be none

  // Seconds.
  float focusDuration = 1;
  float fadeDuration = 0.5f;  ///< until the picture is dark
  float holdDuration = 0.2f;  ///< of darkness

  void ShowPrompt();
  void Withdraw() { HidePrompt(); }  ///< he has gone away
  /// Begins; the prompt calls it.
  void Use();
  /// He is free again.
  void Finish();

 protected:
  void Awake() override { instance_ = this; }
  void Start() override;
  void Update() override;

 private:
  bool CanGoBack();
  void Sit();

  static inline Static<Ref<AnimatedHudElement>> instance_;

  enum class Stage { Waiting, Approaching, Sitting };
  Stage stage_ = Stage::Waiting;
  bool isDark_ = false;
  float startTime_ = 0;  ///< game time

  TYPE(AnimatedHudElement, PromptTextAccessor)
};

}  // namespace halvorn
