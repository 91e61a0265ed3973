/*
 * Keeps the state of one input device by element number, and fixed tables with the names of those
 * elements for each kind. Set stores values and notes what went down or up; BeginFrame wipes these
 * notes, so it has to run before a new frame's values arrive. Read and the methods built on it
 * look at the same spots_. Vibration is a list of pulses for each motor, of which the strongest
 * counts.
 */
#include "engine/input/Controller.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/input/Devices.h"
#include "engine/input/KeyCode.h"
#include "engine/scene/Suggestion.h"

namespace engine {
namespace {

struct NamedElement {
  InputElement element;
  std::string name;
};
using Elements = std::vector<NamedElement>;

Elements Keys() {
  using enum KeyCode;
  Elements keys;
  auto add = [&](KeyCode key, std::string name) {
    keys.push_back({{static_cast<int>(key)}, std::move(name)});
  };
  // Key and character count up together, so the KeyCode values of a row must follow one another:
  // Keypad0 and three more is "Keypad 3".
  auto addRow = [&](KeyCode first, int count, std::string_view prefix, char mark) {
    for (int i = 0; i < count; ++i)
      add(static_cast<KeyCode>(static_cast<int>(first) + i), Text(prefix, char(mark + i)));
  };
  addRow(A, 26, "", 'A');
  addRow(Alpha0, 10, "", '0');
  addRow(Keypad0, 10, "Keypad ", '0');
  addRow(F1, 9, "F", '1');
  // Only one character is added to the prefix, so F10 to F12 need a row of their own.
  addRow(F10, 3, "F1", '0');
  // The number of these keys is the code of their character, which thus gives both key and name.
  for (const char sign : std::string_view("',-./;<=[\\]`")) add(static_cast<KeyCode>(sign), {sign});

  static constexpr std::pair<KeyCode, const char*> kOthers[] = {
      {Backspace, "Backspace"},
      {Tab, "Tab"},
      {Return, "Return"},
      {Pause, "Pause"},
      {Escape, "Escape"},
      {Space, "Space"},
      {Delete, "Delete"},
      {KeypadPeriod, "Keypad ."},
      {KeypadDivide, "Keypad /"},
      {KeypadMultiply, "Keypad *"},
      {KeypadMinus, "Keypad -"},
      {KeypadPlus, "Keypad +"},
      {KeypadEnter, "Keypad Enter"},
      {UpArrow, "Up Arrow"},
      {DownArrow, "Down Arrow"},
      {RightArrow, "Right Arrow"},
      {LeftArrow, "Left Arrow"},
      {Insert, "Insert"},
      {Home, "Home"},
      {End, "End"},
      {PageUp, "Page Up"},
      {PageDown, "Page Down"},
      {NumLock, "Num Lock"},
      {CapsLock, "Caps Lock"},
      {ScrollLock, "Scroll Lock"},
      {RightShift, "Right Shift"},
      {LeftShift, "Left Shift"},
      {RightControl, "Right Control"},
      {LeftControl, "Left Control"},
      {RightAlt, "Right Alt"},
      {LeftAlt, "Left Alt"},
      {Print, "Print"},
  };
  for (const auto& [key, name] : kOthers) add(key, name);
  return keys;
}

void AddAxis(Elements& elements, int id, std::string name, std::string up, std::string down) {
  elements.push_back({{id, AxisRange::Full, true}, std::move(name)});
  elements.push_back({{id, AxisRange::Positive, true}, std::move(up)});
  elements.push_back({{id, AxisRange::Negative, true}, std::move(down)});
}

Elements MouseElements() {
  Elements elements;
  const char* buttons[] = {"Left Mouse Button", "Right Mouse Button", "Middle Mouse Button",
                           "Mouse Button 4",    "Mouse Button 5",     "Mouse Button 6",
                           "Mouse Button 7"};
  int key = static_cast<int>(KeyCode::Mouse0);
  for (const char* name : buttons) elements.push_back({{key++}, name});
  AddAxis(elements, kMouseX, "Mouse X", "Mouse Right", "Mouse Left");
  AddAxis(elements, kMouseY, "Mouse Y", "Mouse Up", "Mouse Down");
  AddAxis(elements, kMouseWheel, "Mouse Wheel", "Mouse Wheel Up", "Mouse Wheel Down");
  return elements;
}

Elements JoystickElements() {
  Elements elements;
  // In the order of the machine's own numbers.
  const char* buttons[] = {"A",
                           "B",
                           "X",
                           "Y",
                           "Back",
                           "Guide",
                           "Start",
                           "Left Stick Button",
                           "Right Stick Button",
                           "Left Shoulder",
                           "Right Shoulder",
                           "D-Pad Up",
                           "D-Pad Down",
                           "D-Pad Left",
                           "D-Pad Right"};
  // The place in the list is the id. Devices hands on SDL's button number unchanged, so moving a
  // name would give it to another button.
  int button = 0;
  for (const char* name : buttons) elements.push_back({{button++}, name});
  // Follows SDL's axes, whose numbers Devices adds to kFirstJoystickAxis: left stick 0 and 1,
  // right stick 2 and 3, triggers 4 and 5.
  int axis = kFirstJoystickAxis;
  for (const char* stick : {"Left Stick", "Right Stick"}) {
    AddAxis(elements, axis++, Text(stick, " X"), Text(stick, " Right"), Text(stick, " Left"));
    AddAxis(elements, axis++, Text(stick, " Y"), Text(stick, " Up"), Text(stick, " Down"));
  }
  // Triggers only go one way.
  for (const char* name : {"Left Trigger", "Right Trigger"})
    elements.push_back({{axis++, AxisRange::Positive, true}, name});
  return elements;
}

// The tables are built once, at the first call, and then stay, which is why Name may return a view
// into them.
const Elements& ElementsOf(ControllerKind kind) {
  static const Elements keyboard = Keys(), mouse = MouseElements(), joystick = JoystickElements();
  static const Elements none;
  switch (kind) {
    case ControllerKind::Keyboard:
      return keyboard;
    case ControllerKind::Mouse:
      return mouse;
    case ControllerKind::Joystick:
      return joystick;
    case ControllerKind::Custom:
      return none;
  }
  return none;
}

}  // namespace

std::optional<InputElement> InputElement::Find(ControllerKind kind, std::string_view name) {
  for (const NamedElement& entry : ElementsOf(kind))
    if (entry.name == name) return entry.element;
  return {};
}

std::string InputElement::WhyNone(ControllerKind kind, std::string_view name) {
  return Text("There is no \"", name, '"', Suggestion(name, ElementsOf(kind)));
}

std::string_view InputElement::Name(ControllerKind kind) const {
  for (const NamedElement& entry : ElementsOf(kind))
    if (entry.element == *this) return entry.name;
  return {};
}

Controller::Controller(ControllerKind kind, int id, std::string name, ButtonPrint print)
    : kind(kind), id(id), name(std::move(name)), print(print) {}

Controller::~Controller() = default;

std::string_view Controller::PrintOn(InputElement element) const {
  struct Prints {
    std::string_view name, on[5];  ///< of each ButtonPrint
  };
  // The columns stand in the order of ButtonPrint; those left out are empty, and the element's own
  // name will do.
  static constexpr Prints kPrints[] = {
      {"A", {"", "Cross", "B"}},
      {"B", {"", "Circle", "A"}},
      {"X", {"", "Square", "Y"}},
      {"Y", {"", "Triangle", "X"}},
      {"Back", {"", "Share", "−", "View", "Create"}},
      {"Start", {"", "Options", "+", "Menu"}},
      {"Left Stick Button", {"", "L3"}},
      {"Right Stick Button", {"", "R3"}},
      {"Left Shoulder", {"", "L1", "L"}},
      {"Right Shoulder", {"", "R1", "R"}},
      {"Left Trigger", {"", "L2", "ZL"}},
      {"Right Trigger", {"", "R2", "ZR"}},
  };
  if (kind != ControllerKind::Joystick) return {};
  const auto found = std::ranges::find(kPrints, element.Name(kind), &Prints::name);
  if (found == std::end(kPrints)) return {};
  const std::string_view own = found->on[static_cast<int>(print)];
  // For ShapesAndCreate only differences from Shapes are listed: "Back" gives "Create", while "A"
  // has no fifth entry and falls back to "Cross".
  const bool isAsBefore = own.empty() && print == ButtonPrint::ShapesAndCreate;
  return isAsBefore ? found->on[static_cast<int>(ButtonPrint::Shapes)] : own;
}

Controller::State Controller::Read(InputElement element) const {
  // A negative id becomes a huge number here and is turned away too. An element beyond the highest
  // one set so far reads as resting.
  if (static_cast<std::size_t>(element.id) >= spots_.size()) return {};
  const Spot& spot = spots_[element.id];
  switch (element.range) {
    case AxisRange::Full:
      return {spot.value, spot.up.pressed || spot.down.pressed,
              spot.up.released || spot.down.released, spot.up.held};
    case AxisRange::Positive:
      return {std::max(spot.value, 0.f), spot.up.pressed, spot.up.released, spot.up.held};
    case AxisRange::Negative:
      return {std::max(-spot.value, 0.f), spot.down.pressed, spot.down.released, spot.down.held};
  }
  return {};
}

// Passes bare ids to Read, so that half an axis is measured like the whole. Flipping the lowest
// bit finds the partner only if each stick's pair begins at an even number. 0.8 and 0.8 make 1.13,
// cut to 1.
float Controller::TiltOf(InputElement axis) const {
  const int other = axis.id ^ 1;  // across and up lie side by side
  return std::min(std::hypot(Read(axis.id).value, Read(other).value), 1.f);
}

void Controller::BeginFrame() {
  for (Spot& spot : spots_)
    for (Side* side : {&spot.up, &spot.down}) side->pressed = side->released = false;
  bool ends = false;
  // The |= doesn't stop at the first hit, so both motors lose what has run out before the device
  // is told.
  for (auto& pulses : motors_)
    ends |= std::erase_if(pulses, [](Pulse it) { return Time::unscaledTime >= it.end; }) > 0;
  if (ends) Devices::Vibrate(*this);
  // Movement doesn't report that it has ended, so it is zeroed here. Coming after the wiping, this
  // shows a wheel that stood at 1 as released, and its next notch is a new press.
  if (kind == ControllerKind::Mouse)
    for (const int axis : {kMouseX, kMouseY, kMouseWheel}) Set(axis, 0);
}

// `element` must not be negative. A number beyond the end makes room: 5 on an empty list makes six
// spots, all at rest.
void Controller::Set(int element, float value) {
  if (static_cast<std::size_t>(element) >= spots_.size()) spots_.resize(element + 1);
  Spot& spot = spots_[element];
  // The limit depends on whether the side is held: from rest 0.45 does nothing and 0.5 presses;
  // then 0.45 still holds and 0.39 releases. The notes add up until BeginFrame, so a tap within
  // one frame isn't lost.
  const auto move = [](Side& side, float way) {
    const bool before = std::exchange(side.held, way >= (side.held ? kReleasePoint : kPressPoint));
    side.pressed |= side.held && !before;
    side.released |= before && !side.held;
  };
  move(spot.up, value);
  move(spot.down, -value);
  spot.value = value;
}

std::vector<InputElement> Controller::PressedElements() const {
  std::vector<InputElement> pressed;
  // Whole axes are passed over, since a stick pushed left would otherwise appear twice, as axis
  // and as its left half.
  for (const NamedElement& entry : ElementsOf(kind))
    if (!(entry.element.isAxis && entry.element.range == AxisRange::Full) &&
        Read(entry.element).pressed)
      pressed.push_back(entry.element);
  return pressed;
}

void Controller::SetVibration(int motor, float level, float seconds) {
  if (motor < 0 || motor > 1) return;
  constexpr float kEndless = std::numeric_limits<float>::max();
  const Pulse added{std::clamp(level, 0.f, 1.f),
                    seconds > 0 ? Time::unscaledTime + seconds : kEndless};
  // Endless pulses go, and so do those that are no stronger and end no later. After 0.5 for two
  // seconds and then 0.8 for one, both stay, and the level falls back to 0.5 when the second has
  // passed. Without a time the new pulse clears the motor first.
  std::erase_if(motors_[motor], [&](Pulse it) {
    const bool isHidden = it.level <= added.level && it.end <= added.end;
    return seconds <= 0 || it.end == kEndless || isHidden;
  });
  motors_[motor].push_back(added);
  // Has to come last, as Vibrate asks VibrationLevel for the strengths.
  Devices::Vibrate(*this);
}

void Controller::StopVibration() {
  for (auto& pulses : motors_) pulses.clear();
  Devices::Vibrate(*this);
}

// The mask keeps the index within the two motors; without pulses the level is 0.
float Controller::VibrationLevel(int motor) const {
  float strongest = 0;
  for (const Pulse& pulse : motors_[motor & 1]) strongest = std::max(strongest, pulse.level);
  return strongest;
}

}  // namespace engine
