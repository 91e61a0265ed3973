#include "engine/input/Input.h"

#include "engine/base/Static.h"
#include "engine/input/Devices.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"

namespace engine {
namespace {

Controller::State Read(int element) {
  const bool ofMouse = element >= static_cast<int>(KeyCode::Mouse0);
  return InputKit::Controllers()[ofMouse ? 1 : 0]->Read(element);
}

KeyCode Button(int number) {
  return static_cast<KeyCode>(static_cast<int>(KeyCode::Mouse0) + number);
}

Static<bool> locked, hidden;

void ShowCursor() { Devices::SetCursor(!*hidden, *locked); }

}  // namespace

bool Input::GetKey(KeyCode key) { return Read(static_cast<int>(key)).IsHeld(); }
bool Input::GetKeyDown(KeyCode key) { return Read(static_cast<int>(key)).pressed; }
bool Input::GetKeyUp(KeyCode key) { return Read(static_cast<int>(key)).released; }
bool Input::GetMouseButton(int button) { return GetKey(Button(button)); }
bool Input::GetMouseButtonDown(int button) { return GetKeyDown(Button(button)); }
bool Input::GetMouseButtonUp(int button) { return GetKeyUp(Button(button)); }

Vector2 Input::mousePosition() { return *InputEvents::pointer; }
float Input::mouseScrollDelta() { return Read(kMouseWheel).value; }
const std::string& Input::typedText() { return *InputEvents::typed; }

void Input::Edit(std::string& text) {
  for (const char letter : typedText()) {
    if (letter != '\b') {
      text += letter;
      continue;
    }
    // A character of UTF-8 has one first byte and maybe more, which look like 10xxxxxx.
    while (!text.empty() && (text.back() & 0xC0) == 0x80) text.pop_back();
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
