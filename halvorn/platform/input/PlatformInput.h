#pragma once

#include <string_view>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace engine {
class Controller;
class InputPlayer;
}  // namespace engine

namespace halvorn {

/// Who plays with which controller, and other questions about hands that no single game asks.
struct PlatformInput {
  static int ControllerCount();
  static bool AnyControllerConnected() { return ControllerCount() > 0; }
  /// Without what only calls itself a joystick.
  static std::vector<Ref<Controller>> GetJoysticks();
  static int CountPlayersWithJoysticks();
  static bool IsHeldByFirstPlayer(Ref<Controller> controller);
  /// Gives it to that player and deals out all other joysticks anew.
  static void AssignJoystick(Ref<Controller> controller, int playerId);

  /// Switches the player's joysticks to a layout of a category; keyboard and mouse keep theirs.
  /// Gives the number of maps that are in use now: none, and all as before, without such a layout.
  static int SetJoystickLayout(InputPlayer& player, std::string_view category,
                               std::string_view layout);
  /// Players count from 1. Does nothing for one who has no controller to play with instead.
  static void SetKeyboardMapsEnabled(int playerNumber, bool enabled);

  static bool AnyPlayerButtonDown(std::string_view action, bool playingOnly);
  static bool AnyPlayerButtonHeld(std::string_view action);  ///< who is not playing doesn't count
  /// Ended in this frame, after it was held for the action's press time.
  static bool IsTimedPressReleased(const InputPlayer& player, std::string_view action);
  /// Once for each press, when it has lasted for so many real seconds. Ask in every frame.
  static bool MouseButtonHeldFor(int button, float seconds);

  /// Calls back whenever one comes or goes; once, however often that was asked for.
  static void TellOfControllers(const Delegate<void(Controller&)>& callback);
  // Tells in the log which controller is about to be pulled out, and when none is left.
  static void WatchControllerRemoval();
  static void UnwatchControllerRemoval();
};

}  // namespace halvorn
