#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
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
  GoOn = 22,       ///< as Confirm, also by a click, where there is nothing to point at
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

/// A stick or a pair of keys; positive is right and up.
struct NavigationAxis {
  float held = 0;      ///< 0 inside the dead zone
  float pressed = 0;   ///< the same, only in the frame in which it leaves the zone
  float released = 0;  ///< where it was, only in the frame in which it comes back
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
  /// As GetButtonDown, for a way: a stick counts only for the one that it leans to most. No thumb
  /// pushes it straight.
  static bool GetWayDown(InputActionId way);
  /// Such a way, or it has been held long enough to walk on through a list.
  static bool GetStep(InputActionId way);
  static bool IsAnyButtonHeld();
  /// As if that action's button went down or up: for what the pointer presses on a page.
  static void HoldByPointer(InputActionId action, bool down);
  /// Answers no question about buttons for so many seconds, paused or not.
  static void BlockInputFor(float seconds);
  /// Whoever jumps or dashes from now on is heard while the rest is blocked: he plays again.
  static void HearLegs();

  // How the player moves through menus.
  static inline Static<NavigationAxis> navigationX;
  static inline Static<NavigationAxis> navigationY;

  /// Who plays; asks for actions by name.
  static Ref<InputPlayer> Player();
  static ControllerKind LastActiveControllerType();  ///< the keyboard at first
  static bool IsUsingJoystick();
  static bool IsUsingKeyboardMouse() { return !IsUsingJoystick(); }
  static int QueryControllerState();  ///< the number of joysticks
  /// If he wants that. Only what is in his hands: another controller would rattle on the table.
  static void Vibrate(int motor, float strength, float seconds);
  static bool IsConsoleOpen();

  /// What is bound on joysticks, or on keyboard and mouse.
  static std::vector<Ref<ElementMap>> GetControllerMaps(ControllerKind kind);
  /// The first binding of a named action, of an axis that of its way ahead; may be none.
  static Ref<ElementMap> FindActionElementMap(ControllerKind kind, std::string_view action);
  static Ref<ElementMap> FindActionElementMapForActiveController(std::string_view action);
  static Ref<ElementMap> GetDefaultMap(ControllerKind kind);  ///< of the way back
  static Ref<ElementMap> GetInteractElementMap(ControllerKind kind);
  BindingLabel GetBindingLabel(std::string_view action, ControllerKind kind) const {
    return GetBindingLabel(FindActionElementMap(kind, action));
  }
  BindingLabel GetBindingLabel(Ref<ElementMap> binding) const;
  static std::string LabelOf(const ElementMap& binding);

  /// "[ RETURN ]": what takes the player on.
  std::string ConfirmPromptText() const;
  /// The action that uses a slot: 5 to 8 are weapons, 9 is the gadget. Other slots have none.
  static std::string_view SpecialElementName(int slotKind);

  /// Locks and hides the pointer, or frees it. Who plays with a joystick gets none to see.
  static void UpdateCursorLock(bool lock);

 protected:
  void Awake() override;
  void Update() override;

 private:
  struct Question;  ///< held, or went down or up in this frame?
  bool ReadButton(InputActionId action, const Question& question);
  static bool ReadNavigation(InputActionId action, const Question& question);
  bool LeansTo(InputActionId way) const;
  bool IsBlocked(InputActionId action);

  float blockedUntil_ = 0;                ///< unscaled time
  int legsHeardSince_ = -1;               ///< a frame; none while they are blocked, too
  std::set<InputActionId> pressedSince_;  ///< then
  InputActionId pointerAction_{};
  bool pointerDown_ = false;
  int pointerPressed_ = -1, pointerReleased_ = -1;  ///< in which frames; a click may be in one
  float nextStep_ = 0;      ///< unscaled time, of whoever presses a way and holds it
  bool steps_ = false;      ///< in this frame
  int lean_ = -1;           ///< of the stick: left, right, up or down; none at rest
  bool leansAnew_ = false;  ///< since this frame

  TYPE(InputManager, SingletonBehaviour<InputManager>)
};

}  // namespace halvorn
