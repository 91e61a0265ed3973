#include "engine/audio/Mixer.h"

#include <SDL.h>
#include <dlfcn.h>

#include <algorithm>
#include <cmath>
#include <mutex>
#include <utility>
#include <vector>

#include "engine/audio/AudioClip.h"
#include "engine/audio/Bus.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"

namespace engine {
namespace {

/// What the game knows of a sound.
struct Voice {
  std::shared_ptr<const AudioSamples> samples;  ///< none when it has ended
  double position = 0;                          ///< in samples
  double first = 0;                             ///< where it began
  Hearing hearing;
  std::uint32_t serial = 0;
  bool fresh = false;    ///< started since the clocks ran last
  bool stopped = false;  ///< cut off, not played to its end
};

/// What the device knows of it.
struct Playing {
  std::shared_ptr<const AudioSamples> samples;
  double position = 0;
  Hearing now, wanted;
  std::uint32_t serial = 0;
  float dullLeft = 0, dullRight = 0;  ///< what its low-pass remembers
  float drag = 0;                     ///< 0 to 1: how much more slowly it goes by than it sounds
  float grain = 0;                    ///< 0 to 1, round and round
  float aside[2] = {};                ///< samples that each grain was moved to fit the other
  float fit = 1;                      ///< 0 to 1: how well it does
};

std::vector<Voice> voices;
std::uint32_t lastSlot;

std::mutex lock;  // guards what follows
std::vector<Playing> playing;
float level = 1;           ///< of all together
int lull = 0;              ///< samples since that was needed
float gamePace = 1;        ///< 0 to 1: how fast the game goes
float effects = 1;         ///< volume of the bus that warnings go through
std::vector<float> alone;  ///< a stretch of one sound
std::vector<float> warnings, music;
float danger, din;  ///< how loud warnings have just been, and what gives way to them
float others = 1;   ///< what is left of that
SDL_AudioDeviceID speakers;

/// The device's thread must end before the lists do.
struct AtExit {
  ~AtExit() { Mixer::CloseDevice(); }
} atExit;

Voice* Find(Sound sound) {
  if (!sound.serial || sound.slot >= voices.size()) return nullptr;
  Voice& voice = voices[sound.slot];
  return voice.serial == sound.serial && voice.samples ? &voice : nullptr;
}

/// What is no number would lead out of the samples.
Hearing Sane(Hearing hearing) {
  constexpr float kFastest = 100;
  hearing.pitch = hearing.pitch > 0 ? std::min(hearing.pitch, kFastest) : 0;
  for (float* volume : {&hearing.left, &hearing.right})
    if (!std::isfinite(*volume)) *volume = 0;
  return hearing;
}

/// What warns lasts as long as what it warns of: it goes by slowly in slow motion, and not at all
/// in a pause.
float PaceOf(const AudioSamples& samples) { return samples.isWarning ? gamePace : 1; }

/// Drums of a fight that may never come needn't be worked out.
void PrepareIfHeard(const AudioSamples& samples, const Hearing& hearing) {
  if (speakers && hearing.left + hearing.right > 0) samples.Prepare();
}

/// The next free slot round the list, so that one that has just ended may ring out.
std::uint32_t TakeSlot() {
  for (std::size_t tries = 0; tries < voices.size(); ++tries) {
    lastSlot = (lastSlot + 1) % voices.size();
    if (!voices[lastSlot].samples) return lastSlot;
  }
  const std::size_t count = voices.size();
  voices.resize(std::max<std::size_t>(64, count * 2));
  return lastSlot = static_cast<std::uint32_t>(count);
}

/// A volume that moves evenly over a stretch, so that nothing clicks.
struct Ramp {
  Ramp(float from, float to, int frames, int done)
      : step((to - from) / frames), first(from + step * done) {}
  float step, first;
  float operator[](int i) const { return first + step * i; }
};

/// Adds a stretch that doesn't reach the end.
void Add(float* output, int frames, const Playing& it, Ramp left, Ramp right) {
  const float* from = it.samples->Values().data();
  if (it.samples->channels == 1 && it.now.pitch == 1) {
    from += static_cast<std::int64_t>(it.position);
    for (int i = 0; i < frames; ++i) {
      output[i * 2] += from[i] * left[i];
      output[i * 2 + 1] += from[i] * right[i];
    }
    return;
  }
  constexpr double kOne = 1ll << 32;  // positions with 32 bits behind the point
  auto at = static_cast<std::uint64_t>(it.position * kOne);
  const auto step = static_cast<std::uint64_t>(it.now.pitch * kOne);
  const int channels = it.samples->channels, other = channels - 1;
  for (int i = 0; i < frames; ++i, at += step) {
    const float* here = from + (at >> 32) * channels;
    const float part = static_cast<float>(static_cast<std::uint32_t>(at) >> 8) * 0x1p-24f;
    const float a = here[0] + (here[channels] - here[0]) * part;
    const float b = here[other] + (here[channels + other] - here[other]) * part;
    output[i * 2] += a * left[i];
    output[i * 2 + 1] += b * right[i];
  }
}

/// How many samples a grain that begins at `at` must be moved so that it goes on as `other` does.
int FitGrain(const AudioSamples& samples, double at, double other, int farthest, float& fit) {
  constexpr int kLength = 640, kStep = 3;
  const int channels = samples.channels;
  const int last = std::max(0, static_cast<int>(samples.frames) - kLength);
  const auto from = [&](double place) {
    return samples.Values().data() + std::clamp(static_cast<int>(place), 0, last) * channels;
  };
  const int length = std::min(kLength, static_cast<int>(samples.frames)) * channels;
  const float* wanted = from(other);
  int best = 0;
  fit = 0;
  for (int aside = -farthest; aside <= farthest; aside += kStep) {
    const float* it = from(at + aside);
    float both = 0, squares = 1e-9f;
    for (int i = 0; i < length; i += kStep * channels) {
      both += it[i] * wanted[i];
      squares += it[i] * it[i] + wanted[i] * wanted[i];
    }
    if (const float now = 2 * both / squares; now > fit) fit = now, best = aside;
  }
  return best;
}

/// Adds a stretch that goes by more slowly than it sounds: any lower, and small speakers wouldn't
/// play it. Two grains at a time run past where it is by now, each at its own speed. Each begins
/// where it fits the other, or their change would be heard as a buzz. A tone that rises quickly
/// never fits, so they are short.
void AddDragged(float* output, int frames, Playing& it, Ramp left, Ramp right, Ramp drag,
                double speed) {
  constexpr float kGrain = 0.026f * AudioClip::kRate, kFarthest = 400;
  const float* from = it.samples->Values().data();
  const double last = static_cast<double>(it.samples->frames - 1);
  const int channels = it.samples->channels, other = channels - 1;
  for (int i = 0; i < frames; ++i) {
    const float way = kGrain * it.now.pitch * drag[i];
    const float free = std::min(1.f, drag[i] * 4);  // at full speed both are one again
    const double middle = it.position + speed * i;
    const bool wasSecond = it.grain >= 0.5f;
    it.grain = std::fmod(it.grain + 1 / kGrain, 1.f);
    if (const bool second = it.grain >= 0.5f; second != wasSecond && free > 0)
      it.aside[second] = FitGrain(*it.samples, middle - way / 2, middle + it.aside[!second] * free,
                                  static_cast<int>(kFarthest * free), it.fit) /
                         free;
    const float share = 1 - std::fabs(2 * it.grain - 1);  // of the first one
    const float fit = std::lerp(1.f, it.fit, free);
    const float whole = 1 / std::sqrt(1 - 2 * share * (1 - share) * (1 - fit));
    for (const int second : {0, 1}) {
      const float phase = std::fmod(it.grain + 0.5f * second, 1.f);
      const double at =
          std::clamp(middle + (phase - 0.5f) * way + it.aside[second] * free, 0., last);
      const float* here = from + static_cast<std::int64_t>(at) * channels;
      const float part = static_cast<float>(at - std::floor(at));
      const float loud = (second ? 1 - share : share) * whole;
      output[i * 2] += std::lerp(here[0], here[channels], part) * loud * left[i];
      output[i * 2 + 1] += std::lerp(here[other], here[channels + other], part) * loud * right[i];
    }
  }
}

void AddClear(float* output, int frames, Playing& it) {
  Hearing next = it.wanted;
  const float pace = PaceOf(*it.samples);
  if (pace == 0) next.pitch = 0;
  if (next.pitch > 0)
    it.now.pitch = next.pitch;
  else
    next.left = next.right = 0;  // standing still: it dies away in this stretch
  if (speakers && !it.samples->IsReady()) next.left = next.right = 0;
  const double end = static_cast<double>(it.samples->frames);
  const bool audible = it.now.left + it.now.right + next.left + next.right > 0;
  const float before = it.drag;
  constexpr float kDragTime = 0.1f * AudioClip::kRate;  // from full speed to none
  const float most = static_cast<float>(frames) / kDragTime;
  if (pace > 0) it.drag += std::clamp(1 - pace - it.drag, -most, most);
  const double speed = double(it.now.pitch) * (1 - it.drag);
  for (int done = 0; done < frames && speed > 0;) {
    const double room = std::ceil((end - it.position) / speed);
    const int rest = frames - done;
    const int count = room < rest ? std::max(1, static_cast<int>(room)) : rest;
    const Ramp left{it.now.left, next.left, frames, done},
        right{it.now.right, next.right, frames, done}, drag{before, it.drag, frames, done};
    if (audible && before + it.drag > 0)
      AddDragged(output + done * 2, count, it, left, right, drag, speed);
    else if (audible)
      Add(output + done * 2, count, it, left, right);
    done += count;
    it.position += speed * count;
    if (it.position < end) continue;
    if (!next.loop) {
      it.samples.reset();
      return;
    }
    it.position = std::fmod(it.position, end);
  }
  it.now = next;
}

/// Takes away what is high, as walls and distance do.
void Add(float* output, int frames, Playing& it) {
  if (it.wanted.clear >= 1 && it.now.clear >= 1) return AddClear(output, frames, it);
  alone.assign(frames * 2, 0.f);
  const float from = it.now.clear;
  AddClear(alone.data(), frames, it);
  const float to = it.now.clear;
  for (int i = 0; i < frames; ++i) {
    const float share = from + (to - from) * i / frames;
    output[i * 2] += it.dullLeft += (alone[i * 2] - it.dullLeft) * share;
    output[i * 2 + 1] += it.dullRight += (alone[i * 2 + 1] - it.dullRight) * share;
  }
  if (it.now.left + it.now.right == 0) it.dullLeft = it.dullRight = 0;
}

/// Adds the warnings, and turns down whatever would cover them. The first moment of a shot still
/// comes through, so it loses its weight and not its punch. Music stays as it is: it leaves
/// warnings their place, and would seem to breathe. How near one is doesn't depend on how loud the
/// game is set.
void GiveWay(float* output, int frames) {
  constexpr float kFalls = 0.9998f;              // to a third in 0.1 s
  constexpr float kFaint = 0.02f, kNear = 0.1f;  // what is far away moves nobody
  constexpr float kLeast = 0.4f, kDown = 0.004f, kUp = 0.0001f;
  for (int i = 0; i < frames * 2; i += 2) {
    danger = std::max({std::fabs(warnings[i]), std::fabs(warnings[i + 1]), danger * kFalls});
    din = std::max({std::fabs(output[i]), std::fabs(output[i + 1]), din * kFalls});
    const float loudness = danger / std::max(effects, 1e-6f);
    const float nearness = std::clamp((loudness - kFaint) / (kNear - kFaint), 0.f, 1.f);
    const float least = 1 - (1 - kLeast) * nearness;
    const float wanted = din > danger ? std::max(least, danger / din) : 1;
    others += (wanted - others) * (wanted < others ? kDown : kUp);
    for (int side = i; side < i + 2; ++side)
      output[side] = output[side] * others + warnings[side] + music[side];
  }
}

/// Turns everything down as soon as it is too loud together, so that nothing is cut off at the top,
/// and up again soon after: where something breaks, the first moment is by far the loudest, and
/// what rings on after it keeps its weight.
void Level(float* output, int frames) {
  constexpr float kLoudest = 0.85f;             // between two values a wave may rise higher
  constexpr float kRises = 1.00015f;            // some 60 dB a second
  constexpr int kLull = AudioClip::kRate / 50;  // from one wave to the next nothing moves
  for (int i = 0; i < frames; ++i, output += 2) {
    const float loudest = std::max(std::fabs(output[0]), std::fabs(output[1]));
    if (loudest * level > kLoudest * 0.9f)
      lull = 0;
    else if (lull < kLull)
      ++lull;
    else
      level = std::min(1.f, level * kRises + 1e-6f);
    if (loudest * level > kLoudest) level = kLoudest / loudest;
    output[0] *= level;
    output[1] *= level;
  }
}

void Tell() {
  const std::lock_guard guard(lock);
  gamePace = std::clamp(Time::timeScale, 0.f, 1.f);
  effects = Bus::Volume("Effects");
  playing.resize(voices.size());
  for (std::size_t i = 0; i < voices.size(); ++i) {
    const Voice& voice = voices[i];
    Playing& it = playing[i];
    if (it.serial != voice.serial) {
      if (speakers && voice.samples && !voice.samples->IsReady()) {
        PrepareIfHeard(*voice.samples, voice.hearing);
        if (!voice.hearing.loop) {
          it.wanted.left = it.wanted.right = 0;  // who had its place before
          continue;
        }
      }
      // What had to be worked out first is heard from its beginning. A loop runs from now on,
      // silently until it is ready, so that tracks that begin together stay together.
      const double at = voice.hearing.loop ? voice.position : voice.first;
      it = {voice.samples, at, voice.hearing, voice.hearing, voice.serial};
      // What begins in the middle of a sound swells up instead of clicking.
      if (voice.hearing.loop || at > 0) it.now.left = it.now.right = 0;
    } else if (voice.samples) {
      PrepareIfHeard(*voice.samples, voice.hearing);
      it.wanted = voice.hearing;
    } else if (voice.stopped) {
      it.wanted.left = it.wanted.right = 0;
      // Whoever lets go of what is still being worked out waits for it.
      if (it.now.left + it.now.right == 0 && it.samples && it.samples->IsReady())
        it.samples.reset();
    }
  }
}

void TellNobody(const char*, int, const char*, int, const char*, ...) {}

/// Where there is no sound, ALSA says so in ten lines of its own, and the log in one.
void SilenceAlsa() {
  void* const alsa = dlopen("libasound.so.2", RTLD_LAZY);  // the one that SDL uses, if any
  if (!alsa) return;
  if (void* const tellBy = dlsym(alsa, "snd_lib_error_set_handler"))
    reinterpret_cast<int (*)(decltype(&TellNobody))>(tellBy)(&TellNobody);
}

/// The desktop's sound service may end and begin anew while one plays.
void FindLostDevice() {
  constexpr std::uint32_t kRest = 2000;  // milliseconds
  static int tries = 0;
  static std::uint32_t next = 0;
  if (speakers && SDL_GetAudioDeviceStatus(speakers) == SDL_AUDIO_STOPPED) {
    Mixer::CloseDevice();
    tries = 5;
    next = SDL_GetTicks() + kRest;
  }
  if (!tries || SDL_GetTicks() < next) return;
  tries = Mixer::OpenDevice() ? 0 : tries - 1;
  next = SDL_GetTicks() + kRest;
}

void Fill(void*, std::uint8_t* bytes, int size) {
  Mixer::Render(reinterpret_cast<float*>(bytes), size / static_cast<int>(sizeof(float) * 2));
}

}  // namespace

Sound Mixer::Start(std::shared_ptr<const AudioSamples> samples, const Hearing& hearing,
                   float atSeconds) {
  if (!samples || samples->frames == 0) return {};
  PrepareIfHeard(*samples, hearing);
  const std::uint32_t slot = TakeSlot();
  Voice& voice = voices[slot];
  const double last = static_cast<double>(samples->frames - 1);
  voice.first = atSeconds > 0 ? std::min(double(atSeconds) * AudioClip::kRate, last) : 0;
  voice.position = voice.first;
  voice.samples = std::move(samples);
  voice.hearing = Sane(hearing);
  voice.fresh = true;
  voice.stopped = false;
  return {slot, ++voice.serial};
}

bool Mixer::IsPlaying(Sound sound) { return Find(sound); }

bool Mixer::Warns(Sound sound) {
  const Voice* voice = Find(sound);
  return voice && voice->samples->isWarning;
}

void Mixer::Set(Sound sound, const Hearing& hearing) {
  if (Voice* voice = Find(sound)) voice->hearing = Sane(hearing);
}

void Mixer::Stop(Sound sound) {
  if (Voice* voice = Find(sound)) {
    voice->samples.reset();
    voice->stopped = true;
  }
}

float Mixer::Position(Sound sound) {
  const Voice* voice = Find(sound);
  return voice ? static_cast<float>(voice->position / AudioClip::kRate) : 0;
}

void Mixer::Look(Sound sound, int channel, std::span<float> values) {
  const Voice* voice = Find(sound);
  if (!voice) return;
  const AudioSamples& samples = *voice->samples;
  if (speakers && !samples.IsReady()) return samples.Prepare();  // not heard yet, and worth no wait
  const int used = std::min(channel, samples.channels - 1);
  std::int64_t at = static_cast<std::int64_t>(voice->position) - std::ssize(values);
  const std::vector<float>& all = samples.Values();
  for (float& value : values) {
    if (at >= 0) value = all[at * samples.channels + used];
    ++at;
  }
}

void Mixer::Write(const AudioSamples& samples, std::int64_t at, std::span<const float> values) {
  const std::lock_guard guard(lock);
  std::copy(values.begin(), values.end(), samples.Values().begin() + at);
}

void Mixer::Advance(float seconds) {
  FindLostDevice();
  Tell();  // first, so that a sound shorter than a frame is heard
  for (Voice& voice : voices) {
    if (!voice.samples || std::exchange(voice.fresh, false)) continue;
    const double end = static_cast<double>(voice.samples->frames);
    voice.position +=
        double(seconds) * voice.hearing.pitch * PaceOf(*voice.samples) * AudioClip::kRate;
    if (voice.position < end) continue;
    if (voice.hearing.loop)
      voice.position = std::fmod(voice.position, end);
    else
      voice.samples.reset();
  }
}

void Mixer::Render(float* output, int frames) {
  std::fill_n(output, frames * 2, 0.f);
  const std::lock_guard guard(lock);
  warnings.assign(frames * 2, 0.f);
  music.assign(frames * 2, 0.f);
  for (Playing& it : playing) {
    if (!it.samples) continue;
    const bool warns = it.samples->isWarning;
    Add(warns ? warnings.data() : it.wanted.isMusic ? music.data() : output, frames, it);
  }
  GiveWay(output, frames);
  Level(output, frames);
}

bool Mixer::OpenDevice() {
  if (speakers) return true;
  SDL_AudioSpec spec{};
  spec.freq = AudioClip::kRate;
  spec.format = AUDIO_F32SYS;
  spec.channels = 2;
  spec.samples = 512;
  spec.callback = &Fill;
  SilenceAlsa();
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0)
    speakers = SDL_OpenAudioDevice(nullptr, false, &spec, nullptr, 0);
  if (!speakers) {
    Log::Warning(Text("No sound: ", SDL_GetError()));
    return false;
  }
  SDL_PauseAudioDevice(speakers, false);
  return true;
}

void Mixer::CloseDevice() {
  if (!speakers) return;
  SDL_CloseAudioDevice(speakers);
  speakers = 0;
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

bool Mixer::HasDevice() { return speakers; }

void Mixer::Reset() {
  for (Voice& voice : voices) {
    voice.samples.reset();
    voice.stopped = true;
  }
  const std::lock_guard guard(lock);
  for (Playing& it : playing) it.wanted.left = it.wanted.right = 0;
  if (!speakers) playing.clear();  // what nobody hears needn't fade
  level = others = 1;
  danger = din = 0;
}

}  // namespace engine
