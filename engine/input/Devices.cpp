#include "engine/input/Devices.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/graphics/Screen.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/input/InputScript.h"
#include "engine/scene/Frame.h"

namespace engine {
namespace {

// Of a stick's way; what lies between is spread over the whole range. Worn ones reach no further.
constexpr float kDeadZone = 0.15f, kFullyOver = 0.95f;

struct Joystick {
  SDL_GameController* device;
  SDL_JoystickID id;
  Ref<Controller> controller;
};
std::vector<Joystick> joysticks;
bool open = false;
Uint32 unseen = 0;  ///< buttons of the mouse that were down when the window went away
Uint32 risen = 0;   ///< those of them that have risen elsewhere

/// What an American keyboard types, from SDL_SCANCODE_A on.
constexpr std::string_view kSigns = "abcdefghijklmnopqrstuvwxyz1234567890\r\x1b\b\t -=[]\\\\;'`,./";

/// One that waits for a letter, as beside Backspace on German keyboards. SDL can't say which.
bool IsAccent(SDL_Keycode key) { return key == SDL_SCANCODE_TO_KEYCODE(SDL_SCANCODE_UNKNOWN); }

/// Keys that type a sign are told by their place, so that hands find W, A, S and D on any keyboard;
/// all others by what they do, which the player may have exchanged.
KeyCode FindKey(const SDL_Keysym& pressed) {
  using enum KeyCode;
  SDL_Keycode key = pressed.sym;
  const std::size_t place = pressed.scancode - SDL_SCANCODE_A;
  const bool typesSign =
      IsAccent(key) || (key > ' ' && key != SDLK_DELETE && !(key & SDLK_SCANCODE_MASK));
  if (typesSign && place < kSigns.size()) key = kSigns[place];
  if (typesSign && pressed.scancode == SDL_SCANCODE_NONUSBACKSLASH) return Less;
  if (key > 0 && key < 128) return static_cast<KeyCode>(key);
  if (key >= SDLK_F1 && key <= SDLK_F12)
    return static_cast<KeyCode>(static_cast<int>(F1) + key - SDLK_F1);
  if (key >= SDLK_KP_1 && key <= SDLK_KP_9)
    return static_cast<KeyCode>(static_cast<int>(Keypad1) + key - SDLK_KP_1);
  static constexpr std::pair<SDL_Keycode, KeyCode> kOthers[] = {
      {SDLK_KP_0, Keypad0},
      {SDLK_KP_PERIOD, KeypadPeriod},
      {SDLK_KP_DIVIDE, KeypadDivide},
      {SDLK_KP_MULTIPLY, KeypadMultiply},
      {SDLK_KP_MINUS, KeypadMinus},
      {SDLK_KP_PLUS, KeypadPlus},
      {SDLK_KP_ENTER, KeypadEnter},
      {SDLK_UP, UpArrow},
      {SDLK_DOWN, DownArrow},
      {SDLK_RIGHT, RightArrow},
      {SDLK_LEFT, LeftArrow},
      {SDLK_INSERT, Insert},
      {SDLK_HOME, Home},
      {SDLK_END, End},
      {SDLK_PAGEUP, PageUp},
      {SDLK_PAGEDOWN, PageDown},
      {SDLK_PAUSE, Pause},
      {SDLK_NUMLOCKCLEAR, NumLock},
      {SDLK_CAPSLOCK, CapsLock},
      {SDLK_SCROLLLOCK, ScrollLock},
      {SDLK_RSHIFT, RightShift},
      {SDLK_LSHIFT, LeftShift},
      {SDLK_RCTRL, RightControl},
      {SDLK_LCTRL, LeftControl},
      {SDLK_RALT, RightAlt},
      {SDLK_LALT, LeftAlt},
      {SDLK_PRINTSCREEN, Print},
  };
  for (const auto& [code, name] : kOthers)
    if (code == key) return name;
  return None;
}

void SetKey(KeyCode key, bool down) {
  if (key == KeyCode::None) return;
  down ? InputEvents::Press(key) : InputEvents::Release(key);
}

KeyCode FindMouseButton(int button) {
  switch (button) {
    case SDL_BUTTON_LEFT:
      return KeyCode::Mouse0;
    case SDL_BUTTON_RIGHT:
      return KeyCode::Mouse1;
    case SDL_BUTTON_MIDDLE:
      return KeyCode::Mouse2;
    case SDL_BUTTON_X1:
      return KeyCode::Mouse3;
    case SDL_BUTTON_X2:
      return KeyCode::Mouse4;
    case SDL_BUTTON_X2 + 1:
      return KeyCode::Mouse5;
    case SDL_BUTTON_X2 + 2:
      return KeyCode::Mouse6;
    default:
      return KeyCode::None;
  }
}

/// Where the pointer is, in pixels of a window from its upper left corner.
void PointMouse(Uint32 window, int x, int y) {
  if (SDL_GetRelativeMouseMode()) return;
  int width = 0, height = 0;
  SDL_GetWindowSize(SDL_GetWindowFromID(window), &width, &height);
  if (width <= 0 || height <= 0) return;
  const Rect shown = Screen::PictureIn(width, height);
  InputEvents::PointMouse({(float(x) - shown.x) * Screen::width() / shown.width,
                           (float(height - y) - shown.y) * Screen::height() / shown.height});
}

constexpr Uint32 kSettleTime = 500;  // milliseconds
Uint32 settlesAt = 0;  ///< SDL's time at which a window rests that was moved or resized

void MoveMouse(const SDL_MouseMotionEvent& motion) {
  if (!Application::isFocused) return;  // it moves in somebody else's window
  InputEvents::MoveMouse({float(motion.xrel), float(-motion.yrel)});
  // A window that changes slips away under a resting pointer, which is told as if that had moved.
  const bool rests = motion.xrel == 0 && motion.yrel == 0;
  if (!rests && motion.timestamp >= settlesAt) PointMouse(motion.windowID, motion.x, motion.y);
}

ButtonPrint PrintOn(SDL_GameController* device) {
  switch (SDL_GameControllerGetType(device)) {
    case SDL_CONTROLLER_TYPE_PS3:
    case SDL_CONTROLLER_TYPE_PS4:
      return ButtonPrint::Shapes;
    case SDL_CONTROLLER_TYPE_PS5:
      return ButtonPrint::ShapesAndCreate;
    case SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_PRO:
    case SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_PAIR:
      return ButtonPrint::SwappedLetters;
    case SDL_CONTROLLER_TYPE_XBOXONE:  // and all since
      return ButtonPrint::LettersAndView;
    default:
      return ButtonPrint::Letters;
  }
}

void Add(int index) {
  SDL_GameController* device = SDL_GameControllerOpen(index);
  if (!device) {
    Log::Warning(Text("A controller can't be used: ", SDL_GetError()));
    return;
  }
  joysticks.push_back({device, SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(device)), {}});
}

void Remove(SDL_JoystickID id) {
  const auto found = std::find_if(joysticks.begin(), joysticks.end(),
                                  [=](const Joystick& joystick) { return joystick.id == id; });
  if (found == joysticks.end()) return;
  const Joystick gone = *found;
  joysticks.erase(found);
  if (gone.controller) InputKit::Disconnect(gone.controller);
  SDL_GameControllerClose(gone.device);
}

void Set(SDL_JoystickID id, int element, float value) {
  for (const Joystick& joystick : joysticks)
    if (joystick.id == id) InputEvents::Set(joystick.controller, element, value);
}

/// How far something counts that is moved so far. Worn sticks rest beyond the dead zone, and would
/// turn the view by themselves: they begin later, and soon act as if they hadn't.
float Spread(float far) {
  constexpr float kRest = 0.2f, kEven = 0.3f;
  const auto share = [](float way) { return (way - kDeadZone) / (kFullyOver - kDeadZone); };
  if (far >= kEven) return share(std::min(far, kFullyOver));
  return share(kEven) * std::max(far - kRest, 0.f) / (kEven - kRest);
}

/// A stick rests anywhere in a small circle. Were each axis cut by itself, it would cling to the
/// four main directions.
void MoveStick(const SDL_ControllerAxisEvent& event) {
  SDL_GameController* device = SDL_GameControllerFromInstanceID(event.which);
  const auto read = [&](int axis) {
    // The device tells how it is by now: a trigger pulled within one long frame rests again.
    const Sint16 value =
        axis == event.axis
            ? event.value
            : SDL_GameControllerGetAxis(device, static_cast<SDL_GameControllerAxis>(axis));
    return value / 32767.f;
  };
  const bool isTrigger = event.axis >= SDL_CONTROLLER_AXIS_TRIGGERLEFT;
  const int first = isTrigger ? event.axis : event.axis & ~1;  // across, then down
  const Vector2 way(read(first), isTrigger ? 0 : -read(first + 1));
  const float far = way.Magnitude();
  const Vector2 beyond = far > 0 ? way * (Spread(far) / far) : Vector2();
  Set(event.which, kFirstJoystickAxis + first, beyond.x);
  if (!isTrigger) Set(event.which, kFirstJoystickAxis + first + 1, beyond.y);
}

void TellOfMachine(const SDL_Event& event) {
  switch (event.type) {
    case SDL_QUIT:
      Application::Quit();
      break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) Frame::SetFocused(true);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) Frame::SetFocused(false);
      if (event.window.event == SDL_WINDOWEVENT_MOVED ||
          event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED)
        settlesAt = event.window.timestamp + kSettleTime;
      break;
    case SDL_JOYDEVICEADDED:
      if (const char* name = SDL_JoystickNameForIndex(event.jdevice.which);
          !SDL_IsGameController(event.jdevice.which))
        Log::Warning(Text("Nobody knows which button is which on ", name ? name : "a controller",
                          ": the variable SDL_GAMECONTROLLERCONFIG can tell"));
      break;
    case SDL_CONTROLLERDEVICEADDED:
      Add(event.cdevice.which);
      break;
    case SDL_CONTROLLERDEVICEREMOVED:
      Remove(event.cdevice.which);
      break;
  }
}

