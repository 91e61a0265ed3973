/*
 * Builds a sound in memory as sums of tones. Each layer is split into tones by its notes and
 * repeats, and each tone is worked out in short blocks, through oscillator, filters and envelope,
 * and added to the side buffers. Pressing and the room then change these buffers in place, and
 * finishing scales them and interleaves the sides. Random strays come from the take and a running
 * seed, so the same layers added in the same order give the same sound. In loops, positions wrap
 * around the buffer, and lasting tones and the room are run in beforehand so that the seam isn't
 * heard.
 */
#include "engine/audio/Synth.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

#include "engine/base/Mathf.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"

namespace engine {
namespace {

constexpr int kRate = AudioClip::kRate;
constexpr int kBlock = 32;  ///< envelope, pitch and filters are set anew this often

constexpr float kLongest = 300;  ///< seconds

// The limits keep a negative time from giving a negative size, and a huge one from overflowing or
// taking all memory.
int ToFrames(float seconds) { return static_cast<int>(std::clamp(seconds, 0.f, kLongest) * kRate); }

/// Sine of a whole turn, exact to a few millionths.
float Sine(float turn) {
  turn -= std::floor(turn + 0.5f);
  // Folds the half turns onto the quarter around 0, where the polynomial is exact: 0.4 becomes
  // 0.1, which has the same sine.
  const float x = (turn > 0.25f ? 0.5f - turn : turn < -0.25f ? -0.5f - turn : turn) * 6.2831853f;
  const float square = x * x;
  return x * (1 + square * (-0.16666667f + square * (0.0083333f - square * 0.000195f)));
}

/// Rounds off the jump of a saw or square; without it they grate.
float Round(float turn, float step) {
  // `turn` is from 0 to 1. Just after the jump this runs from -1 to 0, just before it from 0 to 1,
  // so that the saw passes through 0 at the jump instead of leaping from 1 to -1.
  if (turn < step) {
    turn /= step;
    return turn + turn - turn * turn - 1;
  }
  if (turn > 1 - step) {
    turn = (turn - 1) / step;
    return turn * turn + turn + turn + 1;
  }
  return 0;
}

float Saw(float turn, float step) { return 2 * turn - 1 - Round(turn, step); }

/// A wave at a part of its turn.
float Swing(Wave wave, float at, float step) {
  switch (wave) {
    case Wave::Sine:
      return Sine(at);
    case Wave::Triangle:
      return 1 - 4 * std::fabs(at - 0.5f);
    case Wave::Saw:
      return Saw(at, step);
    case Wave::Square:
      // Two saws half a turn apart: the slopes cancel and a step remains. At 0.25 it is -0.5 - 0.5
      // = -1, at 0.75 it is 0.5 + 0.5 = 1.
      return Saw(at, step) - Saw(at < 0.5f ? at + 0.5f : at - 0.5f, step);
    // Tone::Next takes noise from its own function, as that needs a place and not a turn.
    case Wave::Noise:
      break;
  }
  return 0;
}

/// The same for the same place, so that noise too can go round.
float Noise(std::uint32_t place) {
  place = (place ^ place >> 16) * 0x7feb352du;
  place = (place ^ place >> 15) * 0x846ca68bu;
  return static_cast<float>(static_cast<std::int32_t>(place ^ place >> 16)) * 0x1p-31f;
}

/// Lets pass what is lower, or what is higher, than a frequency.
class Filter {
 public:
  // Leaves the filter's memory alone, so it can be called between blocks without a click. The
  // upper limit keeps the tangent away from half the sample rate, where it has no bound. A ring of
  // 1 still leaves a damping of 0.034, so that the ringing dies away.
  void Tune(float frequency, float ring) {
    const float g = std::tan(Mathf::kPi * std::clamp(frequency, 10.f, kRate * 0.45f) / kRate);
    k_ = 1.414f - 1.38f * Mathf::Clamp01(ring);
    a1_ = 1 / (1 + g * (g + k_));
    a2_ = g * a1_;
    a3_ = g * a2_;
  }
  // Both this and High move the filter on by one sample, so one Filter can serve only one of them;
  // a Tone has two.
  float Low(float input) {
    Step(input);
    return low_;
  }
  float High(float input) {
    Step(input);
    return input - k_ * band_ - low_;
  }

