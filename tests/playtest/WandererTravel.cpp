// How he gets about, and what for.
#include "tests/playtest/Wanderer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/GameObject.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/devices/ScriptedSequenceController.h"
#include "halvorn/world/items/AnimatedSwitchable.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "halvorn/world/items/UsablePickup.h"
#include "tests/playtest/Footpath.h"
#include "tests/playtest/Surroundings.h"

namespace halvorn {
namespace {

constexpr float kRefusalTime = 40;  // seconds before he tries it again

bool IsKey(const AnimatedSwitchable& thing) {
  return dynamic_cast<const TimedTargetToggler*>(&thing);
}

bool IsHealth(const AnimatedSwitchable& thing) { return dynamic_cast<const UsablePickup*>(&thing); }

/// Also those that sleep.
std::vector<Ref<AnimatedSwitchable>> ThingsToUse() {
  std::vector<Ref<AnimatedSwitchable>> things;
  for (const Room& room : Alive(LevelManager::Instance()->levelRooms))
    for (const GameObject& object : Alive(room.placedObjects))
      if (const auto thing = object.GetComponent<AnimatedSwitchable>()) things.push_back(thing);
  return things;
}

/// Into a room, level.
Vector3 WayInto(const Room& room, const InteractableDevice& door) {
  const Vector3 way = door.transform->Forward();
  const Vector3 toRoom = room.transform->Position() - door.transform->Position();
  return Vector3::Dot(way, toRoom) < 0 ? -way : way;
}

}  // namespace

void Wanderer::Travel() {
  const bool isBeaten = errand_.hadFoe && !errand_.foe;
  const bool isInVain = errand_.foe && IsProtected(*errand_.foe);  // its guard is back
  const bool isDone = errand_.name.empty() || isBeaten || isInVain ||
                      (errand_.thing && errand_.thing->used) || Time::time > errand_.until;
  if (isDone) {
    if (errand_.thing && errand_.thing->used) GoOn(errand_.name);
    if (errand_.thing)
      refused_.push_back(
          {errand_.thing,
           Time::time + (errand_.tried && !IsKey(*errand_.thing) ? 600 : kRefusalTime)});
    if (errand_.terminal) refused_.push_back({errand_.terminal, Time::time + 600});
    constexpr float kLaterOn = 200;  // seconds; what one needn't beat can wait
    if (errand_.foe && !LiveActorRegistry::HasToBeBeaten(*errand_.foe))
      refused_.push_back({errand_.foe, Time::time + kLaterOn});
    errand_ = {};
    way_.clear();
    if (Time::time < nextSearch_) return hands_.Walk({});
    nextSearch_ = Time::time + 0.5f;
    FindErrand();
  }
  if (errand_.name.empty()) return hands_.Walk({});
  if (way_.empty()) {
    if (Time::time < nextWay_) return hands_.Walk({});
    FindWay();
  }
  Follow();
}

void Wanderer::FindErrand() {
  errandCost_ = Mathf::kInfinity;
  ConsiderThings();
  if (manners_.reads) ConsiderTerminals();
  ConsiderFoes();
  for (Room& room : Alive(LevelManager::Instance()->levelRooms))
    if (!room.entered)
      Consider({Text("seeing ", NameOf(room)), room.transform->Position(), {}, {}}, 400);
}

/// Takes it on if it costs less than what he had in mind. Costs are metres, however he counts them.
void Wanderer::Consider(Errand errand, float cost) {
  const auto here = Player().GetCurrentRoom(), room = RoomAt(errand.place);
  if (!room) return;
  if (room != here && !FindDoor(here, room)) return;
  cost += Vector3::Distance(errand.place, Feet()) + (room == here ? 0 : 50);
  if (cost >= errandCost_) return;
  errandCost_ = cost;
  errand.until = Time::time + kErrandTime;
  errand.latest = Time::time + 4 * kErrandTime;
  errand.hadFoe = bool(errand.foe);
  errand_ = std::move(errand);
}

/// Somebody is where only a key leads.
bool Wanderer::NeedsKey() const {
  if (Player().flaggedItemCount != 0) return false;
  const auto here = Player().GetCurrentRoom();
  const auto& machines = LiveActorRegistry::LiveActors();
  return std::any_of(machines.begin(), machines.end(), [&](const auto& it) {
    const auto room = RoomAt(it->transform->Position());
    return room && room != here && !FindDoor(here, room);
  });
}

/// Not what a terminal still guards.
static bool IsFree(const AnimatedSwitchable& thing) {
  const auto probe = thing.GetComponentInChildren<AimProbe>(true);
  return !thing.used && (!probe || probe->enabled());
}

void Wanderer::ConsiderThings() {
  const bool needsKey = NeedsKey(), hasUseForKeys = Player().flaggedItemCount < CountSeals();
  const bool isHurt = Player().HealthFraction() < HurtBelow();
  const auto knows = [](const AnimatedSwitchable& thing) {
    const auto room = RoomAt(thing.transform->Position());
    return room && room->entered;
  };
  const auto things = ThingsToUse();
  for (AnimatedSwitchable& thing : Alive(things))
    if ((IsKey(thing)      ? needsKey || (hasUseForKeys && knows(thing))
         : IsHealth(thing) ? isHurt
                           : knows(thing)) &&
        IsFree(thing) && !Refuses(thing))
      Consider({Text("using ", NameOf(thing)), thing.transform->Position(), &thing, {}}, 0);
}

void Wanderer::ConsiderTerminals() {
  for (const auto& terminal : Object::FindObjectsOfType<ScriptedSequenceController>()) {
    const Transform& stand = *terminal->transform;
    if (!terminal->IsSolved() && !Refuses(*terminal))
      Consider({"solving a terminal", stand.Position() - stand.Forward() * 1.8f, {}, {}, terminal},
               20);
  }
}

void Wanderer::ConsiderFoes() {
  constexpr float kLast = 300;      // metres; before a great machine he meets all others
  constexpr float kAtALoss = 1000;  // whoever reads nothing breaks things when no machine is left
  for (LiveActorRegistry& actor : Alive(LiveActorRegistry::LiveActors()))
    if (const auto body = BodyOf(actor))
      Consider({Text("meeting ", NameOf(*body->transform->Root())),
                body->transform->Position(),
                {},
                body},
               (Refuses(*body) ? 100 : 30) + (body->kind == BodyKind::GreatMachine ? kLast : 0));
  for (const auto& body : FindPrey())
    if (!Refuses(*body))
      Consider({Text("going for ", body->nameKey), body->transform->Position(), {}, body},
               manners_.reads ? 0 : kAtALoss);
}

/// To the thing itself, or through the first door on the way there.
void Wanderer::FindWay() {
  const auto here = Player().GetCurrentRoom();
  if (!here && !Player().outOfPlay) return way_.push_back(Feet() + Player().transform->Forward());
  wayFrom_ = here;
  if (errand_.foe) errand_.place = errand_.foe->GetAimTransform()->Position();
  const auto room = RoomAt(errand_.place);
  Vector3 goal = errand_.place, beyond;
  door_ = {};
  if (room && room != here) {
    door_ = FindDoor(here, room);
    if (!door_) {
      errand_ = {};
      return;
    }
    if (!here) return FlyTo(*door_);
    const Vector3 inwards = WayInto(*here, *door_);
    const Vector3 threshold = door_->Threshold();
    goal = threshold + inwards * 3;
    beyond = threshold - inwards * 4;
  }
  if (!here) {  // what he was after has fallen, and he was thrown out
    errand_ = {};
    return;
  }
  engine::Bounds within = here->cachedBounds;
  within.Expand(2);
  const bool isNear = errand_.foe && !door_;
  const Footpath path = isNear ? Footpath::FindView(Feet(), *errand_.foe->GetAimTransform(),
                                                    std::max(sight_, kNearSight), within)
                               : Footpath::Find(Feet(), goal, within);
  constexpr float kPause = 1;  // a search in vain takes its time
  if (!path.arrives) nextWay_ = Time::time + kPause;
  if (!path.arrives && isNear) sight_ = kSight;  // perhaps from afar
  way_ = path.places;
  if (!path.arrives) PassPlaces();  // it may lead no further than to where he stands
  if (door_ && path.arrives) way_.push_back(beyond);
  if (way_.empty() && !isNear) way_.push_back(goal);
  const bool mayGoNearer = path.arrives && sight_ > kNearSight;
  if (way_.empty() && !foe_ && !mayGoNearer) {  // no better place near by: he looks from elsewhere
    const Vector3 least = within.Min(), most = within.Max();
    const Vector3 spot{dice_.Range(least.x, most.x), dice_.Range(least.y, most.y),
                       dice_.Range(least.z, most.z)};
    way_ = Footpath::Find(Feet(), spot, within).places;
    if (way_.empty()) way_.push_back(spot);  // he struggles out of wherever he stands
  }
}

/// Over all roofs, unless the way is free.
void Wanderer::FlyTo(const InteractableDevice& exit) {
  constexpr float kBefore = 14, kBehind = 7, kAbove = 8;
  const Vector3 inwards = WayInto(*exit.rooms[0], exit);
  const Vector3 threshold = exit.Threshold() + Vector3::Up;
  const Vector3 before = threshold - inwards * kBefore;
  // First away from the wall that he has come out of.
  Vector3 start = Feet();
  for (const InteractableDevice& other : Alive(LevelManager::Instance()->typeTwoDevices))
    if (&other != &exit && Vector3::Distance(other.transform->Position(), start) < kBefore)
      start = start - WayInto(*other.rooms[0], other) * kBefore;
  way_ = {start};
  const Vector3 way = before - start;
  if (Physics::SphereCast(start + Vector3::Up, 2, way, way.Magnitude(), kSolidLayers)) {
    float top = start.y;
    for (const Room& room : Alive(LevelManager::Instance()->levelRooms))
      top = std::max(top, room.cachedBounds.Max().y + kAbove);
    way_.insert(way_.end(), {{start.x, top, start.z}, {before.x, top, before.z}});
  }
  way_.insert(way_.end(), {before, threshold + inwards * kBehind});
}

void Wanderer::Fly() {
  errand_.until += Time::deltaTime;  // it is a long way
  if (Time::time < struggleUntil_) return;
  const Vector3 way = way_.front() - Feet();
  constexpr float kNear = 3.5f;  // there may be an edge beside it
  if (way.Magnitude() < kNear) {
    way_.erase(way_.begin());
    return;
  }
  hands_.LookAlong(way);
  hands_.Walk(Level(way).Magnitude() > 1 ? Level(way) : Vector3::Zero);
  constexpr float kGlide = 0.5f;  // seconds that he goes on when he lets go
  const float rise = way.y - Player().motor->Velocity().y * kGlide;
  hands_.Hold(KeyCode::Space, rise > 0.5f);
  hands_.Hold(KeyCode::C, rise < -0.5f);
  OpenSeal();
  Struggle();  // the lift may hang in his way
}

void Wanderer::OpenSeal() {
  const bool isAtSeal =
      door_ && door_->IsSpent() && Level(door_->transform->Position() - Feet()).Magnitude() < 6.5f;
  hands_.Hold(KeyCode::F, isAtSeal);
}

void Wanderer::PassPlaces() {
  constexpr float kFallen = 3;  // metres below his way
  if (way_.size() > 1 && way_.front().y - Feet().y > kFallen) way_.clear();
  const auto passes = [&](Vector3 place) {  // not from above it
    return Level(place - Feet()).Magnitude() < 0.7f && Feet().y - place.y < kFallen;
  };
  // Corners may be cut within a few steps.
  for (std::size_t i = std::min<std::size_t>(way_.size(), 3); i > 0; --i)
    if (passes(way_[i - 1])) {
      way_.erase(way_.begin(), way_.begin() + static_cast<std::ptrdiff_t>(i));
      break;
    }
}

void Wanderer::Follow() {
  if (Player().outOfPlay && !way_.empty()) return Fly();
  hands_.Hold(KeyCode::C, false);
  PassPlaces();
  constexpr float kArm = 2.2f;  // from nearer he would look over it
  if (errand_.thing && Vector3::Distance(errand_.thing->transform->Position(), Feet()) < kArm)
    way_.clear();
  if (way_.empty()) return UseThings();
  if (Time::time < struggleUntil_) return;
  hands_.Hold(KeyCode::Space, false);
  if (IsThrown()) return hands_.Walk(Level(Player().motor->Velocity()));
  if (way_.empty()) {             // he has landed, and his way may lead over the same pad again
    constexpr float kAgain = 15;  // seconds
    hands_.Walk({});
    if (Time::time - std::exchange(landedAt_, Time::time) < kAgain) StepAside(1);
    return;
  }

  const Vector3 way = Level(way_.front() - Feet());
  const Vector3 view = Level(way_[std::min<std::size_t>(way_.size() - 1, 3)] - Feet());
  hands_.LookAlong(view);
  hands_.Walk(way);
  if (!manners_.forgets && IsFreeRun()) hands_.Tap(KeyCode::LeftShift, 1.2f);
  OpenSeal();
  Struggle();
}

/// Whether something has thrown him up. He goes where it throws him, and looks for his way there.
bool Wanderer::IsThrown() {
  constexpr float kThrown = 15;  // metres per second; no jump is as fast
  FirstPersonMotor& motor = *Player().motor;
  if (motor.Velocity().y > kThrown) isThrown_ = true;
  if (isThrown_ && motor.Grounded()) {
    isThrown_ = false;
    way_.clear();
    nextWay_ = 0;
  }
  return isThrown_;
}

/// Nobody walks through an empty hall when he can dash: straight on, and where it is level.
bool Wanderer::IsFreeRun() const {
  constexpr std::size_t kRun = 12;           // places, a metre apart
  constexpr float kAside = 1, kStep = 0.5f;  // metres
  if (way_.size() < kRun || IsNearEdge(way_[kRun - 1]) || IsNearEdge(Feet())) return false;
  const Vector3 run = Level(way_[kRun - 1] - Feet()).Normalized();
  return std::all_of(way_.begin(), way_.begin() + kRun, [&](Vector3 place) {
    const Vector3 way = place - Feet();
    return std::abs(way.y) < kStep && Vector3::Cross(run, Level(way)).Magnitude() < kAside;
  });
}

/// He jumps aside where he doesn't get on.
void Wanderer::Struggle() {
  if (Vector3::Distance(Feet(), lastPlace_) > 1) {
    lastPlace_ = Feet();
    lastPlaceTime_ = Time::time;
    struggles_ = 0;
    return;
  }
  if (Time::time - lastPlaceTime_ < 1.5f) return;
  lastPlaceTime_ = Time::time;
  hands_.Hold(KeyCode::Space);
  StepAside(0.5f);
  if (++struggles_ > 5) errand_.until = 0;
}

void Wanderer::StepAside(float seconds) {
  struggleUntil_ = Time::time + seconds;
  way_.clear();
  const Vector3 aside = dice_.onUnitSphere();
  hands_.Walk(Level(aside));
}

void Wanderer::UseThings() {
  hands_.Walk({});
  if (errand_.foe) {
    hands_.LookAlong(errand_.foe->GetAimTransform()->Position() - Eye());
    return ComeNearer();
  }
  if (errand_.terminal) return EnterSigns(*errand_.terminal);
  if (!errand_.thing) {
    errand_ = {};
    return;
  }
  const auto probe = errand_.thing->GetComponentInChildren<AimProbe>();
  hands_.LookAlong((probe ? probe->transform : errand_.thing->transform)->Position() - Eye());
  HoldNowAndThen(KeyCode::F);
  errand_.tried = true;
  errand_.until = std::min(errand_.until, Time::time + 8);
}

/// He holds the button all the while, and sees the signs first: before it holds him, a controller's
/// arrows open a page.
void Wanderer::EnterSigns(const ScriptedSequenceController& terminal) {
  constexpr KeyCode kSigns[] = {KeyCode::LeftArrow, KeyCode::UpArrow, KeyCode::RightArrow,
                                KeyCode::DownArrow};
  constexpr float kLongest = 15;  // seconds
  if (!std::exchange(errand_.tried, true)) errand_.until = Time::time + kLongest;
  if (terminal.IsSolved()) GoOn("solving a terminal");
  if (terminal.IsSolved() || Time::time > errand_.until) {
    refused_.push_back({errand_.terminal, Time::time + 600});
    hands_.LetGo();
    errand_ = {};
    return;
  }
  hands_.LookAlong(terminal.transform->Position() + Vector3::Up * 1.4f - Eye());
  hands_.Hold(KeyCode::F);
  if (PlayerCharacter::Instance()->IsControlLocked())
    hands_.Tap(kSigns[terminal.NextSign()], 0.35f);
}

}  // namespace halvorn