/// SDL does so with keys. Where a button rises over no window of ours, nobody tells.
void LetGoOfMouse() {
  unseen = SDL_GetMouseState(nullptr, nullptr);
  for (int button = SDL_BUTTON_LEFT; button <= SDL_BUTTON_X2 + 2; ++button)
    SetKey(FindMouseButton(button), false);
}

/// SDL takes a button that rose elsewhere for pressed, and keeps its next press to itself.
void ReadUnseenButtons() {
  unseen &= SDL_GetMouseState(nullptr, nullptr);  // it has heard of the others by now
  risen &= unseen;
  if (unseen == 0 || !SDL_GetMouseFocus() || SDL_GetMouseFocus() != SDL_GetKeyboardFocus()) return;
  const Uint32 down = SDL_GetGlobalMouseState(nullptr, nullptr);
  for (int button = SDL_BUTTON_LEFT; button <= SDL_BUTTON_RIGHT; ++button)
    if (const Uint32 pressed = SDL_BUTTON(button) & risen & down) {
      SetKey(FindMouseButton(button), true);
      unseen &= ~pressed;
    }
  risen |= unseen & ~down;
}

void TellOfHands(const SDL_Event& event) {
  switch (event.type) {
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) LetGoOfMouse();
      break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      if (event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_BACKSPACE)
        InputEvents::Type("\b");
      if (!event.key.repeat) SetKey(FindKey(event.key.keysym), event.type == SDL_KEYDOWN);
      break;
    case SDL_TEXTINPUT:
      InputEvents::Type(event.text.text);
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      PointMouse(event.button.windowID, event.button.x, event.button.y);
      SetKey(FindMouseButton(event.button.button), event.type == SDL_MOUSEBUTTONDOWN);
      break;
    case SDL_MOUSEMOTION:
      MoveMouse(event.motion);
      break;
    case SDL_MOUSEWHEEL:
      // Whole notches: a touchpad tells of fractions, and each would be a step in a list.
      InputEvents::TurnWheel(static_cast<float>(event.wheel.y));
      break;
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
      Set(event.cbutton.which, event.cbutton.button, event.cbutton.state);
      break;
    case SDL_CONTROLLERAXISMOTION:
      MoveStick(event.caxis);
      break;
  }
}

}  // namespace

