#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Tracked.h"

namespace engine {

enum class ControllerKind { Keyboard = 0, Mouse = 1, Joystick = 2, Custom = 20 };

/// A whole axis, or its half to one side. Buttons are Full.
enum class AxisRange { Full, Positive, Negative };

/// What stands on the buttons of a game controller. Elements are named as if it were Letters.
enum class ButtonPrint { Letters, Shapes, SwappedLetters, LettersAndView, ShapesAndCreate };

/// What can be pressed or moved on a controller: a key, a button, an axis or half an axis. Keys and
/// mouse buttons are numbered as in KeyCode.
struct InputElement {
  int id = 0;
  AxisRange range = AxisRange::Full;
  bool isAxis = false;

  /// "Left Shift", "Mouse X", "Left Stick Up"; none when no such controller has it.
  static std::optional<InputElement> Find(ControllerKind kind, std::string_view name);
  /// What to tell of a name that no element of it has.
  static std::string WhyNone(ControllerKind kind, std::string_view name);
  std::string_view Name(ControllerKind kind) const;
  bool operator==(const InputElement&) const = default;
};

/// A keyboard, a mouse or a game controller.
class Controller : public Tracked {
 public:
  Controller(ControllerKind kind, int id, std::string name, ButtonPrint print = {});
  ~Controller() override;

  const ControllerKind kind;
  const int id;  ///< the first of its kind is 0
  const std::string name;
  const ButtonPrint print;
  /// "L1" for "Left Shoulder". Empty where the name says it already.
  std::string_view PrintOn(InputElement element) const;

  /// How an element stands in this frame.
  struct State {
    float value = 0;        ///< 1 for a held button; pixels for mouse movement; else -1 to 1
    bool pressed = false;   ///< went down since the last frame, perhaps up again too
    bool released = false;  ///< went up, perhaps down again too
    bool held = false;
  };
  /// Half an axis is positive towards its side and 0 on the other.
  State Read(InputElement element) const;
  State Read(int element) const { return Read(InputElement{element}); }
  /// How far the stick that an axis belongs to is tilted, to whatever side: 0 to 1.
  float TiltOf(InputElement axis) const;
  /// Buttons and halves of axes that went down in this frame.
  std::vector<InputElement> PressedElements() const;

  /// Motor 0 is the strong one, 1 the quick one. 0 seconds last until the next call. Of several at
  /// a time the strongest is felt.
  void SetVibration(int motor, float level, float seconds = 0);
  void StopVibration();
  float VibrationLevel(int motor) const;

 private:
  friend struct InputEvents;
  /// How far an axis moves until it counts as pressed, and back until it doesn't: no finger holds a
  /// trigger half-way without trembling.
  static constexpr float kPressPoint = 0.5f, kReleasePoint = 0.4f;

  void BeginFrame();
  void Set(int element, float value);

  struct Side {
    bool held = false, pressed = false, released = false;
  };
  struct Spot {
    float value = 0;
    Side up, down;  ///< the positive and the negative one
  };
  struct Pulse {
    float level = 0;
    float end = 0;
  };
  std::vector<Spot> spots_;
  std::vector<Pulse> motors_[2];
};

}  // namespace engine
