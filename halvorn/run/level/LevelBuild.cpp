// How a level is filled once its rooms stand: with world items, doors, machines and what one finds.
//
// All of it follows from the seed. Each step that goes on in a later frame begins with the next of
// many seeds drawn at the start, so it doesn't matter what else draws numbers in between.

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/graphics/FirstSights.h"
#include "engine/physics/Physics.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/level/rooms/RoomMeshBaker.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/LevelPrefabSettings.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/run/level/WorldItemOrder.h"
#include "halvorn/start/LevelFlagSetter.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/SeededRandom.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/devices/DeviceStateAllocator.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {
namespace {

constexpr int kSeeds = 5000;
constexpr int kDoorwaysPerFrame = 40;
constexpr int kActorsPerFrame = 3;

// ---- World items -------------------------------------------------------------------------------

Ref<WorldItem> PlaceItem(Ref<WorldItem> prefab, Ref<ItemSpawnPoint> spot) {
  const auto item =
      Object::Instantiate(prefab, spot->transform->Position(), spot->transform->Rotation());
  item->spawnPoint = spot;
  ++spot->count;
  return item;
}

/// Those that need a room made for them.
void PlaceFixedItems(LevelManager& level) {
  if (level.fixedItems.empty()) return;
  const auto& rooms = level.levelRooms;
  const auto host = std::find_if(rooms.begin(), rooms.end(),
                                 [](const Ref<Room>& room) { return room->hostsFixedItems; });
  if (host == rooms.end()) return Log::Error("No room can hold what this level is about");
  for (const Ref<WorldItem>& item : level.fixedItems) {
    for (const FixedItemAnchor& anchor : (*host)->fixedItemAnchors)
      if (anchor.item == item) PlaceItem(item, anchor.spot);
    std::erase(level.itemPrefabs, item);
  }
}

/// The outermost way on towards the south, if possible one that no other room stands before.
Ref<Doorway> FindStartDoorway(const LevelManager& level) {
  Ref<Doorway> start;
  const auto rank = [](const Doorway& doorway) {
    return std::pair(doorway.HasRoomAhead(), doorway.transform->Position().z);
  };
  for (Doorway& doorway : Alive(level.levelDoorways))
    if (!doorway.connected && (!start || rank(doorway) < rank(*start))) start = &doorway;
  return start;
}

std::vector<Ref<ItemSpawnPoint>> FindSpotsFor(const LevelManager& level, const WorldItem& item) {
  Ref<Room> fullest;
  for (Room& room : Alive(level.levelRooms))
    if (room.FillRatio() > (fullest ? fullest->FillRatio() : 0)) fullest = &room;
  std::vector<Ref<ItemSpawnPoint>> spots;
  for (const Ref<ItemSpawnPoint>& spot : level.itemSpawnPoints) {
    if (!spot->IsFree() || (fullest && spot->owner == fullest)) continue;
    if (!item.FitsOn(*spot)) continue;
    if (spot->reserved && !item.mayUseReservedSpots) continue;
    spots.push_back(spot);
  }
  return spots;
}

/// The spot that lies furthest from all that are taken.
Ref<ItemSpawnPoint> FindLoneliest(const std::vector<Ref<ItemSpawnPoint>>& spots,
                                  const std::vector<Ref<ItemSpawnPoint>>& taken) {
  Ref<ItemSpawnPoint> loneliest;
  float longest = 0;
  for (const Ref<ItemSpawnPoint>& spot : spots) {
    float nearest = Mathf::kInfinity;
    for (const Ref<ItemSpawnPoint>& other : taken)
      nearest = std::min(
          nearest, Vector3::Distance(spot->transform->Position(), other->transform->Position()));
    if (taken.empty() || nearest <= longest) continue;
    longest = nearest;
    loneliest = spot;
  }
  return loneliest ? loneliest : SharedHelpers::RandomElement(spots);
}

void ScatterItem(LevelManager& level, Ref<WorldItem> prefab,
                 std::vector<Ref<ItemSpawnPoint>>& taken) {
  auto spots = FindSpotsFor(level, *prefab);
  const auto hiding = std::stable_partition(
      spots.begin(), spots.end(), [&](const auto& it) { return !level.IsBeforeTheWayIn(*it); });
  if (hiding != spots.begin()) spots.erase(hiding, spots.end());
  Ref<ItemSpawnPoint> spot = FindLoneliest(spots, taken);
  if (!spot) {
    std::vector<Ref<ItemSpawnPoint>> free = level.itemSpawnPoints;
    std::erase_if(free, [](const auto& other) { return !other->IsFree(); });
    spot = SharedHelpers::RandomElement(free);
  }
  if (!spot) return Log::Error(Text("There is no place for ", prefab->Name()), prefab.Get());

  const auto item = PlaceItem(prefab, spot);
  item->respawnPrefab = prefab->gameObject;
  taken.push_back(spot);
  const auto room = spot->owner;
  if (!room) return;
  ++room->itemsPlaced;
  room->hasSpecialItem |= item->IsMainThing();
  room->hasKindSixItem |= item->kind == WorldItemKind::Sealer;
}

// ---- Ways --------------------------------------------------------------------------------------

bool HasDoorOfType(const Room& room, int type) {
  return std::any_of(room.doorways.begin(), room.doorways.end(), [=](const auto& doorway) {
    return doorway->door && doorway->door->deviceType == type;
  });
}

/// What the level is about shall not be had from outside, where another way leads to it.
void WallOffShortCuts(const LevelManager& level) {
  for (Doorway& doorway : Alive(level.levelDoorways)) {
    const Room& room = *doorway.room;
    if (!doorway.door || doorway.door->deviceType != InteractableDevice::Type::WayOut ||
        doorway.forceDoor)
      continue;
    if (!room.hostsFixedItems && !room.hasSpecialItem) continue;
    const bool hasWayRound =
        std::any_of(room.neighbours.begin(), room.neighbours.end(), [](const Ref<Room>& neighbour) {
          return neighbour && HasDoorOfType(*neighbour, InteractableDevice::Type::WayOut);
        });
    if (hasWayRound && HasDoorOfType(room, InteractableDevice::Type::Passage)) doorway.WallOff();
  }
}

// ---- Machines ----------------------------------------------------------------------------------

using Actors = std::vector<Ref<ModuleIdentity>>;

/// Whom the first three groups are drawn from.
std::array<Actors, 3> ActorGroups(const FloorDefinition& floor) {
  const auto setter = LevelFlagSetter::Instance();
  if (setter && setter->overridesActors)
    return {setter->actorListA, setter->actorListB, setter->actorListC};
  const auto roster = ItemRoster::Instance();
  return {roster->actorListA, floor.actorListB.empty() ? roster->actorListB : floor.actorListB,
          floor.actorListC.empty() ? roster->actorListC : floor.actorListC};
}

void SortActorSpots(LevelManager& level) {
  ListUtility::SortByChance(level.navNodes);
  for (const Ref<ActorSpawnPoint>& point : level.actorSpawnPoints)
    if (point->special) level.specialActorSpawnPoints.push_back(point);
  std::erase_if(level.actorSpawnPoints, [](const auto& point) { return point->special; });
  ListUtility::SortByChance(level.actorSpawnPoints);
  level.standardActorSpawnPoints = level.actorSpawnPoints;
  std::erase_if(level.standardActorSpawnPoints,
                [](const auto& point) { return point->standardExcluded; });
}

/// Those on the outside of rooms that have nothing before them.
std::vector<Ref<MountSpawnPoint>> FindFreeMounts(LevelManager& level) {
  std::vector<Ref<MountSpawnPoint>> free;
  for (const Ref<MountSpawnPoint>& mount : level.mountSpawnPoints) {
    const Vector3 place = mount->transform->Position(), up = mount->transform->Up();
    const Vector3 ahead = place + up * MountSpawnPoint::probeDistance;
    // Places under the open sky have no roof: whatever stood there would hang in the air.
    mount->blocked |= !Physics::Raycast(place + up, -up, 2, 1 << Layer::Solid);
    for (Room& room : Alive(level.levelRooms))
      mount->blocked |= mount->owner.Get() != &room && room.cachedBounds.Contains(ahead);
    if (mount->blocked) continue;
    free.push_back(mount);
    if (mount->owner) mount->owner->freeMountPoints.push_back(mount);
  }
  return free;
}

// ---- What one finds ----------------------------------------------------------------------------

/// Marks the rooms that can be entered without a key.
void FindReachableRooms(const LevelManager& level) {
  std::vector<Ref<Room>> reached;
  const auto reach = [&](const Ref<Room>& room) {
    if (room && std::exchange(room->unreached, false)) reached.push_back(room);
  };
  const auto isOpen = [](const Ref<InteractableDevice>& door) { return door && !door->IsSpent(); };
  for (Room& room : Alive(level.levelRooms))
    if (std::any_of(room.doors.begin(), room.doors.end(), isOpen)) reach(&room);
  for (std::size_t i = 0; i < reached.size(); ++i) {
    const auto connections = reached[i]->connections;
    for (const Ref<InteractableDevice>& door : connections)
      if (isOpen(door) && door->deviceType == InteractableDevice::Type::Passage)
        for (const Ref<Room>& room : door->rooms) reach(room);
  }
}

/// Whether all locks can be broken without a key, come what may. Then fewer keys will do.
bool CanReachLocks(LevelManager& level) {
  using enum WorldItemKind;
  const auto isHidden = [](const Ref<WorldItem>& item) {
    return item && item->spawnPoint && item->spawnPoint->owner &&
           item->spawnPoint->owner->unreached;
  };
  if (level.ItemsOf(Sealer).empty() || !level.ItemsOf(Shuffler).empty()) return false;
  // Some protect a lock, bring it back, or let it turn up in their own place.
  constexpr WorldItemKind kDeciding[] = {Sealer, BeamGuard, Restorer, Substitute};
  return std::ranges::none_of(kDeciding, [&](WorldItemKind kind) {
    return std::ranges::any_of(level.ItemsOf(kind), isHidden);
  });
}

/// Seals a part of the doors, and hides the keys for them.
void SealDoors(LevelManager& level) {
  const ContentRoller& choice = *level.levelChoice;
  if (choice.content->skipSealing) return;
  const auto settings = GameSettings::Instance();
  const bool hasSealer = !level.ItemsOf(WorldItemKind::Sealer).empty();
  const float factor = choice.content->sealingScale * (hasSealer ? 1 : settings->buildFactorA);
  level.typeTwoSealFactor = factor * settings->buildFactorB;
  level.typeZeroSealFactor = factor * settings->buildFactorC;
  level.deviceRate =
      choice.floorDefinition->fixedContent ? 1 : settings->RollCount(hasSealer) * level.deviceRate;
  DeviceStateAllocator::AssignDeviceStates();

  const int sealed = level.CountSeals();
  int keys = Mathf::RoundToInt(sealed * level.deviceRate);
  FindReachableRooms(level);
  if (!CanReachLocks(level)) keys = std::max(keys, sealed);
  keys = std::max(keys, choice.objectiveCount);
  Log::Info(Text("Sealed devices: ", sealed, ", keys: ", keys));
  level.SpawnCategory(FindKind::Key, level.categoryZeroPrefab, keys, 0);
}

/// Caches hold some, but here they would open nothing.
void RemoveKeys(const LevelManager& level) {
  for (const Room& room : Alive(level.levelRooms))
    for (const auto& key : room.GetComponentsInChildren<TimedTargetToggler>(true))
      Object::Destroy(Ref<Object>(key->gameObject));
}

void PlaceFinds(LevelManager& level) {
  const ContentRoller& choice = *level.levelChoice;
  SealDoors(level);
  if (level.CountSeals() == 0) RemoveKeys(level);
  level.SpawnCategory(FindKind::Pickup, level.categoryOnePrefab, choice.entryBonus,
                      LevelPrefabSettings::Instance()->categoryOneChance);
  level.SpawnCategory(FindKind::Weapon, level.categoryTwoPrefab, choice.weaponPicks, 0);
  // These kinds count where the floor says what there is; else each stand shows what is offered.
  level.SpawnCategory(FindKind::Gadget, level.categoryThreePrefab, choice.firstItemPicks, 0);
  level.SpawnCategory(FindKind::Trait, level.categoryThreePrefab, choice.secondItemPicks, 0);
}

// ---- The start ---------------------------------------------------------------------------------

/// Its spots, what it is about, and the way in.
void BeginFromSeed(LevelManager& level) {
  level.GatherSpots();
  Random::InitState(level.levelChoice->seed);
  SeededRandom::GenerateSeeds(kSeeds);
  ListUtility::SortByChance(level.itemSpawnPoints);
  PlaceFixedItems(level);
  level.startDoorway = FindStartDoorway(level);
  if (level.startDoorway) level.startDoorway->forceDoor = true;  // the player comes in here
}

void ForgetLastLevel() {
  if (const auto player = PlayerCharacter::Instance()) player->flaggedItemCount = 0;
  if (const auto status = LevelStatusHud::Instance()) status->ClearEntries();
}

/// Outside, before the start doorway, where nothing stands in the way.
Vector3 FindStartPoint(const LevelManager& level) {
  constexpr float kRoom = 40, kStep = 20;  // metres
  constexpr int kMostSteps = 100;
  Vector3 point = level.startDoorway ? level.startDoorway->transform->Position() : Vector3();
  if (!level.levelChoice->floorDefinition->fixedContent) {
    point.x = level.AverageRoomPosition().x;
    const RunRecord* run = PopupRequestQueue::Exists() ? nullptr : SaveManager::CurrentRun();
    const float yaw = run ? run->startYaw : 0;
    if (yaw != 0 && yaw < 60) point.x += 50;
    if (yaw > 110) point.x -= 50;
  }
  constexpr LayerMask kStanding = 1 << Layer::Solid;
  for (int i = 0; i < kMostSteps && Physics::CheckSphere(point, kRoom, kStanding); ++i)
    point.z -= kStep;
  return point + Vector3(0, -10, -10);
}

void ReportLonelyRooms(const LevelManager& level) {
  for (const Room& room : Alive(level.levelRooms))
    if (room.connections.empty() && room.doors.empty())
      Log::Error(Text("No way leads into ", room.Name()), &room);
}

}  // namespace

