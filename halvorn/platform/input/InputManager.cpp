/*
 * Turns numbered actions into answers from named actions, arrow keys, navigation axes and the
 * pointer on a page. Update runs once a frame: it reads the axes, derives from them the way the
 * stick leans to, and from that the timer for walking through lists. The static questions go
 * through ReadButton, which first asks whether input is blocked or the console is open; GetWayDown
 * and GetStep add the state that Update has left. The rest finds bindings and the labels and
 * glyphs to show for them. Most of this needs a living instance.
 */
#include "halvorn/platform/input/InputManager.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/Input.h"
#include "engine/input/InputKit.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/services/Console.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

RECORD(InputGlyph, elementName, sprite)
ENUM(InputActionId, Confirm, Back, Interact, Pause, SelectLeft, SelectRight, SelectUp, SelectDown,
     NavigateLeft, NavigateRight, NavigateUp, NavigateDown, Jump, ListLeft, ListRight, ListUp,
     ListDown, Descend, Overview, Dash, Equipment, GoOn)
DESCRIBE(InputManager, FIELDS(logMissingActions, verticalDeadZone, horizontalDeadZone,
                              keyboardGlyphs, joystickGlyphs))

static std::string WhyNoAction(const std::string& name) {
  // An empty answer means no complaint. Without an instance or a list of actions nothing can be
  // judged, so each name passes then.
  const bool isKnown = !InputManager::Instance() || InputKit::Actions().empty() ||  // unreadable
                       InputKit::FindAction(name);
  return isKnown ? std::string() : InputKit::WhyNone(name);
}
AT_START(NamesIn({"Action", "actionName", "ActionName"}, &WhyNoAction));

namespace {

constexpr std::string_view kBack = "Back", kInteract = "Interact";

/// The named actions that answer to a number, any of them; empty ones never do.
struct ActionNames {
  std::string_view joystick[2];
  std::string_view keyboard[2];  ///< and mouse
};
// The position is the number of the action, so the rows must keep the order of InputActionId, with
// an empty row for the gap at 13. Two numbers may share a name: Confirm and GoOn both ask for
// "Confirm".
constexpr ActionNames kActions[] = {
    {{"Confirm"}, {"Confirm"}},          // Confirm
    {{kBack, "Menu"}, {"Menu"}},         // Back
    {{kInteract}, {kInteract}},          // Interact
    {{"Menu"}, {"Menu"}},                // Pause
    {{"SelectLeft"}, {"SelectLeft"}},    // SelectLeft
    {{"SelectRight"}, {"SelectRight"}},  // SelectRight
    {{"SelectUp"}, {"SelectUp"}},        // SelectUp
    {{"SelectDown"}, {"SelectDown"}},    // SelectDown
    {{"PageLeft"}, {""}},                // NavigateLeft
    {{"PageRight"}, {""}},               // NavigateRight
    {{"PageUp"}, {""}},                  // NavigateUp
    {{"PageDown"}, {""}},                // NavigateDown
    {{"Jump"}, {"Jump"}},                // Jump
    {},                                  // 13 is free
    {{"SelectLeft"}, {"SelectLeft"}},    // ListLeft
    {{"SelectRight"}, {"SelectRight"}},  // ListRight
    {{"SelectUp"}, {"SelectUp"}},        // ListUp
    {{"SelectDown"}, {"SelectDown"}},    // ListDown
    {{"Descend"}, {"Descend"}},          // Descend
    {{"Overview"}, {"Overview"}},        // Overview
    {{"Dash"}, {"Dash"}},                // Dash
    {{"Equipment"}, {"Equipment"}},      // Equipment
    {{"Confirm"}, {"Confirm"}},          // GoOn
};
// Catches a row too many or too few, but not two rows that have changed places.
static_assert(std::size(kActions) == static_cast<int>(InputActionId::GoOn) + 1);

/// On keyboard and mouse the element may be on either.
std::vector<ControllerKind> KindsLike(ControllerKind kind) {
  if (kind == ControllerKind::Joystick) return {kind};
  return {ControllerKind::Keyboard, ControllerKind::Mouse};
}

}  // namespace

