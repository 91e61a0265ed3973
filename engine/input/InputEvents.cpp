#include "engine/input/InputEvents.h"

#include <utility>
#include <vector>

#include "engine/base/Time.h"
#include "engine/input/Devices.h"
#include "engine/input/InputKit.h"

namespace engine {
namespace {

struct Event {
  enum Kind { kSet, kMove, kPoint, kType, kAction } kind;
  Ref<Controller> controller;
  int element = 0;
  float value = 0;
  Vector2 position;
  std::string text;  // typed, or the name of an action
};
Static<std::vector<Event>> waiting;

void SetTo(KeyCode key, float value) {
  Controller& owner = key >= KeyCode::Mouse0 ? InputKit::Mouse() : InputKit::Keyboard();
  InputEvents::Set(&owner, static_cast<int>(key), value);
}

void Move(int axis, float distance) {
  waiting->push_back({Event::kMove, &InputKit::Mouse(), axis, distance, {}, {}});
}

/// Whether somebody has taken the mouse in his hand. Whoever holds a controller may push the table.
bool IsMeant(const Event& event) {
  constexpr float kPush = 8, kPause = 0.5f;  // pixels from where it rested; seconds
  if (event.element == kMouseWheel) return event.value != 0;
  static Static<Vector2> way;
  static Static<float> movedAt;
  if (Time::unscaledTime - std::exchange(*movedAt, Time::unscaledTime) > kPause) *way = {};
  (event.element == kMouseX ? way->x : way->y) += event.value;
  return way->Magnitude() >= kPush;
}

bool IsStick(const Event& event) {
  constexpr int kAxes = 4;  // of two sticks; triggers follow
  return event.controller->kind == ControllerKind::Joystick &&
         event.element >= kFirstJoystickAxis && event.element < kFirstJoystickAxis + kAxes;
}

/// Whether the key writes a letter, a digit, a sign or a space.
bool Writes(const Controller& controller, int element) {
  const auto key = static_cast<KeyCode>(element);
  return controller.kind == ControllerKind::Keyboard && key >= KeyCode::Space &&
         key < KeyCode::Delete && key != KeyCode::BackQuote;  // which may close a console
}

}  // namespace

void InputEvents::Press(KeyCode key) { SetTo(key, 1); }
void InputEvents::Release(KeyCode key) { SetTo(key, 0); }

void InputEvents::Type(std::string_view text) {
  waiting->push_back({Event::kType, {}, 0, 0, {}, std::string(text)});
}

void InputEvents::MoveMouse(Vector2 pixels) {
  Move(kMouseX, pixels.x);
  Move(kMouseY, pixels.y);
}

void InputEvents::PointMouse(Vector2 position) {
  waiting->push_back({Event::kPoint, {}, 0, 0, position, {}});
}

void InputEvents::TurnWheel(float notches) { Move(kMouseWheel, notches); }

void InputEvents::Set(Ref<Controller> controller, int element, float value) {
  waiting->push_back({Event::kSet, controller, element, value, {}, {}});
}

void InputEvents::SetAction(std::string_view action, float value) {
  waiting->push_back({Event::kAction, {}, 0, value, {}, std::string(action)});
}

void InputEvents::Deliver() {
  typed->clear();
  const bool isTyping = std::exchange(*isTextAsked, false);
  const bool isAlone = std::exchange(*isKeyboardAlone, false);

  bool hasClicked = false;
  const std::vector<Event> events = std::exchange(*waiting, {});
  for (const Event& event : events) {
    switch (event.kind) {
      case Event::kPoint:
        if (hasClicked)  // that counts where the pointer was then: it moves on in the next frame
          waiting->push_back(event);
        else
          *pointer = event.position;
        break;
      case Event::kType:
        *typed += event.text;
        break;
      case Event::kAction:
        InputKit::Player()->Simulate(event.text, event.value);
        break;
      case Event::kSet:
      case Event::kMove: {
        Controller* controller = event.controller.Get();
        if (!controller) break;  // pulled out meanwhile
        const bool moves = event.kind == Event::kMove;
        hasClicked |= !moves && controller->kind == ControllerKind::Mouse;
        // What somebody writes presses nothing else.
        const bool isLost = controller->kind == ControllerKind::Keyboard
                                ? isTyping && Writes(*controller, event.element)
                                : isAlone;
        const float value = isLost ? 0 : event.value;
        controller->Set(event.element, value + (moves ? controller->Read(event.element).value : 0));
        if (moves ? IsMeant(event) : std::abs(event.value) >= Controller::kPressPoint)
          for (Ref<InputPlayer> player : InputKit::Players())
            if (player->Holds(controller)) player->Use(controller, moves || IsStick(event));
      }
    }
  }
}

}  // namespace engine
