#include "halvorn/hud/indicators/WaysOn.h"

#include <algorithm>

#include "engine/base/Scratch.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

static constexpr float kNearer = 12;  // metres by which a way must be shorter than the last one

/// About how far one walks, in metres. Whatever is higher up takes stairs, and those are elsewhere.
static float WalkLength(Vector3 from, Vector3 to) {
  constexpr float kClimb = 3;  // metres for each one up
  return Vector3::Distance(from, to) + kClimb * std::max(to.y - from.y, 0.f);
}

static bool IsIn(Room& room, const StunnableBody& machine) {
  constexpr float kBelow = 3;  // metres under its floor, where the Serpent waits
  const float lift = machine.kind == BodyKind::GreatMachine ? kBelow : 0;
  return room.ContainsTransform(machine.transform) ||
         room.Bounds().Contains(machine.transform->Position() + Vector3::Up * lift);
}

void WaysOn::Find(const PlayerCharacter& player, const Ref<Transform>& last) {
  place_ = player.transform->Position();
  hasKeys_ = player.flaggedItemCount > 0;
  const auto here = player.GetCurrentRoom();
  isOutside_ = !here || player.outOfPlay;
  halls_.clear();
  if (isOutside_) return AddHallsFromOutside(halls_, hasKeys_, last);
  halls_.push_back({here, place_, 0, {}});
  AddHallsInReach(halls_, hasKeys_, last);
}

/// Those that one can get to from outside, each by the nearest way in.
void WaysOn::AddHallsFromOutside(Halls& halls, bool hasKeys, const Ref<Transform>& last) const {
  for (Room& room : Alive(LevelManager::Instance()->levelRooms)) {
    Hall hall{&room, {}, Mathf::kInfinity, {}};
    for (const InteractableDevice& entrance : Alive(room.doors)) {
      const Vector3 place = entrance.Threshold();
      const float length =
          Vector3::Distance(place_, place) - (last == entrance.transform ? kNearer : 0);
      if (!entrance.IsSpent() && length < hall.length)
        hall = {&room, place, length, entrance.transform};
    }
    if (hall.way) halls.push_back(hall);
  }
  AddHallsInReach(halls, hasKeys, last);
}

/// Those that one can walk to from the first ones, the nearest first.
void WaysOn::AddHallsInReach(Halls& halls, bool hasKeys, const Ref<Transform>& last) {
  constexpr float kKey = 1000;  // metres that one would rather walk than spend one
  for (std::size_t i = 0; i < halls.size(); ++i) {
    const auto rest = halls.begin() + i;
    std::iter_swap(rest, std::ranges::min_element(rest, halls.end(), {}, &Hall::length));
    const Hall from = halls[i];
    for (const InteractableDevice& passage : Alive(from.room->connections)) {
      if (passage.IsSpent() && !hasKeys) continue;
      const Vector3 place = passage.Threshold();
      const float length = from.length + WalkLength(from.entry, place) +
                           (passage.IsSpent() ? kKey : 0) -
                           (!from.way && last == passage.transform ? kNearer : 0);
      for (const Ref<Room>& room : passage.rooms) {
        if (!room) continue;
        auto next = std::ranges::find(halls, room, &Hall::room);
        if (next == halls.end()) next = halls.insert(next, {room, {}, Mathf::kInfinity, {}});
        if (next - halls.begin() > std::ptrdiff_t(i) && length < next->length)
          *next = {room, place, length, from.way ? from.way : passage.transform};
      }
    }
  }
}

const WaysOn::Hall* WaysOn::HallOf(const Ref<StunnableBody>& machine) const {
  const auto hall = std::ranges::find_if(
      halls_, [&](const Hall& it) { return machine && it.room && IsIn(*it.room, *machine); });
  return hall == halls_.end() ? nullptr : &*hall;
}

