#include "tests/playtest/Surroundings.h"

#include <algorithm>
#include <deque>
#include <map>

#include "engine/base/Text.h"
#include "halvorn/bodies/BodyProps.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/spawners/RandomPrefabSpawner.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

/// Of two that lead to the same place he takes the one that is nearer to him.
static std::vector<Ref<InteractableDevice>> NearestFirst(
    std::vector<Ref<InteractableDevice>> doors) {
  std::erase_if(doors, [](const auto& door) { return !door; });
  std::ranges::stable_sort(doors, {}, [](const auto& door) {
    return Vector3::Distance(door->transform->Position(), Feet());
  });
  return doors;
}

/// The first door on the way from room to room that has the fewest; none if there is no way. No
/// room stands for the air outside, where exits lead: past two halls and more it is the shorter
/// way.
static Ref<InteractableDevice> FindDoor(Ref<Room> from, Ref<Room> to, bool usesKeys) {
  std::map<Ref<Room>, Ref<InteractableDevice>> first{{from, {}}};
  std::deque<Ref<Room>> queue{from};
  for (; !queue.empty(); queue.pop_front()) {
    const Ref<Room> room = queue.front();
    if (room == to) return first[to];
    const auto pass = [&](InteractableDevice& door, Ref<Room> next) {
      if ((usesKeys || !door.IsSpent()) &&
          first.try_emplace(next, room == from ? Ref(&door) : first[room]).second)
        queue.push_back(next);
    };
    if (room) {
      for (const auto& door : NearestFirst(room->connections))
        for (const Ref<Room>& next : door->rooms)
          if (next) pass(*door, next);
      for (const auto& exit : NearestFirst(room->doors)) pass(*exit, {});
    } else {
      for (const auto& exit : NearestFirst(LevelManager::Instance()->typeTwoDevices))
        if (!exit->rooms.empty()) pass(*exit, exit->rooms[0]);
    }
  }
  return {};
}

int CountSeals() {
  return static_cast<int>(std::ranges::count_if(
      LevelManager::Instance()->devices, [](const auto& door) { return door && door->IsSpent(); }));
}

/// He spares his keys, unless he has plenty.
Ref<InteractableDevice> FindDoor(Ref<Room> from, Ref<Room> to) {
  const int keys = Player().flaggedItemCount;
  for (const bool usesKeys : {keys >= CountSeals(), keys > 0})
    if (const auto door = FindDoor(from, to, usesKeys)) return door;
  return {};
}

std::string NameOf(const Object& object) {
  const std::string name = object.Name();
  const std::string words = name.substr(0, name.find_first_of("(0123456789"));
  return words.substr(0, words.find_last_not_of(' ') + 1);
}

std::string TextOf(Vector3 place) {
  return Text(Mathf::RoundToInt(place.x), ' ', Mathf::RoundToInt(place.y), ' ',
              Mathf::RoundToInt(place.z));
}

Ref<Room> RoomAt(Vector3 place) {
  for (Room& room : Alive(LevelManager::Instance()->levelRooms))
    if (room.cachedBounds.Contains(place + Vector3::Up)) return &room;
  constexpr float kDeepest = 8;  // of a way in
  for (Room& room : Alive(LevelManager::Instance()->levelRooms)) {
    engine::Bounds bounds = room.cachedBounds;
    bounds.Expand(kDeepest);
    if (bounds.Contains(place + Vector3::Up)) return &room;
  }
  return {};
}

Ref<StunnableBody> BodyOf(const Component& thing) {
  const auto body = thing.GetComponentInParent<StunnableBody>();
  return body ? body : thing.transform->Root()->GetComponentInChildren<StunnableBody>();
}

float HealthOf(const StunnableBody& body) {
  if (const auto machine = body.GetComponentInParent<EnemyBase>()) return machine->CurrentHealth();
  return body.damageBody ? body.damageBody->health : 0;
}

