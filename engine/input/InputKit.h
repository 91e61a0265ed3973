#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Listeners.h"
#include "engine/base/Static.h"
#include "engine/input/InputPlayer.h"

namespace engine {

/// Players, controllers and actions. All of it is there as soon as somebody asks, also without any
/// device.
struct InputKit {
  /// Starts anew with these actions and bindings. Without this call the game's own are taken.
  static void Use(const InputSettings& settings);

  /// The player with that number; none when there are fewer.
  static Ref<InputPlayer> Player(int id = 0);
  static std::vector<Ref<InputPlayer>> Players();

  static const std::vector<InputAction>& Actions();
  static const InputAction* FindAction(std::string_view name);
  static const InputAction* FindAction(int id);
  /// What to tell of a name that no action has.
  static std::string WhyNone(std::string_view action);

  static const std::vector<InputMapData>& DefaultMaps();
  static const InputBehaviour& BehaviourOf(const InputAction& action);

  static std::vector<Ref<Controller>> Controllers();
  static Controller& Keyboard();
  static Controller& Mouse();
  static std::vector<Ref<Controller>> Joysticks();

  static inline Static<Listeners<Controller&>> ControllerConnected;
  static inline Static<Listeners<Controller&>>
      ControllerPreDisconnect;  ///< it still belongs to its player
  static inline Static<Listeners<Controller&>> ControllerDisconnected;

  static Ref<Controller> Connect(ControllerKind kind, std::string name, ButtonPrint print = {});
  static void Disconnect(Ref<Controller> controller);
  /// Gives joysticks that nobody holds to the players with the fewest.
  static void AssignJoysticks();

  /// Reads all devices for this frame; part of the frame.
  static void Read();
};

}  // namespace engine
