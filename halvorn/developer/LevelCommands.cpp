/*
 * Console commands for the level being played and for the one that comes next. The first group
 * acts at once on the lists of LevelManager: it collects items, removes machines, raises an alert
 * or ends the level. The second group, the wishes, stores its choices on a LevelFlagSetter that is
 * made when first needed, or writes them into the run's record, and has the run map rebuilt where
 * it depends on them. Wishes share that one setter, so several can be combined before the next
 * level.
 */
#include "halvorn/developer/LevelCommands.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/Suggestion.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/RewardItemView.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/start/LevelFlagSetter.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(LevelCommands,
         CALLS(AddFlaggedItems, CollectItems, AbortLevel, SpawnNoiseMarker, SetTimeScale,
               TriggerAlert, ResetDevices, RemoveActors, ClearCurrentArea, ClearLevel,
               WishForActors, WishForLayout, WishForSeed, WishForNothing))

// Those that need a level or a player throw when there is none, and the console says so.

void LevelCommands::AddFlaggedItems(int amount) {
  int& keys = PlayerCharacter::Instance()->flaggedItemCount;
  // Never falls below zero: 2 keys and an amount of -5 leave 0.
  keys = Mathf::Max(keys + amount, 0);
  SharedHelpers::LogAnswer(Text("The player has ", keys, " keys"));
}

/// Collected ones leave the level's lists, hence the copy.
static int Collect(std::vector<Ref<WorldItem>> items, auto fits) {
  int count = 0;
  for (WorldItem& item : Alive(items)) {
    // Checked at the moment of its turn, so the count holds just the items that this call
    // collected.
    if (item.IsCollected() || !fits(item)) continue;
    item.Collect();
    ++count;
  }
  return count;
}

void LevelCommands::CollectItems(int kind) {
  // The kind None stands for every kind. With it a count of 0 is a normal answer; with a certain
  // kind, 0 is reported as an error.
  const bool all = WorldItemKind(kind) == WorldItemKind::None;
  const int count = Collect(LevelManager::Instance()->worldItems, [=](const WorldItem& item) {
    return all || item.kind == WorldItemKind(kind);
  });
  if (count == 0 && !all) return Log::Error(Text("There is no item of kind ", kind));
  SharedHelpers::LogAnswer(Text("Collected ", count, " items"));
}

/// One that is over before it begins would never end.
static bool IsPlayed() {
  if (!LevelManager::CanAct()) Log::Error("No level is being played");
  return LevelManager::CanAct();
}

void LevelCommands::AbortLevel() {
  if (!IsPlayed()) return;
  LevelManager::Instance()->AbortLevel();
  SharedHelpers::LogEvent("The level is cleared");
}

void LevelCommands::SpawnNoiseMarker(float radius) {
  PlayerCharacter::Instance()->SpawnLinkedObject(radius);
  SharedHelpers::LogAnswer(Text("A noise can be heard for ", radius, " m"));
}

void LevelCommands::SetTimeScale(float scale) {
  // Written as a negated range so that NaN is refused too: its comparisons are false, and the
  // negation makes that an error. Both limits are allowed.
  if (!(scale >= 0.1f && scale <= 1)) return Log::Error("Time goes 0.1 to 1 times as fast");
  PauseController::Instance()->SetNormalTimeScale(scale);
  SharedHelpers::LogAnswer(Text("Time goes ", scale, " times as fast"));
}

void LevelCommands::TriggerAlert() {
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  // The alert is raised at the player's position, with him as its source; a false result means
  // that it was not accepted.
  if (LevelAlertManager::Instance()->TriggerAlert(player.transform->Position(), player.gameObject))
    SharedHelpers::LogEvent("Alarm!");
  else
    Log::Error("There can't be an alert now");
}

void LevelCommands::ResetDevices() {
  // Walls are left as they are.
  for (InteractableDevice& device : Alive(LevelManager::Instance()->devices))
    if (device.deviceType != InteractableDevice::Type::Wall) device.ShowNormal();
}

static int RemoveMachines(auto fits) {
  int count = 0;
  // A copy, so that the loop does not depend on the level's own list while bodies are being
  // destroyed. Only machines go, and never the body that the player is in.
  const auto bodies = LevelManager::Instance()->allBodies;
  for (StunnableBody& body : Alive(bodies)) {
    if (body.kind != BodyKind::Machine || body.isPlayerBody || !fits(body)) continue;
    Object::Destroy(body.gameObject);
    ++count;
  }
  return count;
}

void LevelCommands::RemoveActors() {
  if (!IsPlayed()) return;
  SharedHelpers::LogAnswer(Text("Removed ", RemoveMachines([](auto&) { return true; }), " actors"));
}

