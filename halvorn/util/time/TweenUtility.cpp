/*
 * Changes properties over time with coroutines that share one loop: Tween reads a start value,
 * waits out a delay, then writes a blend each frame until its clock runs out. The routines supply
 * how to read and write their property, the target and a Timing. Fades started through FadeBlur
 * and FadeBrightness also pass through a table for their kind, which stops the volume's earlier
 * fade first. Their routines, when started directly, skip that table, so two of them on one volume
 * would write against each other.
 */
#include "halvorn/util/time/TweenUtility.h"

#include <unordered_map>

#include "engine/audio/AudioMixer.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"

namespace halvorn {

// The enumerators' values index the table in GetEasingFunction, so a new curve needs the same
// place in both.
ENUM(Easing::Type, InOutQuad, OutQuad, InQuad, InOutCubic, Linear)

void TweenClock::Advance() { elapsed_ += unscaled_ ? Time::unscaledDeltaTime : Time::deltaTime; }

namespace {

// Floats pick this overload over the template below, since they have no static Lerp of their own.
float Lerp(float a, float b, float t) { return Mathf::Lerp(a, b, t); }
template <class T>
T Lerp(T a, T b, float t) {
  return T::Lerp(a, b, t);
}

struct Timing {
  float duration;
  bool unscaled;
  int easingType = Easing::InOutQuad;
  float delay = 0;  ///< from the moment when the start value is read
};

Routine Wait(float seconds, bool unscaled) {
  // Zero or less means no wait at all, so an undelayed tween goes straight on to its first write.
  if (seconds <= 0) co_return;
  if (unscaled)
    co_await RealSeconds(seconds);
  else
    co_await Seconds(seconds);
}

/// The common shape of all tweens of one property.
template <class T, class Read, class Write>
Routine Tween(Read read, Write write, T target, Timing timing) {
  // Read before the delay: if something else changes the property during the wait, the loop's
  // first write puts this older value back.
  const T start = read();
  co_await Wait(timing.delay, timing.unscaled);
  TweenClock clock(timing.duration, timing.unscaled, timing.easingType);
  // With a duration of 0.5 and frames of 0.2 seconds it writes at 0, 0.2 and 0.4, then stops at
  // 0.6. A duration of 0 skips the loop, so the easing never divides by it.
  for (; clock.IsRunning(); clock.Advance()) {
    write(Lerp(start, target, clock.Progress()));
    co_await NextFrame();
  }
  // The loop's last write falls short of the end, in that example at 0.4 of 0.5, so the exact
  // target is set here.
  write(target);
}

/// The settings of an effect; none, with an error, when the volume's profile has none.
template <class Effect>
Ref<Effect> FindEffect(PostProcessVolume& volume) {
  const auto profile = volume.profile();
  const auto effect = profile->GetSetting<Effect>();
  if (!effect)
    Log::Error(Text("Can't fade an effect: there is no ", Effect::Info().name, " in the profile \"",
                    profile->Name(), "\" of \"", volume.Name(), "\""),
               profile.Get());
  return effect;
}

/// The last fade of one kind on each volume.
struct Fades {
  std::unordered_map<Ref<PostProcessVolume>, RoutineHandle> running;

