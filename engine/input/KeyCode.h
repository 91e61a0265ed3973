#pragma once

namespace engine {

/// Keys and mouse buttons. Scenes and settings store the numbers; letters and signs are the
/// characters that an American keyboard has in their place.
enum class KeyCode : int {
  None = 0,
  Backspace = 8,
  Tab = 9,
  Return = 13,
  Pause = 19,
  Escape = 27,
  Space = 32,
  Quote = 39,
  Comma = 44,
  Minus = 45,
  Period = 46,
  Slash = 47,
  // clang-format off
  Alpha0 = 48, Alpha1, Alpha2, Alpha3, Alpha4, Alpha5, Alpha6, Alpha7, Alpha8, Alpha9,
  Semicolon = 59,
  Less = 60,  ///< between the left shift and Z, where American keyboards have none
  Equals = 61,
  LeftBracket = 91, Backslash, RightBracket,
  BackQuote = 96,
  A = 97, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
  Delete = 127,
  Keypad0 = 256, Keypad1, Keypad2, Keypad3, Keypad4, Keypad5, Keypad6, Keypad7, Keypad8, Keypad9,
  KeypadPeriod, KeypadDivide, KeypadMultiply, KeypadMinus, KeypadPlus, KeypadEnter,
  UpArrow = 273, DownArrow, RightArrow, LeftArrow, Insert, Home, End, PageUp, PageDown,
  F1 = 282, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
  NumLock = 300, CapsLock, ScrollLock,
  RightShift, LeftShift, RightControl, LeftControl, RightAlt, LeftAlt,
  Print = 316,
  Mouse0 = 323, Mouse1, Mouse2,    ///< left, right, middle
  Mouse3, Mouse4, Mouse5, Mouse6,  ///< at its side; few have more than the first two
  // clang-format on
};

}  // namespace engine
