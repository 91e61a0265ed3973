/*
 * Picks a room prefab for one slot of a level and later creates it there. TryPlace goes through
 * ranked candidates and turns the slot until a room's connection points meet those of its
 * neighbours, while ForcePlace looks only at size and name. Both keep the prefab in chosenModule
 * and the turn in the slot's own transform. InstantiateModule reads both, so it has to come after
 * them.
 */
#include "halvorn/level/modules/ModulePlacer.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Sort.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ModulePlacer, FIELDS(volume, useHostItemModules, neighbours, nameFilter))

namespace {

/// A module with this tag is taken first where nothing fits.
constexpr std::string_view kFitsAnywhere = "anywhere";

std::vector<Vector3> WorldPoints(const std::vector<ConnectionPoint>& points, const Transform& box) {
  std::vector<Vector3> places;
  for (const ConnectionPoint& point : points) places.push_back(point.WorldPosition(box));
  return places;
}

// One shared point is enough for two slots to be joined.
bool Meet(const std::vector<Vector3>& some, const std::vector<Vector3>& others) {
  return std::any_of(some.begin(), some.end(), [&](Vector3 a) {
    return std::any_of(others.begin(), others.end(),
                       [&](Vector3 b) { return ModuleVolume::PointsCoincide(a, b); });
  });
}

}  // namespace

void ModulePlacer::Awake() {
  // Slots of a floor plan are listed by whoever makes them.
  if (PopupRequestQueue::IsEnabled()) LevelManager::Instance()->moduleSlots.push_back(this);
}

// A neighbour that has not chosen yet offers all the points of its volume, so slots can be filled
// in any order. Without neighbours the first candidate fits at once. On failure chosenModule stays
// empty and the slot keeps the last turn tried.
bool ModulePlacer::TryPlace() {
  chosenModule = {};
  std::vector<std::vector<Vector3>> waysOfNeighbours;
  for (ModulePlacer& slot : Alive(neighbours)) waysOfNeighbours.push_back(slot.WaysOn());

  const std::vector<Ref<Room>> modules = Candidates();
  for (Room& module : Alive(modules)) {
    if (!FindTurn(module, waysOfNeighbours)) continue;
    Choose(module);
    return true;
  }
  return false;
}

// If no room has the right size and name, the slot is left as it was. Otherwise the least used
// room with the tag wins, or the least used of all if none has it.
void ModulePlacer::ForcePlace() {
  std::vector<Ref<Room>> modules = LevelManager::Instance()->moduleList;
  std::erase_if(modules, [&](const Ref<Room> module) {
    return !IsMadeFor(*module) || (!nameFilter.empty() && module->Name() != nameFilter);
  });
  // The random fraction only shuffles rooms with equal use: 1.9 still comes before 2.1.
  SortByKey(modules, [](const Ref<Room> module) { return module->useCount + Random::value(); });
  if (modules.empty()) return;
  const auto fitting = std::find_if(modules.begin(), modules.end(), [](const Ref<Room> module) {
    return std::find(module->tags.begin(), module->tags.end(), kFitsAnywhere) != module->tags.end();
  });
  Room& module = **(fitting != modules.end() ? fitting : modules.begin());
  Turn(module.fixedRotation ? 0 : Random::Range(0, 4));
  Choose(module);
}

void ModulePlacer::InstantiateModule() {
  if (!chosenModule) {
    Log::Error("No room was found for this slot", this);
    return;
  }
  const auto room = Instantiate(chosenModule, transform->Position(), transform->Rotation());
  room->gameObject->SetActive(true);
  room->transform->SetParent(transform);
  room->placer = this;
  placedRoom = room;
}

bool ModulePlacer::IsMadeFor(const Room& module) const {
  return !module.excluded && module.moduleVolume.size == volume.size;
}

bool ModulePlacer::HasRelativeBeside(const Room& module) const {
  return std::any_of(neighbours.begin(), neighbours.end(), [&](const Ref<ModulePlacer> slot) {
    return slot->chosenModule && module.HasAnyTag(slot->chosenModule->tags);
  });
}

/// In one of the levels that he has just won.
static bool IsWellKnown(const Room& module) {
  const RunRecord* run = SaveManager::CurrentRun();
  return run && std::ranges::count(run->latestRooms, module.Name());
}

