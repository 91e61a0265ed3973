/*
 * Lists the enum values and fields of the input settings for the macros of Describe.h; a new field
 * must be added here to be known to them.
 */
#include "engine/input/InputSettings.h"

#include "engine/scene/Describe.h"

namespace engine {

ENUM(ControllerKind, Keyboard, Mouse, Joystick, Custom)
ENUM(InputActionType, Button, Axis)
RECORD(InputAction, id, name, type, label, positiveLabel, negativeLabel, behaviour, pressTime)
RECORD(InputBehaviour, name, mouseSensitivity, joystickSensitivity, joystickPower, keySensitivity)
RECORD(InputMapData, controller, category, layout, bindings)
DESCRIBE(InputSettings, FIELDS(playerCount, actions, behaviours, maps))

}  // namespace engine
