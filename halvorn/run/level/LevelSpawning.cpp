// Who in a level is awake, and how it is filled while it is built.

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/combat/gadgets/AlarmBeacon.h"
#include "halvorn/combat/gadgets/CountdownCharge.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/LookAtDirector.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/SeededRandom.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/UsablePickup.h"

namespace halvorn {

// ---- Rooms -------------------------------------------------------------------------------------

/// A door stands open, so one can see into the room.
static bool IsOpen(const Room& room) {
  // A door that can't be used any more counts as open. A room without doors is closed.
  return std::any_of(room.doors.begin(), room.doors.end(),
                     [](const auto& door) { return door && !door->IsUsable(); });
}

void LevelManager::ListPassages(const Ref<Room>& here) {
  // Emptied before the check, so that a player who is in no room doesn't keep the doors of his
  // last one.
  passageDevices.clear();
  if (!here) return;
  for (const Doorway& doorway : Alive(here->doorways))
    if (doorway.door && doorway.door->deviceType == InteractableDevice::Type::Passage)
      passageDevices.push_back(doorway.door);
}

void LevelManager::RestoreWhatDoorsHide() const {
  for (const Doorway& doorway : Alive(levelDoorways))
    if (doorway.door && doorway.door->restoreLinkedOnActivate) doorway.door->RestoreHiddenObject();
}

/// He is near a way into it, or sees through one.
bool LevelManager::IsNextDoor(const Ref<Room>& room) const {
  const auto player = PlayerCharacter::Instance();
  // Three things must hold for one and the same way: the player is near it, it leads to this room,
  // and it can be seen through or is a door of the room he is in. The last needs ListPassages to
  // have run before in the same pass, and the caller must have made sure that there is a player.
  return std::ranges::any_of(typeZeroDevices, [&](const Ref<InteractableDevice>& way) {
    return player->IsTracked(way) && std::ranges::count(way->rooms, room) &&
           (way->IsSeenThrough() || std::ranges::count(passageDevices, way));
  });
}

/// Where something that he has left there, or a shot of his, may still meet somebody.
static std::vector<Ref<RoomArea>> FindMinedRooms() {
  std::vector<Ref<RoomArea>> rooms;
  const auto add = [&](const auto& devices) {
    for (const auto& device : devices) rooms.push_back(RoomArea::FindContaining(device->transform));
  };
  auto shots = Object::FindObjectsOfType<Projectile>();
  // Only shots of the player keep a room awake. Those without an owner are dropped first, since
  // the second test looks into the owner.
  std::erase_if(shots,
                [](const auto& shot) { return !shot->Owner() || !shot->Owner()->isPlayerBody; });
  add(shots);
  add(Object::FindObjectsOfType<CountdownCharge>());
  add(Object::FindObjectsOfType<AlarmBeacon>());
  // A room may be in the list several times; LetSleep only asks whether it is there.
  return rooms;
}

void LevelManager::LetSleep(const std::vector<Ref<Room>>& rooms) {
  constexpr float kAgain = 1;  // second
  // Spares the search through all objects when no room is to sleep.
  if (rooms.empty()) return;
  const auto mined = FindMinedRooms();
  for (const Ref<Room>& room : rooms) {
    // A room with nothing of his in it sleeps at once. The others are kept awake, or woken, and
    // looked at again.
    if (!std::ranges::count(mined, Ref<RoomArea>(room))) {
      room->Deactivate();
      continue;
    }
    room->Activate();
    // At 12 seconds this asks for a new look after 13. Update then sets both flags, so the room is
    // put forward again even if the player has not moved. Several such rooms share the one time.
    nextSleep_ = Time::time + kAgain;
  }
}

void LevelManager::UpdateRoomActivation() {
  // Returns before the request is cleared, so a pass that is asked for during the building is made
  // up for once the level is filled.
  if (!IsFilled()) return;
  refreshActivation = false;
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  // Update compares with this to notice when the player goes elsewhere.
  currentArea = player->currentArea;
  const auto director = LookAtDirector::Instance();
  if (!director) return;

  const Ref<Room> here = player->GetCurrentRoom();
  // His own room is woken first, whatever the rules below say about it.
  if (here && here->dormant) here->Activate();
  ListPassages(here);
  if (!currentArea) RestoreWhatDoorsHide();
  // Outside of any room, or with an open door in his own, he can see the outer things of all
  // rooms, not just of this one.
  const bool seesOutside = !here || IsOpen(*here);
  std::vector<Ref<Room>> left;
  for (Room& room : Alive(levelRooms)) {
    if (seesOutside)
      room.ShowExteriorObjects();
    else
      room.HideExteriorObjects();
    // Rooms he can look into, or is about to enter, are woken. Any other keeps its state while he
    // is in an area: a closed room that he has left isn't put to sleep by that alone. It is put
    // forward for sleep when he is in no area, or when `sleepOtherRooms` is set and it isn't the
    // area he is in.
    if (IsOpen(room) || IsNextDoor(&room) || CheatCommands::roomCullingDisabled)
      room.Activate();
    else if (!currentArea || (sleepOtherRooms && currentArea != Ref<RoomArea>(&room)))
      left.push_back(&room);
  }
  // Called once with all of them, so the search for what he has left behind is made once per pass
  // and not once per room.
  LetSleep(left);
  // When the switch is off again, the others shall sleep.
  refreshActivation = sleepOtherRooms = CheatCommands::roomCullingDisabled;
  director->FindMatching();  // of those that have just fallen asleep, too
}

// ---- Bodies ------------------------------------------------------------------------------------

/// The list that bodies of that kind are in, besides the one of all; null for none.
static std::vector<Ref<StunnableBody>>* ListOf(LevelManager& level, BodyKind kind) {
  switch (kind) {
    case BodyKind::Prop:
    case BodyKind::Machine:
      return &level.firstKindBodies;
    case BodyKind::Switch:
    case BodyKind::GreatMachine:
    case BodyKind::Sealed:
      return &level.secondKindBodies;
    default:
      return nullptr;
  }
}

// The body's kind decides on its second list, here and in UnregisterObject. It must not change in
// between, or the body would stay behind in the list of its old kind.
void LevelManager::RegisterObject(Ref<StunnableBody> body) {
  allBodies.push_back(body);
  if (auto* list = ListOf(*this, body->kind)) list->push_back(body);
}

void LevelManager::UnregisterObject(Ref<StunnableBody> body) {
  // Erasing a body that isn't in the list does nothing, so leaving twice does no harm to the
  // lists.
  std::erase(allBodies, body);
  if (auto* list = ListOf(*this, body->kind)) std::erase(*list, body);
}

// ---- Filling rooms -----------------------------------------------------------------------------

constexpr int kActorsPerRoom = 3;

bool LevelManager::IsBeforeTheWayIn(const SpatialGridTag& point) const {
  constexpr float kAhead = 18, kAside = 5;  // metres
  // Without a doorway at the start no point is ruled out.
  if (!startDoorway) return false;
  // Measured from the doorway, so it holds however that is turned; the hall lies on its negative
  // side. A point at x 3 and z -10 is before the way in, while x 6 and z -10, or x 3 and z -18,
  // are not. The height plays no part.
  const Vector3 place = startDoorway->transform->InverseTransformPoint(point.transform->Position());
  return place.z < 0 && place.z > -kAhead && std::abs(place.x) < kAside;
}

// Gathers the free points for each tag of the entry, one after the other. An empty `rooms` means
// every room and not none, so a caller whose own search found no room must not pass its list on.
std::vector<Ref<SpatialGridTag>> LevelManager::CollectSpawnPoints(
    const ModuleIdentity& entry, const std::vector<Ref<Room>>& rooms) const {
  std::vector<Ref<SpatialGridTag>> points;
  const auto add = [&](const auto& list, auto fits) {
    for (const auto& point : list) {
      const bool isInRooms =
          rooms.empty() || std::find(rooms.begin(), rooms.end(), point->owner) != rooms.end();
      if (point->IsFree() && isInRooms && !IsBeforeTheWayIn(*point) && fits(*point))
        points.push_back(point);
    }
  };
  const auto any = [](const SpatialGridTag&) { return true; };
  const auto& usual = entry.useStandardPoints ? standardActorSpawnPoints : actorSpawnPoints;
  if (entry.HasTag(ActorTag::OnSpecial)) add(specialActorSpawnPoints, any);
  if (entry.HasTag(ActorTag::Anywhere)) add(usual, any);
  if (entry.HasTag(ActorTag::ByItems)) {
    // With both Anywhere and ByItems a flagged point is added twice, and so is twice as likely to
    // be drawn.
    add(usual, [](const SpatialGridTag& point) { return point.secondFlag; });
    add(itemSpawnPoints, any);
  }
  // Nodes that belong to no room are left out.
  if (entry.HasTag(ActorTag::InTheAir))
    add(navNodes, [](const SpatialGridTag& point) { return bool(point.owner); });
  return points;
}

// Goes from strict to lenient: rooms with items for those that guard them, then rooms with few
// actors, then any room, and at last any free point for actors.
Ref<SpatialGridTag> LevelManager::FindSpawnPoint(const ModuleIdentity& entry) const {
  const auto findAmongFewerThan = [&](int actors, bool hasItems) {
    std::vector<Ref<Room>> rooms;
    for (Room& room : Alive(levelRooms))
      if (room.actorCount < actors && !room.hostsFixedItems && (!hasItems || room.itemsPlaced > 0))
        rooms.push_back(&room);
    // An empty list would stand for all rooms in CollectSpawnPoints, so it has to end here. The
    // loop below then tries with a higher limit: first rooms with no actor, then with at most one,
    // then with at most two.
    return rooms.empty() ? Ref<SpatialGridTag>()
                         : SharedHelpers::RandomElement(CollectSpawnPoints(entry, rooms));
  };
  Ref<SpatialGridTag> point;
  if (entry.HasTag(ActorTag::ByItems))  // where there is something to guard
    point = findAmongFewerThan(kActorsPerRoom, true);
  // Nobody shall walk through empty halls while others are crowded.
  for (int actors = 1; actors <= kActorsPerRoom && !point; ++actors)
    point = findAmongFewerThan(actors, false);
  // Now full rooms count, too, and those that host fixed items; the tags of the entry still hold.
  if (!point) point = SharedHelpers::RandomElement(CollectSpawnPoints(entry, {}));
  if (point) return point;
  // Others have taken those that suit it.
  std::vector<Ref<SpatialGridTag>> rest(actorSpawnPoints.begin(), actorSpawnPoints.end());
  // Here neither the tags nor the distance from the way in are asked for; the point only has to be
  // free.
  std::erase_if(rest, [](const auto& other) { return !other->IsFree(); });
  return SharedHelpers::RandomElement(rest);
}

Ref<StunnableBody> LevelManager::SpawnActor(Ref<ModuleIdentity> entry) {
  const auto point = FindSpawnPoint(*entry);
  // The caller gets an empty reference and has to reckon with it.
  if (!point) {
    Log::Error(Text("There is no place for ", entry->Name()));
    return {};
  }
  // SpawnCategoryObject refuses a point whose count isn't 0, so nothing is set down where an actor
  // has appeared.
  ++point->count;
  const auto actor = entry->AppearAt(*point->transform);
  // Two actors may draw the same number, so the name doesn't identify one for certain.
  actor->SetName(Text(entry->DefinitionObject()->Name(), ' ', Random::Range(0, 10000)));
  actor->SetActive(true);
  const auto body = actor->GetComponent<StunnableBody>();
  point->AttachLink(actor);
  if (const auto room = point->owner) {
    // FindSpawnPoint reads this count for the next actor, which is how they spread over the rooms.
    ++room->actorCount;
    if (entry->BodyKind() == BodyKind::Switch) room->extraSwitches.push_back(body);
  }
  return body;
}

Ref<StunnableBody> LevelManager::SpawnAtMountPoint(Ref<ModuleIdentity> entry,
                                                   Ref<MountSpawnPoint> point) {
  // A taken point gives an empty reference and stays as it is.
  if (!point->IsFree()) return {};
  point->count = 1;
  const auto actor = Instantiate(entry->DefinitionObject(), point->transform->Position(),
                                 point->transform->Rotation());
  const auto body = actor->GetComponent<StunnableBody>();
  if (const auto room = point->owner) {
    // Moves the point from the room's free ones to its used ones, so it isn't offered from there
    // again.
    std::erase(room->freeMountPoints, point);
    room->usedMountPoints.push_back(point);
    room->exteriorObjects.push_back(body->gameObject);
  }
  return body;
}

Ref<GameObject> LevelManager::SpawnCategoryObject(Ref<GameObject> prefab, int category,
                                                  Ref<SpatialGridTag> point) {
  // Asks for the count itself, which an actor raises as well.
  if (!point || point->count != 0) return {};
  point->count = 1;
  const auto object =
      Instantiate(prefab, point->transform->Position(), point->transform->Rotation());
  if (const auto stand = object->GetComponent<ItemDisplayStand>()) {
    // Set before the object is activated below, so that a stand whose prefab is stored inactive
    // knows its kind when it wakes.
    stand->kind = category;
    itemStands.push_back(stand);
  }
  if (const auto pickup = object->GetComponent<UsablePickup>()) usablePickups.push_back(pickup);
  object->SetActive(true);
  if (const auto room = point->owner) {
    // FindPlaces counts these entries to tell how full the room is, so the next thing of this
    // category goes elsewhere if it can.
    room->placedCategories.push_back(category);
    room->placedObjects.push_back(object);
    if (const auto sleeper = object->GetComponent<DormancySwitch>())
      room->extraSwitches.push_back(sleeper);
  }
  return object;
}

/// Free points in the rooms that hold the fewest things of that category; with `behindSeals` also
/// in those that take a key.
template <class Point>
static std::vector<Ref<SpatialGridTag>> FindPlaces(const std::vector<Ref<Point>>& points,
                                                   int category, bool behindSeals) {
  constexpr int kMostInARoom = 6;
  std::vector<Ref<SpatialGridTag>> places;
  // Raises the limit until a place turns up. If three rooms with free points hold 2, 1 and 1
  // things of the category, 0 finds nothing and 1 finds the points of the latter two. A room that
  // holds more than six is not used at all.
  for (int most = 0; most <= kMostInARoom && places.empty(); ++most)
    for (const Ref<Point>& point : points) {
      const auto room = point->owner;
      if (!point->IsFree() || (!behindSeals && room && room->unreached)) continue;
      // A point without a room counts as holding nothing, so it is found in the first round.
      const auto held =
          room ? std::count(room->placedCategories.begin(), room->placedCategories.end(), category)
               : 0;
      if (held <= most) places.push_back(point);
    }
  return places;
}

void LevelManager::SpawnCategory(int category, Ref<GameObject> prefab, int count, float chance) {
  const auto isHidden = [](const Ref<SpatialGridTag>& point) {
    return point->owner && point->owner->unreached;
  };
  // A missing prefab only matters if something is to be made of it.
  if (!prefab && count > 0) return Log::Error(Text("There are no things of category ", category));
  for (int i = 0; i < count; ++i) {
    // Gathered anew for each thing, since the one before has taken a point and made its room
    // fuller.
    std::vector<Ref<SpatialGridTag>> places;
    // Keys lie where one gets without any. Those that have no room there can wait behind the rest.
    for (const bool behindSeals : {category != FindKind::Key, true}) {
      // The kinds of points are tried in this order, and the next only when the one before has no
      // place left. A fuller room with a free object point therefore comes before an empty one
      // that has only points for actors. For keys the first round leaves out what is sealed.
      if (places.empty()) places = FindPlaces(objectSpawnPoints, category, behindSeals);
      if (places.empty()) places = FindPlaces(actorSpawnPoints, category, behindSeals);
      if (places.empty()) places = FindPlaces(itemSpawnPoints, category, behindSeals);
    }
    if (places.empty())
      return Log::Error(Text("There is no place for ", prefab->Name(), ", ", count - i, " left"));
    // Narrows the choice to sealed rooms, but only if there is a place in one, so the list never
    // ends up empty. Keys found in the first round aren't affected, as no sealed place is among
    // theirs. With a chance of 0 nothing is drawn from the seeded numbers.
    if (chance > 0 && SeededRandom::Chance(chance) &&
        std::any_of(places.begin(), places.end(), isHidden))
      std::erase_if(places, [&](const auto& point) { return !isHidden(point); });
    SpawnCategoryObject(prefab, category, ListUtility::FirstOfShuffledCopy(places));
  }
}

}  // namespace halvorn