/// Whether an item calls machines, keeps ways sealed or undoes what he does, or what the level asks
/// for wants it broken, and nothing wants it whole.
static bool IsWanted(const WorldItem& item) {
  constexpr float kPatient = 400;  // seconds that he bears a horn for a wish's sake
  const auto caller = item.GetComponentInChildren<RandomPrefabSpawner>();
  const bool hinders = (caller && !caller->IsOutOfBreath()) ||
                       (item.kind == WorldItemKind::Sealer && CountSeals() > 0);
  if (hinders && LevelManager::Instance()->levelTime > kPatient) return true;
  bool isWanted = hinders || item.kind == WorldItemKind::Restorer;
  for (const RunModifier& goal : LevelManager::Instance()->levelChoice->modifiers) {
    if (!goal.IsPending()) continue;
    const auto* event = dynamic_cast<const LevelEventDefinition*>(goal.definition.Get());
    isWanted |= event && event->mode == LevelEventDefinition::LeaveNothing;
    const auto* about = dynamic_cast<const ContentEntryDefinition*>(goal.definition.Get());
    if (!about) continue;
    const bool isPicked = !about->IsAboutOneKind() || item.nameKey == goal.pickedEntry.nameKey;
    const bool isSpared =
        about->counted || (about->IsAboutOneKind() && about->mode == ContentEntryDefinition::Spare);
    if (isPicked ? isSpared : about->mode == ContentEntryDefinition::First) return false;
    isWanted |= isPicked;
  }
  return isWanted;
}

float HurtBelow() {
  const auto choice = LevelManager::Instance()->levelChoice;
  const auto forbidsIt = [](const RunModifier& goal) {
    const auto* event = dynamic_cast<const CounterEventDefinition*>(goal.definition.Get());
    return event && event->counterType == FindKind::Pickup && goal.IsPending();
  };
  return choice && std::ranges::any_of(choice->modifiers, forbidsIt) ? 0.25f : 0.7f;
}

/// What stands between him and an item: its own body, or that of its guard.
static Ref<StunnableBody> BodyToBreak(const WorldItem& item) {
  const Ref<Component> guard = dynamic_cast<Component*>(item.LinkData().Get());
  const auto guarding = guard ? guard->GetComponentInParent<WorldItem>() : nullptr;
  return guarding ? guarding->containerSwitch : item.containerSwitch;
}

bool IsProtected(const StunnableBody& thing) {
  const auto item = thing.GetComponentInParent<WorldItem>();
  return item && !item->IsGreatMachine() && item->HasLinkedObject();
}

static bool CanBreak(Ref<StunnableBody> body) {
  return body && body->damageBody &&
         (body->damageBody->CanTakeHit() || body->GetComponent<GuardedBody>());
}

static bool IsWithinReach(const StunnableBody& body) {
  const auto here = Player().GetCurrentRoom(), there = RoomAt(body.transform->Position());
  return there && (there == here || FindDoor(here, there));
}

std::vector<Ref<StunnableBody>> FindPrey() {
  std::vector<Ref<StunnableBody>> prey;
  const auto level = LevelManager::Instance();
  if (!level->levelChoice) return prey;  // a scene to try something in
  for (const WorldItem& item : Alive(level->worldItems)) {
    const auto body = BodyToBreak(item);
    if (!CanBreak(body) || !IsWanted(item)) continue;
    if (item.kind == WorldItemKind::Restorer && IsWithinReach(*body))
      return {body};  // first, or the others come back
    prey.push_back(body);
  }
  for (const RunModifier& goal : level->levelChoice->modifiers) {
    const auto* about = dynamic_cast<const ActorTypeDefinition*>(goal.definition.Get());
    if (!about || !goal.IsPending() || about->mode != ActorTypeDefinition::Eliminate) continue;
    for (StunnableBody& body : Alive(level->firstKindBodies))
      if (body.nameKey == goal.pickedActorType.bodyKey) prey.push_back(&body);
  }
  return prey;
}

}  // namespace halvorn