/// All places but one keep such a room out, and one knows that place by it.
static bool IsAtHomeHere(const Room& module) {
  return std::ranges::any_of(module.tags, [](const auto& tag) { return tag.starts_with("only-"); });
}

// Gives the rooms worth trying, best first. Rooms of the host item are returned as they are,
// without the tests for size and connections and without ranking.
std::vector<Ref<Room>> ModulePlacer::Candidates() const {
  constexpr int kOften = 4;
  constexpr float kAtHome = 0.1f;  // over all places, it is then met as often as any other
  const LevelManager& level = *LevelManager::Instance();
  if (useHostItemModules && !level.fixedItems.empty()) return level.fixedItems[0]->hostModules;

  std::vector<Ref<Room>> modules = level.moduleList;
  // A room that needs three connections is no use to a slot with two neighbours, and the same room
  // is kept from standing beside itself.
  std::erase_if(modules, [&](const Ref<Room> module) {
    return !IsMadeFor(*module) || module->minConnections > static_cast<int>(neighbours.size()) ||
           std::any_of(neighbours.begin(), neighbours.end(),
                       [&](const Ref<ModulePlacer> slot) { return slot->chosenModule == module; });
  });
  // What has been used often comes back only when nothing else is left.
  const auto isWorn = [](const Ref<Room> module) { return module->useCount >= kOften; };
  if (!std::all_of(modules.begin(), modules.end(), isWorn)) std::erase_if(modules, isWorn);
  // The lowest sum is tried first. A room used once, with a relative beside it and a draw of 0.5,
  // gets 1 + 0.5 + 4 = 5.5 and waits behind an unrelated one used three times, at 3.5.
  SortByKey(modules, [&](const Ref<Room> module) {
    return module->useCount + Random::value() + (HasRelativeBeside(*module) ? kOften : 0) +
           (IsWellKnown(*module) ? 1 : 0) - (IsAtHomeHere(*module) ? kAtHome : 0);
  });
  return modules;
}

// The points go through the slot's transform, so they follow its present turn and layer.
std::vector<Vector3> ModulePlacer::WaysOn() {
  return WorldPoints(chosenModule ? chosenModule->ConnectionPoints() : volume.GetConnectionPoints(),
                     *transform);
}

// Turning the slot itself is part of the search: any_of stops at the first turn that meets all the
// others, and the transform is left standing in it for InstantiateModule.
bool ModulePlacer::FindTurn(Room& module, const std::vector<std::vector<Vector3>>& waysOfOthers) {
  std::vector<int> turns{0, 1, 2, 3};
  ListUtility::Shuffle(turns);
  if (module.fixedRotation) turns = {0};
  return std::any_of(turns.begin(), turns.end(), [&](int quarters) {
    Turn(quarters);
    const std::vector<Vector3> ways = WorldPoints(module.ConnectionPoints(), *transform);
    return std::all_of(waysOfOthers.begin(), waysOfOthers.end(),
                       [&](const std::vector<Vector3>& others) { return Meet(ways, others); });
  });
}

void ModulePlacer::Turn(int quarters) {
  transform->SetRotation(Quaternion::Euler({0, quarters * 90.f, 0}));
}

// The use is counted on the prefab, which slots share, so the next slot to ask ranks this room
// lower.
void ModulePlacer::Choose(Room& module) {
  chosenModule = &module;
  ++module.useCount;
}

void ModulePlacer::SetHomePosition(Vector3 position) {
  homePosition = position;
  SetLayerOffset(0);
}

// Counted from homePosition and not from the present place, so repeated calls do not add up. Two
// layers put the slot 64 metres above home.
void ModulePlacer::SetLayerOffset(int layers) {
  transform->SetPosition(homePosition + Vector3::Up * (kLayerHeight * layers));
}

// A huge slot with two or more neighbours gets -20 and goes before all others; with fewer it gets
// 20. Other slots go by their number of neighbours.
int ModulePlacer::PlacementPriority() const {
  const int count = static_cast<int>(neighbours.size());
  if (!volume.IsHuge()) return count;
  return count < 2 ? 20 : -20;
}

}  // namespace halvorn
