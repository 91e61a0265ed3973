/*
 * Answers from the state that the keyboard and mouse controllers took on when InputKit::Read last
 * delivered the waiting events; nothing here changes those controllers. The only state kept here
 * is the two flags of the pointer, which go to Devices together whenever one of them changes.
 */
#include "engine/input/Input.h"

#include "engine/base/Static.h"
#include "engine/input/Devices.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"

namespace engine {

ENUM(KeyCode, None, Backspace, Tab, Return, Pause, Escape, Space, Quote, Comma, Minus, Period,
     Slash, Alpha0, Alpha1, Alpha2, Alpha3, Alpha4, Alpha5, Alpha6, Alpha7, Alpha8, Alpha9,
     Semicolon, Less, Equals, LeftBracket, Backslash, RightBracket, BackQuote, A, B, C, D, E, F, G,
     H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z, Delete, Keypad0, Keypad1, Keypad2,
     Keypad3, Keypad4, Keypad5, Keypad6, Keypad7, Keypad8, Keypad9, KeypadPeriod, KeypadDivide,
     KeypadMultiply, KeypadMinus, KeypadPlus, KeypadEnter, UpArrow, DownArrow, RightArrow,
     LeftArrow, Insert, Home, End, PageUp, PageDown, F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11,
     F12, NumLock, CapsLock, ScrollLock, RightShift, LeftShift, RightControl, LeftControl, RightAlt,
     LeftAlt, Print, Mouse0, Mouse1, Mouse2, Mouse3, Mouse4, Mouse5, Mouse6)

namespace {

Controller::State Read(KeyCode key) {
  // This needs the mouse buttons to come after all keys in KeyCode: Space goes to the keyboard,
  // Mouse0 and Mouse6 to the mouse. InputEvents divides them the same way when it writes.
  const Controller& owner = key >= KeyCode::Mouse0 ? InputKit::Mouse() : InputKit::Keyboard();
  return owner.Read(static_cast<int>(key));
}

KeyCode Button(int number) {
  return static_cast<KeyCode>(static_cast<int>(KeyCode::Mouse0) + number);
}

Static<bool> locked, hidden;

void ShowCursor() { Devices::SetCursor(!*hidden, *locked); }

}  // namespace

bool Input::GetKey(KeyCode key) {
  const Controller::State state = Read(key);
  return state.held || state.pressed;  // also a tap within this frame, as for actions
}
bool Input::GetKeyDown(KeyCode key) { return Read(key).pressed; }
bool Input::GetKeyUp(KeyCode key) { return Read(key).released; }
bool Input::GetMouseButton(int button) { return GetKey(Button(button)); }
bool Input::GetMouseButtonDown(int button) { return GetKeyDown(Button(button)); }
bool Input::GetMouseButtonUp(int button) { return GetKeyUp(Button(button)); }

Vector2 Input::mousePosition() { return *InputEvents::pointer; }
float Input::mouseScrollDelta() { return InputKit::Mouse().Read(kMouseWheel).value; }
const std::string& Input::typedText() {
  // Deliver takes this back in each frame, so a text field has to ask in every frame to keep its
  // letters from counting as keys. The first request works from the next frame on.
  InputEvents::isTextAsked = true;
  return *InputEvents::typed;
}

void Input::Edit(std::string& text) {
  for (const char letter : typedText()) {
    if (letter != '\b') {
      text += letter;
      continue;
    }
    // A character of UTF-8 has one first byte and maybe more, which look like 10xxxxxx.
    while (!text.empty() && (text.back() & 0xC0) == 0x80) text.pop_back();
    // For "é", the bytes C3 A9, the loop above drops A9 and this drops C3. A plain ASCII letter is
    // dropped here alone, and an empty text stays empty.
    if (!text.empty()) text.pop_back();
  }
}

float Input::GetAxis(std::string_view name) { return InputKit::Player()->GetAxis(name); }

bool Cursor::IsLocked() { return *locked; }
bool Cursor::IsVisible() { return !*hidden; }

void Cursor::SetLocked(bool lock) {
  locked = lock;
  ShowCursor();
}

void Cursor::SetVisible(bool visible) {
  hidden = !visible;
  ShowCursor();
}

}  // namespace engine