  RoutineHandle Replace(Ref<PostProcessVolume> volume, Routine fade) {
    // Drops the entries of volumes that are gone, which would otherwise pile up in the table.
    std::erase_if(running, [](const auto& it) { return !it.first; });
    // For a volume without an entry this creates an empty handle, and StopCoroutine is called with
    // that too.
    RoutineHandle& routine = running[volume];
    volume->StopCoroutine(routine);
    return routine = volume->StartCoroutine(std::move(fade));
  }
};
// Two tables, so that a blur and a brightness fade can run side by side on one volume.
Static<Fades> postEffectAFades, postEffectBFades;

}  // namespace

RoutineHandle TweenUtility::FadeCanvasGroupDelayed(Ref<Behaviour> host, Ref<CanvasGroup> group,
                                                   float duration, float delay, float alpha) {
  return host->StartCoroutine(FadeCanvasGroupRoutine(group, duration, alpha, delay));
}

Routine TweenUtility::FadeCanvasGroupRoutine(Ref<CanvasGroup> group, float duration, float alpha,
                                             float delay) {
  // The lambdas capture copies because this function is no coroutine itself: its parameters are
  // gone once it returns, while the tween still needs them.
  return Tween([=] { return group->Alpha(); }, [=](float now) { group->SetAlpha(now); }, alpha,
               {.duration = duration, .unscaled = true, .delay = delay});
}

RoutineHandle TweenUtility::FadeBlur(Ref<PostProcessVolume> volume, float duration,
                                     float focalLength) {
  return postEffectAFades->Replace(volume, FadePostEffectARoutine(volume, duration, focalLength));
}

RoutineHandle TweenUtility::FadeBrightness(Ref<PostProcessVolume> volume, float duration,
                                           float gain) {
  return postEffectBFades->Replace(volume, FadePostEffectBRoutine(volume, duration, gain));
}

Routine TweenUtility::FadePostEffectARoutine(Ref<PostProcessVolume> volume, float duration,
                                             float focalLength) {
  const auto effect = FindEffect<DepthOfField>(*volume);
  if (!effect) co_return;
  co_await Tween([=] { return effect->focalLength.value; },
                 [=](float now) { effect->focalLength.value = now; }, focalLength,
                 {.duration = duration, .unscaled = true});
}

Routine TweenUtility::FadePostEffectBRoutine(Ref<PostProcessVolume> volume, float duration,
                                             float gain) {
  const auto effect = FindEffect<ColorGrading>(*volume);
  if (!effect) co_return;
  co_await Tween([=] { return effect->gain.value.w; },
                 [=](float now) { effect->gain.value.w = now; }, gain,
                 {.duration = duration, .unscaled = true});
}

Routine TweenUtility::FadeMixerParameterRoutine(Ref<AudioMixer> mixer, std::string parameter,
                                                float target, float duration) {
  return Tween(
      [=] {
        float decibels = 0;
        mixer->GetFloat(parameter, decibels);
        return decibels;
      },
      [=](float now) { mixer->SetFloat(parameter, now); }, target,
      {.duration = duration, .unscaled = false});
}

Routine TweenUtility::FadeAudioSourceRoutine(Ref<AudioSource> source, float volume,
                                             float duration) {
  return Tween([=] { return source->volume; }, [=](float now) { source->volume = now; }, volume,
               {.duration = duration, .unscaled = false});
}

Routine TweenUtility::RotateRoutine(Ref<GameObject> object, Vector3 eulerAngles, bool local,
                                    float duration, int easingType) {
  return Tween(
      [=] {
        return local ? object->transform->LocalEulerAngles() : object->transform->EulerAngles();
      },
      [=](Vector3 now) {
        local ? object->transform->SetLocalEulerAngles(now)
              : object->transform->SetEulerAngles(now);
      },
      eulerAngles, {duration, false, easingType});
}

Routine TweenUtility::RotateLerpRoutine(Ref<GameObject> object, Quaternion rotation, bool local,
                                        bool unscaled, float duration, int easingType) {
  // Blends the quaternion as a whole, not three angles one by one as RotateRoutine does.
  return Tween(
      [=] { return local ? object->transform->LocalRotation() : object->transform->Rotation(); },
      [=](Quaternion now) {
        local ? object->transform->SetLocalRotation(now) : object->transform->SetRotation(now);
      },
      rotation, {duration, unscaled, easingType});
}

Routine TweenUtility::ScaleRoutine(Ref<GameObject> object, Vector3 scale, float duration,
                                   int easingType) {
  return Tween([=] { return object->transform->LocalScale(); },
               [=](Vector3 now) { object->transform->SetLocalScale(now); }, scale,
               {duration, false, easingType});
}

Routine TweenUtility::MoveDelayedRoutine(Ref<GameObject> object, Vector3 position, bool local,
                                         bool unscaled, float duration, float delayBefore,
                                         float delayAfter, Delegate<void()> completed,
                                         int easingType) {
  // With 1 second before, 2 of moving and 0.5 after, completed is called after about 3.5 seconds.
  co_await Tween(
      [=] { return local ? object->transform->LocalPosition() : object->transform->Position(); },
      [=](Vector3 now) {
        local ? object->transform->SetLocalPosition(now) : object->transform->SetPosition(now);
      },
      position, {duration, unscaled, easingType, delayBefore});
  co_await Wait(delayAfter, unscaled);
  // Asked only now, as the receiver may have died during the move or the waits.
  if (completed.IsAlive()) completed();
}

}  // namespace halvorn
