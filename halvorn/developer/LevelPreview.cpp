/*
 * Fills the level scene with one room or with the plan of a seed. The console commands leave their
 * wish in two statics, since the scene is loaded in between, and the preview that starts there
 * takes it out. Start then queues three steps that build on each other: rooms, doors, player. The
 * rooms come from a coroutine, and placing_ holds the queue back until it has ended. LevelManager
 * owns the rooms and doorways that all steps work on.
 */
#include "halvorn/developer/LevelPreview.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/Suggestion.h"
#include "engine/scene/Transform.h"
#include "engine/services/Console.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/core/LoadingTaskQueue.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

DESCRIBE(LevelPreview, FIELDS(seed, kind, floor, paletteKey, showPlan), CALLS(OpenRoom, OpenRooms))

/// What the console has asked for; the preview that starts next shows it.
static Static<Ref<Room>> askedRoom;
// 0 means that nothing was asked for, so `OpenRooms 0` shows the seed set on the component.
static Static<int> askedSeed;

void LevelPreview::OpenRoom(const std::string& name) {
  const std::string wanted = ToLower(name);
  const auto rooms = Room::Prefabs();
  // Upper and lower case count as the same, and the first match in the order of the prefabs wins.
  // An empty name is found in the first room.
  const auto found = std::ranges::find_if(rooms, [&](const Ref<Room>& room) {
    return ToLower(room->Name()).find(wanted) != std::string::npos ||
           Resources::NameOf(*room).ends_with("/" + wanted);  // a copy that still has another name
  });
  if (found == rooms.end())
    return Log::Error(Text("There is no room ", name, Suggestion(name, rooms)));
  askedRoom = *found;
  SharedHelpers::LogAnswer(Text("Opening ", (*found)->Name()));
  Open();
}

void LevelPreview::OpenRooms(int seed) {
  askedSeed = seed;
  Open();
}

void LevelPreview::Open() {
  if (const auto saves = SaveManager::Instance()) saves->SetRunAside();
  if (const auto console = Console::Instance()) console->SetOpen(false);
  SceneManager::LoadScene("level");
}

void LevelPreview::Start() {
  constexpr double kLongest = 60;  // seconds
  if (!GetComponent<LevelManager>()) return Log::Error("There is no LevelManager beside it", this);
  // Or the level would be over with the first machine that is beaten here.
  LiveActorRegistry::Register(gameObject->AddComponent<LiveActorRegistry>());
  // placing_ is true from the beginning, so the wait below holds however late the coroutine gets
  // to its first step.
  StartCoroutine(PlaceRooms());
  LoadingTaskQueue::AddWaitWhile("Rooms", Bind<&LevelPreview::IsPlacing>(this), kLongest);
  LoadingTaskQueue::AddNamed("Doors", Bind<&LevelPreview::PlaceDoors>(this));
  LoadingTaskQueue::AddNamed("Player", Bind<&LevelPreview::PlacePlayer>(this));
}

Routine LevelPreview::PlaceRooms() {
  // Taking the wish also clears it; a preview that starts later goes back to its own fields.
  if (*askedSeed) seed = std::exchange(*askedSeed, 0);
  Palette::UseKey(paletteKey, this);
  LevelManager& level = *GetComponent<LevelManager>();
  choice_ = std::make_shared<ContentRoller>();
  choice_->seed = seed;
  choice_->layoutKind = kind;
  choice_->floorDefinition = floor;
  // The level gets the bare pointer, so choice_ has to keep the object alive as long as this
  // component is there.
  level.levelChoice = choice_.get();
  level.moduleList = Room::Prefabs();

  // A single room skips the layout: what the later steps need, bounds and levelRooms, is set by
  // hand.
  if (const auto single = std::exchange(*askedRoom, {})) {
    const auto room = Instantiate(single, Vector3::Zero, Quaternion::Identity);
    room->gameObject->SetActive(true);
    room->CacheBounds();
    level.levelRooms = {room};
    co_await NextFrame();
  } else {
    if (showPlan) GameSettings::Instance()->debugSwitches.logLayout = true;
    level.GenerateLayout();
    co_await level.PlaceModules();
  }
  placing_ = false;
}

void LevelPreview::PlaceDoors() {
  LevelManager& level = *GetComponent<LevelManager>();
  level.GatherSpots();
  // Two passes, so that all doorways have had Connect before the first one settles for a door or a
  // wall.
  for (Doorway& doorway : Alive(level.levelDoorways)) doorway.Connect();
  for (Doorway& doorway : Alive(level.levelDoorways)) doorway.PlaceDoorOrWall();
  level.LinkNavNodes();
  level.stage = LevelManager::Stage::Ready;
  level.gameplayActive = level.timeRunning = level.musicStarted = true;
}

void LevelPreview::PlacePlayer() {
  const auto player = PlayerCharacter::Instance();
  const auto& rooms = GetComponent<LevelManager>()->levelRooms;
  // Without a player, a room or an item spot in the first room, the player stays where he is.
  if (!player || rooms.empty() || rooms.front()->itemSpawnPoints.empty()) return;
  const Vector3 spot = rooms.front()->itemSpawnPoints.front()->transform->Position();
  const Vector3 ahead = rooms.front()->transform->Position() - spot;  // into the room
  player->motor->SetPosition(spot + Vector3::Up);
  // The yaw is 0 along +z and grows towards +x: a spot at x = -3 in a room at the origin gives
  // ahead = (3, 0, 0) and 90 degrees.
  player->cameraRig->SnapRotation({0, std::atan2(ahead.x, ahead.z) * Mathf::kRad2Deg});
}

}  // namespace halvorn
