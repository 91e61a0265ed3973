#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/core/events/GameEvent.h"

namespace engine {
class ColorGrading;
class ParticleSystem;
class PostProcessVolume;
class Transform;
}  // namespace engine

namespace halvorn {

class SpeedBlur;

/// The whole picture answers to what happens: it takes a tint for a while, and streaks when the
/// player is fast.
class ScreenFeedback : public SingletonBehaviour<ScreenFeedback> {
 public:
  Ref<PostProcessVolume> feedbackVolume;  ///< its own copy of the profile is changed
  Ref<Transform> followTarget;            ///< the one whose speed counts; none for the player
  Ref<ParticleSystem> emissionParticles;  ///< fly past meanwhile; may be none
  float rampDuration = 0.3f;              ///< seconds; 0 for at once
  // Multiply the picture.
  Color tintA{1, 2, 1.8f};
  Color tintB{8, 2.5f, 1};
  float maxSpeedIntensity = 0.4f;  ///< 0 to 1, at full speed

  /// The volume has its profile: whoever changes it too fetches his effects now.
  static inline GameEvent Ready;

  void PlayCoolPulse();  ///< to the cool tint
  void PlayHotPulse();   ///< to the hot one
  void EndPulse();       ///< back to none
  /// Tints the picture until `by` ends it. Of several tints the latest is seen.
  void HoldTint(const Object& by, bool hot);
  void EndTint(const Object& by);

  void StartSpeedFeedback();
  void StopSpeedFeedback();
  bool speedFeedbackActive = false;

  // Further names for the same; the game uses those above.
  void PlayColourPulse() { PlayCoolPulse(); }
  void PlayColourPulseB() { PlayHotPulse(); }
  void PlayColourFade() { EndPulse(); }

 protected:
  void Awake() override;
  void Update() override;

 private:
  struct HeldTint {
    Ref<const Object> by;
    bool hot;
  };
  void ForgetTint(const Object& by);
  Routine RampTint(Color target, bool overrideAtStart);
  void SwitchSpeedFeedback(bool on);
  Routine RampSpeed(float target);

  Ref<ColorGrading> colorGradingSettings_;
  Ref<SpeedBlur> speedEffect_;
  Vector3 lastPosition_;
  std::vector<HeldTint> tints_;           ///< the latest last
  int latestTint_ = 0, latestSpeed_ = 0;  ///< of the ramps, which only the next one ends

  TYPE(ScreenFeedback, SingletonBehaviour<ScreenFeedback>)
};

}  // namespace halvorn