void LevelManager::GatherSpots() {
  const auto gather = [](auto& all, const auto& ofRoom) {
    all.insert(all.end(), ofRoom.begin(), ofRoom.end());
  };
  for (const Room& room : Alive(levelRooms)) {
    gather(itemSpawnPoints, room.itemSpawnPoints);
    gather(navNodes, room.navNodes);
    gather(actorSpawnPoints, room.actorSpawnPoints);
    gather(objectSpawnPoints, room.objectSpawnPoints);
    gather(mountSpawnPoints, room.mountSpawnPoints);
    gather(levelDoorways, room.doorways);
  }
}

void LevelManager::LinkNavNodes() {
  constexpr float kReach = 50;
  for (const InteractableDevice& device : Alive(devices))
    std::ranges::copy(device.GetComponentsInChildren<NavNode>(), std::back_inserter(navNodes));
  for (Room& room : Alive(levelRooms)) room.Activate();  // what stands in the way must be there
  for (auto a = navNodes.begin(); a != navNodes.end(); ++a) {
    const Vector3 from = (*a)->transform->Position();
    for (auto b = a + 1; b != navNodes.end(); ++b) {
      const Vector3 to = (*b)->transform->Position();
      if (Vector3::Distance(from, to) >= kReach) continue;
      if (Physics::Linecast(from, to, 1 << Layer::Solid)) continue;
      (*a)->links.push_back(*b);
      (*b)->links.push_back(*a);
    }
  }
}

