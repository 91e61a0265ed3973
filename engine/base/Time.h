#pragma once

namespace engine {

/// The clocks, in seconds. They stand still within a frame; inside a fixed step `time` and
/// `deltaTime` are those of the fixed clock.
struct Time {
  static inline float time = 0;
  /// The same for what swings by it: after hours of play a float goes on in leaps of milliseconds.
  static inline double exactTime = 0;
  static inline float deltaTime = 0;
  static inline float unscaledTime = 0;
  static inline float unscaledDeltaTime = 0;
  static inline float smoothDeltaTime = 0;
  static inline float fixedDeltaTime = 0.02f;  ///< length of a fixed step; may be written
  static inline float stepProgress = 0;        ///< from the last fixed step to the next, 0 to 1
  static inline float timeScale = 1;           ///< 0 stops the game's time; may be written
  static inline int frameCount = 0;
  static inline bool inFixedStep = false;

  /// By the clock on the wall, also within a frame. What has to repeat goes by unscaledTime.
  static float realtimeSinceStartup() { return static_cast<float>(realtimeSinceStartupAsDouble()); }
  static double realtimeSinceStartupAsDouble();
};

}  // namespace engine
