#pragma once

#include <string>
#include <vector>

namespace engine {

/// The running program.
struct Application {
  /// False while data is prepared outside of play: nothing may create itself then.
  static inline bool isPlaying = true;
  /// What it was started with, without its own name; the launcher writes it.
  static inline std::vector<std::string> arguments;
};

}  // namespace engine