 private:
  void Step(float input) {
    const float rest = input - second_;
    band_ = a1_ * first_ + a2_ * rest;
    low_ = second_ + a2_ * first_ + a3_ * rest;
    first_ = 2 * band_ - first_;
    second_ = 2 * low_ - second_;
  }
  float k_ = 1, a1_ = 0, a2_ = 0, a3_ = 0;
  float first_ = 0, second_ = 0, band_ = 0, low_ = 0;
};

/// Spreads a moment over many, so that the echoes of a knock don't rattle.
class Diffuser {
 public:
  explicit Diffuser(float seconds) : line_(ToFrames(seconds)) {}
  float operator()(float input) {
    // Takes in the old value before overwriting it. With the same share fed forward and back, all
    // frequencies pass equally loud and are only smeared in time.
    const float output = line_[at_] - kShare * input;
    line_[at_] = input + kShare * output;
    if (++at_ == line_.size()) at_ = 0;
    return output;
  }

 private:
  static constexpr float kShare = 0.6f;
  std::vector<float> line_;
  std::size_t at_ = 0;
};

/// What comes back from a room's walls: lines of different lengths that feed each other.
class Reverb {
 public:
  explicit Reverb(float seconds) {
    for (int i = 0; i < kLines; ++i) {
      lines_[i].resize(ToFrames(kLengths[i]));
      // After `seconds` a sound has lost 60 dB whatever line it is in: at 1 second the shortest
      // keeps about 0.81 on each pass, and has some 34 passes. `seconds` must be above 0.
      keep_[i] = std::pow(10.f, -3 * kLengths[i] / seconds);
    }
  }

  struct Sides {
    float left, right;
  };
  Sides operator()(float input) {
    for (Diffuser& diffuse : diffusers_) input = diffuse(input);
    std::array<float, kLines> out;
    float sum = 0;
    for (int i = 0; i < kLines; ++i) {
      // Takes away some of the highs on each pass, so they die sooner than the lows.
      dull_[i] += (lines_[i][at_[i]] - dull_[i]) * 0.6f;
      out[i] = dull_[i] * keep_[i];
      sum += out[i];
    }
    for (int i = 0; i < kLines; ++i) {
      // Mixes the lines without adding energy: a lone 1 comes back as 0.75 in its own line and
      // -0.25 in the seven others, whose squares add up to 1. All lines must be read before this,
      // since each needs the sum.
      lines_[i][at_[i]] = input + out[i] - sum * (2.f / kLines);
      if (++at_[i] == lines_[i].size()) at_[i] = 0;
    }
    return {out[0] - out[2] + out[4] - out[6], out[1] - out[3] + out[5] - out[7]};
  }

 private:
  static constexpr int kLines = 8;
  static constexpr float kLengths[kLines] = {.0297f, .0371f, .0411f, .0437f,
                                             .0533f, .0619f, .0713f, .0791f};  // seconds
  Diffuser diffusers_[4] = {Diffuser(.0031f), Diffuser(.0047f), Diffuser(.0079f), Diffuser(.0127f)};
  std::array<std::vector<float>, kLines> lines_;
  std::array<std::size_t, kLines> at_{};
  std::array<float, kLines> keep_{}, dull_{};
};

// Without hold and decay a tone goes on to the end of the sound.
bool IsLasting(const SoundLayer& layer) { return layer.hold + layer.decay <= 0; }

/// 0 to 1 over the life of a tone.
float Envelope(const SoundLayer& layer, float time) {
  if (time < layer.attack) return time / layer.attack;
  time -= layer.attack + layer.hold;
  // Also keeps a lasting tone from the division by its decay below.
  if (time <= 0 || IsLasting(layer)) return 1;
  if (time >= layer.decay) return 0;
  constexpr float kEnd = 0.0067379f;  // e^-5
  // Taking off the rest at the end makes the curve reach exactly 0 there; halfway it is at about
  // 0.08.
  return (std::exp(-5 * time / layer.decay) - kEnd) / (1 - kEnd);
}

/// One tone of a layer, number by number.
struct Tone {
  const SoundLayer& layer;
  float frequency, rate, volume;
  std::uint32_t noise;  ///< where in all noise that of this tone begins
  bool isEven = false;  ///< goes round with a loop, so it neither swells nor dies away