Ref<StunnableBody> WaysOn::Nearest(const std::vector<Ref<StunnableBody>>& machines) const {
  float least = Mathf::kInfinity;
  Ref<StunnableBody> nearest;
  for (const Ref<StunnableBody>& machine : machines) {
    if (!machine || !machine->IsAlive()) continue;
    const Vector3 place = machine->transform->Position();
    const Hall* hall = HallOf(machine);
    const float length =
        hall ? hall->length + WalkLength(hall->entry, place) : Vector3::Distance(place_, place);
    if (length >= least) continue;
    least = length;
    nearest = machine;
  }
  return nearest;
}

Ref<Transform> WaysOn::To(const Ref<StunnableBody>& machine, const Ref<Transform>& last) const {
  if (!machine) return nullptr;
  const Hall* hall = HallOf(machine);
  return hall ? hall->way : WayRound(*machine, last);
}

/// The nearest one that leads outside and isn't sealed, or the way to its hall.
Ref<Transform> WaysOn::NearestExit(const Halls& halls, const Ref<Transform>& last) {
  Ref<Transform> best;
  float least = Mathf::kInfinity;
  for (const Hall& hall : halls)
    for (const InteractableDevice& exit : Alive(hall.room->doors)) {
      const float length = hall.length + WalkLength(hall.entry, exit.Threshold()) -
                           (last == exit.transform ? kNearer : 0);
      if (exit.IsSpent() || length >= least) continue;
      least = length;
      best = hall.way ? hall.way : exit.transform;
    }
  return best;
}

/// To a machine that he can't walk to: outside and in again. Where its hall is sealed there, too,
/// to the seal that wants a key, or first to that; it may lie in halls that one gets to from
/// outside.
Ref<Transform> WaysOn::WayRound(const StunnableBody& machine, const Ref<Transform>& last) const {
  const auto& rooms = LevelManager::Instance()->levelRooms;
  const auto its = std::ranges::find_if(
      rooms, [&](const Ref<Room>& room) { return room && IsIn(*room, machine); });
  if (its == rooms.end()) return nullptr;
  Scratch<Halls> fromOutside, halls;
  AddHallsFromOutside(*fromOutside, false, last);
  if (isOutside_) {
    *halls = *fromOutside;
  } else {
    halls->assign(1, halls_[0]);
    AddHallsInReach(*halls, false, last);
  }
  if (std::ranges::count(*fromOutside, *its, &Hall::room)) return NearestExit(*halls, last);
  if (!hasKeys_) {
    Ref<Transform> way = ToKey(*halls, last);
    if (!way && ToKey(*fromOutside, last)) way = NearestExit(*halls, last);
    if (way) return way;
  }
  AddHallsInReach(*halls, true, last);
  const auto sealed = std::ranges::find(*halls, *its, &Hall::room);
  return sealed == halls->end() ? nullptr : sealed->way;
}

/// To the nearest key that he can walk to or, where there is none, to a Lock, or first to what
/// protects that; in other halls to the way there.
Ref<Transform> WaysOn::ToKey(const Halls& halls, const Ref<Transform>& last) {
  Ref<Transform> best;
  float least = Mathf::kInfinity;
  const auto offer = [&](const Hall& hall, const Component& thing) {
    const auto mark = thing.GetComponent<IndicatorTarget>();
    const Ref<Transform> place = mark ? mark->MarkerTransform() : thing.transform;
    const float length =
        hall.length + WalkLength(hall.entry, place->Position()) - (last == place ? kNearer : 0);
    if (length >= least) return;
    least = length;
    best = hall.way ? hall.way : place;
  };
  for (const Hall& hall : halls)
    for (const GameObject& object : Alive(hall.room->placedObjects))
      if (const auto key = object.GetComponent<TimedTargetToggler>(); key && !key->used)
        offer(hall, *key);
  if (best) return best;
  for (const Hall& hall : halls)
    for (WorldItem& lock : Alive(LevelManager::Instance()->ItemsOf(WorldItemKind::Sealer))) {
      const auto guard = lock.Guard();
      const WorldItem& first = guard ? *guard : lock;
      if (hall.room->ContainsTransform(first.transform)) offer(hall, first);
    }
  return best;
}

}  // namespace halvorn
