/*
 * Makes sounds from recipes of layers instead of reading recordings. OnLoaded checks the recipe
 * and sets up its takes, but a take is synthesized later, by Prepare in the background or by
 * Values on demand. Clips with the same recipe text share their takes through a map. Take hands
 * out the samples, and JoinCrowd lowers a clip that begins too often at once.
 */
#include "engine/audio/AudioClip.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <stdexcept>

#include "engine/audio/Synth.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(Wave, Sine, Triangle, Saw, Square, Noise)
RECORD(SoundLayer, wave, volume, frequency, notes, pan, start, attack, hold, decay, repeat, every,
       scatter, slide, vibrato, tremolo, rate, highpass, lowpass, lowpassTo, ring)
DESCRIBE(AudioClip,
         FIELDS(length_, volume_, loop_, stereo_, takes_, room_, roomTime_, drive_, warning_,
                layers_),
         MUST_HAVE(length_, layers_))

AT_START(Resources::Keep<AudioClip>("shared", "sound"));

// What can't be read makes no noise of its own.
AT_START(Resources::StandInFor<AudioClip>([] { return Ref<Object>(new AudioClip); }));

/// Whole frames, and the first one again.
static std::vector<float> Close(std::vector<float> values, int channels) {
  values.resize(values.size() / channels * channels);
  // The extra frame gives the last one a successor to read: 7 stereo values become 6, then 8.
  for (int i = 0; !values.empty() && i < channels; ++i) values.push_back(values[i]);
  return values;
}

AudioSamples::AudioSamples(std::vector<float> values, int channels)
    : frames(std::ssize(values) / channels),
      channels(channels),
      values_(Close(std::move(values), channels)),
      ready_(true) {}

AudioSamples::AudioSamples(std::int64_t frames, int channels, Cook cook, bool isWarning)
    : frames(frames), channels(channels), isWarning(isWarning), cook_(std::move(cook)) {}

void AudioSamples::Finish() const {
  std::call_once(finished_, [this] {
    // Samples made from finished values have no recipe, and calling an empty one would throw.
    if (ready_) return;
    values_ = Close(cook_(), channels);
    cook_ = {};
    ready_ = true;
  });
}

void AudioSamples::Prepare() const {
  if (ready_ || work_.valid()) return;
  // The future has to be kept: dropping one that runs on a thread would block here until the sound
  // is done.
  work_ = std::async([this] { Finish(); });
  // Where no thread is to be had, the next frame tries again.
  if (work_.wait_for(std::chrono::seconds(0)) == std::future_status::deferred) work_ = {};
}

// Gives uncooked samples with the same recipe, or null once Finish has used the recipe up.
std::shared_ptr<const AudioSamples> AudioSamples::Anew() const {
  return cook_ ? std::make_shared<const AudioSamples>(frames, channels, cook_, isWarning) : nullptr;
}

std::vector<float>& AudioSamples::Values() const {
  Finish();
  return values_;
}

// One for each recipe: the same text is the same sound, in every game of this process.
static std::map<std::string, AudioClip::TakeList> known;

void AudioClip::OnLoaded() {
  constexpr int kMost = 1000;
  int most = takes_;
  for (const SoundLayer& layer : layers_) {
    NoteFrequencies(layer.notes);  // says now what is no note
    most = std::max(most, layer.repeat);
  }
  if (most > kMost) throw std::invalid_argument(Text("takes and repeat go up to ", kMost));
  constexpr float kLongest = 600, kLargestRoom = 30;  // seconds
  // Written as a negation so that NaN, which fails every comparison, is refused too.
  if (!(volume_ >= 0 && volume_ <= 1)) throw std::invalid_argument("volume goes from 0 to 1");
  if (!(length_ <= kLongest && roomTime_ <= kLargestRoom))
    throw std::invalid_argument(
        Text("length goes up to ", kLongest, ", roomTime up to ", kLargestRoom, " seconds"));

  TakeList& takes = known[ToJsonText(*this, false)];
  if (takes.empty()) {
    // Copies all it needs, as it may run on another thread and long after this clip has changed or
    // gone.
    const auto cook = [layers = layers_, length = length_, loop = loop_, stereo = stereo_,
                       room = room_, roomTime = roomTime_, drive = drive_,
                       volume = volume_](int take) {
      Synth synth(length, loop, stereo, take);
      for (const SoundLayer& layer : layers) synth.Add(layer);
      synth.Press(drive);
      synth.AddRoom(room, roomTime);
      return std::move(synth).Finish(volume);
    };
    // Counted ahead, so that Length is known before anything is synthesized.
    const std::int64_t frames = Synth::Frames(length_, loop_, room_, roomTime_);
    for (int take = 0; take < std::max(1, takes_); ++take)
      takes.push_back(std::make_shared<const AudioSamples>(
          frames, stereo_ ? 2 : 1, [=] { return cook(take); }, warning_));
  }
  samples_ = takes;
}

/// The volumes of one clip that began at the same time.
struct Crowd {
  float begin = -1, volume = 0;
};
static Static<std::map<const AudioClip*, Crowd>> crowds;

float AudioClip::Length() const {
  return samples_.empty() ? 0 : static_cast<float>(samples_[0]->frames) / kRate;
}

float AudioClip::JoinCrowd(float volume) const {
  constexpr float kMoment = 0.05f;
  const float now = Time::unscaledTime;
  Crowd& crowd = (*crowds)[this];
  // The moment runs from the first sound and is not extended by later ones. Beginning at -1 makes
  // a sound at time 0 open a new crowd.
  if (now - crowd.begin > kMoment) crowd = {now, 0};
  // At equal volumes the first two stay at 1, the third gets (2/3)^4, about 0.2, and the fourth
  // 0.06. Those already begun are not lowered. A volume of zero returns 1 and so avoids 0 / 0.
  crowd.volume += volume;
  // Two machines that warn at once are both heard.
  return volume > 0 ? std::min(1.f, std::pow(2 * volume / crowd.volume, 4.f)) : 1;
}

std::shared_ptr<const AudioSamples> AudioClip::Take(int index) const {
  if (samples_.empty()) return nullptr;
  constexpr float kMusic = 15;  // seconds; shorter loops are sounds
  const auto& take = samples_[index % samples_.size()];
  if (!loop_ || takes_ > 1 || Length() < kMusic) return take;
  auto music = music_.lock();
  // The shared takes stay in the map, so synthesizing a long loop there would keep its samples in
  // memory. A copy held by a weak pointer is freed when its last user lets go, and the take keeps
  // its recipe for the next time.
  if (!music) music = take->Anew();
  music_ = music;
  return music ? music : take;
}

}  // namespace engine