  // While it sounds.
  Filter low{}, high{};
  double turn = 0;
  float step = 0;                        ///< turns from one number to the next
  float loudness = 0, nextLoudness = 0;  ///< as the block begins and ends

  void Begin(int warmUp) {
    if (layer.highpass > 0) high.Tune(layer.highpass, 0);
    if (layer.lowpass > 0) low.Tune(layer.lowpass, layer.ring);
    // Starts so far back that, without vibrato, the turn is 0 again when the warm-up ends.
    turn = std::fmod(double(frequency) * -warmUp / kRate, 1.0);
    if (turn < 0) turn += 1;
    // Without a warm-up the first block rises from silence, so even an attack of 0 doesn't click.
    nextLoudness = warmUp ? volume : 0;
  }

  void BeginBlock(int block, int count) {
    // The time at the block's end, since the loudness worked out here is the one to be reached
    // there.
    const float time = static_cast<float>(block + kBlock) / kRate;
    const float share = Mathf::Clamp01(static_cast<float>(block) / count);
    const float swing = layer.vibrato || layer.tremolo ? Sine(rate * time) : 0;
    const float bend = layer.slide * share + layer.vibrato * swing;
    // Bends are in semitones: 12 double the frequency.
    step = static_cast<float>(frequency * (bend != 0 ? std::exp2(bend / 12) : 1) / kRate);
    loudness = nextLoudness;
    nextLoudness = volume * (1 - layer.tremolo * (0.5f + 0.5f * swing));
    if (!isEven) nextLoudness *= Envelope(layer, time);
    // Moves by equal ratios, as the ear hears it: from 400 to 1600 Hz it is at 800 halfway.
    if (layer.lowpass > 0 && layer.lowpassTo > 0)
      low.Tune(layer.lowpass * std::pow(layer.lowpassTo / layer.lowpass, share), layer.ring);
  }

