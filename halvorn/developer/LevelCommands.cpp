#include "halvorn/developer/LevelCommands.h"

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(LevelCommands,
         CALLS(AddFlaggedItems, CollectItems, AbortLevel, SpawnNoiseMarker, SetTimeScale,
               TriggerAlert, ResetDevices, RemoveActors, ClearCurrentArea, ClearLevel))

// Those that need a level or a player throw when there is none, and the console says so.

void LevelCommands::AddFlaggedItems(int amount) {
  int& keys = PlayerCharacter::Instance()->keyCount;
  keys = Mathf::Max(keys + amount, 0);
  Log::Info(Text("The player has ", keys, " keys"));
}

/// Collected ones leave the level's lists, hence the copy.
static int Collect(std::vector<Ref<WorldItem>> items, auto fits) {
  int count = 0;
  for (WorldItem& item : Alive(items)) {
    if (item.IsCollected() || !fits(item)) continue;
    item.Collect();
    ++count;
  }
  return count;
}

void LevelCommands::CollectItems(int kind) {
  const bool all = WorldItemKind(kind) == WorldItemKind::None;
  const int count = Collect(LevelManager::Instance()->worldItems, [=](const WorldItem& item) {
    return all || item.kind == WorldItemKind(kind);
  });
  if (count == 0 && !all) return Log::Error(Text("There is no item of kind ", kind));
  Log::Info(Text("Collected ", count, " items"));
}

void LevelCommands::AbortLevel() {
  LevelManager::Instance()->AbortLevel();
  Log::Info("The level is cleared");
}

void LevelCommands::SpawnNoiseMarker(float radius) {
  PlayerCharacter::Instance()->SpawnLinkedObject(radius);
  Log::Info(Text("A noise can be heard for ", radius, " m"));
}

void LevelCommands::SetTimeScale(float scale) {
  if (!(scale >= 0 && scale <= 100)) return Log::Error("Time goes 0 to 100 times as fast");
  PauseController::Instance()->SetNormalTimeScale(scale);
  Log::Info(Text("Time goes ", scale, " times as fast"));
}

void LevelCommands::TriggerAlert() {
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  if (LevelAlertManager::Instance()->TriggerAlert(player.transform->Position(), player.gameObject))
    Log::Info("Alarm!");
  else
    Log::Error("There can't be an alert now");
}

void LevelCommands::ResetDevices() {
  for (InteractableDevice& device : Alive(LevelManager::Instance()->devices))
    if (device.deviceType != 1) device.ShowNormal();
}

static int RemoveMachines(auto fits) {
  int count = 0;
  const auto bodies = LevelManager::Instance()->allBodies;
  for (StunnableBody& body : Alive(bodies)) {
    if (body.kind != BodyKind::Machine || body.isPlayerBody || !fits(body)) continue;
    Object::Destroy(body.gameObject);
    ++count;
  }
  return count;
}

void LevelCommands::RemoveActors() {
  Log::Info(Text("Removed ", RemoveMachines([](auto&) { return true; }), " actors"));
}

void LevelCommands::ClearCurrentArea() {
  const auto area = PlayerCharacter::Instance()->currentArea;
  if (!area) return Log::Error("The player is in no room");
  const auto isHere = [&](Component& thing) { return area->ContainsComponent(&thing); };
  const int machines = RemoveMachines(isHere);
  const int items = Collect(LevelManager::Instance()->worldItems, isHere);
  area->bodies.clear();
  Log::Info(Text("Removed ", machines, " actors and collected ", items, " items"));
}

void LevelCommands::ClearLevel() {
  RemoveActors();
  Collect(LevelManager::Instance()->worldItems,
          [](const WorldItem& item) { return !item.IsKindZeroOrThirteen(); });
  Log::Info("The level is empty");
}

}  // namespace halvorn
