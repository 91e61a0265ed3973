/*
 * Places sounds in the world and hands them to the Mixer, which runs them. Play and PlayOneShot
 * begin a voice and enter the source in a shared list; RefreshAll goes through that list and sends
 * the Mixer new volumes, pitch and dullness. Pausing and changed fields thus reach running voices
 * at the next refresh. A source leaves the list once its voices have ended. Refresh reads
 * Ears::Now, so ears that advance after it are heard a frame late.
 */
#include "engine/audio/AudioSource.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/Bus.h"
#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace engine {

ENUM(AudioRolloffMode, Logarithmic, Linear)
DESCRIBE(AudioSource,
         FIELDS(clip, volume, pitch, loop, mute, playOnAwake, spatialBlend, minDistance,
                maxDistance, rolloffMode, dopplerLevel, bus),
         CALLS(Play, Pause, UnPause, Stop))

static Static<std::vector<Ref<AudioSource>>> sounding;
static Static<RandomStream> takes;

/// How the speeds of source and ears along the line between them bend the pitch.
static float Doppler(Vector3 way, Vector3 velocity, float level) {
  constexpr float kSpeedOfSound = 343;
  const Vector3 along = way.Normalized();
  // `way` leads from source to ears: a positive speed of the source closes the gap, one of the
  // ears widens it.
  const float towardsEars = Vector3::Dot(velocity, along) * level;
  const float away = Vector3::Dot(Ears::Now().velocity, along) * level;
  if (std::fabs(towardsEars) > 150 || std::fabs(away) > 150) return 1;  // put there, not flown
  // A source that comes at 34.3 m/s towards ears at rest gives 343 / 308.7 = 1.11. The limit above
  // also keeps the divisor at 193 or more.
  return (kSpeedOfSound - away) / (kSpeedOfSound - towardsEars);
}

/// At the ears, before buses turn it down: whoever speaks moves his mouth for deaf players, too.
static float Loudness(const AudioSource& source) {
  const float distance = Vector3::Distance(source.transform->Position(), Ears::Now().position);
  const float near = Mathf::Max(source.minDistance, 0.01f);
  // Never below `near`, or the clamp's bounds would be the wrong way round. With 1 and 500 m,
  // Logarithmic gives 0.5 at 2 m and stays at 0.002 from 500 m on.
  const float far = Mathf::Max(near, source.maxDistance);
  const float reaches = source.rolloffMode == AudioRolloffMode::Linear
                            ? 1 - Mathf::InverseLerp(near, far, distance)
                            : near / Mathf::Clamp(distance, near, far);
  return source.mute ? 0 : source.volume * Mathf::Lerp(1, reaches, source.spatialBlend);
}

/// Of one voice among all that is heard from there.
static Hearing Share(Hearing hearing, float volume, bool loop) {
  hearing.left *= volume;
  hearing.right *= volume;
  hearing.loop = loop;
  return hearing;
}

AudioSource::Voice AudioSource::Begin(AudioClip& clip, float volume, bool loop, float at) {
  const Ref<AudioSource> self = this;
  // Entered once, or Refresh would run twice a frame and its timers twice as fast.
  if (std::find(sounding->begin(), sounding->end(), self) == sounding->end()) {
    sounding->push_back(self);
    isNew_ = true;
  }
  Listen();
  const Sound sound =
      Mixer::Start(clip.Take(takes->Range(0, clip.Takes())), Share(hearing_, volume, loop), at);
  return {sound, volume, loop ? nullptr : &clip};
}

void AudioSource::Play() {
  Mixer::Stop(main_.sound);
  paused_ = false;
  if (!clip || !isActiveAndEnabled()) return;
  // The start is used up here, so the next Play begins at 0 again.
  main_ = Begin(*clip, 1, loop, std::exchange(startAt_, 0));
}

void AudioSource::PlayOneShot(Ref<AudioClip> clip, float volumeScale) {
  // While the source is paused, Listen gives it pitch 0, and it waits for UnPause.
  if (clip && isActiveAndEnabled()) oneShots_.push_back(Begin(*clip, volumeScale, false, 0));
}

void AudioSource::Pause() { paused_ = true; }
void AudioSource::UnPause() { paused_ = false; }

void AudioSource::Stop() {
  Mixer::Stop(main_.sound);
  for (const Voice& shot : oneShots_) Mixer::Stop(shot.sound);
  oneShots_.clear();
  paused_ = false;
}

