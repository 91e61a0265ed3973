#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/input/Controller.h"
#include "engine/scene/Object.h"

namespace engine {

enum class InputActionType { Button, Axis };

/// Something the player can do, whatever it is bound to.
struct InputAction {
  int id = 0;
  std::string name;
  InputActionType type = InputActionType::Button;
  std::string label;          ///< for lists of controls
  std::string positiveLabel;  ///< of an axis: its two sides
  std::string negativeLabel;
  std::string behaviour;   ///< whose sensitivities scale it; none: not scaled
  float pressTime = 0.5f;  ///< seconds until a press counts as a timed one
};

/// Sensitivities of the axes that name it.
struct InputBehaviour {
  std::string name;
  float mouseSensitivity = 1;     ///< value for a pixel of movement
  float joystickSensitivity = 1;  ///< value for a stick at its end
  float joystickPower = 1;        ///< 1 follows its tilt evenly; 2 is finer near the middle
  float keySensitivity = 1;       ///< value for a held button
};

/// Elements of one kind of controller for each action: "Jump": ["Space"]. The sides of an axis are
/// bound as "MoveX+" and "MoveX-".
using InputBindings = std::map<std::string, std::vector<std::string>>;

struct InputMapData {
  ControllerKind controller = ControllerKind::Keyboard;
  std::string category = "Default", layout = "Default";
  InputBindings bindings;
};

/// The game's actions and what they are bound to at first: assets/settings/Input.asset.
class InputSettings : public Asset {
 public:
  int playerCount = 1;  ///< the first has the keyboard and the mouse
  std::vector<InputAction> actions;
  std::vector<InputBehaviour> behaviours;
  std::vector<InputMapData> maps;

  TYPE(InputSettings, Asset)
};

}  // namespace engine
