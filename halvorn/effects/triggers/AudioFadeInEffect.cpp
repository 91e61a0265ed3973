/*
 * Makes a particle object on enabling, then raises the volume of the AudioSource from 0 along an
 * eased curve, while the area's radius follows the object's scale.
 */
#include "halvorn/effects/triggers/AudioFadeInEffect.h"

#include "engine/audio/AudioSource.h"
#include "engine/base/Mathf.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(AudioFadeInEffect, FIELDS(delay, fadeDuration, particlePrefab, area), NEEDS(AudioSource))

void AudioFadeInEffect::OnEnable() {
  Instantiate(particlePrefab, transform->Position(), Quaternion::Identity);
  elapsed_ = 0;
  source_ = GetComponent<AudioSource>();
  if (!source_) return;
  // Taken once, since after a later enabling the volume may be one that the fade itself has set.
  if (targetVolume_ < 0) targetVolume_ = source_->volume;
  source_->volume = 0;
}

void AudioFadeInEffect::Update() {
  if (area) area->SetRadius(transform->LocalScale().x / 2);
  elapsed_ += Time::deltaTime;
  if (!source_ || elapsed_ < delay) return;
  // With a delay of 1 and a fade of 2, 2 seconds give 0.5; a fade of 0 goes straight to 1.
  const float part = fadeDuration > 0 ? Mathf::Clamp01((elapsed_ - delay) / fadeDuration) : 1;
  source_->volume = targetVolume_ * TweenUtility::Ease01(part, Easing::InOutCubic);
}

}  // namespace halvorn
