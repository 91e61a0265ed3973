#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Controller;
class ElementMap;
class InputPlayer;
class Sprite;
enum class ControllerKind;
}  // namespace engine

namespace halvorn {

/// What the game asks the player's hands for. Which named actions of assets/settings/Input.asset
/// answer depends on the device in use; see InputManager.cpp.
enum class InputActionId {
  Confirm = 0,
  Back = 1,
  Interact = 2,
  Pause = 3,

  // Answers at a terminal.
  SelectLeft = 4,
  SelectRight = 5,
  SelectUp = 6,
  SelectDown = 7,

  // Pages and groups; also the navigation axes and the arrow keys.
  NavigateLeft = 8,
  NavigateRight = 9,
  NavigateUp = 10,
  NavigateDown = 11,

  Jump = 12,

  // Steps in lists.
  ListLeft = 14,
  ListRight = 15,
  ListUp = 16,
  ListDown = 17,

  Descend = 18,
  Overview = 19,  ///< the panel over the HUD
  Dash = 20,
  Equipment = 21,  ///< the menu of what the player carries
};

/// The picture of a key, a button or a stick.
struct InputGlyph {
  std::string elementName;  ///< as in the bindings: "Left Shift"
  Ref<Sprite> sprite;
};

/// How to tell the player what to press.
struct BindingLabel {
  std::string label;  ///< "LEFT SHIFT"; empty when nothing is bound
  Ref<Sprite> glyph;  ///< may be none
};

/// Reads the player's hands: numbered actions, steps through menus, and what is bound to what. Also
/// shows the mouse pointer to those who use a mouse.
class InputManager : public SingletonBehaviour<InputManager> {
 public:
  bool logMissingActions = false;  ///< tells every question that no action of the device answers
  float verticalDeadZone = 0.5f;   ///< of the navigation axes: 0 to 1
  float horizontalDeadZone = 0.5f;
  std::vector<InputGlyph> keyboardGlyphs;  ///< of keys and mouse buttons
  std::vector<InputGlyph> joystickGlyphs;

  static bool GetButton(InputActionId action);      ///< held
  static bool GetButtonDown(InputActionId action);  ///< went down in this frame
  static bool GetButtonUp(InputActionId action);
  static bool IsAnyButtonHeld();
  /// Answers no question about buttons for so many seconds, paused or not.
  static void BlockInputFor(float seconds);

  // The navigation axes, 0 inside the dead zone; positive is right and up.
  static inline Static<float> navigationX;
  static inline Static<float> navigationY;
  static inline Static<float>
      navigationXPressed;  ///< only in the frame in which it leaves the zone
  static inline Static<float> navigationYPressed;

  /// Who plays; asks for actions by name.
  static Ref<InputPlayer> Player();
  static ControllerKind LastActiveControllerType();  ///< the keyboard at first
  static bool IsUsingJoystick();
  static bool IsUsingKeyboardMouse() { return !IsUsingJoystick(); }
  static int QueryControllerState();  ///< the number of joysticks
  static bool IsConsoleOpen();

  /// What is bound on joysticks, or on keyboard and mouse.
  static std::vector<Ref<ElementMap>> GetControllerMaps(ControllerKind kind);
  /// The first binding of a named action; may be none.
  static Ref<ElementMap> FindActionElementMap(ControllerKind kind, std::string_view action);
  static Ref<ElementMap> FindActionElementMapForActiveController(std::string_view action);
  static Ref<ElementMap> GetDefaultMap(ControllerKind kind);  ///< of the way back
  static Ref<ElementMap> GetInteractElementMap(ControllerKind kind);
  BindingLabel GetBindingLabel(std::string_view action, ControllerKind kind) const;

  /// "[ RETURN ]": what takes the player on.
  std::string ConfirmPromptText() const;
  /// The action that uses a slot: 5 to 8 are weapons, 9 is the gadget. Other slots have none.
  static std::string_view SpecialElementName(int slotKind);

  /// Locks and hides the pointer, or frees it. Who plays with a joystick gets none to see.
  static void UpdateCursorLock(bool lock);
  static void UpdateCursorVisibility();

 protected:
  void Update() override;

 private:
  enum class Question { Held, Down, Up };
  bool ReadButton(InputActionId action, Question question) const;
  bool ReadNavigation(InputActionId action, Question question) const;

  float blockedUntil_ = 0;                                   ///< unscaled time
  float navigationXReleased_ = 0, navigationYReleased_ = 0;  ///< in the frame it comes back

  TYPE(InputManager, SingletonBehaviour<InputManager>)
};

}  // namespace halvorn
