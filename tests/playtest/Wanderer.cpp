#include "tests/playtest/Wanderer.h"

#include <algorithm>
#include <deque>
#include <map>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/GameObject.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/TimedEventPage.h"
#include "halvorn/menus/station/ShopCounter.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/world/bodies/BodyProps.h"
#include "halvorn/world/bodies/HeldPhysicsObject.h"
#include "halvorn/world/bodies/StunnableBody.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/devices/ScriptedSequenceController.h"
#include "halvorn/world/items/AnimatedSwitchable.h"
#include "halvorn/world/items/TimedTargetToggler.h"
#include "halvorn/world/items/UsablePickup.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/level/Walk.h"
#include "tests/playtest/Danger.h"
#include "tests/playtest/Footpath.h"

namespace halvorn {
namespace {

constexpr float kPatience = 240;    // seconds in which he must get on somehow
constexpr float kErrandTime = 60;   // for one errand
constexpr float kPerRoom = 40;      // and longer if it leads him through many rooms
constexpr float kRefusalTime = 40;  // before he tries it again
constexpr float kSight = 55;
constexpr float kFarSight = 30, kNearSight = 5;
constexpr float kFloorBelowWay = 3.8f;
constexpr float kMissing = 4, kUseless = 25;  // seconds without hurting his foe
constexpr float kBeforeGreat = 17;            // metres; from nearer one sees nothing of it

PlayerCharacter& Player() { return *PlayerCharacter::Instance(); }
Vector3 Feet() { return Player().transform->Position(); }
Vector3 Eye() { return Player().cameraRig->transform->Position(); }

Vector3 Level(Vector3 way) { return {way.x, 0, way.z}; }

Ref<StunnableBody> BodyOf(const Component& thing) {
  const auto body = thing.GetComponentInParent<StunnableBody>();
  return body ? body : thing.transform->Root()->GetComponentInChildren<StunnableBody>();
}

bool IsPassable(const InteractableDevice& door) { return !door.IsSpent() || Player().keyCount > 0; }

/// The first door on the shortest way from room to room; none if there is no way. No room stands
/// for the air outside, where exits lead.
Ref<InteractableDevice> FindDoor(Ref<Room> from, Ref<Room> to, bool mayFly) {
  std::map<Ref<Room>, Ref<InteractableDevice>> first{{from, {}}};
  std::deque<Ref<Room>> queue{from};
  for (; !queue.empty(); queue.pop_front()) {
    const Ref<Room> room = queue.front();
    if (room == to) return first[to];
    const auto pass = [&](InteractableDevice& door, Ref<Room> next) {
      if (IsPassable(door) &&
          first.try_emplace(next, room == from ? Ref(&door) : first[room]).second)
        queue.push_back(next);
    };
    if (room) {
      for (InteractableDevice& door : Alive(room->connections))
        for (const Ref<Room>& next : door.rooms)
          if (next) pass(door, next);
      if (!mayFly) continue;
      for (InteractableDevice& exit : Alive(room->doors)) pass(exit, {});
    } else {
      for (InteractableDevice& exit : Alive(LevelManager::Instance()->typeTwoDevices))
        if (!exit.rooms.empty()) pass(exit, exit.rooms[0]);
    }
  }
  return {};
}
/// Through the halls, if that is possible.
Ref<InteractableDevice> FindDoor(Ref<Room> from, Ref<Room> to) {
  const auto door = from && to ? FindDoor(from, to, false) : nullptr;
  return door ? door : FindDoor(from, to, true);
}

bool IsKey(const AnimatedSwitchable& thing) {
  return dynamic_cast<const TimedTargetToggler*>(&thing);
}

/// Whether an item calls machines or undoes what he does, or what the level asks for wants it
/// broken, and nothing wants it whole.
bool IsWanted(const WorldItem& item) {
  constexpr float kPatient = 400;  // seconds that he bears a horn for a wish's sake
  if (item.kind == WorldItemKind::Spawner && LevelManager::Instance()->levelTime > kPatient)
    return true;
  bool isWanted = item.kind == WorldItemKind::Spawner || item.kind == WorldItemKind::Restorer;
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

bool IsHealth(const AnimatedSwitchable& thing) { return NameOf(thing) == "Health"; }

/// Part of his health below which he looks for more: late when he is paid for doing without.
float HurtBelow() {
  constexpr int kHealing = 1;  // as RunInventory counts it
  const auto choice = LevelManager::Instance()->levelChoice;
  const auto forbidsIt = [](const RunModifier& goal) {
    const auto* event = dynamic_cast<const CounterEventDefinition*>(goal.definition.Get());
    return event && event->counterType == kHealing && goal.IsPending();
  };
  return choice && std::ranges::any_of(choice->modifiers, forbidsIt) ? 0.25f : 0.7f;
}

/// What he breaks or hunts because the level asks for it.
std::vector<Ref<StunnableBody>> FindPrey() {
  std::vector<Ref<StunnableBody>> prey;
  const auto level = LevelManager::Instance();
  if (!level->levelChoice) return prey;  // a scene to try something in
  for (const WorldItem& item : Alive(level->worldItems)) {
    const auto body = item.containerSwitch;
    const bool canBreak = body && body->damageBody &&
                          (body->damageBody->CanTakeHit() || body->GetComponent<GuardedBody>());
    if (!canBreak || item.HasLinkedObject() || !IsWanted(item)) continue;
    if (item.kind == WorldItemKind::Restorer) return {body};  // first, or the others come back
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

/// Whether a great machine has turned what can be hurt away from him.
bool HidesFrom(const StunnableBody& machine, Vector3 spot) {
  if (machine.kind != BodyKind::GreatMachine) return false;
  const Vector3 way = spot - Eye();
  const RaycastHit hit = Physics::Raycast(Eye(), way, way.Magnitude(), 1 << Layer::Actor);
  const auto body = hit ? hit.collider->GetComponentInParent<DamageableBody>() : nullptr;
  return hit && hit.collider->transform->IsChildOf(*machine.transform) &&
         !(body && body->IsIntact());
}

Vector3 MiddleOf(const DamageableBody& part) {
  const auto collider = part.GetComponent<Collider>();
  return collider ? collider->WorldBounds().center : part.transform->Position();
}

/// What of a great machine can be hurt now: its heart, or else what he sees best.
Vector3 OpenSpot(const StunnableBody& machine) {
  if (machine.damageBody && machine.damageBody->IsIntact()) return MiddleOf(*machine.damageBody);
  constexpr float kHidden = 180;  // degrees that count against what is turned away
  const Transform& eye = *Player().cameraRig->transform;
  Vector3 spot = machine.GetAimTransform()->Position();
  float least = Mathf::kInfinity;
  for (const auto& part : machine.GetComponentsInChildren<DamageableBody>()) {
    if (part->IsBroken() || !part->IsIntact()) continue;
    const Vector3 place = MiddleOf(*part);
    const float angle = Vector3::Angle(eye.Forward(), place - eye.Position()) +
                        (HidesFrom(machine, place) ? kHidden : 0);
    if (angle >= least) continue;
    least = angle;
    spot = place;
  }
  return spot;
}

float HealthOf(const StunnableBody& body) {
  if (const auto machine = body.GetComponentInParent<EnemyBase>()) return machine->CurrentHealth();
  return body.damageBody ? body.damageBody->health : 0;
}

/// The same way, or one beside it that is free.
Vector3 WayRound(Vector3 way) {
  for (const float turn : {0.f, 50.f, -50.f, 100.f, -100.f}) {
    const Vector3 step = Quaternion::Euler(0, turn, 0) * way;
    Vector3 next = Feet() + step * 1.5f + Vector3::Up;
    if (FindFloor(next, 2.5f) && HasRoomToWalk(next)) return step;
  }
  return way;
}

/// Where it can be hurt.
Vector3 WeakSpot(const StunnableBody& body) {
  if (body.kind == BodyKind::GreatMachine) return OpenSpot(body);
  if (const auto guarded = body.GetComponent<GuardedBody>(); guarded && guarded->IsClosed()) {
    Vector3 nearest = body.transform->Position() + Vector3::Up * 1000;
    for (const DamageableBody& guard : Alive(guarded->guards))
      if (const Vector3 place = guard.transform->Position();
          Vector3::Distance(Eye(), place) < Vector3::Distance(Eye(), nearest))
        nearest = place;
    return nearest;
  }
  if (const auto collider = body.GetComponent<Collider>(); collider && body.kind == BodyKind::Prop)
    return collider->WorldBounds().center;
  return body.GetAimTransform()->Position();
}

/// Also those that sleep.
std::vector<Ref<AnimatedSwitchable>> ThingsToUse() {
  std::vector<Ref<AnimatedSwitchable>> things;
  for (const Room& room : Alive(LevelManager::Instance()->levelRooms))
    for (const GameObject& object : Alive(room.placedObjects))
      if (const auto thing = object.GetComponent<AnimatedSwitchable>()) things.push_back(thing);
  return things;
}

/// Metres from which the weapon in this hand hits; 0 for those that shoot.
float ReachOf(int hand) {
  const auto slot = hand < 0 ? nullptr : Player().GetEquipSlot(hand);
  const auto weapon = slot ? slot->HeldWeapon() : nullptr;
  if (!weapon || weapon->projectilePrefab || weapon->grapple || weapon->spawnedObjectPrefab)
    return 0;
  return weapon->contactZone ? 3.5f : 2.2f;
}

/// Into a room, level.
Vector3 WayInto(const Room& room, const InteractableDevice& door) {
  const Vector3 way = door.transform->Forward();
  const Vector3 toRoom = room.transform->Position() - door.transform->Position();
  return Vector3::Dot(way, toRoom) < 0 ? -way : way;
}

}  // namespace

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

Wanderer::Wanderer(int seed) : dice_(seed), shopper_(seed + 1) {
  constexpr float kClumsiness[] = {0.5f, 2, 5, 9};
  clumsiness_ = kClumsiness[dice_.Range(0, 4)];
  curious_ = dice_.value() < 0.7f;
}

std::string Wanderer::Describe() const {
  const auto player = PlayerCharacter::Instance();
  if (!player) return "nowhere";
  const Vector3 at = Feet();
  const auto room = player->GetCurrentRoom();
  std::string text = Text(room                ? NameOf(*room)
                          : player->outOfPlay ? "outside"
                                              : "no room",
                          " at ", TextOf(at));
  text += Text(" with ", Mathf::RoundToInt(player->HealthFraction() * 100), " %");
  if (foe_)
    text += Text(", fighting ", NameOf(*foe_->transform->Root()), " at ",
                 TextOf(foe_->GetAimTransform()->Position()), " with ", HealthOf(*foe_), " left");
  if (!errand_.name.empty()) {
    text += Text(", ", errand_.name, " at ", TextOf(errand_.place));
    if (!way_.empty()) text += Text(", ", way_.size(), " m to go");
  }
  if (!player->hub->InputAllowed.Get()) text += ", held";
  if (player->outOfPlay) {
    const auto& exits = LevelManager::Instance()->typeTwoDevices;
    text += Text(", ways in: ",
                 std::count_if(exits.begin(), exits.end(),
                               [](const auto& exit) { return exit && !exit->IsSpent(); }),
                 " of ", exits.size());
  }
  const auto& doors = LevelManager::Instance()->devices;
  const auto sealed = std::count_if(doors.begin(), doors.end(),
                                    [](const auto& door) { return door && door->IsSpent(); });
  if (sealed) text += Text(", ", player->keyCount, " keys for ", sealed, " seals");
  const auto& machines = LiveActorRegistry::LiveActors();
  if (!machines.empty()) text += Text(", machines left: ", machines.size());
  for (LiveActorRegistry& machine : Alive(machines)) {
    const auto place = RoomAt(machine.transform->Position());
    if (!place)
      text += Text(", ", NameOf(machine), " outside at ", TextOf(machine.transform->Position()));
    if (place && room && place != room && !FindDoor(room, place))
      text += Text(", no way to ", NameOf(machine), " in ", NameOf(*place));
  }
  return text;
}

void Wanderer::GoOn(std::string_view what) {
  lastGain_ = Time::unscaledTime;
  lastGainOf_ = what;
}

/// Counts levels, and notices when nothing happens any more.
void Wanderer::Watch() {
  const auto level = LevelManager::Instance();
  if (Ref<Object>(level) != level_) {
    level_ = level;
    shopper_.LeaveLevel();
    levelOver_ = false;
    errand_ = {};
    way_.clear();
    refused_.clear();
    GoOn("a new level");
  }
  if (level && level->IsLevelOver() && !std::exchange(levelOver_, true)) {
    ++(level->levelCleared ? levelsWon : levelsLost);
    GoOn("the end of a level");
  }
  const std::size_t left = LiveActorRegistry::LiveActors().size();
  if (std::exchange(foesLeft_, left) != left) GoOn("a machine less");
  const int keys = Player().keyCount;
  if (std::exchange(keys_, keys) != keys) GoOn("a key");
  if (Time::unscaledTime - lastGain_ > kPatience)
    trouble = Text("Stuck for ", kPatience, " s after ", lastGainOf_, ": ", Describe());
}

void Wanderer::Act() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !player->HasStarted()) return hands_.LetGo();
  Watch();
  atBoard = false;
  const auto lift = RunFlowController::Instance();
  const auto result = RunEndSequence::Instance();
  const auto soFar = TimedEventPage::Instance();
  if (shopper_.UsePage(hands_)) return;
  if (!MenuPage::IsAtRoot() || (result && result->IsActive()) || (soFar && soFar->IsShown()))
    return AnswerPage();
  if (lift && lift->IsActive()) return Choose();
  if (player->IsDead()) return hands_.LetGo();
  // The page for a beaten machine, or for the end of a segment.
  if (levelOver_ && SaveManager::CurrentRun() &&
      (SaveManager::Run().segmentComplete || !SaveManager::Run().newestDiscovery.name.empty()))
    return AnswerPage();
  if (!player->runMode) return UseBase();
  if (!LevelManager::Instance()->musicStarted) {  // out of the base, into the stream
    hands_.LetGo();
    return hands_.Hold(KeyCode::W, !LevelManager::Instance()->timeRunning);
  }
  if (Player().HasCurrentRoom() && !foe_ && shopper_.WantsToSwap()) return hands_.Tap(KeyCode::I);
  PlayLevel();
}

/// Calls the lift, or pulls the lever.
void Wanderer::UseBase() {
  const auto counter = ShopCounter::Instance();
  const bool wantsToBuy = counter && counter->probe->ConditionHolds() && shopper_.WantsToBuy();
  const auto probes = Object::FindObjectsOfType<AimProbe>();
  Ref<AimProbe> nearest;
  float least = Mathf::kInfinity;
  for (AimProbe& probe : Alive(probes)) {
    const float distance = Vector3::Distance(probe.transform->Position(), Feet());
    if ((counter && counter->probe == &probe) != wantsToBuy) continue;
    if (!probe.activeWhileHalted || !probe.ConditionHolds() || distance > least) continue;
    least = distance;
    nearest = &probe;
  }
  if (!nearest) return hands_.LetGo();
  const Vector3 way = nearest->transform->Position() - Eye();
  hands_.LookAlong(way);
  hands_.Walk(nearest->IsActive() ? Vector3::Zero : Level(way));
  if (wantsToBuy && !nearest->IsActive())
    return hands_.Hold(KeyCode::F, false);  // or he calls the lift
  HoldNowAndThen(KeyCode::F);
}

void Wanderer::HoldNowAndThen(KeyCode key) {
  constexpr float kHold = 1.5f, kPause = 0.3f;
  hands_.Hold(key, std::fmod(Time::time, kHold + kPause) < kHold);
}

// ---- Between levels ----------------------------------------------------------------------------

void Wanderer::AnswerPage() {
  hands_.Walk({});
  hands_.Tap(dice_.value() < 0.9f ? KeyCode::Return : KeyCode::Escape);
}

void Wanderer::Choose() {
  hands_.Walk({});
  const auto lift = RunFlowController::Instance();
  atBoard = lift->IsBrowsing();
  if (!lift->IsBrowsing()) return hands_.LetGo();
  const float wish = dice_.value();
  hands_.Tap(wish < 0.6f ? KeyCode::Return : wish < 0.8f ? KeyCode::A : KeyCode::D);
}

// ---- In a level --------------------------------------------------------------------------------

void Wanderer::PlayLevel() {
  const auto room = Player().GetCurrentRoom();
  if (room != wayFrom_ && (room || Player().outOfPlay)) {
    if (room && seen_.insert(room).second) GoOn(NameOf(*room));
    errand_.until = std::min(std::max(errand_.until, Time::time + kPerRoom), errand_.latest);
    way_.clear();
  }
  if (Player().jumpAbility->Hanging()) return hands_.Walk(Player().transform->Forward());
  if (const auto help = FindHelp()) {
    if (errand_.thing != help) {
      errand_ = {"running for Health", help->transform->Position(), help, {}};
      errand_.until = Time::time + kErrandTime;
      way_.clear();
    }
    Fire(false);
    return Travel();
  }
  if (Player().outOfPlay || !Fight()) Travel();
}

bool Wanderer::Refuses(const Object& thing) const {
  return std::any_of(refused_.begin(), refused_.end(), [&](const auto& entry) {
    return entry.first.Get() == &thing && Time::time < entry.second;
  });
}

/// Healing near by that he needs more than to go on against a great machine.
Ref<AnimatedSwitchable> Wanderer::FindHelp() const {
  constexpr float kBadlyHurt = 0.5f, kNear = 70;  // of his health; metres
  const bool isInNeed = foe_ && foe_->kind == BodyKind::GreatMachine && !Player().outOfPlay &&
                        Player().HealthFraction() < std::min(kBadlyHurt, HurtBelow());
  if (!isInNeed) return {};
  for (const auto& help : Object::FindObjectsOfType<UsablePickup>())
    if (!help->used && !Refuses(*help) && RoomAt(help->transform->Position()) == RoomAt(Feet()) &&
        Vector3::Distance(help->transform->Position(), Feet()) < kNear)
      return help;
  return {};
}

Ref<StunnableBody> Wanderer::FindFoe() {
  Ref<StunnableBody> nearest;
  float least = kSight;
  const auto consider = [&](const Ref<StunnableBody>& body) {
    if (!body || !body->gameObject->activeInHierarchy() || Refuses(*body)) return;
    const auto held = body->transform->Root()->GetComponentInChildren<HeldPhysicsObject>();
    if (held && held->IsHeld()) return;  // by himself
    const Vector3 place = body->GetAimTransform()->Position();
    const float distance = Vector3::Distance(Eye(), place);
    if (distance >= least || !IsInSight(Eye(), *body->GetAimTransform())) return;
    least = distance;
    nearest = body;
  };
  for (LiveActorRegistry& actor : Alive(LiveActorRegistry::LiveActors())) consider(BodyOf(actor));
  if (!nearest)
    for (const auto& body : FindPrey()) consider(body);
  constexpr float kHeedsLines = 20;  // metres; before he runs into one
  least = std::min(least, kHeedsLines);
  if (!nearest)
    for (StunnableBody& body : Alive(LevelManager::Instance()->firstKindBodies))
      if (body.nameKey == "Tripwire") consider(&body);
  return nearest;
}

bool Wanderer::Fight() {
  if (Time::time >= nextLook_ || !foe_) ChooseFoe();
  if (!foe_) {
    Fire(false);
    return false;
  }
  hands_.Hold(KeyCode::F, false);  // no terminal is worth it
  if (!KeepsAtIt()) return false;

  const Vector3 spot = WeakSpot(*foe_), way = spot - Eye();
  const float left = hands_.LookAlong(way + miss_ * way.Magnitude());
  Fire(left < 4);
  hands_.Hold(KeyCode::Space, ComesAHoop(Feet()));
  if (const Vector3 aside = Dodge(); aside != Vector3::Zero)
    hands_.Walk(aside);
  else if (HidesFrom(*foe_, spot))
    RunBefore(spot);
  else if (missing_ > kMissing && !IsNearGreat())
    Press();
  else
    Circle(way);
  return true;
}

void Wanderer::ChooseFoe() {
  nextLook_ = Time::time + 0.25f;
  foe_ = FindFoe();
  if (foe_ && foe_ != lastFoe_) {
    if (!lastFoe_) {  // it is beaten
      missing_ = 0;
      sight_ = kFarSight;
    }
    lastFoe_ = foe_;
  }
  miss_ = dice_.insideUnitSphere() * std::tan(clumsiness_ * Mathf::kDeg2Rad);
}

/// Whom he doesn't hurt for long he has to meet from elsewhere, or later.
bool Wanderer::KeepsAtIt() {
  const float health = HealthOf(*foe_);
  if (std::exchange(foeHealth_, health) > health) {
    missing_ = 0;
    sight_ = kFarSight;
    GoOn(Text("hurting ", NameOf(*foe_->transform->Root())));
  }
  errand_.until += Time::deltaTime;  // it can wait
  missing_ += Time::deltaTime;
  if (missing_ <= kUseless) return true;
  refused_.push_back({foe_, Time::time + 6});
  missing_ = kMissing;
  foe_ = {};
  return false;
}

/// To where he sees a spot that its own machine hides.
void Wanderer::RunBefore(Vector3 spot) {
  constexpr float kBefore = 14, kOnTop = 2;  // metres
  const Vector3 middle = foe_->transform->Position();
  const bool isOnTop = Level(spot - middle).Magnitude() < kOnTop;
  RunTo(middle + Level((isOnTop ? Feet() : spot) - middle).Normalized() *
                     (isOnTop ? kBeforeGreat + 5 : kBefore));
}

bool Wanderer::IsNearGreat() const {
  return foe_->kind == BodyKind::GreatMachine &&
         Level(foe_->transform->Position() - Feet()).Magnitude() < kBeforeGreat;
}

/// He keeps his distance and goes to and fro.
void Wanderer::Circle(Vector3 way) {
  if (Time::time > nextTurn_) {
    nextTurn_ = Time::time + dice_.Range(0.5f, 1.6f);
    sideways_ = dice_.value() < 0.5f ? -1 : 1;
  }
  const Vector3 ahead = Level(way).Normalized();
  const float distance = Level(way).Magnitude();
  Vector3 step = Vector3(ahead.z, 0, -ahead.x) * sideways_;
  const float reach = ReachOf(used_);
  if (distance > (reach > 0 ? reach : 22)) step = reach > 0 ? ahead : step + ahead;
  if ((distance < 7 || IsNearGreat()) && reach == 0) step -= ahead;
  UseGadgetOrDash(distance);
  Vector3 next = Feet() + step.Normalized() * 1.5f + Vector3::Up;
  if (!FindFloor(next, 2.5f) || !HasRoomToWalk(next)) {
    sideways_ = -sideways_;
    step = {};
  }
  hands_.Walk(step);
}

/// Round what stands in his way.
void Wanderer::RunTo(Vector3 place) {
  const Vector3 way = Level(place - Feet()).Normalized();
  hands_.Walk(WayRound(way));
  if (Level(place - Feet()).Magnitude() > 8) hands_.Tap(KeyCode::LeftShift, 2.5f);
}

/// He sees what comes a moment late, and now and then not at all.
Vector3 Wanderer::Dodge() {
  const Vector3 way = WayOutOfDanger(Feet());
  const bool isNew = way != Vector3::Zero && !inDanger_;
  inDanger_ = way != Vector3::Zero;
  if (isNew) {
    constexpr float kOverlooked = 0.2f;
    const bool overlooks = dice_.value() < kOverlooked;
    dodgesFrom_ = Time::time + (overlooks ? 2 : dice_.Range(0.3f, 0.7f));
  }
  return inDanger_ && Time::time >= dodgesFrom_ ? WayRound(way) : Vector3::Zero;
}

/// Goes nearer and nearer to a foe he doesn't hit.
void Wanderer::Press() {
  if (errand_.foe != foe_) {
    errand_ = {Text("meeting ", NameOf(*foe_->transform->Root())), {}, {}, foe_};
    errand_.until = Time::time + kErrandTime;
    way_.clear();
  }
  PassPlaces();
  if (way_.empty()) ComeNearer();
  hands_.Walk(way_.empty() ? Vector3::Zero : Level(way_.front() - Feet()));
  OpenSeal();
}

void Wanderer::ComeNearer() {
  if (Time::time < nextWay_) return;
  sight_ = std::max(sight_ * 0.7f, kNearSight);
  nextWay_ = Time::time + 0.5f;
  FindWay();
}

/// Whether something stands so near before him that a blast there would hurt him.
bool Wanderer::IsAtBlast() const {
  constexpr float kBlast = 8, kWidth = 1;  // it may turn aside on its way
  constexpr LayerMask kTargets = 1 << Layer::Breakable | 1 << Layer::Actor;
  const Vector3 ahead = Player().cameraRig->transform->Forward();
  return Physics::CheckSphere(Eye() + ahead * 2, kWidth, kSolidLayers | kTargets) ||
         Physics::SphereCast(Eye(), kWidth, ahead, kBlast, kSolidLayers | kTargets);
}

/// In turn, so that each has its time.
void Wanderer::UseGadgetOrDash(float distance) {
  const auto holder = Player().slotContainer;
  const bool helps = holder && !holder->IsHoldingNothing() && distance > 10 && distance < 25;
  const bool itsTurn = std::fmod(Time::time, 8) < 2.6f;
  hands_.Tap(helps && itsTurn ? KeyCode::R : KeyCode::LeftShift, 2.5f);
}

/// Uses whatever weapon he has in turn, each as it is meant.
void Wanderer::Fire(bool aims) {
  constexpr KeyCode kButtons[] = {KeyCode::Mouse0, KeyCode::Mouse1, KeyCode::Q, KeyCode::E};
  std::vector<int> slots;
  for (int i = 0; i < 4; ++i) {
    const auto slot = Player().GetEquipSlot(i);
    const auto weapon = slot ? slot->HeldWeapon() : nullptr;
    if (!weapon || (weapon->ammoPerShot > 0 && slot->ammo <= 0)) continue;
    if (!weapon->detonationEffectPrefab || !IsAtBlast()) slots.push_back(i);
  }
  // No blade against what hangs in the air, unless he has nothing else.
  if (foe_ && foe_->kind == BodyKind::GreatMachine)
    if (const auto blades =
            std::partition(slots.begin(), slots.end(), [](int hand) { return ReachOf(hand) == 0; });
        blades != slots.begin())
      slots.erase(blades, slots.end());
  const int used = used_ =
      slots.empty() ? -1 : slots[static_cast<int>(Time::time / 4) % slots.size()];
  for (int i = 0; i < 4; ++i) {
    const auto hand = Player().GetEquipSlot(i);
    if (hand && hand->heldObject) {  // away with it
      hands_.Hold(kButtons[i], std::fmod(Time::time, 0.6f) < 0.3f);
      continue;
    }
    bool pulls = aims && i == used;
    if (pulls) {
      const auto weapon = Player().GetEquipSlot(i)->HeldWeapon();
      const float rhythm = weapon->fireOnRelease ? 0.8f : 0.16f;
      pulls = weapon->automatic || std::fmod(Time::time, rhythm) < rhythm * 0.6f;
    }
    hands_.Hold(kButtons[i], pulls);
  }
}

// ---- On his way --------------------------------------------------------------------------------

void Wanderer::Travel() {
  const bool isDone =
      errand_.name.empty() || (errand_.thing && errand_.thing->used) || Time::time > errand_.until;
  if (isDone) {
    if (errand_.thing && errand_.thing->used) GoOn(errand_.name);
    if (errand_.thing)
      refused_.push_back(
          {errand_.thing,
           Time::time + (errand_.tried && !IsKey(*errand_.thing) ? 600 : kRefusalTime)});
    if (errand_.terminal) refused_.push_back({errand_.terminal, Time::time + 600});
    constexpr float kLaterOn = 200;  // seconds; what one needn't beat can wait
    if (errand_.foe && !errand_.foe->GetComponentInParent<LiveActorRegistry>())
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
  const auto here = Player().GetCurrentRoom();
  float least = Mathf::kInfinity;
  const auto consider = [&](Errand errand, float cost) {
    const auto room = RoomAt(errand.place);
    if (!room) return;
    if (room != here && !FindDoor(here, room)) return;
    cost += Vector3::Distance(errand.place, Feet()) + (room == here ? 0 : 50);
    if (cost >= least) return;
    least = cost;
    errand.until = Time::time + kErrandTime;
    errand.latest = Time::time + 4 * kErrandTime;
    errand_ = std::move(errand);
  };
  const auto& machines = LiveActorRegistry::LiveActors();
  const bool needsKey =
      Player().keyCount == 0 && std::any_of(machines.begin(), machines.end(), [&](const auto& it) {
        const auto room = RoomAt(it->transform->Position());
        return room && room != here && !FindDoor(here, room);
      });
  const bool isHurt = Player().HealthFraction() < HurtBelow();
  constexpr float kLast = 600;  // metres; before a great machine he does all else
  const auto things = ThingsToUse();
  const auto knows = [](const AnimatedSwitchable& thing) {
    const auto room = RoomAt(thing.transform->Position());
    return room && room->entered;
  };
  for (AnimatedSwitchable& thing : Alive(things))
    if ((IsKey(thing)      ? needsKey
         : IsHealth(thing) ? isHurt
                           : curious_ && knows(thing)) &&
        !thing.used && !Refuses(thing))
      consider({Text("using ", NameOf(thing)), thing.transform->Position(), &thing, {}}, 0);
  if (curious_)
    for (const auto& terminal : Object::FindObjectsOfType<ScriptedSequenceController>()) {
      const Transform& stand = *terminal->transform;
      if (!terminal->IsSolved() && !Refuses(*terminal))
        consider(
            {"solving a terminal", stand.Position() - stand.Forward() * 1.8f, {}, {}, terminal},
            20);
    }
  for (LiveActorRegistry& actor : Alive(machines))
    if (const auto body = BodyOf(actor))
      consider({Text("meeting ", NameOf(*body->transform->Root())),
                body->transform->Position(),
                {},
                body},
               (Refuses(*body) ? 100 : 30) + (body->kind == BodyKind::GreatMachine ? kLast : 0));
  for (const auto& body : FindPrey())
    if (!Refuses(*body))
      consider({Text("going for ", body->nameKey), body->transform->Position(), {}, body}, 0);
  for (Room& room : Alive(LevelManager::Instance()->levelRooms))
    if (!room.entered)
      consider({Text("seeing ", NameOf(room)), room.transform->Position(), {}, {}}, 400);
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
    const Vector3 threshold = door_->transform->Position() - Vector3::Up * kFloorBelowWay;
    goal = threshold + inwards * 3;
    beyond = threshold - inwards * 4;
  }
  if (!here) {
    way_.push_back(goal);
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
  if (door_ && path.arrives) way_.push_back(beyond);
  if (way_.empty() && !isNear) way_.push_back(goal);
  if (way_.empty() && !foe_) {  // no better place near by: he looks from elsewhere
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
  const Vector3 threshold = exit.transform->Position() - Vector3::Up * (kFloorBelowWay - 1);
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
}

void Wanderer::OpenSeal() {
  const bool isAtSeal =
      door_ && door_->IsSpent() && Level(door_->transform->Position() - Feet()).Magnitude() < 9;
  hands_.Hold(KeyCode::F, isAtSeal);
}

void Wanderer::PassPlaces() {
  constexpr float kFallen = 3;  // metres below his way
  if (way_.size() > 1 && way_.front().y - Feet().y > kFallen) way_.clear();
  const auto passes = [&](Vector3 place) { return Level(place - Feet()).Magnitude() < 0.7f; };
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

  const Vector3 way = Level(way_.front() - Feet());
  const Vector3 view = Level(way_[std::min<std::size_t>(way_.size() - 1, 3)] - Feet());
  hands_.LookAlong(view);
  hands_.Walk(way);
  if (IsFreeRun()) hands_.Tap(KeyCode::LeftShift, 1.2f);
  OpenSeal();
  Struggle();
}

/// Nobody walks through an empty hall when he can dash: straight on, and where it is level.
bool Wanderer::IsFreeRun() const {
  constexpr std::size_t kRun = 12;           // places, a metre apart
  constexpr float kAside = 1, kStep = 0.5f;  // metres
  if (way_.size() < kRun) return false;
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
  struggleUntil_ = Time::time + 0.5f;
  way_.clear();
  hands_.Hold(KeyCode::Space);
  const Vector3 aside = dice_.onUnitSphere();
  hands_.Walk(Level(aside));
  if (++struggles_ > 5) errand_.until = 0;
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

/// He holds the button all the while.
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
  hands_.Tap(kSigns[terminal.NextSign()], 0.35f);
}

}  // namespace halvorn
