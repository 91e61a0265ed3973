/*
 * Turns what the player's controllers report into one state for each action, from which the
 * getters answer by name. Once a frame Update lets AddUp gather a Sum for each action through the
 * enabled maps, then Take makes the new state out of the sum and the old one. Values from Simulate
 * wait in the state until that Take. States, sums and InputKit::Actions() share one order, so an
 * action's place in the kit's list is its index in all three.
 */
#include "engine/input/InputPlayer.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "engine/base/Log.h"
#include "engine/base/Scratch.h"
#include "engine/base/Time.h"
#include "engine/input/Input.h"
#include "engine/input/InputKit.h"

namespace engine {

InputPlayer::InputPlayer(int id) : id(id), actions_(InputKit::Actions().size()) {}
InputPlayer::~InputPlayer() = default;

const InputPlayer::ActionState& InputPlayer::Find(std::string_view action) const {
  static const ActionState none;
  const InputAction* found = InputKit::FindAction(action);
  // The pointer leads into the kit's own list, so its distance from the start is the index: 2 for
  // the third action.
  if (found) return actions_[found - InputKit::Actions().data()];
  // Names told already, shared by all players, so that a getter asked in each frame warns just
  // once.
  static Static<std::set<std::string, std::less<>>> told;
  if (told->emplace(action).second) Log::Warning(InputKit::WhyNone(action));
  return none;
}

bool InputPlayer::GetButton(std::string_view action) const { return Find(action).held; }
bool InputPlayer::GetButtonDown(std::string_view action) const { return Find(action).pressed; }
bool InputPlayer::GetButtonUp(std::string_view action) const { return Find(action).released; }
bool InputPlayer::GetButtonStruck(std::string_view action) const { return Find(action).struck; }
bool InputPlayer::IsClick(std::string_view action) const { return Find(action).isClick; }
float InputPlayer::GetAxis(std::string_view action) const { return Find(action).value; }
float InputPlayer::GetAxisPrevious(std::string_view action) const { return Find(action).previous; }
float InputPlayer::GetAxisWay(std::string_view action) const { return Find(action).way; }

bool InputPlayer::GetAnyButton() const {
  const std::vector<InputAction>& actions = InputKit::Actions();
  for (std::size_t i = 0; i < actions.size(); ++i)
    if (actions[i].type == InputActionType::Button && actions_[i].held) return true;
  return false;
}

bool InputPlayer::GetButtonTimedPress(std::string_view action) const {
  const ActionState& state = Find(action);
  // An unknown action is neither held nor released, so the result of FindAction is used only when
  // there is one. With a press time of 0.5 and a press at 10.0, this holds from 10.5 up to and
  // including the frame of the release.
  return (state.held || state.released) &&
         Time::unscaledTime - state.pressTime >= InputKit::FindAction(action)->pressTime;
}

bool InputPlayer::GetButtonTimedPressUp(std::string_view action) const {
  return GetButtonUp(action) && GetButtonTimedPress(action);
}

std::vector<Ref<Controller>> InputPlayer::Joysticks() const {
  std::vector<Ref<Controller>> found;
  for (Controller& controller : Alive(controllers_))
    if (controller.kind == ControllerKind::Joystick) found.push_back(&controller);
  return found;
}

Ref<Controller> InputPlayer::PreferredJoystick() const {
  if (lastActive_ && lastActive_->kind == ControllerKind::Joystick) return lastActive_;
  const auto joysticks = Joysticks();
  return joysticks.empty() ? nullptr : joysticks.front();
}

bool InputPlayer::Holds(Ref<Controller> controller) const {
  return std::find(controllers_.begin(), controllers_.end(), controller) != controllers_.end();
}

void InputPlayer::AddController(Ref<Controller> controller) {
  // Everybody lets go first, so that no two players hold the same controller; whoever had it also
  // forgets it as the last active one.
  for (Ref<InputPlayer> player : InputKit::Players()) player->RemoveController(controller);
  controllers_.push_back(controller);
}

void InputPlayer::RemoveController(Ref<Controller> controller) {
  std::erase(controllers_, controller);
  if (lastActive_ == controller) lastActive_ = nullptr;
}

/// A press tells at once what he plays with. While there is no pointer, a stick or a mouse that
/// moves takes over only after a rest: one hand may walk while the other looks about.
void InputPlayer::Use(Ref<Controller> controller, bool moves) {
  constexpr float kRest = 2;  // seconds
  const auto isJoystick = [](Ref<Controller> it) { return it->kind == ControllerKind::Joystick; };
  // Keyboard and mouse count as one: going from one to the other is no change.
  const bool changes = lastActive_ && isJoystick(lastActive_) != isJoystick(controller);
  const bool rests = Time::unscaledTime - usedAt_ >= kRest;
  // With a stick last used at 10.0, a mouse move at 11.0 is dropped and leaves usedAt_ alone; at
  // 12.0 it takes over, if the stick has rested since.
  if (moves && changes && !rests && Cursor::IsLocked()) return;
  lastActive_ = controller;
  usedAt_ = Time::unscaledTime;
}

std::vector<Ref<ControllerMap>> InputPlayer::Maps() const {
  std::vector<Ref<ControllerMap>> maps;
  for (const auto& map : maps_) maps.push_back(map.get());
  return maps;
}

Ref<ControllerMap> InputPlayer::GetMap(ControllerKind kind, std::string_view category,
                                       std::string_view layout) const {
  for (const auto& map : maps_)
    if (map->kind == kind && map->category == category && map->layout == layout) return map.get();
  return {};
}

Ref<ControllerMap> InputPlayer::LoadMap(ControllerKind kind, std::string_view category,
                                        std::string_view layout, bool enabled) {
  for (const InputMapData& data : InputKit::DefaultMaps()) {
    if (data.controller != kind || data.category != category || data.layout != layout) continue;
    // A map that is there already is read anew in place, so references to it stay good.
    Ref<ControllerMap> map = GetMap(kind, category, layout);
    if (!map) {
      maps_.push_back(std::make_unique<ControllerMap>(kind, category, layout));
      map = maps_.back().get();
    }
    map->enabled = enabled;
    map->Read(data.bindings);
    return map;
  }
  return {};
}

void InputPlayer::LoadDefaultMaps(ControllerKind kind) {
  // Takes the layout named Default of each category; a map that was switched off before is enabled
  // again by this.
  for (const InputMapData& data : InputKit::DefaultMaps())
    if (data.controller == kind && data.layout == "Default")
      LoadMap(kind, data.category, data.layout);
}

int InputPlayer::SetMapsEnabled(bool enabled, std::string_view category, std::string_view layout) {
  int count = 0;
  for (const auto& map : maps_) {
    if (map->category != category || (!layout.empty() && map->layout != layout)) continue;
    map->enabled = enabled;
    ++count;
  }
  return count;
}

int InputPlayer::SetMapsEnabled(bool enabled, ControllerKind kind) {
  int count = 0;
  for (const auto& map : maps_) {
    if (map->kind != kind) continue;
    map->enabled = enabled;
    ++count;
  }
  return count;
}

void InputPlayer::SetVibration(int motor, float level, float seconds, bool stopOthers) {
  if (stopOthers) StopVibration();
  for (Ref<Controller> joystick : Joysticks()) joystick->SetVibration(motor, level, seconds);
}

void InputPlayer::StopVibration() {
  for (Ref<Controller> joystick : Joysticks()) joystick->StopVibration();
}

void InputPlayer::Simulate(std::string_view action, float value) {
  const InputAction* found = InputKit::FindAction(action);
  if (!found) return;
  ActionState& state = actions_[found - InputKit::Actions().data()];
  // Going from zero to something is remembered until the next Take, so that a 1 and a 0 set
  // between two frames still make a press.
  state.simulatedTap |= value && !state.simulated;
  state.simulated = value;
}

/// What all that is bound to an action says in this frame.
struct InputPlayer::Sum {
  // Kept apart, since Take limits keys and sticks to one but not the way of a mouse, and lets keys
  // and sticks compete.
  float keys = 0, sticks = 0, mouse = 0;
  bool held = false, pressed = false;
  bool heldOn = false;                  ///< not only since this frame
  bool clicked = false, meant = false;  ///< by buttons of a mouse, and by all else

