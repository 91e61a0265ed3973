#pragma once

#include <string>
#include <string_view>

#include "engine/base/Static.h"
#include "engine/base/Vector.h"
#include "engine/input/Controller.h"
#include "engine/input/KeyCode.h"

namespace engine {

/// What hands do to the controllers. Real devices, input scripts and tests all speak through here;
/// it counts from the next frame on.
///
///   InputEvents::Press(KeyCode::W);
///   world.Run(1);
struct InputEvents {
  static void Press(KeyCode key);
  static void Release(KeyCode key);
  static void Type(std::string_view text);   ///< characters, for text fields
  static void MoveMouse(Vector2 pixels);     ///< y up
  static void PointMouse(Vector2 position);  ///< from the lower left corner
  static void TurnWheel(float notches);
  static void Set(Ref<Controller> controller, int element, float value);

  /// As if something bound to that action of the first player moved so far; 0 lets go.
  static void SetAction(std::string_view action, float value = 1);

 private:
  friend class Console;
  friend struct Devices;
  friend struct Input;
  friend struct InputKit;
  static void BeginFrame(Controller& controller) { controller.BeginFrame(); }
  static void Deliver();

  static inline Static<Vector2> pointer;
  static inline Static<std::string> typed;
  // In the last frame:
  static inline Static<bool> isTextAsked;
  static inline Static<bool> isKeyboardAlone;  ///< other controllers press and move nothing
};

}  // namespace engine