Routine LevelManager::Pause() {
  co_await NextFrame();
  SeededRandom::NextSeed();
}

Routine LevelManager::SettleDoorways(void (Doorway::*settle)()) {
  int settled = 0;
  for (std::size_t i = 0; i < levelDoorways.size(); ++i) {
    Doorway& doorway = *levelDoorways[i];
    if (doorway.settled) continue;
    (doorway.*settle)();
    if (doorway.settled && ++settled % kDoorwaysPerFrame == 0) co_await Pause();
  }
}

/// Whether the line of a wire there would end in another way than its own, where nobody sees whose
/// it is: he would walk into it again as soon as the alarm lets him out.
static bool ReachesAnother(const std::vector<Ref<InteractableDevice>>& ways,
                           const InteractableDevice& own, Vector3 place, Vector3 line) {
  constexpr float kLong = 40, kNear = 8, kHigh = 1.2f;  // metres
  const RaycastHit end = Physics::Raycast(place + Vector3::Up * kHigh, line, kLong, kSolidLayers);
  const float length = end ? end.distance : kLong;
  return std::ranges::any_of(ways, [&](const Ref<InteractableDevice>& way) {
    if (!way || way == Ref(&own)) return false;
    const Vector3 there = way->Threshold() - place;
    const float along = std::clamp(Vector3::Dot(there, line), 0.f, length);
    return Vector3::Distance(there, line * along) < kNear;
  });
}

