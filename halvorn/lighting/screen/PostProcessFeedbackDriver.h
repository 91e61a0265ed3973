#pragma once

#include "engine/base/Color.h"
#include "engine/base/Delegate.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class ChromaticAberration;
class ColorGrading;
class PostProcessVolume;
}  // namespace engine

namespace halvorn {

/// Between levels the picture loses its colours and goes white, holds, and comes back. Behind the
/// white the world can change.
class PostProcessFeedbackDriver : public SingletonBehaviour<PostProcessFeedbackDriver> {
 public:
  static constexpr float kBlurred = 30, kSharp = 1;  ///< millimetres of focal length

  // Seconds.
  float fadeInDuration = 1;
  float holdDuration = 0.5f;
  float fadeOutDuration = 1;
  int easingType = 0;                    ///< one of Easing
  Color plainWhite{1, 0.98f, 0.82f, 1};  ///< lies over a picture without effects instead

  /// Calls back at the end of the white, or when all is over. One that is under way starts anew,
  /// and its callback is forgotten.
  void BeginTransition(Delegate<void()> callback, bool runAtMidpoint = true);
  void ClearCallbacks();
  float TransitionDuration() const { return fadeInDuration + holdDuration + fadeOutDuration; }

  static bool IsTransitioning() { return *isTransitioning_; }
  static void SetTransitioning(bool transitioning) { isTransitioning_ = transitioning; }
  /// The volume that ScreenFeedback changes; may be none.
  static Ref<PostProcessVolume> FeedbackVolume();
  void RefreshSettings();
  /// Whether the picture has effects: in low quality it hasn't, and what they tell must be drawn.
  static bool HasEffects();

 protected:
  void Start() override;
  void Update() override;
  void OnGUI() override;
  void OnDestroy() override;

 private:
  void ApplyAmount(float amount);
  void Blur(float focalLength) const;
  static void SetPlayerSafe(bool safe);

  static inline Static<bool> isTransitioning_{false};
  Ref<ColorGrading> colorGradingSettings_;
  Ref<ChromaticAberration> chromaticAberrationSettings_;
  Delegate<void()> endCallback_, midpointCallback_;
  float transitionClock_ = 0;  ///< seconds since it began
  float amount_ = 0;           ///< 1 is white

  TYPE(PostProcessFeedbackDriver, SingletonBehaviour<PostProcessFeedbackDriver>)
};

}  // namespace halvorn
