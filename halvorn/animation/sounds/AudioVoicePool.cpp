/*
 * Plays many short sounds through a limited set of sources that are used again and again. The pool
 * keeps its list in order of Score, highest first, and takes from the end. Starting a sound sorts
 * the list, and a voice that ends moves itself to the end, so nothing has to be sorted in between.
 * When no voice rests, the last one is cut off for the new sound.
 */
#include "halvorn/animation/sounds/AudioVoicePool.h"

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/maths/ComponentMath.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(PooledVoice)
DESCRIBE(AudioVoicePool, FIELDS(voiceCount, template_, listener, distanceWeight, progressWeight))
DESCRIBE(PooledSoundTrigger, FIELDS(pool, clip, startTime, stopTime, volume), CALLS(Play),
         MUST_HAVE(clip))

// ---- A voice -----------------------------------------------------------------------------------

void PooledVoice::Play(Ref<AudioClip> clip, float newImportance, float from, float to) {
  source->Stop();
  // A voice taken over while it follows something would otherwise be dragged along by its old
  // target.
  followTarget = {};
  // A source on an inactive object doesn't play, so this has to precede the start.
  gameObject->SetActive(true);
  source->clip = clip;
  source->SetPlaybackTime(from);
  const Ref<AudioSource> like = pool->template_;
  source->spatialBlend = like ? like->spatialBlend : 1;
  // Set anew for each sound: PooledSoundTrigger changes it after the start, and the next sound
  // would inherit that.
  source->volume = like ? like->volume : 1;
  source->pitch = Time::timeScale > 0 ? TimeScaleUtility::SoundPace() : 1;
  if (like) {
    source->minDistance = like->minDistance;
    source->maxDistance = like->maxDistance;
    source->rolloffMode = like->rolloffMode;
  }
  source->Play();
  importance = newImportance;
  startTime = from;
  stopTime = to;
  isActive = true;
}

float PooledVoice::Score() const {
  if (!isActive) return -Mathf::kInfinity;
  // At weights of 1, importance 1, a distance of 10 metres and a sound half over give 1 - 10 - 0.5
  // = -9.5.
  float score = importance;
  if (pool->distanceWeight != 0)
    score -=
        Vector3::Distance(transform->Position(), pool->listenerPosition) * pool->distanceWeight;
  // Without a clip there is no length to ask for. An end equal to the start leaves no stretch to
  // measure progress over and is skipped below.
  const float end = stopTime > 0 || !source->clip ? stopTime : source->clip->Length();
  if (pool->progressWeight != 0 && end != startTime)
    score -=
        ComponentMath::InverseLerp(source->PlaybackTime(), startTime, end) * pool->progressWeight;
  return score;
}

void PooledVoice::Update() {
  // Stopping here lets the next line put the voice to rest in the same frame. Rest clears
  // followTarget, so the last line then does nothing.
  if (source->isPlaying() && stopTime > 0 && source->PlaybackTime() >= stopTime) source->Stop();
  if (isActive && !source->isPlaying()) Rest();
  if (followTarget) transform->SetPosition(followTarget->TransformPoint(followOffset));
}

/// The next sound takes it first.
void PooledVoice::Rest() {
  std::vector<Ref<PooledVoice>>& all = pool->voices;
  // When A ends, the order A, B, C becomes B, C, A; the others keep their ranks.
  if (const auto place = std::ranges::find(all, this); place != all.end())
    std::rotate(place, place + 1, all.end());
  importance = 0;
  isActive = false;
  followTarget = {};
  gameObject->SetActive(false);
}

// ---- Their pool --------------------------------------------------------------------------------

void AudioVoicePool::Awake() {
  if (!*defaultPool) *defaultPool = this;
  constexpr int kMost = 1000;  // nobody could tell more apart
  // A count of 0 or less makes no voices, and PlayAt then gives none.
  for (int i = 0; i < std::min(voiceCount, kMost); ++i) {
    const Ref<GameObject> object = GameObject::Create(Text("Voice ", i), transform);
    const Ref<PooledVoice> voice = object->AddComponent<PooledVoice>();
    voice->pool = this;
    voice->source = object->AddComponent<AudioSource>();
    voice->source->playOnAwake = false;
    object->SetActive(false);
    voices.push_back(voice);
  }
}

void AudioVoicePool::Update() {
  listenerPosition = listener ? listener->Position() : Ears::Now().position;
}

int AudioVoicePool::CompareVoices(const PooledVoice& a, const PooledVoice& b) {
  const float scoreA = a.Score(), scoreB = b.Score();
  return scoreA > scoreB ? -1 : scoreB > scoreA ? 1 : 0;
}

void AudioVoicePool::SortVoices() {
  // Resting voices tie at minus infinity; a stable sort leaves them as they stood.
  std::ranges::stable_sort(voices, [](const Ref<PooledVoice>& a, const Ref<PooledVoice>& b) {
    return CompareVoices(*a, *b) < 0;
  });
}

// Leaves the voice in the list, so a second call before a sound starts gives the same one.
Ref<PooledVoice> AudioVoicePool::Take() {
  std::erase(voices, nullptr);
  return voices.empty() ? nullptr : voices.back();
}

Ref<PooledVoice> AudioVoicePool::PlayAt(Vector3 position, Ref<AudioClip> clip, float importance,
                                        float startTime, float stopTime) {
  const Ref<PooledVoice> voice = Take();
  if (!voice) return {};
  // Has to come before SortVoices, as Score measures the distance from here.
  voice->transform->SetPosition(position);
  voice->Play(clip, importance, startTime, stopTime);
  SortVoices();
  // The voice is lent: a later sound can take it over while the caller still holds it.
  return voice;
}

Ref<PooledVoice> AudioVoicePool::PlayAttached(Ref<Transform> target, Vector3 offset,
                                              Ref<AudioClip> clip, float importance,
                                              float startTime, float stopTime) {
  // This is the voice that PlayAt takes below, asked for early to have a place when there is no
  // target.
  const Ref<PooledVoice> last = Take();
  if (!last) return {};
  const Vector3 position = target ? target->TransformPoint(offset) : last->transform->Position();
  const Ref<PooledVoice> voice = PlayAt(position, clip, importance, startTime, stopTime);
  // Must follow PlayAt, because Play clears the target.
  voice->followTarget = target;
  voice->followOffset = offset;
  return voice;
}

void PooledSoundTrigger::Play() {
  const Ref<AudioVoicePool> through = pool ? pool : *AudioVoicePool::defaultPool;
  if (!through) return;
  const Ref<PooledVoice> voice =
      through->PlayAt(transform->Position(), clip, 1, startTime, stopTime);
  if (voice) voice->source->volume = volume;
}

}  // namespace halvorn