/// Beside ways from room to room, where there is ground for them, so that their lines cross them.
void LevelManager::LayTripwires() {
  constexpr float kInto = 5, kAside = 4.5f;  // metres from the middle of the way
  struct Wire {
    Vector3 place, line;
    bool reachesAnother;
  };
  std::vector<Wire> wires;
  auto ways = typeZeroDevices;
  ListUtility::SortByChance(ways);
  for (const InteractableDevice& way : Alive(ways)) {
    const Transform& middle = *way.transform;
    const float side = Random::value() < 0.5f ? -1 : 1;
    const Vector3 place =
        way.Threshold() + middle.Forward() * (kInto * side) + middle.Right() * kAside;
    const auto isFree = [](Vector3 at) {
      return !Physics::CheckSphere(at + Vector3::Up * 1.2f, 0.6f, kSolidLayers);
    };
    const auto below = [](Vector3 at) {  // the sills of ways lie higher than the ground
      return Physics::Raycast(at + Vector3::Up, Vector3::Down, 1.3f, kSolidLayers);
    };
    const Vector3 line = -middle.Right(), across = place + line * kAside;
    const RaycastHit ground = below(place);
    if (!ground || !below(across) || !isFree(place) || !isFree(across)) continue;
    wires.push_back({ground.point, line, ReachesAnother(ways, way, ground.point, line)});
  }
  std::ranges::stable_partition(wires, [](const Wire& wire) { return !wire.reachesAnother; });
  wires.resize(std::min<std::size_t>(wires.size(), levelChoice->floorDefinition->tripwires));
  for (const Wire& wire : wires)
    Instantiate(tripwirePrefab, wire.place, Quaternion::LookRotation(wire.line));
}

