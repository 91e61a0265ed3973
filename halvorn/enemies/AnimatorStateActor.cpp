/*
 * Runs a cycle of opening and closing while idle, with steam and sounds that follow it. Activate
 * breaks the cycle off and closes the machine, and Deactivate lets it go on from the start of a
 * rest. SetHeld does the same and also blocks the cycle for as long as it holds.
 */
#include "halvorn/enemies/AnimatorStateActor.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/turrets/AnimatorProp.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(AnimatorStateActor,
         FIELDS(animator, useAnimatorBool, emitPhaseTime, restPhaseTime, emitDelay, startSound,
                stopSound),
         CALLS(Activate, Deactivate, SetHeld))

void AnimatorStateActor::Awake() {
  if (!animator) animator = GetComponentInChildren<Animator>();
  steam_ = ParticleEmissionControl::ForAllOf(*gameObject);
  for (ParticleEmissionControl& each : steam_) each.Silence();
}

void AnimatorStateActor::Activate() {
  // A second call in a row changes nothing, so the stop sound isn't posted again.
  if (!std::exchange(idle_, false)) return;
  timer_ = 0;
  if (std::exchange(emitting_, false) && animator) AnimatorProp::Show(*animator, false);
  StopEmitting();
  if (useAnimatorBool && animator) animator->SetBool(kActive, true);
}

void AnimatorStateActor::Deactivate() {
  if (std::exchange(idle_, true)) return;
  if (useAnimatorBool && animator) animator->SetBool(kActive, false);
}

void AnimatorStateActor::SetHeld(bool held) {
  held_ = held;
  held ? Activate() : Deactivate();
}

void AnimatorStateActor::Update() {
  // held_ is asked as well, since Deactivate can make it idle while it is still held.
  if (!idle_ || held_ || Time::timeScale == 0) return;
  timer_ += Time::deltaTime;
  // With 3 open, 5 closed and a delay of 1, it stays open for 4 seconds, with steam in the last 3,
  // and closed for 6.
  const float end = (emitting_ ? emitPhaseTime : restPhaseTime) + emitDelay;
  if (timer_ <= end) return;
  timer_ -= end;
  emitting_ = !emitting_;
  if (animator) AnimatorProp::Show(*animator, emitting_);
  if (emitting_)
    StartCoroutine(StartEmitting());
  else
    StopEmitting();
}

Routine AnimatorStateActor::StartEmitting() {
  co_await Seconds(emitDelay);
  SoundEventManager::PostEvent(startSound, gameObject);
  for (ParticleEmissionControl& each : steam_) each.Resume();
}

void AnimatorStateActor::StopEmitting() {
  // Also ends a StartEmitting that is still waiting out its delay, which would otherwise let off
  // steam after the stop.
  StopAllCoroutines();
  SoundEventManager::PostEvent(stopSound, gameObject);
  for (ParticleEmissionControl& each : steam_) each.Silence();
}

}  // namespace halvorn
