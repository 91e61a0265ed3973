// How a level gets its floor plan and the rooms for it.

#include <algorithm>
#include <climits>
#include <map>
#include <memory>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Sort.h"
#include "engine/base/Text.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Transform.h"
#include "halvorn/level/layout/LayoutGenerator.h"
#include "halvorn/level/modules/FixedRoomPlacer.h"
#include "halvorn/level/modules/ModulePlacer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/LevelPrefabSettings.h"
#include "halvorn/util/SeededRandom.h"

namespace halvorn {

namespace {

using Slots = std::vector<Ref<ModulePlacer>>;

bool Holds(const Slots& slots, Ref<ModulePlacer> slot) {
  return std::find(slots.begin(), slots.end(), slot) != slots.end();
}

/// Whether one gets from a slot to its neighbour even without the way between them.
bool IsOnLoop(Ref<ModulePlacer> from, Ref<ModulePlacer> to) {
  // The list grows while it is walked, so the loop goes by index. In a ring of A, B and C, the
  // walk from A skips B, takes C and meets B from there: true. If A leads to B alone, it ends at
  // once: false.
  Slots walk{from};
  for (std::size_t i = 0; i < walk.size(); ++i)
    for (const Ref<ModulePlacer> next : walk[i]->neighbours) {
      if (i == 0 && next == to) continue;
      if (next == to) return true;
      if (!Holds(walk, next)) walk.push_back(next);
    }
  return false;
}

/// Where rooms don't fit together, one way less may help. Takes it from the slot that asks for the
/// most, and never so that the level falls apart.
void CutLink(Slots failed) {
  // The smallest key comes first, so a huge slot with 2 ways (-102) goes before a plain one with 5
  // (-5).
  SortByKey(failed, [](const Ref<ModulePlacer> slot) {
    return -static_cast<int>(slot->neighbours.size()) - (slot->volume.IsHuge() ? 100 : 0);
  });
  for (const Ref<ModulePlacer> slot : failed) {
    Slots others = slot->neighbours;
    SortByKey(others, [&](const Ref<ModulePlacer> other) {
      return -static_cast<int>(other->neighbours.size()) - (Holds(failed, other) ? 100 : 0);
    });
    for (const Ref<ModulePlacer> other : others) {
      // In a plan without loops nothing is cut, and the next round merely tries again with other
      // numbers.
      if (!IsOnLoop(slot, other)) continue;
      // Both slots list the link. Left on one side, it would still count in the keys above and in
      // later walks.
      std::erase(slot->neighbours, other);
      std::erase(other->neighbours, slot);
      return;
    }
  }
}

/// Rooms that can't climb as the plan asks for may still do side by side.
void Flatten(const Slots& slots) {
  // The height GenerateLayout gives to the lowest layer. PlaceModules doesn't put the old heights
  // back, so later rounds start from flat ground too.
  for (const Ref<ModulePlacer> slot : slots)
    slot->homePosition.y = ModuleVolume::HalfExtent(slot->volume.size).y;
}

/// What the seed makes of a level: a floor plan as it is asked for, or else the next best.
std::unique_ptr<LayoutGenerator> DrawPlan(const ContentRoller& level) {
  const FloorDefinition& floor = *level.floorDefinition;
  LayoutParameters area = floor.layoutParameters;
  std::unique_ptr<LayoutGenerator> plan;
  const auto draw = [&](LayoutKind kind) {
    plan = std::make_unique<LayoutGenerator>();
    plan->addSpecialRoom = level.leadFromPool;
    plan->ApplyParameters(area);
    plan->ApplyLayoutKind(kind);
    plan->SetLayerChangeChance(LevelPrefabSettings::Instance()->layerChangeChance);
    return plan->Run(GameSettings::Debug().logLayout);
  };
  // A small area can't always be cut into parts: then it stays whole.
  const bool fits = draw(level.layoutKind) || draw(LayoutKind::Standard);
  // On 5 x 3 squares, say, no room is left at all, and he would wait in the lift for ever.
  for (int wider = 0; plan->cells.empty() && wider < 8; ++wider) {
    // From 5 x 3 squares, the eighth and last try gets to 13 x 11. The numbers of rooms asked for
    // stay the same.
    ++area.width;
    ++area.height;
    draw(LayoutKind::Standard);
  }
  const LayoutParameters& asked = floor.layoutParameters;
  // This is about the area as it was asked for, so the warning comes even if a wider one has given
  // a plan since.
  if (!fits)
    Log::Warning(Text("No plan of ", asked.minCells, " to ", asked.maxCells, " rooms fits on the ",
                      asked.width, " x ", asked.height, " squares of ", floor.Name()));
  return plan;
}

}  // namespace

void LevelManager::GenerateLayout() {
  if (FixedRoomPlacer::Exists()) return;
  // PlaceModules and InstantiateModules start from the same seed again, so how many numbers the
  // plan draws doesn't change what they do.
  Random::InitState(levelChoice->seed);
  const auto plan = DrawPlan(*levelChoice);

  int lowest = INT_MAX;
  // With layers from -1 to 1, a cell on layer 1 ends up two layer heights above the lowest.
  for (const LayoutCell* cell : plan->cells) lowest = std::min(lowest, cell->layer);
  std::map<const LayoutCell*, Ref<ModulePlacer>> slots;
  moduleSlots.clear();
  for (const LayoutCell* cell : plan->cells) {
    const auto slot = slots[cell] = Instantiate(slotPrefab, transform);
    slot->SetName(Text("Slot ", cell->IdText()));
    // Has to come before the height, which is worked out from it.
    slot->volume.size = ModuleSize(cell->RoomSizeCode());
    slot->useHostItemModules = cell->isSpecial;
    // All rooms are as high, so the lowest ones stand on the ground.
    const float height = (cell->layer - lowest) * ModulePlacer::kLayerHeight +
                         ModuleVolume::HalfExtent(slot->volume.size).y;
    slot->SetHomePosition({float(cell->WorldCentre().x), height, float(cell->WorldCentre().y)});
    // Kept in the plan's order. The map sorts by address, which may differ from run to run, and
    // placing by that would break the tie to the seed.
    moduleSlots.push_back(slot);
  }
  // A second pass, since a neighbour's slot may not exist yet during the first.
  for (const auto& [cell, slot] : slots)
    for (const LayoutCell* next : cell->neighbours) slot->neighbours.push_back(slots[next]);
}

Routine LevelManager::PlaceModules() {
  constexpr int kRounds = 200, kRoundsToCut = 10, kRoundsToFlatten = 20;
  if (const auto board = RunEndSequence::Instance()) board->ShowPendingPopups();
  Random::InitState(levelChoice->seed);
  SeededRandom::GenerateSeeds(kRounds);
  std::erase_if(moduleList, [&](const Ref<Room> module) {
    return module->HasAnyTag(levelChoice->floorDefinition->excludedModuleTags) ||
           (levelChoice->content && module->HasAnyTag(levelChoice->content->excludedModuleTags));
  });

  // Cuts follow failed rounds 10, 20, 30 and so on, and they add up; flattening happens once,
  // after round 20. If the last round fails too, InstantiateModules fills the gaps by force.
  for (int round = 1; round <= kRounds; ++round) {
    const Slots failed = PlaceRound();
    if (failed.empty()) break;
    if (round % kRoundsToCut == 0) CutLink(failed);
    if (round == kRoundsToFlatten) Flatten(moduleSlots);
    co_await NextFrame();
    SeededRandom::NextSeed();
  }
  if (const auto player = PlayerCharacter::Instance()) player->ClearKillHeight();
  stage = Stage::Placed;
  for (std::size_t i = 0; i < moduleSlots.size(); ++i) {
    // A slot that failed in the last round has no module.
    if (const auto module = moduleSlots[i]->chosenModule)
      MeshCollider::Prepare(*module->gameObject);
    co_await NextFrame();
  }
  co_await InstantiateModules();
}

// Starts afresh with all slots and returns those left without a room. What an earlier round had
// placed is given up, as it may be what stood in the way.
std::vector<Ref<ModulePlacer>> LevelManager::PlaceRound() {
  Slots failed;
  for (Room& module : Alive(moduleList)) module.useCount = 0;
  for (ModulePlacer& slot : Alive(moduleSlots)) {
    slot.chosenModule = {};
    slot.SetLayerOffset(0);
  }
  // The random part shuffles slots of equal priority, so each round tries them in another order.
  // InstantiateModules later follows the order of the last round.
  SortByKey(moduleSlots, [](const Ref<ModulePlacer> slot) {
    return static_cast<float>(slot->PlacementPriority()) + Random::value();
  });
  for (const Ref<ModulePlacer> slot : moduleSlots) {
    const int offsets[] = {0, 1, -1};
    // Stops at the first offset that works and leaves the slot there: its own layer, then one up,
    // then one down.
    const bool placed = std::any_of(std::begin(offsets), std::end(offsets), [&](int layers) {
      slot->SetLayerOffset(layers);
      return slot->TryPlace();
    });
    if (placed) continue;
    // The last try has left it one layer down.
    slot->SetLayerOffset(0);
    ++slot->failureCount;
    failed.push_back(slot);
  }
  if (GameSettings::Debug().logLevelBuild)
    Log::Info(Text(failed.size(), " slots found no room that fits"));
  return failed;
}

Routine LevelManager::InstantiateModules() {
  Random::InitState(levelChoice->seed);
  SeededRandom::GenerateSeeds(500);
  const float count = static_cast<float>(moduleSlots.size());
  for (std::size_t i = 0; i < moduleSlots.size(); ++i) {
    ModulePlacer& slot = *moduleSlots[i];
    // The count is of all failed rounds, but what matters here is that the last one left the slot
    // empty.
    if (!slot.HasModule()) {
      Log::Warning(Text("Nothing fitted here in ", slot.failureCount, " rounds"), &slot);
      slot.ForcePlace();
    }
    slot.InstantiateModule();
    if (slot.placedRoom) {
      if (GameSettings::Debug().logLayout)
        Log::Info(Text(slot.Name(), ": ", slot.chosenModule->Name()));
      slot.placedRoom->ApplyPalette();
      // They stay off until LinkNavNodes needs their walls.
      slot.placedRoom->Deactivate();
    }
    co_await NextFrame();
    SeededRandom::NextSeed();
    // Runs from 0.1 to 0.4: with 10 slots, the first brings it to 0.13.
    buildProgress = 0.1f + 0.3f * static_cast<float>(i + 1) / count;
  }
  stage = Stage::Standing;
}

}  // namespace halvorn