Routine LevelManager::SpawnActors() {
  const auto groups = ActorGroups(*levelChoice->floorDefinition);
  // Small levels may ask for more than there is room for. Those that a wish is about need theirs.
  const auto wanted = levelChoice->MachinesAskedFor();
  const auto& asked = levelChoice->spawnCounts;
  const auto free = std::ranges::count_if(actorSpawnPoints, &SpatialGridTag::IsFree);
  const auto left = std::max<std::ptrdiff_t>(free - std::ssize(wanted), 0);
  const float share =
      std::min(1.f, static_cast<float>(left) /
                        static_cast<float>(std::max(asked[0] + asked[1] + asked[2], 1)));
  for (int group = 0; group < 3; ++group) {
    const int count = groups[group].empty() ? 0 : static_cast<int>(asked[group] * share);
    for (int i = 0; i < count; ++i) {
      // Not every level has a spot for those that want one of their own.
      Actors fit = groups[group];
      std::erase_if(fit, [&](const auto& it) { return CollectSpawnPoints(*it, {}).empty(); });
      if (fit.empty()) break;
      SpawnActor(SharedHelpers::RandomElement(fit));
      if (i % kActorsPerFrame == 0) co_await Pause();
    }
    co_await Pause();
  }
  for (const auto& machine : wanted) SpawnActor(machine);
  LayTripwires();

  const auto mounted = ItemRoster::Instance()->mountActorList;
  if (mounted.empty()) co_return;
  auto mounts = FindFreeMounts(*this);
  for (int i = 0; i < levelChoice->spawnCounts[3] && !mounts.empty(); ++i) {
    const auto entry = SharedHelpers::RandomElement(mounted);
    SpawnAtMountPoint(entry, SharedHelpers::TakeRandomElement(mounts));
    if (i % kActorsPerFrame == 0) co_await Pause();
  }
  co_await Pause();
}

