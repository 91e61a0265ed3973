#pragma once

#include <set>

#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "engine/input/KeyCode.h"
#include "halvorn/Engine.h"

namespace engine {
class Controller;
}

namespace halvorn {

/// Hands on keyboard and mouse, or on a controller. Keys stand for what they do there.
class Hands {
 public:
  void Take(Ref<Controller> controller) { pad_ = controller; }
  /// Before whatever they do in a frame: what was tapped, and a stick that nobody holds over, comes
  /// back.
  void BeginFrame();

  void Hold(KeyCode key, bool down = true);
  /// A short press; the next one follows after a pause, however often it is called.
  void Tap(KeyCode key, float pause = 0.6f);
  void LetGo();

  /// Walks into that direction of the world, whichever way he looks; zero stands still.
  void Walk(Vector3 direction);
  /// Turns the view towards a direction, as quickly as a hand does. Gives the degrees left to go.
  float LookAlong(Vector3 direction);

  float quickness = 1;  ///< of turning; 1 is a practised hand's

 private:
  void Move(KeyCode key);
  void Tilt(Vector2 degrees);

  std::set<KeyCode> held_;
  Ref<Controller> pad_;  ///< none for keyboard and mouse
  Vector2 tilt_;         ///< of the stick that turns the view
  KeyCode tapped_ = KeyCode::None;
  float tapTime_ = -10;  ///< unscaled, as pages stop the game's time
};

}  // namespace halvorn