/// The ways stand in this order in each of their groups.
enum Lean { kNowhere = -1, kLeft, kRight, kUp, kDown };

// The way chosen before is favoured by 1.3. With x at 0.6 and y at 0.7, a stick that leaned right
// stays there, as 0.6 * 1.3 = 0.78 is more than 0.7; one that comes from rest goes up. Both values
// are 0 inside their dead zones, so a stick at rest leans nowhere.
static Lean LeanOfStick(int before) {
  const float x = InputManager::navigationX->held, y = InputManager::navigationY->held;
  if (!InputManager::IsUsingJoystick() || (x == 0 && y == 0)) return kNowhere;
  constexpr float kStay = 1.3f;  // a trembling thumb between two ways has chosen one
  const float favour = before == kNowhere ? 1 : before < kUp ? kStay : 1 / kStay;
  if (std::abs(x) * favour > std::abs(y)) return x < 0 ? kLeft : kRight;
  return y < 0 ? kDown : kUp;
}

// One question, put in the form that each source understands: named action, key, navigation axis
// and pointer. The three public questions differ only in what they fill in here.
struct InputManager::Question {
  bool (InputPlayer::*action)(std::string_view) const;
  bool (*key)(KeyCode);
  float NavigationAxis::*axis;
  bool (*pointer)(bool isDown, bool wentDown, bool cameUp);
};

void InputManager::Awake() {
  SingletonBehaviour::Awake();
  // Only reports names that no element has; such a glyph stays in its list but can't match a
  // binding.
  const auto check = [this](const std::vector<InputGlyph>& glyphs, ControllerKind kind) {
    for (const InputGlyph& glyph : glyphs)
      if (std::ranges::none_of(KindsLike(kind), [&](auto each) {
            return InputElement::Find(each, glyph.elementName).has_value();
          }))
        Log::Error(InputElement::WhyNone(kind, glyph.elementName), this);
  };
  check(keyboardGlyphs, ControllerKind::Keyboard);
  check(joystickGlyphs, ControllerKind::Joystick);
}

void InputManager::Update() {
  Cursor::SetVisible(!IsUsingJoystick() && !Cursor::IsLocked());
  const auto read = [](std::string_view action, float deadZone) {
    const float now = Player()->GetAxis(action), before = Player()->GetAxisPrevious(action);
    NavigationAxis axis;
    // An axis moved by a click counts as at rest, so the mouse doesn't walk through menus.
    if (Player()->IsClick(action)) return axis;
    axis.held = std::abs(now) > deadZone ? now : 0;
    // With a zone of 0.5, going from 0.3 to 0.7 gives held and pressed 0.7; going back gives held
    // 0 and released 0.7. A jump from 0.7 to -0.7 gives neither pressed nor released, only a new
    // sign in held.
    if (std::abs(before) < deadZone) axis.pressed = axis.held;
    if (std::abs(before) > deadZone && !axis.held) axis.released = before;
    return axis;
  };
  navigationX = read("NavigateX", horizontalDeadZone);
  navigationY = read("NavigateY", verticalDeadZone);

  // Has to follow the reading of both axes, whose held values it compares. The old lean goes in
  // because it decides whom the comparison favours.
  const int lean = LeanOfStick(lean_);
  leansAnew_ = std::exchange(lean_, lean) != lean;

  constexpr float kFirst = 0.4f, kEach = 0.1f;  // seconds
  const float now = Time::unscaledTime;
  const auto isAnswered = [](bool (*question)(InputActionId)) {
    return question(InputActionId::NavigateUp) || question(InputActionId::NavigateDown) ||
           question(InputActionId::NavigateLeft) || question(InputActionId::NavigateRight);
  };
  // Asked through GetButton, so a blocked or covered way counts as let go and stops the timer.
  const bool holds = isAnswered(GetButton);
  if (!holds) nextStep_ = Mathf::kInfinity;
  // A stick may be across from one frame to the next.
  if (isAnswered(GetButtonDown) || (holds && leansAnew_)) nextStep_ = now + kFirst;
  // Pressed at 2.0 s and held, a way steps in the first frame from 2.4 s on and then about every
  // 0.1 s. Counting on from now rather than from the planned time gives one step a frame at most,
  // and a long frame isn't made up for.
  steps_ = holds && now >= nextStep_;
  if (steps_) nextStep_ = now + kEach;
}

