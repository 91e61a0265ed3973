#pragma once

#include <fstream>
#include <string>

#include "engine/audio/SoundEngine.h"
#include "engine/audio/SoundFile.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Keeps what the player hears, and beside it, line by line, when each event began.
class Recording {
 public:
  /// As folder/seed.wav and folder/seed.txt.
  Recording(const std::string& folder, int seed);

  void Listen(float seconds);  ///< after each frame

 private:
  SoundFile sound_;
  std::ofstream events_;
  SoundCapture posts_;
  double time_ = 0;  ///< seconds of it
};

}  // namespace halvorn
