#pragma once

#include <string>

#include "engine/base/Delegate.h"
#include "engine/base/Mathf.h"
#include "engine/base/Quaternion.h"
#include "engine/scene/Routine.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioMixer;
class AudioSource;
class Behaviour;
class CanvasGroup;
class GameObject;
class PostProcessVolume;
class Transform;
}  // namespace engine

namespace halvorn {

class PlayerCharacter;

/// The curves that are chosen by number; any other number is InOutCubic, too.
struct Easing {
  enum Type : int { InOutQuad, OutQuad, InQuad, InOutCubic, Linear };
};

/// Curves that shape a value over time, and routines that move something from where it is now to a
/// target:
///
///   StartCoroutine(TweenUtility::ScaleRoutine(lid, Vector3::One, 0.5f, Easing::OutQuad));
///
/// A tween takes its start value when it is started, and ends exactly on its target. With a
/// duration of 0 it is there at once. When its target dies it ends with an error.
struct TweenUtility {
  /// From the elapsed time t, the start b, the change c and the duration d.
  using EasingFunction = float (*)(float t, float b, float c, float d);

  static constexpr float Linear(float t, float b, float c, float d) { return c * t / d + b; }
  static constexpr float EaseInQuad(float t, float b, float c, float d) {
    const float u = t / d;
    return c * u * u + b;
  }
  static constexpr float EaseOutQuad(float t, float b, float c, float d) {
    const float u = t / d;
    return -c * u * (u - 2) + b;
  }
  static constexpr float EaseInOutQuad(float t, float b, float c, float d) {
    const float u = t / (d * 0.5f), v = u - 1;
    return u < 1 ? c * 0.5f * u * u + b : -c * 0.5f * (v * (v - 2) - 1) + b;
  }
  static constexpr float EaseInCubic(float t, float b, float c, float d) {
    const float u = t / d;
    return c * u * u * u + b;
  }
  static constexpr float EaseOutCubic(float t, float b, float c, float d) {
    const float v = t / d - 1;
    return c * (v * v * v + 1) + b;
  }
  static constexpr float EaseInOutCubic(float t, float b, float c, float d) {
    const float u = t / (d * 0.5f), v = u - 2;
    return u < 1 ? c * 0.5f * u * u * u + b : c * 0.5f * (v * v * v + 2) + b;
  }
  // These swing back before the start or beyond the end.
  static constexpr float EaseInBack(float t, float b, float c, float d) {
    const float u = t / d;
    return c * u * u * (2.70158f * u - 1.70158f) + b;
  }
  static constexpr float EaseOutBack(float t, float b, float c, float d) {
    const float v = t / d - 1;
    return c * (v * v * (2.70158f * v + 1.70158f) + 1) + b;
  }
  static constexpr float EaseInOutBack(float t, float b, float c, float d) {
    const float u = t / d, v = u - 1;
    return u < 0.5f ? 2 * c * u * u * (7 * u - 2.5f) + b : c * (2 * v * v * (7 * v + 2.5f) + 1) + b;
  }

  static constexpr EasingFunction GetEasingFunction(int type) {
    constexpr EasingFunction kCurves[] = {EaseInOutQuad, EaseOutQuad, EaseInQuad, EaseInOutCubic,
                                          Linear};
    return kCurves[type < 0 || type > Easing::Linear ? +Easing::InOutCubic : type];
  }
  static constexpr float Ease(float t, float b, float c, float d, int type) {
    return GetEasingFunction(type)(t, b, c, d);
  }
  /// From 0 to 1 over 0 to 1; goes on beyond.
  static constexpr float Ease01(float x, int type) { return Ease(x, 0, 1, 1, type); }