bool InputManager::GetButton(InputActionId action) {
  // A pointer that went down and up within one frame still counts as held in that frame, or a
  // quick click would be lost.
  return Instance()->ReadButton(
      action, {&InputPlayer::GetButton, &Input::GetKey, &NavigationAxis::held,
               [](bool isDown, bool wentDown, bool) { return isDown || wentDown; }});
}
bool InputManager::GetButtonDown(InputActionId action) {
  return Instance()->ReadButton(
      action, {&InputPlayer::GetButtonStruck, &Input::GetKeyDown, &NavigationAxis::pressed,
               [](bool, bool wentDown, bool) { return wentDown; }});
}
bool InputManager::GetButtonUp(InputActionId action) {
  return Instance()->ReadButton(
      action, {&InputPlayer::GetButtonUp, &Input::GetKeyUp, &NavigationAxis::released,
               [](bool, bool, bool cameUp) { return cameUp; }});
}

/// Or nowhere: a stick at rest hinders no button.
bool InputManager::LeansTo(InputActionId way) const {
  using enum InputActionId;
  // The distance from the first of a group is the lean: ListUp is 16 and ListLeft 14, which gives
  // 2, or kUp. Numbers outside the group give something else than 0 to 3 and so can't match by
  // mistake.
  for (const InputActionId first : {SelectLeft, NavigateLeft, ListLeft})
    if (static_cast<int>(way) - static_cast<int>(first) == lean_) return true;
  return lean_ == kNowhere;
}

bool InputManager::GetWayDown(InputActionId way) {
  const auto input = Instance();
  if (input->lean_ < 0) return GetButtonDown(way);
  // While the stick leans, only a change of lean counts as going down; the weaker axis may leave
  // its zone without a step. GetButton is still asked so that blocking applies.
  return input->leansAnew_ && input->LeansTo(way) && GetButton(way);
}

bool InputManager::GetStep(InputActionId way) {
  const auto input = Instance();
  // All ways share one timer, so LeansTo has to keep a slanting stick from stepping along both
  // axes. steps_ holds for the whole frame, and whoever asks in it gets the same answer.
  return GetWayDown(way) || (input->steps_ && input->LeansTo(way) && GetButton(way));
}

bool InputManager::IsAnyButtonHeld() { return Player()->GetAnyButton(); }

void InputManager::HoldByPointer(InputActionId action, bool down) {
  const auto input = Instance();
  // Another action forgets the frames of the one before, whose press would otherwise count as its
  // own.
  if (std::exchange(input->pointerAction_, action) != action)
    input->pointerPressed_ = input->pointerReleased_ = -1;
  input->pointerDown_ = down;
  (down ? input->pointerPressed_ : input->pointerReleased_) = Time::frameCount;
}

void InputManager::BlockInputFor(float seconds) {
  const auto input = Instance();
  // Replaces the end of an earlier block, even by a sooner one.
  input->blockedUntil_ = Time::unscaledTime + seconds;
  input->legsHeardSince_ = -1;
  input->nextStep_ = Mathf::kInfinity;  // whoever runs on while a page opens means no row
}

void InputManager::HearLegs() {
  const auto input = Instance();
  input->legsHeardSince_ = Time::frameCount;
  // Presses noted earlier in the block no longer count; each of the two actions has to be struck
  // again.
  input->pressedSince_.clear();
}