void Devices::Read() {
  if (!Screen::Window()) return;
  if (!std::exchange(open, true)) {
    // Buttons are known by their place, on whatever controller: the lowest one confirms.
    SDL_SetHint(SDL_HINT_GAMECONTROLLER_USE_BUTTON_LABELS, "0");
    if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER))
      Log::Warning(Text("Game controllers can't be used: ", SDL_GetError()));
  }
  // Only while somebody asks for text: else the helpers of those who write Chinese or Japanese
  // gather letters for words, and no key arrives.
  if (const bool isAsked = *InputEvents::isTextAsked; isAsked != bool(SDL_IsTextInputActive()))
    isAsked ? SDL_StartTextInput() : SDL_StopTextInput();
  SDL_Event event;
  while (SDL_PollEvent(&event)) {
    TellOfMachine(event);
    if (!InputScript::IsPlaying()) TellOfHands(event);
    // Also when a new game has begun, which knows of none.
    for (Joystick& joystick : joysticks) {
      if (joystick.controller) continue;
      const char* name = SDL_GameControllerName(joystick.device);
      joystick.controller = InputKit::Connect(ControllerKind::Joystick, name ? name : "Controller",
                                              PrintOn(joystick.device));
    }
  }
  if (!InputScript::IsPlaying()) ReadUnseenButtons();
}