Routine LevelManager::ScatterItems() {
  SeededRandom::NextSeed();
  std::vector<Ref<WorldItem>> items = itemPrefabs;
  WorldItemOrder::Sort(items);
  std::vector<Ref<ItemSpawnPoint>> taken;
  for (const Ref<WorldItem>& item : items) {
    if (!item) break;  // and so are all after it
    ScatterItem(*this, item, taken);
    co_await Pause();
  }
  for (std::size_t kind = 0; kind < itemRegistry.size(); ++kind)
    kindCounts[kind] = static_cast<int>(itemRegistry[kind].size());
}

Routine LevelManager::BakeRooms() {
  const auto baker = GetComponent<RoomMeshBaker>();
  if (!baker || !baker->enabled()) co_return;
  baker->BakePalette(levelRooms);
  for (Room& room : Alive(levelRooms)) {
    baker->BakeRoom(room);
    co_await Pause();
  }
}

Routine LevelManager::Build() {
  BeginFromSeed(*this);
  ForgetLastLevel();
  co_await ScatterItems();

  buildProgress = 0.7f;
  ListUtility::SortByChance(levelDoorways);
  co_await SettleDoorways(&Doorway::Connect);
  co_await SettleDoorways(&Doorway::PlaceDoorOrWall);
  WallOffShortCuts(*this);

  buildProgress = 0.8f;
  co_await Pause();
  LinkNavNodes();
  for (Room& room : Alive(levelRooms)) room.Deactivate();
  SortActorSpots(*this);

  buildProgress = 0.9f;
  co_await SpawnActors();
  PlaceFinds(*this);
  co_await Pause();
  ItemDisplayStand::PopulateAll();
  trackedTotalZero = static_cast<int>(kindZeroTrackers.size());
  trackedTotalOne = static_cast<int>(kindOneTrackers.size());

  startPoint = FindStartPoint(*this);
  co_await BakeRooms();
  const RoutineHandle sights = StartCoroutine(PrepareFirstSights());
  if (const auto anchor = PlayerStartAnchor::Instance(); holdPlayer && anchor)
    anchor->HoldPlayerForBuild();
  stage = Stage::Filled;
  // They sleep already, but not what has come into them since.
  for (Room& room : Alive(levelRooms)) room.Deactivate(true);
  ReportLonelyRooms(*this);

  buildProgress = 1;
  co_await Seconds(0.25f);
  if (sights) co_await sights;  // the doors stay shut until then
  const auto saves = SaveManager::Instance();
  if (saves && !PopupRequestQueue::Exists()) saves->MarkRunInProgress();
  if (RunMapManager::Instance()) PlaySounds();
  stage = Stage::Ready;
  LevelReady.Raise();
}

}  // namespace halvorn
