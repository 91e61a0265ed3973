/*
 * Owns the one Kit of actions, maps, controllers and players, and runs the input of a frame. The
 * kit is built at the first access, from the resource "Input" or else from plain settings, and
 * dropped at Frame::kReset, so the next access builds a new one. Read then takes events from
 * devices and scripts through the controllers to the players, while Connect and Disconnect keep
 * controllers and players in step.
 */
#include "engine/input/InputKit.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/input/Devices.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputMapper.h"
#include "engine/input/InputScript.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"

namespace engine {
namespace {

struct Kit {
  std::vector<InputAction> actions;
  std::vector<InputBehaviour> behaviours;
  std::vector<InputMapData> maps;
  // Held by pointer, so a controller keeps its address when the vector grows or another one is
  // erased.
  std::vector<std::unique_ptr<Controller>> controllers;  // keyboard and mouse come first
  std::vector<std::unique_ptr<InputPlayer>> players;
};
std::unique_ptr<Kit> kit;

Kit& Current() {
  if (!kit) {
    const Ref<InputSettings> settings = Resources::Load<InputSettings>("Input");
    if (settings)
      InputKit::Use(*settings);
    else
      InputKit::Use(InputSettings());
  }
  return *kit;
}

template <class T>
std::vector<Ref<T>> RefsTo(const std::vector<std::unique_ptr<T>>& all) {
  // A list of its own, so a loop over it isn't upset when controllers come or go in the kit
  // meanwhile.
  std::vector<Ref<T>> refs;
  for (const auto& each : all) refs.push_back(each.get());
  return refs;
}

/// What would go wrong without a word: a view that whirls, a key that is bound to something else.
void Check(const InputSettings& settings) {
  for (const InputAction& action : settings.actions) {
    if (const auto& name = action.behaviour;
        !name.empty() && !std::ranges::count(settings.behaviours, name, &InputBehaviour::name))
      Log::Error(Text("There is no behaviour \"", name, "\" for ", action.name,
                      Suggestion(name, settings.behaviours)));
    for (const InputAction& other : settings.actions) {
      // Compares only with the actions before this one, so each pair is reported once: the third
      // is held against the first and second. These are messages only; the kit is built all the
      // same, and FindAction then returns the first of two equals.
      if (&other == &action) break;
      if (other.id == action.id)
        Log::Error(Text(other.name, " and ", action.name, " have the same number, ", action.id));
      if (other.name == action.name) Log::Error(Text("Two actions are named ", action.name));
    }
  }
}

AT_START(Frame::On(Frame::kInput, &InputKit::Read));
AT_START(Frame::On(Frame::kReset, [] { kit = nullptr; }));

}  // namespace

void InputKit::Use(const InputSettings& settings) {
  Check(settings);
  // Has to exist before Players() and the calls below, which go through Current(): without a kit
  // that would call Use again, without end. An older kit goes here with its controllers and
  // players.
  kit = std::make_unique<Kit>();
  kit->actions = settings.actions;
  kit->behaviours = settings.behaviours;
  kit->maps = settings.maps;
  // A count of 0 or less still gives one player, so Player(0) is there. The id is also the index
  // in the vector.
  for (int id = 0; id < std::max(settings.playerCount, 1); ++id)
    kit->players.push_back(std::make_unique<InputPlayer>(id));
  for (Ref<InputPlayer> player : Players())
    for (const ControllerKind kind :
         {ControllerKind::Keyboard, ControllerKind::Mouse, ControllerKind::Joystick})
      player->LoadDefaultMaps(kind);
  // Keyboard before mouse, since Keyboard() and Mouse() take the controllers at 0 and 1. Listeners
  // to ControllerConnected hear of these two before the player holds them.
  Player()->AddController(Connect(ControllerKind::Keyboard, "Keyboard"));
  Player()->AddController(Connect(ControllerKind::Mouse, "Mouse"));
}

Ref<InputPlayer> InputKit::Player(int id) {
  const auto& players = Current().players;
  // A negative id becomes a huge number in the cast, so -1 gives null just as one past the last
  // does.
  return static_cast<std::size_t>(id) < players.size() ? players[id].get() : nullptr;
}

std::vector<Ref<InputPlayer>> InputKit::Players() { return RefsTo(Current().players); }
const std::vector<InputAction>& InputKit::Actions() { return Current().actions; }
const std::vector<InputMapData>& InputKit::DefaultMaps() { return Current().maps; }

// The result points into the kit and is good only until the next Use or reset.
const InputAction* InputKit::FindAction(std::string_view name) {
  for (const InputAction& action : Actions())
    if (action.name == name) return &action;
  return nullptr;
}

const InputAction* InputKit::FindAction(int id) {
  for (const InputAction& action : Actions())
    if (action.id == id) return &action;
  return nullptr;
}

std::string InputKit::WhyNone(std::string_view action) {
  std::vector<std::string> names;
  for (const InputAction& known : Actions()) names.push_back(known.name);
  return Text("There is no action \"", action, '"', Suggestion(action, names));
}

const InputBehaviour& InputKit::BehaviourOf(const InputAction& action) {
  static const InputBehaviour plain;
  if (action.behaviour.empty()) return plain;
  const auto& all = Current().behaviours;
  const auto found = std::find_if(all.begin(), all.end(), [&](const InputBehaviour& behaviour) {
    return behaviour.name == action.behaviour;
  });
  // A name that doesn't exist acts like no name; Check has logged it when the settings came in.
  return found == all.end() ? plain : *found;
}

std::vector<Ref<Controller>> InputKit::Controllers() { return RefsTo(Current().controllers); }

Controller& InputKit::Keyboard() { return *Current().controllers[0]; }
Controller& InputKit::Mouse() { return *Current().controllers[1]; }

std::vector<Ref<Controller>> InputKit::Joysticks() {
  auto found = Controllers();
  std::erase_if(found, [](Ref<Controller> each) { return each->kind != ControllerKind::Joystick; });
  return found;
}

Ref<Controller> InputKit::Connect(ControllerKind kind, std::string name, ButtonPrint print) {
  auto& controllers = Current().controllers;
  auto isTaken = [&](int id) {
    return std::any_of(controllers.begin(), controllers.end(),
                       [&](const auto& each) { return each->kind == kind && each->id == id; });
  };
  // The lowest number that is free among its kind: when joystick 1 of 0, 1 and 2 is pulled out,
  // the next one becomes 1 again.
  int id = 0;
  while (isTaken(id)) ++id;
  controllers.push_back(std::make_unique<Controller>(kind, id, std::move(name), print));
  const Ref<Controller> controller = controllers.back().get();
  // Before the event, so that listeners already find a new joystick with its player.
  AssignJoysticks();
  (*ControllerConnected)(*controller);
  return controller;
}

void InputKit::Disconnect(Ref<Controller> controller) {
  auto& controllers = Current().controllers;
  (*ControllerPreDisconnect)(*controller);
  // Until here the controller is still in the kit and with its player, for those who listen to the
  // event above.
  const auto found = std::find_if(controllers.begin(), controllers.end(),
                                  [&](const auto& each) { return controller == each.get(); });
  if (found == controllers.end()) return;
  // Keeps it alive past the erase, until the last listeners have been told. By then neither the
  // kit nor a player has it.
  const std::unique_ptr<Controller> gone = std::move(*found);
  controllers.erase(found);
  for (Ref<InputPlayer> player : Players()) player->RemoveController(controller);
  (*ControllerDisconnected)(*gone);
}

void InputKit::AssignJoysticks() {
  for (Ref<Controller> joystick : Joysticks()) {
    auto players = Players();
    if (std::any_of(players.begin(), players.end(),
                    [&](Ref<InputPlayer> player) { return player->Holds(joystick); }))
      continue;
    // The first of equals wins: with two players, joysticks 0, 1 and 2 go to players 0, 1 and 0.
    // There is at least one player, so a poorest exists.
    const auto poorest = std::min_element(players.begin(), players.end(), [](auto a, auto b) {
      return a->Joysticks().size() < b->Joysticks().size();
    });
    (*poorest)->AddController(joystick);
  }
}

void InputKit::Read() {
  Devices::Read();
  InputScript::Advance();
  // Each controller begins its frame before Deliver writes the new values to it. Players update
  // after that, or they would see the values of the last frame.
  for (const auto& controller : Current().controllers) InputEvents::BeginFrame(*controller);
  InputEvents::Deliver();
  for (const auto& player : Current().players) player->Update();
  InputMapper::UpdateAll();
}

}  // namespace engine
