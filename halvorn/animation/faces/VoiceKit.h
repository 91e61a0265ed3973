#pragma once

#include <array>
#include <vector>

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioListener;
class AudioSource;
}  // namespace engine

namespace halvorn {

/// Hears which sound a voice is making. Its spectrum becomes a few features, which don't depend on
/// how loud or high it is, and those are compared with the features of known sounds.
struct VoiceKit {
  enum Viseme { kA, kE, kI, kO, kU, kS, kVisemes };
  static constexpr int kSpectrum = 512;  ///< values of a spectrum

  /// How fine it listens: the more bands, the better and the dearer.
  struct Level {
    int lowest, highest;  ///< Hz
    int bands;
  };
  static const Level& LevelOf(int accuracy);  ///< 0 to 2
  static float BinWidth();                    ///< Hz

  using Features = std::vector<float>;
  using Matrix = std::vector<std::vector<float>>;
  /// For each band what it takes of each value of the spectrum.
  static Matrix MelFilterBank(int accuracy);
  /// From loudness in bands to the shape of the mouth.
  static Matrix DctMatrix(int accuracy);
  static Features Lifter(int accuracy);

  static Features Spectrum(const AudioSource& voice);

  struct Tables {
    explicit Tables(int accuracy);
    int accuracy;
    int lowBin, highBin;
    Matrix melFilterBank, dctMatrix;
    Features lifter;
  };
  /// Smooths with what it heard the last two times.
  using History = std::array<Features, 2>;
  static Features Extract(const Features& spectrum, const Tables& tables, History& history);

  /// One of the known sounds, and how much this one is like it. All weights make 1.
  struct Match {
    int sample;
    float weight;
  };
  /// The nearest first. A `voiceType` of 0 is a deep voice, 1 a high one.
  static std::array<Match, 3> Classify(const Features& features, int voiceType, int accuracy);
  /// How much of a viseme is in a known sound, 0 to 1; for `kVisemes` how far the mouth is open.
  static float Label(int sample, int column);

  /// What a face can show: 0 has a shape for each viseme, 1 has Wide, Open and Round.
  static std::vector<float> ForFace(const std::array<float, kVisemes>& visemes, int faceTemplate);

  /// As loud as it is where it comes from.
  static float WithoutDistance(float loudness, const AudioSource& voice,
                               Ref<AudioListener> listener);
};

}  // namespace halvorn
