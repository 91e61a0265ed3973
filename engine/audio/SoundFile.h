#pragma once

#include <cstdint>
#include <fstream>
#include <string>

namespace engine {

/// Keeps what is heard, frame after frame, as a WAV file. Nobody else may listen meanwhile.
class SoundFile {
 public:
  /// Throws std::runtime_error when it can't be written.
  explicit SoundFile(const std::string& path);
  ~SoundFile();
  SoundFile(const SoundFile&) = delete;

  /// Throws like the constructor, say when the disk is full.
  void Listen(float seconds);

 private:
  void Check() const;
  void WriteHead();

  std::string path_;
  std::ofstream file_;
  std::uint32_t size_ = 0;  ///< bytes of sound
  double owed_ = 0;         ///< samples that have passed and aren't written yet
};

}  // namespace engine
