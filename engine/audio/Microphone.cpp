/*
 * Fills a clip from a recording device, round and round. Start opens the device and shares one
 * AudioSamples with the new clip; Record, hooked to the frame's input step, moves what SDL has
 * queued into it at `position`. End closes the device but leaves the samples, so the clip keeps
 * what was recorded.
 */
#include "engine/audio/Microphone.h"

#include <SDL.h>

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/audio/Mixer.h"
#include "engine/base/Log.h"
#include "engine/scene/Frame.h"

namespace engine {
namespace {

SDL_AudioDeviceID microphone;
std::shared_ptr<AudioSamples> recording;
std::int64_t position;

/// Takes over what the device has heard since the last frame.
void Record() {
  if (!microphone) return;
  std::vector<float> heard(SDL_GetQueuedAudioSize(microphone) / sizeof(float));
  heard.resize(SDL_DequeueAudio(microphone, heard.data(), heard.size() * sizeof(float)) /
               sizeof(float));
  for (std::span<const float> rest = heard; !rest.empty();) {
    // With 48000 frames, position 47900 and 512 values heard, 100 go to the end and 412 to the
    // beginning. The position stays below `frames`, so `count` is at least 1 and the loop ends.
    const auto count = std::min<std::int64_t>(std::ssize(rest), recording->frames - position);
    Mixer::Write(*recording, position, rest.first(count));
    position = (position + count) % recording->frames;
    rest = rest.subspan(count);
  }
}

AT_START(Frame::On(Frame::kInput, &Record));
AT_START(Frame::On(Frame::kReset, &Microphone::End));

}  // namespace

std::vector<std::string> Microphone::Devices() {
  std::vector<std::string> names;
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return names;
  for (int i = 0; i < SDL_GetNumAudioDevices(true); ++i)
    names.emplace_back(SDL_GetAudioDeviceName(i, true));
  // SDL counts these calls, so a recording that is running keeps its subsystem.
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
  return names;
}

Ref<AudioClip> Microphone::Start(const std::string& name, float seconds) {
  End();
  SDL_AudioSpec spec{};
  spec.freq = AudioClip::kRate;
  spec.format = AUDIO_F32SYS;
  spec.channels = 1;
  spec.samples = 512;
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
    // Without a callback SDL queues what it hears, for Record to fetch.
    microphone =
        SDL_OpenAudioDevice(name.empty() ? nullptr : name.c_str(), true, &spec, nullptr, 0);
    if (!microphone) SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }
  if (!microphone) {
    Log::Warning(Text("Nothing to record with: ", SDL_GetError()));
    return {};
  }
  // At least 4800 frames, so the remainder in Record is never taken by zero.
  const auto frames = static_cast<std::size_t>(std::clamp(seconds, 0.1f, 60.f) * AudioClip::kRate);
  recording = std::make_shared<AudioSamples>(std::vector<float>(frames), 1);
  position = 0;
  SDL_PauseAudioDevice(microphone, false);
  const Ref<AudioClip> clip = new AudioClip;
  clip->SetSamples(recording);
  return clip;
}

void Microphone::End() {
  if (!microphone) return;
  SDL_CloseAudioDevice(microphone);
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
  microphone = 0;
}

int Microphone::GetPosition() { return static_cast<int>(position); }

}  // namespace engine
