#pragma once

#include <string>

#include "engine/input/KeyCode.h"

namespace engine {

class Controller;

// Axes, beside the numbers of buttons.
constexpr int kMouseX = 340, kMouseY = 341, kMouseWheel = 342;
constexpr int kFirstJoystickAxis = 32;

/// The keyboard, mouse and game controllers of this machine. Without a window there are none.
struct Devices {
  static void Read();  ///< tells InputEvents what happened since the last call
  static void Vibrate(const Controller& controller);
  static void Close();  ///< or a controller vibrates on, long after whoever left the game
  static void SetCursor(bool visible, bool locked);
  /// What this keyboard types with a key: "Z" for W on a French one. Empty for keys that type
  /// nothing, and without a window.
  static std::string SignOn(KeyCode key);
};

}  // namespace engine