  void Add(const Controller& controller, const ElementMap& binding);
};

void InputPlayer::Sum::Add(const Controller& controller, const ElementMap& binding) {
  const Controller::State state = controller.Read(binding.element);
  const bool backwards = binding.side == AxisRange::Negative;
  const bool isAxis = binding.element.isAxis;
  const bool isStick = isAxis && controller.kind == ControllerKind::Joystick;
  // What went down and up again in this frame counts as held for it.
  const bool isTap = state.pressed && !state.held;
  float value = isTap && !isAxis ? 1 : state.value;
  // A power of 1 gives the exponent 0 and leaves the value alone; a power of 2 at a tilt of 0.5
  // halves it.
  if (isStick && value != 0)
    value *= std::pow(controller.TiltOf(binding.element),
                      InputKit::BehaviourOf(binding.action).joystickPower - 1);
  (isStick ? sticks : isAxis ? mouse : keys) += backwards ? -value : value;
  if (value != 0) (controller.kind == ControllerKind::Mouse && !isAxis ? clicked : meant) = true;
  // The negative side moves the value but is no press: a key bound there that reads 1 adds -1 and
  // doesn't make the action held.
  if (backwards) return;
  held |= state.held || isTap;
  pressed |= state.pressed;
  heldOn |= state.held && !state.pressed;
}

void InputPlayer::AddUp(std::vector<Sum>& sums) const {
  const std::vector<InputAction>& actions = InputKit::Actions();
  sums.resize(actions.size());
  for (const auto& map : maps_) {
    if (!map->enabled) continue;
    for (const Controller& controller : Alive(controllers_)) {
      if (controller.kind != map->kind) continue;
      // The binding's action must be an element of the kit's list, as its address gives the index.
      // Several controllers of one kind add to the same sums.
      for (const auto& binding : map->all_)
        sums[&binding->action - actions.data()].Add(controller, *binding);
    }
  }
}

void InputPlayer::ActionState::Take(const Sum& sum, const InputBehaviour& behaviour) {
  previous = value;
  // Two keys of the same side count as one, and opposite ones cancel out. Sensitivity comes after
  // the limit, so two keys at a sensitivity of 3 give 3 and not 6.
  const float keys = std::clamp(sum.keys, -1.f, 1.f) * behaviour.keySensitivity;
  const float sticks = std::clamp(sum.sticks, -1.f, 1.f) * behaviour.joystickSensitivity;
  way = sum.mouse * behaviour.mouseSensitivity;
  // The stronger of keys and sticks wins, sticks on a tie: keys at 1 and sticks at -0.5 give 1,
  // not 0.5.
  value = (std::abs(keys) > std::abs(sticks) ? keys : sticks) + way + simulated;

  const bool isMeant = sum.meant || simulated != 0 || simulatedTap;
  // Without any input the old answer stays, so that the frame of the release can still tell a
  // click.
  if (sum.clicked || isMeant) isClick = !isMeant;

  const bool wasHeld = held;
  held = sum.held || simulated > 0 || simulatedTap;
  const bool heldOn = sum.heldOn || (simulated > 0 && !simulatedTap);
  // The second half is for a key let go and struck again between two frames: held never became
  // false, yet it is a new press. While another key holds the action on, such a stroke sets only
  // struck.
  pressed = (!wasHeld && held) || (!heldOn && (sum.pressed || simulatedTap));
  released = wasHeld && !held;
  struck = pressed || sum.pressed;
  // Good for one frame; after that, simulated alone can keep the action held.
  simulatedTap = false;
  if (pressed) pressTime = Time::unscaledTime;
}

void InputPlayer::Update() {
  Scratch<std::vector<Sum>> sums;
  AddUp(*sums);
  for (std::size_t i = 0; i < actions_.size(); ++i)
    actions_[i].Take((*sums)[i], InputKit::BehaviourOf(InputKit::Actions()[i]));
}

}  // namespace engine