bool AudioSource::isPlaying() const {
  return !paused_ && (Mixer::IsPlaying(main_.sound) ||
                      std::any_of(oneShots_.begin(), oneShots_.end(),
                                  [](const Voice& shot) { return Mixer::IsPlaying(shot.sound); }));
}

float AudioSource::PlaybackTime() const {
  return Mixer::IsPlaying(main_.sound) ? Mixer::Position(main_.sound) : startAt_;
}

void AudioSource::SetPlaybackTime(float seconds) {
  startAt_ = seconds;
  if (!Mixer::IsPlaying(main_.sound)) return;
  // Play clears the pause, so it is put back afterwards.
  const bool paused = paused_;
  Play();
  if (paused) Pause();
}

void AudioSource::GetOutputData(std::vector<float>& samples, int channel) const {
  // Look leaves values from before the clip's start untouched, and all of them when nothing plays.
  std::fill(samples.begin(), samples.end(), 0.f);
  Mixer::Look(main_.sound, channel, samples);
  const float loudness = Loudness(*this);
  for (float& value : samples) value *= loudness;
}

void AudioSource::OnEnable() {
  if (playOnAwake) Play();
}

void AudioSource::OnDisable() { Stop(); }

void AudioSource::Listen() {
  Ears::Now().Place(transform->Position(), Loudness(*this) * Bus::Volume(bus, loop), spatialBlend,
                    Mathf::Max(minDistance, 0.01f), hidden_, hearing_);
  hearing_.pitch = paused_ ? 0 : Mathf::Max(0.f, pitch) * doppler_;
}

void AudioSource::Hear(Voice& voice, bool loop) {
  // The exchange lets it join only once, here and not in Begin, so that the volume at the louder
  // ear is that of its final place.
  if (const auto clip = std::exchange(voice.crowd, nullptr))
    voice.volume *= clip->JoinCrowd(voice.volume * std::max(hearing_.left, hearing_.right));
  Mixer::Set(voice.sound, Share(hearing_, voice.volume, loop));
}

bool AudioSource::Refresh() {
  const Vector3 position = transform->Position();
  const bool isNew = std::exchange(isNew_, false);
  // What is left of the last sound must go: a source moved since then would seem to have flown
  // here, and an old wall would still be fading.
  if (isNew) {
    lastPosition_ = position;
    doppler_ = 1;
    nextLook_ = 0;
  }
  if (const float seconds = Time::unscaledDeltaTime; seconds > 0) {
    // Softly: what moves in fixed steps stands still in one frame and leaps in the next.
    constexpr float kLag = 0.1f;  // seconds
    const float wanted = Doppler(Ears::Now().position - position,
                                 (position - lastPosition_) / seconds, dopplerLevel * spatialBlend);
    doppler_ = Mathf::Lerp(doppler_, wanted, 1 - std::exp(-seconds / kLag));
  }
  lastPosition_ = position;

  // Walls are looked for every 0.2 s; the fade below takes as long from 0 to 1, so one that comes
  // between is heard softly.
  if (spatialBlend > 0 && (nextLook_ -= Time::unscaledDeltaTime) <= 0) {
    nextLook_ = 0.2f;
    isHidden_ = Ears::IsHidden(position, transform);
    if (isNew) hidden_ = isHidden_;
  }
  hidden_ = Mathf::MoveTowards(hidden_, isHidden_, Time::unscaledDeltaTime * 5);
  Listen();
  Hear(main_, loop);
  for (Voice& shot : oneShots_) Hear(shot, false);
  std::erase_if(oneShots_, [](const Voice& shot) { return !Mixer::IsPlaying(shot.sound); });
  return Mixer::IsPlaying(main_.sound) || !oneShots_.empty();
}

void AudioSource::RefreshAll() {
  // Nothing in Refresh may begin a sound, as the list would grow while erase_if walks it.
  std::erase_if(*sounding, [](Ref<AudioSource> source) { return !source || !source->Refresh(); });
}

bool AudioSource::Warns(const Transform& object) {
  // One-shots don't count, nor does a paused source.
  return std::ranges::any_of(*sounding, [&](const Ref<AudioSource>& source) {
    return source && !source->paused_ && Mixer::Warns(source->main_.sound) &&
           source->transform->IsChildOf(object);
  });
}

}  // namespace engine
