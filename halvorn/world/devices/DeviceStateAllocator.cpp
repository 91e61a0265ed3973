/*
 * Waits in Update until the level is filled, then seals devices once. The ways around objectives
 * and machines come first, whatever their number; after them exits and then passages are sealed by
 * chance. The counts from the first step go into the second, so what is already sealed there uses
 * up part of the share.
 */
#include "halvorn/world/devices/DeviceStateAllocator.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(DeviceStateAllocator)

namespace {

using Devices = std::vector<Ref<InteractableDevice>>;

bool LeadsToSealer(const InteractableDevice& device) {
  return std::any_of(device.rooms.begin(), device.rooms.end(),
                     [](const auto& room) { return room && room->hasKindSixItem; });
}

/// Seals all ways to what the level is about, and counts them by type.
void SealAround(const std::vector<Ref<WorldItem>>& items, int (&sealed)[3]) {
  for (const WorldItem& item : Alive(items)) {
    const auto room = item.spawnPoint ? item.spawnPoint->owner : nullptr;
    if (!room) continue;
    for (Doorway& doorway : Alive(room->doorways)) {
      const auto device = doorway.door;
      if (!doorway.connected || doorway.forceDoor || !device) continue;
      // A way already sealed from the neighbouring room is passed over, so it isn't counted twice.
      if (device->deviceType == InteractableDevice::Type::Wall || device->IsSpent()) continue;
      device->ShowSpent();
      ++sealed[device->deviceType];
    }
  }
}

/// Goes on until there are more than wanted.
template <class Condition>
void SealSome(Devices devices, int sealed, float wanted, Condition maySeal) {
  // Sorts its own copy, so the level's list keeps its order.
  ListUtility::SortByChance(devices);
  for (const auto& device : devices) {
    if (device->IsSpent() || device->fixedState || !maySeal(*device)) continue;
    // With 8 devices and a factor of 0.25, wanted is 2: it seals at 0, 1 and 2 and stops at 3. Had
    // SealAround sealed 3, none would be added.
    if (static_cast<float>(sealed) > wanted) return;
    device->ShowSpent();
    ++sealed;
  }
}

}  // namespace

void DeviceStateAllocator::Start() { LevelAlertManager::ClearAlert(); }

void DeviceStateAllocator::Update() {
  if (const auto level = LevelManager::Instance(); level && level->IsFilled()) AssignDeviceStates();
}

void DeviceStateAllocator::AssignDeviceStates() {
  LevelManager& level = *LevelManager::Instance();
  // Update comes here again every frame, so the mark is set before anything else, even for a level
  // that skips sealing.
  if (std::exchange(level.allocationDone, true)) return;
  if (level.levelChoice && level.levelChoice->content->skipSealing) return;  // nor are there keys
  int sealed[3] = {};
  SealAround(level.ItemsOf(WorldItemKind::Objective), sealed);
  SealAround(level.ItemsOf(WorldItemKind::Machine), sealed);

  const Devices& passages = level.typeZeroDevices;
  const Devices& exits = level.typeTwoDevices;
  // Two exits or fewer are left to SealAround alone.
  if (exits.size() > 2)
    SealSome(exits, sealed[2], static_cast<float>(exits.size()) * level.typeTwoSealFactor,
             [](const auto& device) { return !device.neverSealed && !LeadsToSealer(device); });
  // A floor for small levels: 4 passages at 0.25 would want 1, but 2 objectives raise that to 2.
  const float least = level.levelChoice ? static_cast<float>(level.levelChoice->objectiveCount) : 0;
  SealSome(passages, sealed[0],
           std::max(static_cast<float>(passages.size()) * level.typeZeroSealFactor, least),
           [](const auto&) { return true; });
}

}  // namespace halvorn
