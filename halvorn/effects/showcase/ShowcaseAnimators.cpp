/*
 * Small animations for effects that are used again and again. The reset methods, reached through
 * the alias OnEffectSpawned, put back what the last use left, and Update then eases towards a
 * target by a share of what remains. SpawnMessageRelay sends the spawn message itself, for objects
 * that stand in the scene.
 */
#include "halvorn/effects/showcase/ShowcaseAnimators.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/pools/EffectCommon.h"
#include "halvorn/effects/pools/EffectPool.h"
#include "halvorn/effects/showcase/EffectShowcaseManager.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(SpawnMessageRelay)
DESCRIBE(ReleaseFadeEffect, FIELDS(fadeLight, brightest), ALIAS(OnEffectSpawned, ResetFade))
DESCRIBE(DelayedSlideFollower,
         FIELDS(anchor, follower, slideDelay, slideSpeed, startLocalPosition, targetLocalPosition),
         ALIAS(OnEffectSpawned, ResetSlide), MUST_HAVE(anchor, follower))
DESCRIBE(PulseSpinEffect,
         FIELDS(onDelay, offDelay, targetScale, scaleSpeed, fadeInSpeed, fadeOutSpeed, brightest,
                spinSpeed),
         ALIAS(OnEffectSpawned, ResetPulse))
DESCRIBE(WanderingSpin, FIELDS(rateRange, easing), ALIAS(OnEffectSpawned, ResetWander),
         MUST_HAVE(rateRange))

void SpawnMessageRelay::Start() {
  gameObject->BroadcastMessage(EffectPoolDefinition().spawnMessage);
}

// ---- While a button is held --------------------------------------------------------------------

static int ChosenEffect() {
  const auto list = EffectShowcaseManager::Instance();
  // Without a list this stays -1, so then only letting go ends a ReleaseFadeEffect.
  return list ? list->CurrentEffect() : -1;
}

void ReleaseFadeEffect::Awake() {
  line_ = GetComponent<LineRenderer>();
  // Show scales from these first widths, as scaling the current ones would compound from frame to
  // frame. 0.4 at a share of 0.5 gives 0.2.
  if (line_) lineWidths_ = {line_->startWidth, line_->endWidth};
}

void ReleaseFadeEffect::ResetFade() {
  released_ = false;
  effect_ = ChosenEffect();
  Show(0);
}

void ReleaseFadeEffect::Show(float share) {
  share_ = share;
  if (fadeLight) fadeLight->intensity = brightest * share;
  if (!line_) return;
  line_->startWidth = lineWidths_.x * share;
  line_->endWidth = lineWidths_.y * share;
}

void ReleaseFadeEffect::Update() {
  // Choosing another effect counts as letting go. released_ lets this run once per use, so only
  // one timer is begun to despawn it a second later.
  if (!released_ && (!Fires() || ChosenEffect() != effect_)) {
    released_ = true;
    for (const auto& particles : GetComponentsInChildren<ParticleSystem>()) particles->Stop(false);
    EffectCommon::Begin(1, 1, Bind<&ReleaseFadeEffect::DespawnSelf>(this));
  }
  // At 60 frames a second this covers a sixth of the rest each time: 0, 0.17, 0.31.
  Show(Mathf::Lerp(share_, released_ ? 0 : 1, Time::deltaTime * 10));
}

void ReleaseFadeEffect::DespawnSelf() {
  // If the object was handed out anew within that second and is still held, ResetFade has cleared
  // released_ and the new use stays.
  if (const auto pool = EffectPool::Find(); pool && released_) pool->Despawn(gameObject);
}

// ---- Small movements ---------------------------------------------------------------------------

void DelayedSlideFollower::ResetSlide() {
  sliding_ = false;
  // A wait left from an earlier use would start this slide too soon.
  EffectCommon::Drop(timerId_);
  if (!anchor) return;
  anchor->SetLocalPosition(startLocalPosition);
  if (follower) follower->SetPosition(anchor->Position());
  timerId_ = EffectCommon::Begin(slideDelay, 1, Bind<&DelayedSlideFollower::BeginSlide>(this));
}

void DelayedSlideFollower::OnDisable() { EffectCommon::Drop(timerId_); }

void DelayedSlideFollower::Update() {
  if (!sliding_ || !anchor) return;
  anchor->SetLocalPosition(
      Vector3::Lerp(anchor->LocalPosition(), targetLocalPosition, Time::deltaTime * slideSpeed));
  if (follower) follower->SetPosition(anchor->Position());
}

void PulseSpinEffect::ResetPulse() {
  since_ = pulse_ = 0;
  // Update never brings the scale back after a pulse, so it is done here.
  transform->SetLocalScale(Vector3::One);
  transform->Rotate(Vector3::Forward, Looks::Chance().Range(-360.f, 360.f));
}

void PulseSpinEffect::Update() {
  since_ += Time::deltaTime;
  transform->Rotate(Vector3::Forward, Time::deltaTime * spinSpeed);
  // The delays may stand in either order. The window holds its first moment but not its last, so
  // equal delays never shine.
  const auto [on, off] = std::minmax(onDelay, offDelay);
  const bool isOn = since_ >= on && since_ < off;
  if (isOn)
    transform->SetLocalScale(
        Vector3::Lerp(transform->LocalScale(), targetScale, Time::deltaTime * scaleSpeed));
  pulse_ = Mathf::Lerp(pulse_, isOn ? 1 : 0, Time::deltaTime * (isOn ? fadeInSpeed : fadeOutSpeed));
  if (const auto renderer = GetComponent<Renderer>())
    renderer->material()->SetFloat("emission", pulse_ * brightest);
}

// With untilNext_ at zero the next Update draws a new target before the old one is used.
void WanderingSpin::ResetWander() { rate_ = untilNext_ = 0; }

void WanderingSpin::Update() {
  untilNext_ -= Time::deltaTime;
  if (untilNext_ <= 0) {
    targetRate_ = Looks::Chance().Range(-rateRange, rateRange);
    // Whole seconds from 1 to 4, since the integer range leaves out its upper end.
    untilNext_ = static_cast<float>(Looks::Chance().Range(1, 5));
  }
  rate_ = Mathf::Lerp(rate_, targetRate_, Time::deltaTime * easing);
  transform->Rotate(Vector3::Right, rate_ * Time::deltaTime);
}

}  // namespace halvorn