/// The press that has closed a page is none of his legs, however long he holds it.
bool InputManager::IsBlocked(InputActionId action) {
  if (blockedUntil_ <= Time::unscaledTime) return false;
  const bool isOfLegs = action == InputActionId::Jump || action == InputActionId::Dash;
  // The frame in which HearLegs was called is still blocked, so the press that led to it isn't
  // heard.
  if (!isOfLegs || legsHeardSince_ < 0 || legsHeardSince_ == Time::frameCount) return true;
  const auto name = kActions[static_cast<std::size_t>(action)].keyboard[0];  // on joysticks, too
  // A new press is noted only if somebody asks about the action in the frame in which it is
  // struck. From then on the questions about it pass, its release included.
  if (Player()->GetButtonStruck(name)) pressedSince_.insert(action);
  return !pressedSince_.contains(action);
}

bool InputManager::ReadButton(InputActionId action, const Question& question) {
  // Comes before all sources, so neither pointer nor arrow keys get past a block or an open
  // console.
  if (IsBlocked(action) || IsConsoleOpen()) return false;
  const int frame = Time::frameCount;
  if (action == pointerAction_ &&
      question.pointer(pointerDown_, pointerPressed_ == frame, pointerReleased_ == frame))
    return true;
  const auto index = static_cast<std::size_t>(action);
  // A number beyond the table gets empty names, which never answer, instead of a read past its
  // end.
  const ActionNames names = index < std::size(kActions) ? kActions[index] : ActionNames();
  const bool joystick = IsUsingJoystick();
  const auto& own = joystick ? names.joystick : names.keyboard;
  // A click means what lies under it, also for whoever walks with the mouse.
  const bool isOfPages = action >= InputActionId::ListLeft && action <= InputActionId::ListDown;
  const auto answers = [&](std::string_view name) {
    return !name.empty() && ((*Player()).*question.action)(name) &&
           !(isOfPages && Player()->IsClick(name));
  };
  if (answers(own[0]) || answers(own[1])) return true;
  // A click does so whatever he fires with.
  if (action == InputActionId::GoOn && !joystick && question.key(KeyCode::Mouse0)) return true;
  if (logMissingActions && own[0].empty())
    Log::Info(Text("No action of the ", joystick ? "joystick" : "keyboard", " answers to ", index));
  // Last resort, for the four Navigate actions; the others get false from it.
  return ReadNavigation(action, question);
}

bool InputManager::ReadNavigation(InputActionId action, const Question& question) {
  struct Direction {
    InputActionId action;
    Static<NavigationAxis>& axis;
    float sign;
    KeyCode arrow;
  };
  static const Direction kDirections[] = {
      {InputActionId::NavigateLeft, navigationX, -1, KeyCode::LeftArrow},
      {InputActionId::NavigateRight, navigationX, 1, KeyCode::RightArrow},
      {InputActionId::NavigateUp, navigationY, 1, KeyCode::UpArrow},
      {InputActionId::NavigateDown, navigationY, -1, KeyCode::DownArrow},
  };
  // The sign turns the axis towards the way asked for: with y at -0.8, down gives 0.8 and answers,
  // up gives -0.8 and doesn't. This also holds for released, which keeps the value from before the
  // return. Arrow keys count only while no joystick is in use.
  for (const Direction& direction : kDirections)
    if (direction.action == action)
      return (*direction.axis).*question.axis * direction.sign > 0 ||
             (!IsUsingJoystick() && question.key(direction.arrow));
  return false;
}

Ref<InputPlayer> InputManager::Player() { return InputKit::Player(); }

ControllerKind InputManager::LastActiveControllerType() {
  const Ref<Controller> controller = Player()->LastActiveController();
  return controller ? controller->kind : ControllerKind::Keyboard;
}

bool InputManager::IsUsingJoystick() {
  return LastActiveControllerType() == ControllerKind::Joystick;
}

