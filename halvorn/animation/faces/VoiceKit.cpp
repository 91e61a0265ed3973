/*
 * Tells which known sounds a voice is nearest to. Spectrum takes the strength of each frequency
 * from a source, and Extract condenses that into a few features that depend on the shape of the
 * spectrum and hardly on its loudness. Classify compares them with features made by the same
 * Extract from artificial spectra of the known sounds. Label and ForFace then turn the matches
 * into shares for the shapes of a face. The same accuracy has to be used all along, as it sets the
 * number of features.
 */
#include "halvorn/animation/faces/VoiceKit.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <map>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/Transform.h"

namespace halvorn {
namespace {

constexpr int kSpectrum = VoiceKit::kSpectrum;

// A deep voice; a high one sings the same a sixth higher.
struct KnownSound {
  float first, second;  ///< Hz, where the throat and the mouth resound
  float opening;
};
// The order matters: row n belongs to viseme n, as Label compares the two numbers.
constexpr KnownSound kSounds[VoiceKit::kVisemes] = {
    {750, 1200, 1},    {500, 1850, 0.95f}, {300, 2300, 0.85f},
    {480, 850, 0.95f}, {320, 700, 0.8f},   {3800, 5600, 0.8f},
};

// Steps of equal size in mel grow wider in hertz, about as hearing does; FromMel is the exact
// inverse.
float ToMel(float hertz) { return 1127 * std::log(1 + hertz / 700); }
float FromMel(float mel) { return 700 * (std::exp(mel / 1127) - 1); }

using Wave = std::vector<std::complex<float>>;

/// In place; as many values as a power of 2.
void Transformed(Wave& wave) {
  const std::size_t count = wave.size();
  for (std::size_t i = 1, j = 0; i < count; ++i) {
    std::size_t bit = count / 2;
    // Counts j upwards with its bits mirrored: for 8 values i = 1, 2, 3 gives j = 4, 2, 6. The
    // swap below happens only for i < j, or each pair would be swapped back.
    for (; j & bit; bit /= 2) j ^= bit;
    j ^= bit;
    if (i < j) std::swap(wave[i], wave[j]);
  }
  // Joins neighbouring transforms of half the length into one, doubling until the whole is done.
  // This needs the mirrored order made above.
  for (std::size_t length = 2; length <= count; length *= 2) {
    const std::complex<float> step = std::polar(1.f, -2 * Mathf::kPi / static_cast<float>(length));
    for (std::size_t start = 0; start < count; start += length) {
      std::complex<float> turn = 1;
      for (std::size_t i = start; i < start + length / 2; ++i, turn *= step) {
        const std::complex<float> other = wave[i + length / 2] * turn;
        wave[i + length / 2] = wave[i] - other;
        wave[i] += other;
      }
    }
  }
}

VoiceKit::Features SpectrumOf(const KnownSound& sound, float pitch) {
  VoiceKit::Features spectrum(kSpectrum);
  const auto resounds = [](float hertz, float at) {
    // A peak of height 1 that falls to half at this width to either side: for 750 Hz it is 120, so
    // at 630 and 870 Hz.
    const float off = (hertz - at) / (60 + at * 0.08f);
    return 1 / (1 + off * off);
  };
  for (int i = 0; i < kSpectrum; ++i) {
    const float hertz = static_cast<float>(i) * VoiceKit::BinWidth();
    spectrum[i] = 0.002f + resounds(hertz, sound.first * pitch) +
                  0.5f * resounds(hertz, sound.second * pitch);
  }
  return spectrum;
}

/// The features of all known sounds.
const std::vector<VoiceKit::Features>& Known(int voiceType, int accuracy) {
  static std::map<std::pair<int, int>, std::vector<VoiceKit::Features>> all;
  // Made on first use and kept. A std::map doesn't move its values, so a returned reference stays
  // valid when others are added.
  std::vector<VoiceKit::Features>& known = all[{voiceType, accuracy}];
  if (!known.empty()) return known;
  const VoiceKit::Tables tables(accuracy);
  for (const KnownSound& sound : kSounds) {
    // A new one for each sound, or it would be averaged with the sounds before it.
    VoiceKit::History history;
    known.push_back(
        VoiceKit::Extract(SpectrumOf(sound, voiceType == 0 ? 1 : 1.18f), tables, history));
  }
  return known;
}

}  // namespace

const VoiceKit::Level& VoiceKit::LevelOf(int accuracy) {
  static constexpr Level levels[] = {{150, 4000, 10}, {100, 6000, 16}, {80, 8000, 24}};
  return levels[std::clamp(accuracy, 0, 2)];
}

// The spectrum has half as many values as there are samples, so value i stands for i times this
// many hertz.
float VoiceKit::BinWidth() { return AudioClip::kRate / (2.f * kSpectrum); }

VoiceKit::Tables::Tables(int accuracy)
    : accuracy(accuracy),
      lowBin(Mathf::RoundToInt(static_cast<float>(LevelOf(accuracy).lowest) / BinWidth())),
      highBin(Mathf::RoundToInt(static_cast<float>(LevelOf(accuracy).highest) / BinWidth())),
      melFilterBank(MelFilterBank(accuracy)),
      dctMatrix(DctMatrix(accuracy)),
      lifter(Lifter(accuracy)) {}

VoiceKit::Matrix VoiceKit::MelFilterBank(int accuracy) {
  const Level& level = LevelOf(accuracy);
  const float low = ToMel(static_cast<float>(level.lowest));
  // One step more than there are bands, so that the last triangle ends at the highest frequency.
  // The middle of each band is where the next one begins.
  const float step =
      (ToMel(static_cast<float>(level.highest)) - low) / static_cast<float>(level.bands + 1);
  Matrix bank(level.bands, Features(kSpectrum));
  for (int band = 0; band < level.bands; ++band) {
    const float from = FromMel(low + step * static_cast<float>(band));
    const float middle = FromMel(low + step * static_cast<float>(band + 1));
    const float to = FromMel(low + step * static_cast<float>(band + 2));
    for (int i = 0; i < kSpectrum; ++i) {
      const float hertz = static_cast<float>(i) * BinWidth();
      bank[band][i] =
          std::max(0.f, std::min((hertz - from) / (middle - from), (to - hertz) / (to - middle)));
    }
    // The lowest ones are narrower than the values lie apart.
    bank[band][Mathf::RoundToInt(middle / BinWidth())] = 1;
  }
  return bank;
}

VoiceKit::Matrix VoiceKit::DctMatrix(int accuracy) {
  const int bands = LevelOf(accuracy).bands;
  Matrix matrix(bands / 2, Features(bands));  // the rest tells the pitch of the voice
  for (int i = 0; i < bands / 2; ++i)
    for (int band = 0; band < bands; ++band)
      matrix[i][band] = std::cos(Mathf::kPi * static_cast<float>(i + 1) *
                                 (static_cast<float>(band) + 0.5f) / static_cast<float>(bands));
  return matrix;
}

VoiceKit::Features VoiceKit::Lifter(int accuracy) {
  const int count = LevelOf(accuracy).bands / 2;
  Features lifter(count);
  for (int i = 0; i < count; ++i)
    lifter[i] =
        1 + static_cast<float>(count) / 2 *
                std::sin(Mathf::kPi * static_cast<float>(i + 1) / static_cast<float>(count + 1));
  return lifter;
}

VoiceKit::Features VoiceKit::Spectrum(const AudioSource& voice) {
  std::vector<float> heard(2 * kSpectrum);
  voice.GetOutputData(heard);
  Wave wave(heard.size());
  for (std::size_t i = 0; i < heard.size(); ++i)  // fades in and out, or its edges would be heard
    wave[i] = heard[i] * (0.5f - 0.5f * std::cos(Mathf::kPi * static_cast<float>(i) / kSpectrum));
  Transformed(wave);
  Features spectrum(kSpectrum);
  // For real input the second half of the transform mirrors the first, so half is enough.
  for (int i = 0; i < kSpectrum; ++i) spectrum[i] = std::abs(wave[i]);
  return spectrum;
}

VoiceKit::Features VoiceKit::Extract(const Features& spectrum, const Tables& tables,
                                     History& history) {
  Features bands;
  for (const Features& filter : tables.melFilterBank) {
    float sum = 0;
    for (int i = tables.lowBin; i <= tables.highBin; ++i) sum += spectrum[i] * filter[i];
    bands.push_back(sum);
  }
  // What is much quieter than the rest is only the room.
  const float loudest = std::max(*std::ranges::max_element(bands), 1e-6f);
  // The loudest band becomes about 0.03 and an empty one about -3.5, however loud the voice is.
  // Without the added 0.03 an empty band would have no finite logarithm.
  for (float& band : bands) band = std::log(band / loudest + 0.03f);
  Features features;
  for (std::size_t i = 0; i < tables.dctMatrix.size(); ++i) {
    float sum = 0;
    for (std::size_t band = 0; band < bands.size(); ++band)
      sum += tables.dctMatrix[i][band] * bands[band];
    features.push_back(sum * tables.lifter[i]);
  }
  Features smooth = features;
  float count = 1;
  for (const Features& before : history) {
    // Skips what is still empty at the start, and features of another accuracy.
    if (before.size() != features.size()) continue;
    for (std::size_t i = 0; i < smooth.size(); ++i) smooth[i] += before[i];
    ++count;
  }
  for (float& value : smooth) value /= count;
  // The older one moves on before its place is taken. What is kept is not smoothed, so a sound is
  // gone from the average after three calls.
  history[1] = std::move(history[0]);
  history[0] = std::move(features);
  return smooth;
}

std::array<VoiceKit::Match, 3> VoiceKit::Classify(const Features& features, int voiceType,
                                                  int accuracy) {
  const std::vector<Features>& known = Known(voiceType, accuracy);
  std::array<Match, kVisemes> all;
  for (int sample = 0; sample < kVisemes; ++sample) {
    // Not 0, so that a perfect match doesn't divide by 0.
    float distance = 1e-4f;
    for (std::size_t i = 0; i < features.size(); ++i) {
      const float off = features[i] - known[sample][i];
      distance += off * off;
    }
    all[sample] = {sample, 1 / distance};
  }
  std::ranges::sort(all, std::greater(), &Match::weight);
  std::array<Match, 3> nearest{all[0], all[1], all[2]};
  const float sum = nearest[0].weight + nearest[1].weight + nearest[2].weight;
  // Makes the three weights add up to 1: squared distances of 1, 2 and 4 give about 0.57, 0.29 and
  // 0.14.
  for (Match& match : nearest) match.weight /= sum;
  return nearest;
}

float VoiceKit::Label(int sample, int column) {
  // The column after the last viseme holds how far the mouth opens; the others are 1 for the sound
  // itself and 0 elsewhere.
  return column == kVisemes ? kSounds[sample].opening : static_cast<float>(sample == column);
}

std::vector<float> VoiceKit::ForFace(const std::array<float, kVisemes>& visemes, int faceTemplate) {
  if (faceTemplate == 0) return {visemes.begin(), visemes.end()};
  // Merges sounds that share a shape: 0.2 for A, 0.5 for E and 0.3 for O become 0.5, 0.2, 0.3.
  return {visemes[kE] + visemes[kI] + visemes[kS], visemes[kA], visemes[kO] + visemes[kU]};
}

float VoiceKit::WithoutDistance(float loudness, const AudioSource& voice,
                                Ref<AudioListener> listener) {
  constexpr float kLeast = 0.02f;  // too far to be heard: noise would be all there is
  const Vector3 ears = listener ? listener->transform->Position() : Ears::Now().position;
  const float distance = Vector3::Distance(ears, voice.transform->Position());
  // near is a divisor and mustn't be 0, and far mustn't be less than near, as std::clamp requires.
  const float near = std::max(voice.minDistance, 0.01f), far = std::max(near, voice.maxDistance);
  // For a near of 1 and a far of 11, a distance of 6 leaves half in the linear mode; otherwise a
  // distance of 4 leaves a quarter.
  const float reaches = voice.rolloffMode == AudioRolloffMode::Linear
                            ? 1 - Mathf::InverseLerp(near, far, distance)
                            : near / std::clamp(distance, near, far);
  // Undoes the loss by dividing, at most fiftyfold. With a spatialBlend of 0 distance takes
  // nothing away, and the loudness stays as it is.
  return loudness / std::max(kLeast, Mathf::Lerp(1, reaches, voice.spatialBlend));
}

}  // namespace halvorn