  // Fades in real time, so that they go on in a paused game.
  static RoutineHandle FadeCanvasGroup(Ref<Behaviour> host, Ref<CanvasGroup> group, float duration,
                                       float alpha) {
    return FadeCanvasGroupDelayed(host, group, duration, 0, alpha);
  }
  static RoutineHandle FadeCanvasGroupDelayed(Ref<Behaviour> host, Ref<CanvasGroup> group,
                                              float duration, float delay, float alpha);
  static Routine FadeCanvasGroupRoutine(Ref<CanvasGroup> group, float duration, float alpha,
                                        float delay);
  /// Blurs the picture: the focal length of the volume's DepthOfField. Takes the place of the last
  /// such fade of this volume.
  static RoutineHandle FadeBlur(Ref<PostProcessVolume> volume, float duration, float focalLength);
  static Routine FadePostEffectARoutine(Ref<PostProcessVolume> volume, float duration,
                                        float focalLength);
  /// Brightens or darkens it: the fourth part of the gain of its ColorGrading.
  static RoutineHandle FadeBrightness(Ref<PostProcessVolume> volume, float duration, float gain);
  static Routine FadePostEffectBRoutine(Ref<PostProcessVolume> volume, float duration, float gain);

  // Fades in game time.
  static Routine FadeMixerParameterRoutine(Ref<AudioMixer> mixer, std::string parameter,
                                           float target, float duration);
  static Routine FadeAudioSourceRoutine(Ref<AudioSource> source, float volume, float duration);

  // In game time, or in real time if `unscaled`; in the world, or in the parent's space if `local`.

  /// Each angle by itself: from 350 to 10 degrees it turns back through 180.
  static Routine RotateRoutine(Ref<GameObject> object, Vector3 eulerAngles, bool local,
                               float duration, int easingType);
  static Routine RotateLerpRoutine(Ref<GameObject> object, Quaternion rotation, bool local,
                                   bool unscaled, float duration, int easingType);
  static Routine ScaleRoutine(Ref<GameObject> object, Vector3 scale, float duration,
                              int easingType);
  static Routine MoveRoutine(Ref<GameObject> object, Vector3 position, bool local, bool unscaled,
                             float duration, Delegate<void()> completed, int easingType) {
    return MoveDelayedRoutine(object, position, local, unscaled, duration, 0, 0, completed,
                              easingType);
  }
  static Routine MoveDelayedRoutine(Ref<GameObject> object, Vector3 position, bool local,
                                    bool unscaled, float duration, float delayBefore,
                                    float delayAfter, Delegate<void()> completed, int easingType);

  // The player. They are given to its event hub, which moves the body and turns the view.

  /// Follows a target that moves.
  static Routine PositionRoutine(Ref<PlayerCharacter> player, Ref<Transform> target, bool unscaled,
                                 float duration, Delegate<void()> completed, int easingType);
  static Routine PositionToPointRoutine(Ref<PlayerCharacter> player, Vector3 point, bool unscaled,
                                        float duration, Delegate<void()> completed, int easingType);
  static Routine RotateSlerpRoutine(Ref<PlayerCharacter> player, Quaternion rotation, bool unscaled,
                                    float duration, int easingType);

  // Further names for the same; the game uses those above.
  static RoutineHandle FadePostEffectA(Ref<PostProcessVolume> volume, float duration,
                                       float focalLength) {
    return FadeBlur(volume, duration, focalLength);
  }
  static RoutineHandle FadePostEffectB(Ref<PostProcessVolume> volume, float duration, float gain) {
    return FadeBrightness(volume, duration, gain);
  }
};

/// How far a tween has come. Counts the frames that pass while it is asked:
///
///   for (TweenClock clock(duration, unscaled, easingType); clock.IsRunning(); clock.Advance()) {
///     lamp->intensity = Mathf::Lerp(start, target, clock.Progress());
///     co_await NextFrame();
///   }
///   lamp->intensity = target;
class TweenClock {
 public:
  TweenClock(float duration, bool unscaled, int easingType)
      : duration_(duration),
        unscaled_(unscaled),
        easing_(TweenUtility::GetEasingFunction(easingType)) {}

  bool IsRunning() const { return elapsed_ < duration_; }
  float Progress() const { return Mathf::Clamp01(easing_(elapsed_, 0, 1, duration_)); }
  void Advance();  ///< by this frame

 private:
  float elapsed_ = 0, duration_;
  bool unscaled_;
  TweenUtility::EasingFunction easing_;
};

}  // namespace halvorn