void Devices::Vibrate(const Controller& controller) {
  for (const Joystick& joystick : joysticks) {
    if (joystick.controller.Get() != &controller) continue;
    auto strength = [&](int motor) {
      return static_cast<Uint16>(controller.VibrationLevel(motor) * 0xFFFF);
    };
    SDL_GameControllerRumble(joystick.device, strength(0), strength(1), 0xFFFF);
  }
}

void Devices::Close() {
  for (const Joystick& joystick : joysticks) SDL_GameControllerClose(joystick.device);
  joysticks.clear();
}

/// Keys for other scripts bear the letters of an American keyboard, too, and everybody there knows
/// them by those. What they type besides may have no sign here, or be a comma.
static bool TypesLatin() {
  constexpr SDL_Keycode kLastLatin = 0x24F;
  return SDL_GetKeyFromScancode(SDL_SCANCODE_F) <= kLastLatin;
}

std::string Devices::SignOn(KeyCode key) {
  const std::size_t place = kSigns.find(static_cast<char>(key));
  const bool isBesideShift = key == KeyCode::Less;
  if (!Screen::Window() || key <= KeyCode::Space || key >= KeyCode::Delete ||
      (place == kSigns.npos && !isBesideShift) || !TypesLatin())
    return {};
  const auto code = static_cast<SDL_Scancode>(SDL_SCANCODE_A + place);
  const SDL_Keycode typed =
      SDL_GetKeyFromScancode(isBesideShift ? SDL_SCANCODE_NONUSBACKSLASH : code);
  return IsAccent(typed) ? "Accent" : SDL_GetKeyName(typed);
}

/// While it is locked it wanders out of sight. It comes back where it was left, or it would choose
/// whatever lies under it on the page that has set it free.
void Devices::SetCursor(bool visible, bool locked) {
  if (!Screen::Window()) return;
  static SDL_Point left;
  const bool wasLocked = SDL_GetRelativeMouseMode();
  if (locked && !wasLocked) SDL_GetMouseState(&left.x, &left.y);
  SDL_SetRelativeMouseMode(locked ? SDL_TRUE : SDL_FALSE);
  if (!locked && wasLocked && Application::isFocused)  // or it is in somebody else's window
    SDL_WarpMouseInWindow(nullptr, left.x, left.y);
  SDL_ShowCursor(visible ? SDL_ENABLE : SDL_DISABLE);
}

}  // namespace engine
