/*
 * Answers questions about controllers, players and buttons by asking InputKit or Input anew at
 * each call. What it keeps itself is a record of the last press of each mouse button, which
 * MouseButtonHeldFor both fills and reads. Two handlers, added and removed as a pair, write to the
 * log when a controller leaves.
 */
#include "halvorn/platform/input/PlatformInput.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/input/Input.h"
#include "engine/input/InputKit.h"

namespace halvorn {
namespace {

/// Parts of a controller that report themselves beside it.
constexpr std::string_view kNoJoysticks[] = {"Motion Sensors", "Touchpad"};

/// Those that one plays with in place of keyboard and mouse.
int Count(const std::vector<Ref<Controller>>& all) {
  // Keyboard and mouse are left out, so a player who has just these counts as 0.
  return std::count_if(all.begin(), all.end(), [](const Ref<Controller>& each) {
    return each->kind == ControllerKind::Joystick || each->kind == ControllerKind::Custom;
  });
}

void OnControllerPreDisconnect(Controller& controller) {
  Log::Info(Text("The controller ", controller.name, " is going, number ", controller.id,
                 " of kind ", static_cast<int>(controller.kind)));
}

void OnControllerDisconnected(Controller& controller) {
  Log::Info(Text("The controller ", controller.name, " has gone, number ", controller.id,
                 " of kind ", static_cast<int>(controller.kind)));
  if (!PlatformInput::AnyControllerConnected()) Log::Info("No controller is left");
}

struct Press {
  float start = 0;  ///< unscaled time
  bool told = false;
};
// One record for each of the buttons 0 to 2, shared by all callers: the first who is told of a
// press uses it up for the others.
Static<std::vector<Press>> presses{std::vector<Press>(3)};

}  // namespace

int PlatformInput::ControllerCount() { return Count(InputKit::Controllers()); }

std::vector<Ref<Controller>> PlatformInput::GetJoysticks() {
  auto joysticks = InputKit::Joysticks();
  // The whole name must match. The count serves as a yes or no for erasing.
  std::erase_if(joysticks, [](const Ref<Controller>& joystick) {
    return std::count(std::begin(kNoJoysticks), std::end(kNoJoysticks), joystick->name);
  });
  return joysticks;
}

int PlatformInput::CountPlayersWithJoysticks() {
  const auto players = InputKit::Players();
  return std::count_if(players.begin(), players.end(),
                       [](const Ref<InputPlayer>& player) { return !player->Joysticks().empty(); });
}

bool PlatformInput::IsHeldByFirstPlayer(Ref<Controller> controller) {
  const Ref<InputPlayer> player = InputKit::Player();
  return player->isPlaying && player->Holds(controller);
}

void PlatformInput::AssignJoystick(Ref<Controller> controller, int playerId) {
  // Everyone gives up his joysticks first, the chosen player too, so that the controller can't
  // stay with a second one.
  for (const Ref<InputPlayer>& player : InputKit::Players())
    for (const Ref<Controller>& joystick : player->Joysticks()) player->RemoveController(joystick);
  // Given before the others are dealt out, so that the dealing finds this one already taken.
  InputKit::Player(playerId)->AddController(controller);
  InputKit::AssignJoysticks();
}

int PlatformInput::SetJoystickLayout(InputPlayer& player, std::string_view category,
                                     std::string_view layout) {
  // Leaves before any map is switched, so the layout used so far stays on.
  if (!player.LoadMap(ControllerKind::Joystick, category, layout)) return 0;
  int count = 0;
  // A map is enabled just when its layout matches, and then adds 1. With three joystick maps in
  // the category and one match, that one goes on, two go off and the result is 1. Maps of other
  // categories stay as they are.
  for (const Ref<ControllerMap>& map : player.Maps())
    if (map->kind == ControllerKind::Joystick && map->category == category)
      count += map->enabled = map->layout == layout;
  return count;
}

void PlatformInput::SetKeyboardMapsEnabled(int playerNumber, bool enabled) {
  // Ids count from 0, so player number 1 has the id 0.
  const Ref<InputPlayer> player = InputKit::Player(playerNumber - 1);
  if (Count(player->Controllers())) player->SetMapsEnabled(enabled, ControllerKind::Keyboard);
}

bool PlatformInput::AnyPlayerButtonDown(std::string_view action, bool playingOnly) {
  const auto players = InputKit::Players();
  return std::any_of(players.begin(), players.end(), [&](const Ref<InputPlayer>& player) {
    return (player->isPlaying || !playingOnly) && player->GetButtonDown(action);
  });
}

bool PlatformInput::AnyPlayerButtonHeld(std::string_view action) {
  const auto players = InputKit::Players();
  return std::any_of(players.begin(), players.end(), [&](const Ref<InputPlayer>& player) {
    return player->isPlaying && player->GetButton(action);
  });
}

bool PlatformInput::IsTimedPressReleased(const InputPlayer& player, std::string_view action) {
  return player.GetButtonTimedPressUp(action);
}

bool PlatformInput::MouseButtonHeldFor(int button, float seconds) {
  if (button < 0 || button >= static_cast<int>(presses->size())) {
    Log::Error(Text("There is no mouse button ", button));
    return false;
  }
  Press& press = (*presses)[button];
  // The frame of the press just notes the start, so even 0 seconds give true in a later frame at
  // the earliest. If nobody asks in this frame, the time of an older press stays in the record.
  if (Input::GetMouseButtonDown(button)) {
    press = {Time::unscaledTime, false};
    return false;
  }
  if (!Input::GetMouseButton(button) || press.told) return false;
  // Stores the answer while giving it, so that true comes once. Pressed at 10 s and asked for 0.5
  // s, it is false before 10.5, true in the first frame from there on, and false until the next
  // press.
  return press.told = Time::unscaledTime - press.start >= seconds;
}

void PlatformInput::TellOfControllers(const Delegate<void(Controller&)>& callback) {
  for (auto* listeners : {&*InputKit::ControllerConnected, &*InputKit::ControllerDisconnected}) {
    listeners->Remove(callback);
    listeners->Add(callback);
  }
}

// Doesn't remove the handlers first, as TellOfControllers does, so each call needs its
// UnwatchControllerRemoval.
void PlatformInput::WatchControllerRemoval() {
  InputKit::ControllerPreDisconnect->Add(Bind<&OnControllerPreDisconnect>());
  InputKit::ControllerDisconnected->Add(Bind<&OnControllerDisconnected>());
}
void PlatformInput::UnwatchControllerRemoval() {
  InputKit::ControllerPreDisconnect->Remove(Bind<&OnControllerPreDisconnect>());
  InputKit::ControllerDisconnected->Remove(Bind<&OnControllerDisconnected>());
}

}  // namespace halvorn
