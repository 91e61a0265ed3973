#include "engine/audio/AudioClip.h"

#include "engine/audio/Synth.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(Wave, Sine, Triangle, Saw, Square, Noise)
RECORD(SoundLayer, wave, volume, frequency, notes, pan, start, attack, hold, decay, repeat, every,
       scatter, slide, vibrato, tremolo, rate, highpass, lowpass, lowpassTo, ring)
DESCRIBE(AudioClip, FIELDS(length_, volume_, loop_, stereo_, takes_, room_, roomTime_, layers_))

static const bool kept = Resources::Keep<AudioClip>("sounds", "sound");

AudioSamples::AudioSamples(std::vector<float> from, int channels)
    : values(std::move(from)),
      channels(channels),
      frames(static_cast<std::int64_t>(values.size()) / channels) {
  values.resize(frames * channels);
  for (int i = 0; frames > 0 && i < channels; ++i) values.push_back(values[i]);
}

void AudioClip::OnLoaded() {
  samples_.clear();
  for (int take = 0; take < std::max(1, takes_); ++take) {
    Synth synth(length_, loop_, stereo_, take);
    for (const SoundLayer& layer : layers_) synth.Add(layer);
    synth.AddRoom(room_, roomTime_);
    samples_.push_back(std::make_shared<AudioSamples>(std::move(synth).Finish(volume_)));
  }
}

void AudioClip::SetSamples(std::vector<float> values, int channels) {
  samples_ = {std::make_shared<AudioSamples>(std::move(values), channels)};
}

float AudioClip::Length() const {
  return samples_.empty() ? 0 : static_cast<float>(samples_[0]->frames) / kRate;
}

std::shared_ptr<const AudioSamples> AudioClip::Take(int index) const {
  return samples_.empty() ? nullptr : samples_[index % samples_.size()];
}

}  // namespace engine
