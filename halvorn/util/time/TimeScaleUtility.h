#pragma once

#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Slow motion and pause. Keeps the length of a physics step in proportion to the time scale, so
/// that a second on the wall's clock always has the same number of steps.
class TimeScaleUtility {
 public:
  static constexpr float minTimeScale = 0.1f;
  static constexpr float maxTimeScale = 1;

  /// Within the limits; warns when it had to be limited.
  static float ClampScale(float scale);
  static void SetTimeScale(float scale);
  static float CurrentTimeScale() { return Time::timeScale; }

  /// One frame of the way to the target; `speed` is the part covered in a sixtieth of a game
  /// second.
  static void StepTowards(float target, float speed);

  /// Stops the time, and lets it go on at the scale it had.
  static void SetPaused(bool paused);
  static bool IsPaused() { return *paused_; }

  /// What quantities that are counted per physics step are to be multiplied with.
  static float FixedStepScale() { return 1 / (kStep / Time::fixedDeltaTime * Time::timeScale); }
  /// The length of a step in ordinary ones, by the game's clock: less than 1 in slow motion, as
  /// there are more of them on the same way.
  static float StepShare() { return Time::fixedDeltaTime / kStep; }
  /// An ordinary step, in seconds. What pushes once, with a force for one step, gives the force
  /// times this as an impulse: steps are shorter in slow motion.
  static constexpr float kStep = 0.02f;
  /// The pitch of what is heard now: lower in slow motion, but small speakers play nothing deeper.
  static float SoundPace() { return Time::timeScale < 0.5f ? 0.5f : Time::timeScale; }
  /// The length of this frame for the hands, which no slow motion slows; 0 while time stands still.
  static float HandDelta() { return Time::timeScale > 0 ? Time::deltaTime / Time::timeScale : 0; }

  /// When the next of a row of shots is due. Whoever goes on firing loses nothing to the length of
  /// his frames.
  static float NextShot(float due, float pause);

 private:
  static inline Static<bool> paused_;
  static inline Static<float> savedTimeScale_{1};
  static inline Static<float> baseFixedDeltaTime_;  ///< at scale 1; 0 until the first use
};

}  // namespace halvorn