int InputManager::QueryControllerState() { return static_cast<int>(InputKit::Joysticks().size()); }

void InputManager::Vibrate(int motor, float strength, float seconds) {
  // IsUsingJoystick is true only if there is an active controller, so the pointer below needs no
  // check of its own.
  if (IsUsingJoystick() && SaveManager::Options().vibration)
    Player()->LastActiveController()->SetVibration(motor, strength, seconds);
}

bool InputManager::IsConsoleOpen() {
  const Ref<Console> console = Console::Instance();
  return console && console->IsOpen();
}

std::vector<Ref<ElementMap>> InputManager::GetControllerMaps(ControllerKind kind) {
  std::vector<Ref<ElementMap>> all;
  for (const ControllerKind each : KindsLike(kind))
    if (const Ref<ControllerMap> map = Player()->GetMap(each))
      for (const Ref<ElementMap>& element : map->ElementMaps()) all.push_back(element);
  return all;
}

// A binding for the negative side is kept only as a substitute, for an action that has no other.
// Otherwise the first match in the order of GetControllerMaps wins, so keys come before mouse
// buttons.
Ref<ElementMap> InputManager::FindActionElementMap(ControllerKind kind, std::string_view action) {
  Ref<ElementMap> found;
  for (const Ref<ElementMap>& element : GetControllerMaps(kind)) {
    if (element->action.name != action) continue;
    if (element->side != AxisRange::Negative) return element;
    if (!found) found = element;
  }
  return found;
}

Ref<ElementMap> InputManager::FindActionElementMapForActiveController(std::string_view action) {
  return FindActionElementMap(LastActiveControllerType(), action);
}

Ref<ElementMap> InputManager::GetDefaultMap(ControllerKind kind) {
  return FindActionElementMap(kind, kBack);
}

Ref<ElementMap> InputManager::GetInteractElementMap(ControllerKind kind) {
  return FindActionElementMap(kind, kInteract);
}

std::string InputManager::LabelOf(const ElementMap& binding) {
  const std::string sign = binding.Label();
  return sign == "ß" ? sign : ToUpper(sign);  // as on its key, not "SS"
}

BindingLabel InputManager::GetBindingLabel(Ref<ElementMap> binding) const {
  if (!binding) return {};
  BindingLabel result{LabelOf(*binding), {}};
  const bool isJoystick = binding->controllerMap->kind == ControllerKind::Joystick;
  // The first glyph with the element's name wins. Without one the label stands alone, so whoever
  // shows it must manage without a picture.
  for (const InputGlyph& glyph : isJoystick ? joystickGlyphs : keyboardGlyphs)
    if (glyph.elementName == binding->elementName) {
      result.glyph = glyph.sprite;
      break;
    }
  return result;
}

std::string InputManager::ConfirmPromptText() const {
  if (CheatCommands::uiHidden) return "...";
  // The label is in capitals before it is translated, so the term to look up is written that way,
  // too.
  const BindingLabel binding = GetBindingLabel("Confirm", LastActiveControllerType());
  return Text("[ ", Localizer::Translate(binding.label), " ]");
}

std::string_view InputManager::SpecialElementName(int slotKind) {
  constexpr std::string_view kNames[] = {"Fire1", "Fire2", "Fire3", "Fire4", "UseGadget"};
  // Slot 5 becomes index 0, "Fire1", and slot 9 index 4, "UseGadget"; 4 and 10 fall outside and
  // give an empty name. The views point to literals and stay valid after the return.
  const int index = slotKind - 5;
  return index < 0 || index >= static_cast<int>(std::size(kNames)) ? "" : kNames[index];
}

void InputManager::UpdateCursorLock(bool lock) {
  // Locking works with either device; freeing is passed over while a joystick is in use.
  if (lock || !IsUsingJoystick()) FrameworkUtility::SetCursorLocked(lock);
}

}  // namespace halvorn
