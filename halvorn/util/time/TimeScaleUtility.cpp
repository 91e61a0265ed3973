/*
 * Changes the engine's global time scale and keeps the physics step in proportion to it.
 * StepTowards goes through SetTimeScale, whereas SetPaused writes the scale directly and leaves
 * the step length alone.
 */
#include "halvorn/util/time/TimeScaleUtility.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"

namespace halvorn {

float TimeScaleUtility::ClampScale(float scale) {
  if (!(scale < minTimeScale || scale > maxTimeScale)) return scale;
  Log::Warning(
      Text("The time scale ", scale, " is not within ", minTimeScale, " and ", maxTimeScale));
  return std::clamp(scale, minTimeScale, maxTimeScale);
}

void TimeScaleUtility::SetTimeScale(float scale) {
  // The ordinary step must be read before the first change below; later it would already be a
  // scaled one.
  if (*baseFixedDeltaTime_ == 0) baseFixedDeltaTime_ = Time::fixedDeltaTime;
  Time::timeScale = ClampScale(scale);
  Time::fixedDeltaTime = Time::timeScale * *baseFixedDeltaTime_;
}

void TimeScaleUtility::StepTowards(float target, float speed) {
  if (Time::timeScale == target) return;
  target = ClampScale(target);
  const float part = std::clamp(Time::deltaTime * 60 * speed, 0.f, 1.f);
  SetTimeScale(std::lerp(Time::timeScale, target, part));
  // Covering a part of the remaining way each time would only creep up on the target, so the last
  // hundredth is skipped.
  if (std::abs(Time::timeScale - target) < 0.01f) SetTimeScale(target);
}

void TimeScaleUtility::SetPaused(bool paused) {
  if (*paused_ == paused) return;
  paused_ = paused;
  SoundEngine::SetState("Time", paused ? "Stands" : "Runs");  // what hums on steps back
  // Bypasses SetTimeScale, whose lower limit would turn 0 into 0.1.
  if (paused)
    savedTimeScale_ = std::exchange(Time::timeScale, 0.f);
  else
    Time::timeScale = std::exchange(*savedTimeScale_, 1.f);
}

float TimeScaleUtility::NextShot(float due, float pause) {
  const float late = Time::time - due;
  // Due at 10.00 and asked at 10.01 in a frame of 0.02, the next shot counts from 10.00; after a
  // longer gap it counts from now.
  const bool goesOn = late >= 0 && late < Time::deltaTime;
  return (goesOn ? due : Time::time) + pause;
}

}  // namespace halvorn
