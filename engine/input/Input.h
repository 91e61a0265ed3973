#pragma once

#include <string>
#include <string_view>

#include "engine/base/Vector.h"
#include "engine/input/KeyCode.h"

namespace engine {

/// Keys and mouse by code, for what no player needs to rebind. Answers hold for a whole frame.
struct Input {
  static bool GetKey(KeyCode key);      ///< held
  static bool GetKeyDown(KeyCode key);  ///< went down in this frame
  static bool GetKeyUp(KeyCode key);

  // 0 left, 1 right, 2 middle.
  static bool GetMouseButton(int button);
  static bool GetMouseButtonDown(int button);
  static bool GetMouseButtonUp(int button);

  static Vector2 mousePosition();   ///< in pixels from the lower left corner of the window
  static float mouseScrollDelta();  ///< notches of the wheel in this frame, up is positive
  /// In this frame; Backspace is '\b'. While somebody asks for it, letters, digits and the space
  /// count for no key.
  static const std::string& typedText();
  /// Applies what was typed in this frame.
  static void Edit(std::string& text);

  /// An axis action of the first player, by name.
  static float GetAxis(std::string_view name);
  static float GetAxisRaw(std::string_view name) { return GetAxis(name); }
};

/// The mouse pointer. A locked one stays where it is, unseen, and only tells how the mouse moves.
struct Cursor {
  static bool IsLocked();
  static void SetLocked(bool locked);
  static bool IsVisible();
  static void SetVisible(bool visible);
};

}  // namespace engine
