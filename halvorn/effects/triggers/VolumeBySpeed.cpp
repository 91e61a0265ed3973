/*
 * Measures how far the object moves in each frame, smooths that into a speed and sets the volume
 * of the loop by it, while the pitch follows the pace of sound.
 */
#include "halvorn/effects/triggers/VolumeBySpeed.h"

#include <cmath>
#include <utility>

#include "engine/audio/AudioSource.h"
#include "engine/base/Mathf.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(VolumeBySpeed, FIELDS(fullSpeed), NEEDS(AudioSource))

void VolumeBySpeed::Start() {
  source_ = GetComponent<AudioSource>();
  if (!source_) return;
  fullVolume_ = std::exchange(source_->volume, 0);
  pitch_ = source_->pitch;
  lastPosition_ = transform->Position();
}

void VolumeBySpeed::Update() {
  if (!source_) return;
  constexpr float kLag = 0.15f;  // seconds; bodies move in steps, not in frames
  const Vector3 position = transform->Position();
  const float way = Vector3::Distance(position, std::exchange(lastPosition_, position));
  const float now = Time::deltaTime > 0 ? way / Time::deltaTime : 0;  // silent in a pause
  // A frame of 0.15 seconds closes about 63% of the gap, and shorter ones add up to the same.
  // Unscaled time lets the sound die away in a pause too.
  speed_ = Mathf::Lerp(speed_, now, 1 - std::exp(-Time::unscaledDeltaTime / kLag));
  // At a speed of 2 with fullSpeed 4 it plays at half its volume.
  source_->volume = fullVolume_ * Mathf::Clamp01(speed_ / fullSpeed);
  if (Time::timeScale > 0) source_->pitch = pitch_ * TimeScaleUtility::SoundPace();
}

}  // namespace halvorn