void LevelCommands::ClearCurrentArea() {
  const auto area = PlayerCharacter::Instance()->currentArea;
  if (!area) return Log::Error("The player is in no room");
  // Takes any Component, so the same test serves for bodies and for items.
  const auto isHere = [&](Component& thing) { return area->ContainsComponent(&thing); };
  const int machines = RemoveMachines(isHere);
  const int items = Collect(LevelManager::Instance()->worldItems, isHere);
  area->bodies.clear();
  SharedHelpers::LogAnswer(Text("Removed ", machines, " actors and collected ", items, " items"));
}

void LevelCommands::ClearLevel() {
  // RemoveActors checks this as well, but its return ends only itself; without the check here the
  // items would still be collected.
  if (!IsPlayed()) return;
  RemoveActors();
  Collect(LevelManager::Instance()->worldItems,
          [](const WorldItem& item) { return !item.IsMainThing(); });
  SharedHelpers::LogEvent("The level is empty");
}

// ---- The next level ----------------------------------------------------------------------------

static LevelFlagSetter& Wishes() {
  // Reuses the setter if there is one, so a later wish adds to the earlier ones instead of
  // replacing them.
  if (const auto setter = LevelFlagSetter::Instance()) return *setter;
  const auto setter = GameObject::Create("Wishes")->AddComponent<LevelFlagSetter>();
  if (const auto map = RunMapManager::Instance())  // this level's scenes go when it is over
    SceneManager::MoveGameObjectToScene(setter->gameObject, map->gameObject->GetScene());
  // Only when a level exists at this moment; a setter made between levels goes without the flag.
  if (LevelManager::Instance()) setter->SetHoldPlayerFlag();
  return *setter;
}

void LevelCommands::WishForActors(const std::string& name) {
  const auto roster = ItemRoster::Instance();
  if (!roster) return Log::Error("There is no run");
  const std::string letters = ToLower(name);
  std::vector<Ref<ModuleIdentity>> found;
  const auto all = roster->AllMachines();
  for (const auto& machine : all)
    if (ToLower(machine->Name()).find(letters) != std::string::npos &&
        !std::ranges::count(found, machine))
      found.push_back(machine);
  if (found.empty()) return Log::Error(Text("No level holds a ", name, Suggestion(name, all)));
  LevelFlagSetter& wishes = Wishes();
  wishes.overridesActors = true;
  // All three lists get the same machines, so whichever of them is used holds what was asked for.
  wishes.actorListA = wishes.actorListB = wishes.actorListC = found;
  std::string names;
  for (const auto& actor : found) names += " " + actor->Name();
  SharedHelpers::LogAnswer(Text("The next level holds", names));
}

void LevelCommands::WishForLayout(LayoutKind kind) {
  LevelFlagSetter& wishes = Wishes();
  wishes.overridesLayout = true;
  wishes.layoutKind = kind;
  // Rebuilt after the wish is stored, so that the map is made with it in place.
  if (const auto map = RunMapManager::Instance()) map->BuildRunMap();
  SharedHelpers::LogAnswer("The next level has another plan");
}

void LevelCommands::WishForSeed(int seed, const std::string& place) {
  const auto map = RunMapManager::Instance();
  if (!map) return Log::Error("There is no run");
  RunRecord& run = SaveManager::Run();
  // A copy, since it may be replaced below without touching the settings.
  std::vector<Ref<RewardDefinition>> places = ContentRollSettings::Instance()->contentPool;
  if (const auto& nodes = map->CurrentColumnNodes(); !nodes.empty())
    if (const auto only = nodes.front()->choice->content; !std::ranges::count(places, only))
      places = {only};  // the first and the last floor of a map have no other
  // Here the whole name must match, apart from case, unlike in WishForActors.
  const auto found =
      std::ranges::find(places, ToLower(place), [](const auto& it) { return ToLower(it->Name()); });
  if (found == places.end())
    return Log::Error(
        Text("Floor ", run.floor, " has no place ", place, Suggestion(place, places)));
  // Keeps the columns before the current one and drops the rest. With an index of 2, columns 0 and
  // 1 stay and the new one becomes column 2; its three entries are alike, so each way leads to the
  // same place and seed. The map is rebuilt afterwards from this record.
  run.columns.resize(run.IndexInSegment());
  run.columns.emplace_back().entries.assign(3, {seed, (*found)->Id()});
  map->BuildRunMap();
  GameSettings::Instance()->debugSwitches.logLayout = true;
  SharedHelpers::LogAnswer(Text("All ways lead to ", (*found)->Name(), " ", seed));
}

void LevelCommands::WishForNothing() {
  // Destroyed at once and not at the end of the frame, so that the setter is gone before the map
  // is rebuilt.
  if (const auto setter = LevelFlagSetter::Instance()) Object::DestroyImmediate(setter->gameObject);
  if (const auto map = RunMapManager::Instance()) map->BuildRunMap();
  SharedHelpers::LogAnswer("The next level is as the run wants it");
}

}  // namespace halvorn
