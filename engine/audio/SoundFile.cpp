/*
 * Writes a 16-bit stereo WAV: a head with size zero first, then blocks drawn from the mixer as
 * time passes, and at destruction the head again with the final size.
 */
#include "engine/audio/SoundFile.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <vector>

#include "engine/audio/AudioClip.h"
#include "engine/audio/Mixer.h"
#include "engine/base/Text.h"

namespace engine {

constexpr int kChannels = 2, kBytes = 2;  // of each value

SoundFile::SoundFile(const std::string& path) : path_(path), file_(path, std::ios::binary) {
  WriteHead();
  Check();
}

SoundFile::~SoundFile() {
  // The head has the same length both times, so writing it again covers the old one and leaves the
  // sound after it untouched.
  file_.seekp(0);
  WriteHead();  // now that its size is known
}

void SoundFile::Check() const {
  if (!file_) throw std::runtime_error(Text(path_, " can't be written"));
}

void SoundFile::WriteHead() {
  const auto put = [this](std::uint32_t value, int bytes) {
    // Lowest byte first, as WAV wants it.
    for (; bytes > 0; --bytes, value >>= 8) file_.put(static_cast<char>(value & 0xFF));
  };
  file_ << "RIFF";
  // Counts all that follows this field: 36 more bytes of head, then the sound.
  put(36 + size_, 4);
  file_ << "WAVEfmt ";
  put(16, 4);
  put(1, 2);  // plain numbers
  put(kChannels, 2);
  put(AudioClip::kRate, 4);
  put(AudioClip::kRate * kChannels * kBytes, 4);
  put(kChannels * kBytes, 2);
  put(8 * kBytes, 2);
  file_ << "data";
  put(size_, 4);
}

void SoundFile::Listen(float seconds) {
  constexpr int kStretch = 512;  // samples; volumes move within as many, as on a device
  owed_ += double(seconds) * AudioClip::kRate;
  std::vector<float> heard(kStretch * kChannels);
  // Only whole stretches are rendered; with 1300 samples owed, two are written and 276 wait for
  // the next call.
  for (; owed_ >= kStretch; owed_ -= kStretch) {
    Mixer::Render(heard.data(), kStretch);
    for (const float value : heard) {
      const auto number = std::lrint(std::clamp(value, -1.f, 1.f) * 32767);
      file_.put(static_cast<char>(number & 0xFF)).put(static_cast<char>(number >> 8 & 0xFF));
    }
    size_ += kStretch * kChannels * kBytes;
  }
  Check();
}

}  // namespace engine
