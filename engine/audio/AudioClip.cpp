#include "engine/audio/AudioClip.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <map>
#include <stdexcept>

#include "engine/audio/Synth.h"
#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(Wave, Sine, Triangle, Saw, Square, Noise)
RECORD(SoundLayer, wave, volume, frequency, notes, pan, start, attack, hold, decay, repeat, every,
       scatter, slide, vibrato, tremolo, rate, highpass, lowpass, lowpassTo, ring)
DESCRIBE(AudioClip, FIELDS(length_, volume_, loop_, stereo_, takes_, room_, roomTime_, layers_))

static const bool kept = Resources::Keep<AudioClip>("shared", "sound");

AudioSamples::AudioSamples(std::vector<float> from, int channels)
    : values(std::move(from)),
      channels(channels),
      frames(static_cast<std::int64_t>(values.size()) / channels) {
  values.resize(frames * channels);
  for (int i = 0; frames > 0 && i < channels; ++i) values.push_back(values[i]);
}

// Sounds are worked out in the background, once for each recipe: the same text is the same sound,
// in every game of this process.
static std::map<std::string, std::shared_future<AudioClip::TakeList>> cooking;

void AudioClip::OnLoaded() {
  // What can't be worked out is said now, not in the background.
  constexpr int kMost = 1000;
  int most = takes_;
  for (const SoundLayer& layer : layers_) {
    NoteFrequencies(layer.notes);
    most = std::max(most, layer.repeat);
  }
  if (most > kMost) throw std::invalid_argument(Text("takes and repeat go up to ", kMost));
  samples_.clear();
  recipe_ = ToJsonText(*this, false);
  std::shared_future<TakeList>& cooked = cooking[recipe_];
  if (cooked.valid()) return;
  const auto cook = [=, layers = layers_, length = length_, loop = loop_, stereo = stereo_,
                     room = room_, roomTime = roomTime_, volume = volume_](int take) {
    Synth synth(length, loop, stereo, take);
    for (const SoundLayer& layer : layers) synth.Add(layer);
    synth.AddRoom(room, roomTime);
    return std::make_shared<const AudioSamples>(std::move(synth).Finish(volume));
  };
  cooked = std::async(std::launch::async, [cook, count = std::max(1, takes_)] {
    TakeList takes;
    for (int take = 0; take < count; ++take) takes.push_back(cook(take));
    return takes;
  });
}

const AudioClip::TakeList& AudioClip::Samples() const {
  if (samples_.empty() && !recipe_.empty()) samples_ = cooking[recipe_].get();
  return samples_;
}

int AudioClip::Takes() const {
  return samples_.empty() ? std::max(1, takes_) : static_cast<int>(samples_.size());
}

bool AudioClip::IsReady() const {
  return !samples_.empty() || recipe_.empty() ||
         cooking[recipe_].wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

float AudioClip::Length() const {
  return Samples().empty() ? 0 : static_cast<float>(samples_[0]->frames) / kRate;
}

std::shared_ptr<const AudioSamples> AudioClip::Take(int index) const {
  return Samples().empty() ? nullptr : samples_[index % samples_.size()];
}

}  // namespace engine
