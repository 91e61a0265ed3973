#pragma once

#include <string>
#include <vector>

namespace engine {

/// The running program.
struct Application {
  /// False while scenes and prefabs are read, or data is prepared outside of play: nothing may
  /// create itself then. A component that records something about its place in a prefab does so in
  /// OnFieldsChanged at that time.
  static inline bool isPlaying = true;
  static inline bool isFocused = true;  ///< whether the window has the keyboard
  /// What it was started with, without its own name; the launcher writes it.
  static inline std::vector<std::string> arguments;

  /// The folder of the content, assets/.
  static const std::string& dataPath();
  static void SetDataPath(std::string folder);
  /// The folder of saves, options and reports. As long as nobody has set one, each game in this
  /// process has an empty one of its own that vanishes with it.
  static const std::string& persistentDataPath();
  static void SetPersistentDataPath(std::string folder);
  /// Set by the launcher when that folder will vanish with the game, since the player's can't be
  /// used. Not inline: the launcher and the game, which it loads later, would have one each.
  static bool forgetsData;

  /// Ends the program after this frame.
  static void Quit(int exitCode = 0);
  static bool IsQuitting();
  static int ExitCode();
};

}  // namespace engine
