/*
 * Plays the sounds of effects by number, each on an AudioSource that EffectPool lends. Play picks
 * a clip for shots and impacts and holds back those that come before the interval is over;
 * PlaySustainStart and PlaySustainEnd frame a loop, kept in lasting_ between the two calls. Both
 * ways lead through Sound, which takes a source and starts it. PooledSoundReturn sits beside a
 * source and hands it back, at a time that depends on the source's loop flag.
 */
#include "halvorn/effects/pools/EffectSoundBank.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/pools/EffectCommon.h"
#include "halvorn/effects/pools/EffectPool.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

RECORD(EffectSound, clips, interval, lowestPitch, lowestVolume, minDistance)
RECORD(SustainedSound, start, loop, end)
DESCRIBE(EffectSoundBank, FIELDS(audioSourcePrefab, shots, impacts, sustained),
         MUST_HAVE(audioSourcePrefab))
DESCRIBE(PooledSoundReturn, FIELDS(returnDelay), NEEDS(AudioSource))

constexpr float kFar = 50;  // metres: what lasts is heard from everywhere

void EffectSoundBank::Update() {
  shotTimer_ += Time::deltaTime;
  impactTimer_ += Time::deltaTime;
}

// The timer is shared by all effects of a kind, and starts anew only when a sound got its source:
// one that the pool refuses doesn't delay the next.
void EffectSoundBank::Play(const std::vector<EffectSound>& sounds, int effect, float& timer,
                           Vector3 position) {
  if (effect < 0 || effect >= std::ssize(sounds)) return;
  const EffectSound& sound = sounds[effect];
  if (sound.clips.empty() || timer < sound.interval) return;
  const auto clip = sound.clips[Looks::Chance().Range(0, sound.clips.size())];
  const auto source = Sound(clip, position, {}, 1);
  if (!source) return;
  source->pitch = Looks::Chance().Range(sound.lowestPitch, 1.f);
  source->volume = Looks::Chance().Range(sound.lowestVolume, 1.f);
  source->minDistance = sound.minDistance;
  timer = 0;
}

/// None when so many sound already.
Ref<AudioSource> EffectSoundBank::Sound(Ref<AudioClip> clip, Vector3 position, Ref<Transform> on,
                                        float lowest) const {
  const auto pool = clip ? EffectPool::Find() : nullptr;
  const auto source = pool ? pool->SpawnWithClip(audioSourcePrefab, clip, position, on) : nullptr;
  if (!source) return {};
  source->pitch = Looks::Chance().Range(lowest, 1.f);
  source->volume = Looks::Chance().Range(lowest, 1.f);
  source->minDistance = kFar;
  // The source comes from a pool and may have repeated in an earlier use.
  source->loop = false;
  source->Play();
  return source;
}

void EffectSoundBank::PlaySustainStart(int effect, Vector3 position, Ref<Transform> on) {
  if (effect < 0 || effect >= std::ssize(sustained)) return;
  Sound(sustained[effect].start, position, {}, 0.8f);
  lasting_ = Sound(sustained[effect].loop, position, on, 0.95f);
  if (lasting_) lasting_->loop = true;
}

void EffectSoundBank::PlaySustainEnd(int effect, Vector3 position) {
  if (effect < 0 || effect >= std::ssize(sustained)) return;
  const auto pool = EffectPool::Find();
  // The loop may have gone back by itself when nobody fired any more, so lasting_ alone proves
  // nothing.
  const bool isThis = lasting_ && lasting_->loop && lasting_->clip == sustained[effect].loop;
  if (pool && isThis) pool->Despawn(lasting_->gameObject);  // else another sound has it by now
  lasting_ = {};
  Sound(sustained[effect].end, position, {}, 0.8f);
}

void PooledSoundReturn::Awake() { source_ = GetComponent<AudioSource>(); }

void PooledSoundReturn::OnEnable() {
  timerId_ = EffectCommon::Begin(returnDelay, 1, Bind<&PooledSoundReturn::OnDelayElapsed>(this));
}

// Without this, the timer of an earlier use could end a later one too soon.
void PooledSoundReturn::OnDisable() { EffectCommon::Drop(timerId_); }

// Looks at the flag only now, as PlaySustainStart sets it after the source was enabled. A loop
// stays, and Update ends it.
void PooledSoundReturn::OnDelayElapsed() {
  if (!source_ || !source_->loop) ReturnToPool();
}

void PooledSoundReturn::Update() {
  if (source_ && source_->loop && !Fires()) ReturnToPool();
}

void PooledSoundReturn::ReturnToPool() {
  if (const auto pool = EffectPool::Find()) pool->Despawn(gameObject);
}

}  // namespace halvorn