  /// `place` counts from the tone's beginning, `i` from the block's.
  float Next(int place, int i) {
    float value = layer.wave == Wave::Noise ? Noise(noise + place)
                                            : Swing(layer.wave, static_cast<float>(turn), step);
    turn += step;
    if (turn >= 1) turn -= 1;
    if (layer.highpass > 0) value = high.High(value);
    if (layer.lowpass > 0) value = low.Low(value);
    return value * (loudness + (nextLoudness - loudness) * i / kBlock);
  }
};

/// "A4" is 440 Hz, "-" is 0.
float Frequency(std::string_view note) {
  if (note == "-") return 0;
  static constexpr int kSteps[] = {0, 2, 3, 5, 7, 8, 10};  // A to G above A
  const char letter = note.front(), octave = note.back();
  // What is between letter and octave. A lone letter gives an empty sign and is then refused, as
  // it is no octave.
  const std::string_view sign = note.substr(1, note.size() - std::min<std::size_t>(2, note.size()));
  if (letter < 'A' || letter > 'G' || octave < '0' || octave > '9' ||
      (!sign.empty() && sign != "#" && sign != "b"))
    throw std::invalid_argument(Text('"', note, "\" is no note"));
  int step = kSteps[letter - 'A'] + (sign == "#") - (sign == "b");
  if (letter >= 'C') step -= 12;  // octaves begin at C
  // "Bb3" is 2 - 1 = 1 step above A3, about 233 Hz; "C4" is 3 - 12 = -9 steps from A4, about 262
  // Hz.
  return 440 * std::exp2((octave - '4') + step / 12.f);
}

}  // namespace

std::vector<float> NoteFrequencies(std::string_view notes) {
  std::vector<float> frequencies;
  while (!notes.empty()) {
    const std::size_t end = std::min(notes.find(' '), notes.size());
    // Several spaces in a row give empty parts, which are skipped; Frequency needs at least one
    // character.
    if (end > 0) frequencies.push_back(Frequency(notes.substr(0, end)));
    notes.remove_prefix(std::min(end + 1, notes.size()));
  }
  return frequencies;
}

/// What rings on in a room after the sound itself.
static int Echo(bool loop, float share, float seconds) {
  // The last fifth is left out, as by then the echo is some 48 dB down. Loops don't grow, since
  // their echo goes round.
  return loop || share <= 0 || seconds <= 0 ? 0 : ToFrames(seconds * 0.8f);
}

int Synth::Frames(float seconds, bool loop, float roomShare, float roomSeconds) {
  // Must agree with the sizes that the constructor and AddRoom give the buffers.
  return std::max(1, ToFrames(seconds)) + Echo(loop, roomShare, roomSeconds);
}

Synth::Synth(float seconds, bool loop, bool stereo, int take)
    : left_(std::max(1, ToFrames(seconds))),
      right_(stereo ? left_.size() : 0),
      loop_(loop),
      stereo_(stereo),
      take_(take) {}

void Synth::Add(const SoundLayer& layer) {
  RandomStream stray(static_cast<int>(++seed_ * 977 + take_ * 31));
  std::vector<float> frequencies = NoteFrequencies(layer.notes);
  if (frequencies.empty()) frequencies.push_back(layer.frequency);
  // The whole row of notes is repeated: "C4 E4" with a repeat of 2 gives four tones, C E C E, each
  // `every` seconds after the one before.
  const int tones = static_cast<int>(frequencies.size()) * std::max(1, layer.repeat);
  // What has notes stays in tune with all others of its take.
  const float tuning = RandomStream(take_ * 31 + 7).Range(-0.15f, 0.15f);
  for (int i = 0; i < tones; ++i) {
    float frequency = frequencies[i % frequencies.size()];
    float start = layer.start + i * layer.every;
    float volume = layer.volume;
    // Take 0 is played as written; others stray in pitch by up to 0.6 semitones, or 0.15 with
    // notes, and get up to 15% quieter.
    if (take_ > 0) {
      const float bend = stray.Range(-0.6f, 0.6f);
      frequency *= std::exp2((layer.notes.empty() ? bend : tuning) / 12);
      volume *= stray.Range(0.85f, 1.f);
    }
    if (layer.scatter > 0) {
      start += layer.every * layer.scatter * stray.Range(-0.5f, 0.5f);
      volume *= 1 - layer.scatter * stray.value();
    }
    // A rest makes no tone but has used up its place in time. The seed moves on for it too.
    if (frequency > 0) AddTone(layer, frequency, std::max(0.f, start), volume);
    ++seed_;
  }
}

void Synth::AddTone(const SoundLayer& layer, float frequency, float start, float volume) {
  const int size = static_cast<int>(left_.size()), first = ToFrames(start);
  if (!loop_ && first >= size) return;
  // The added block lets the loudness, which trails in ramps, come down to 0. In a loop this may
  // be longer than the buffer; the tone then laps over itself.
  int count = IsLasting(layer) ? size : ToFrames(layer.attack + layer.hold + layer.decay) + kBlock;
  if (!loop_) count = std::min(count, size - first);
  Tone tone{layer, frequency, layer.rate, volume, seed_ * 0x9E3779B9u + take_ * 0x85EBCA6Bu};
  int warmUp = 0;
  if (loop_ && IsLasting(layer)) {  // whole numbers of turns, and filters that have settled
    const float length = static_cast<float>(size) / kRate;
    // In a loop of 2 seconds, 100.3 Hz would make 200.6 turns; it gets 201, so 100.5 Hz. At least
    // one turn is kept, or a low tone would stand still.
    tone.frequency = std::max(1.f, std::round(frequency * length)) / length;
    tone.rate = std::max(1.f, std::round(layer.rate * length)) / length;
    tone.isEven = true;
    // At most a quarter of a second and no longer than the loop, in whole blocks so that one
    // begins exactly at 0.
    warmUp = std::min(kRate / 4, size) / kBlock * kBlock;
  }
  tone.Begin(warmUp);

  // The squares of both shares add up to 1, so a sound is equally strong wherever it is panned; in
  // the middle each side gets 0.71.
  const float toLeft = stereo_ ? std::sqrt((1 - layer.pan) / 2) : 1;
  const float toRight = std::sqrt((1 + layer.pan) / 2);
  for (int block = -warmUp; block < count; block += kBlock) {
    tone.BeginBlock(block, count);
    const int end = std::min(kBlock, count - block);
    int to = (first + std::max(0, block)) % size;
    for (int i = 0; i < end; ++i) {
      // The warm-up uses the places at the loop's end, so that noise leads into the beginning just
      // as it will when the loop comes round.
      const float value = tone.Next(block + i + (block < 0 ? size : 0), i);
      // The tone had to be worked out all the same, to move its turn and filters on.
      if (block < 0) continue;
      left_[to] += value * toLeft;
      if (stereo_) right_[to] += value * toRight;
      if (++to == size) to = 0;
    }
  }
}

/// Of both sides.
static float Loudest(const std::vector<float>& left, const std::vector<float>& right) {
  float loudest = 0;
  for (const auto* side : {&left, &right})
    for (const float value : *side) loudest = std::max(loudest, std::fabs(value));
  return loudest;
}

void Synth::Press(float drive) {
  // One measure for both sides, so that the balance between them stays.
  const float loudest = Loudest(left_, right_);
  if (drive <= 0 || loudest <= 0) return;
  // A drive of 0.5 lifts the peak to 4.5, which is bent to nearly 1, while a tenth of the peak
  // becomes 0.45 and ends at 0.42.
  const float push = (1 + 7 * drive) / loudest;
  for (auto* side : {&left_, &right_})
    for (float& value : *side) value = std::tanh(value * push);
}

void Synth::AddRoom(float share, float seconds) {
  if (share <= 0 || seconds <= 0) return;
  left_.resize(left_.size() + Echo(loop_, share, seconds));
  if (stereo_) right_.resize(left_.size());
  Reverb room(seconds);
  // Each call moves the room on by a frame, so frames must go through once and in order.
  const auto echo = [&](std::size_t i) {
    return room(stereo_ ? (left_[i] + right_[i]) / 2 : left_[i]);
  };
  const std::size_t ringing = std::min<std::size_t>(left_.size(), ToFrames(seconds));
  // This pass only fills the room's lines; it must run before the buffers are overwritten, as it
  // needs the dry sound.
  if (loop_)  // what rings over its end comes first
    for (std::size_t i = left_.size() - ringing; i < left_.size(); ++i) echo(i);
  for (std::size_t i = 0; i < left_.size(); ++i) {
    const auto [left, right] = echo(i);
    left_[i] = left_[i] * (1 - share) + (stereo_ ? left : (left + right) * 0.7f) * share;
    if (stereo_) right_[i] = right_[i] * (1 - share) + right * share;
  }
}

std::vector<float> Synth::Finish(float volume) && {
  const float loudest = Loudest(left_, right_);
  // Silence stays silence instead of being divided by 0.
  const float scale = loudest > 0 ? volume / loudest : 0;

  const int size = static_cast<int>(left_.size());
  const int fade = loop_ ? 0 : std::min(size, kRate / 100);
  std::vector<float> values;
  values.reserve(left_.size() + right_.size() + 2);  // and the first frame again
  for (int i = 0; i < size; ++i) {
    // Falls to 0 over the last hundredth of a second. In a loop `fade` is 0 and the condition
    // never holds, so nothing is divided by it.
    const float gain = i > size - fade ? scale * (size - i) / fade : scale;
    values.push_back(left_[i] * gain);
    if (stereo_) values.push_back(right_[i] * gain);
  }
  return values;
}

}  // namespace engine
