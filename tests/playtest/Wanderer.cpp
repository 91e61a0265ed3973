/*
 * Drives a simulated player one frame at a time. Act looks at the state of the game and gives the
 * frame to the first behaviour that applies: shop pages, other pages, the lift, the base, then the
 * level itself. Whichever is chosen ends in calls on hands_, so the game sees only keys, looks and
 * steps. Watch runs ahead of that choice; it forgets what belonged to the last level, counts wins
 * and losses, and keeps the time of the last progress, from which it sets trouble. Describe and
 * Purpose only read this state and put it into words.
 */
#include "tests/playtest/Wanderer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/TimedEventPage.h"
#include "halvorn/menus/station/AnimatorBoolSwitch.h"
#include "halvorn/menus/station/ShopCounter.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/AnimatedSwitchable.h"
#include "halvorn/world/items/UsablePickup.h"
#include "tests/playtest/Surroundings.h"

namespace halvorn {

constexpr float kLongestWait = 240;  // seconds in which he must get on somehow
constexpr float kPerRoom = 40;       // and longer for an errand that leads through many rooms

// Members are built in the order in which the header declares them, and dice_ stands before
// manners_, which is made from it. Reversing those two declarations would pass on a stream that
// isn't constructed yet.
Wanderer::Wanderer(int seed, bool isClumsy)
    : dice_(seed),
      manners_(isClumsy ? Manners::OfClumsyOne(dice_) : Manners::OfGoodOne(dice_)),
      shopper_(seed + 1) {
  hands_.quickness = manners_.turns;
}

/// What keeps his keys from moving him.
static std::string HeldBy(const PlayerCharacter& player) {
  // The first cause that holds is the only one named, so an open page hides a climb or a device
  // behind it.
  if (const auto page = MenuPage::CurrentPage()) return " by " + NameOf(*page);
  if (player.motor->held) return player.jumpAbility->Hanging() ? " by his hands" : " by a climb";
  return player.IsControlLocked() ? " by a device"
         : player.cameraDetached  ? " without his eye"
                                  : "";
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
  if (!player->hub->InputAllowed.Get()) text += ", held" + HeldBy(*player);
  if (player->outOfPlay) {
    const auto& exits = LevelManager::Instance()->typeTwoDevices;
    text += Text(", ways in: ",
                 std::count_if(exits.begin(), exits.end(),
                               [](const auto& exit) { return exit && !exit->IsSpent(); }),
                 " of ", exits.size());
  }
  // Without seals the count is 0 and the keys aren't mentioned either.
  if (const int sealed = CountSeals())
    text += Text(", ", player->flaggedItemCount, " keys for ", sealed, " seals");
  const auto& machines = LiveActorRegistry::LiveActors();
  if (!machines.empty()) text += Text(", machines left: ", machines.size());
  // Up to three machines are listed with room and place. With more, only those outside every room,
  // or in a room without a way to it, are named.
  constexpr std::size_t kFew = 3;
  for (LiveActorRegistry& machine : Alive(machines)) {
    const auto place = RoomAt(machine.transform->Position());
    if (machines.size() <= kFew && place)
      text += Text(", ", NameOf(machine), " in ", NameOf(*place), " at ",
                   TextOf(machine.transform->Position()));
    if (!place)
      text += Text(", ", NameOf(machine), " outside at ", TextOf(machine.transform->Position()));
    if (place && room && place != room && !FindDoor(room, place))
      text += Text(", no way to ", NameOf(machine), " in ", NameOf(*place));
  }
  return text;
}

std::string Wanderer::Purpose() const {
  if (errand_.name.empty()) return "at a loss";
  // Keeps the first word only: "running for Health" becomes "running here", or "running elsewhere"
  // while the way leads through a door. A name without a space stays whole, as find then returns
  // npos.
  return errand_.name.substr(0, errand_.name.find(' ')) + (door_ ? " elsewhere" : " here");
}

void Wanderer::GoOn(std::string_view what) {
  // Unscaled, so that the wait in Watch goes on while game time is slowed or halted. Whatever
  // counts as progress has to come through here, or he is reported as stuck.
  lastGain_ = Time::unscaledTime;
  lastGainOf_ = what;
}

/// Counts levels, and notices when nothing happens any more.
void Wanderer::Watch() {
  const auto level = LevelManager::Instance();
  // Also true when the level goes away and the pointer becomes null. Errand, way, refusals and
  // health records belong to the old level and go together.
  if (Ref<Object>(level) != level_) {
    level_ = level;
    shopper_.LeaveLevel();
    levelOver_ = false;
    errand_ = {};
    way_.clear();
    refused_.clear();
    leastHealth_.clear();
    GoOn("a new level");
  }
  // The exchange is reached only once the level is over, and gives false just the first time. So
  // each level is counted once, though this runs every frame.
  if (level && level->IsLevelOver() && !std::exchange(levelOver_, true)) {
    ++(level->levelCleared ? levelsWon : levelsLost);
    GoOn("the end of a level");
  }
  // A change either way restarts the clock, for machines as for the keys below.
  const std::size_t left = LiveActorRegistry::LiveActors().size();
  if (std::exchange(foesLeft_, left) != left) GoOn("a machine less");
  const int keys = Player().flaggedItemCount;
  if (std::exchange(keys_, keys) != keys) GoOn("a key");
  if (Time::unscaledTime - lastGain_ > kLongestWait)
    trouble = Text("Stuck for ", kLongestWait, " s after ", lastGainOf_, ": ", Describe());
}

void Wanderer::Act() {
  const auto player = PlayerCharacter::Instance();
  // Comes before every return, as even letting go is an input of this frame.
  hands_.BeginFrame();
  // What follows, Watch included, uses the player without asking again whether there is one.
  if (!player || !player->HasStarted()) return hands_.LetGo();
  Watch();
  // Cleared each frame; only Choose sets it again, so it can't outlast the board.
  atBoard = false;
  const auto lift = RunFlowController::Instance();
  const auto result = RunEndSequence::Instance();
  const auto soFar = TimedEventPage::Instance();
  // Has to come before AnswerPage, which would tap Return or Escape at random on a page where he
  // means to buy or swap.
  if (shopper_.UsePage(hands_)) return;
  if (!MenuPage::IsAtRoot() || (result && result->IsActive()) || (soFar && soFar->IsShown()))
    return AnswerPage();
  if (lift && lift->IsActive()) return Choose();
  // Stands below the pages, so that he still answers them when he is dead.
  if (player->IsDead()) return hands_.LetGo();
  // The page for a beaten machine, or for the end of a segment.
  if (levelOver_ && SaveManager::CurrentRun() &&
      (SaveManager::Run().segmentComplete || !SaveManager::Run().newestDiscovery.name.empty()))
    return AnswerPage();
  if (!player->runMode) return UseBase();
  if (!LevelManager::Instance()->musicStarted) return LeaveBase();
  if (Player().HasCurrentRoom() && !foe_ && shopper_.WantsToSwap()) return hands_.Tap(KeyCode::I);
  PlayLevel();
}

/// Out of its door, into the stream.
void Wanderer::LeaveBase() {
  hands_.LetGo();
  const auto doors = AnimatorBoolSwitch::Instance();
  if (!doors || LevelManager::Instance()->timeRunning) return;
  constexpr float kBeyond = 5;  // metres
  const Vector3 door = doors->exitBlocker->transform->Position();
  // Aims beyond the door, not at it, so that he doesn't stop on the threshold. With the switch at
  // x = 0 and the blocker at x = 3, he walks towards x = 8.
  const Vector3 out = Level(door - doors->transform->Position()).Normalized();
  const Vector3 way = Level(door + out * kBeyond - Feet());
  hands_.LookAlong(way);
  hands_.Walk(way);
}

/// Calls the lift, or pulls the lever.
void Wanderer::UseBase() {
  const auto counter = ShopCounter::Instance();
  const bool isThere = counter && counter->gameObject->activeInHierarchy();  // not for new players
  const bool wantsToBuy = isThere && counter->probe->ConditionHolds() && shopper_.WantsToBuy();
  const auto probes = Object::FindObjectsOfType<AimProbe>();
  Ref<AimProbe> nearest;
  float least = Mathf::kInfinity;
  for (AimProbe& probe : Alive(probes)) {
    const float distance = Vector3::Distance(probe.transform->Position(), Feet());
    // When he wants to buy, only the counter's probe passes; otherwise every probe but that one.
    if ((counter && counter->probe == &probe) != wantsToBuy) continue;
    if (!probe.activeWhileHalted || !probe.ConditionHolds() || distance > least) continue;
    least = distance;
    nearest = &probe;
  }
  if (!nearest) return hands_.LetGo();
  const Vector3 way = nearest->transform->Position() - Eye();
  hands_.LookAlong(way);
  // Once the probe is active he stands still and only keeps looking at it.
  hands_.Walk(nearest->IsActive() ? Vector3::Zero : Level(way));
  if (wantsToBuy && !nearest->IsActive())
    return hands_.Hold(KeyCode::F, false);  // or he calls the lift
  HoldNowAndThen(KeyCode::F);
}

void Wanderer::HoldNowAndThen(KeyCode key) {
  constexpr float kHold = 1.5f, kPause = 0.3f;
  // The cycle lasts 1.8 s. At 10 s the remainder is 1.0 and the key is down; at 10.7 s it is 1.7
  // and the key is up. The gap lets a new press begin.
  hands_.Hold(key, std::fmod(Time::time, kHold + kPause) < kHold);
}

// ---- Between levels ----------------------------------------------------------------------------

void Wanderer::AnswerPage() {
  hands_.Walk({});
  hands_.Hold(KeyCode::Space, false);  // it confirms, too: held down, it would hide the next press
  hands_.Tap(dice_.value() < 0.9f ? KeyCode::Return : KeyCode::Escape);
}

void Wanderer::Choose() {
  hands_.Walk({});
  const auto lift = RunFlowController::Instance();
  atBoard = lift->IsBrowsing();
  if (!lift->IsBrowsing()) return hands_.LetGo();
  // Drawn once for both comparisons: 0.7 gives A, 0.9 gives D. A second draw would shift the
  // shares of 60, 20 and 20 percent.
  const float wish = dice_.value();
  hands_.Tap(wish < 0.6f ? KeyCode::Return : wish < 0.8f ? KeyCode::A : KeyCode::D);
}

// ---- In a level --------------------------------------------------------------------------------

void Wanderer::PlayLevel() {
  const float attack = Player().damageHandler->lastAttackTime;
  if (std::exchange(lastAttack_, attack) != attack) manners_.Startle();
  manners_.Feel(dice_);
  const auto room = Player().GetCurrentRoom();
  // Having no room counts only when he is out of play; otherwise a moment between two rooms would
  // throw his way away.
  if (room != wayFrom_ && (room || Player().outOfPlay)) {
    // Only a room he sees for the first time is progress. Running to and fro between known ones
    // doesn't put off the report that he is stuck.
    if (room && seen_.insert(room).second) GoOn(NameOf(*room));
    // Leaves at least 40 s from here, but not past latest. At 90 s, an errand that ends at 100 s
    // gets until 130 s.
    errand_.until = std::min(std::max(errand_.until, Time::time + kPerRoom), errand_.latest);
    way_.clear();
  }
  if (Player().jumpAbility->Hanging()) return hands_.Walk(Player().transform->Forward());
  if (manners_.hesitates && !Player().outOfPlay) return hands_.LetGo();
  if (const auto help = FindHelp()) {
    // Set up only when the target changes. Doing it each frame would renew the time limit and drop
    // the way before he could follow it.
    if (errand_.thing != help) {
      errand_ = {"running for Health", help->transform->Position(), help, {}};
      errand_.until = Time::time + kErrandTime;
      way_.clear();
    }
    // Releases the triggers, as Fight, which otherwise does so, isn't reached.
    Fire(false);
    return Travel();
  }
  if (Player().outOfPlay) return Travel();
  // True means that Fight has already moved him; Travel would overrule those steps.
  if (Fight()) return;
  Travel();
  CallTheLast();
}

/// It comes to whoever fires. What throws him up would throw him off his way.
void Wanderer::CallTheLast() {
  constexpr float kPause = 3, kPull = 0.2f;  // seconds
  if (LiveActorRegistry::LiveActors().size() != 1) return;
  // The hands take turns of 3 s, with a pull in the first 0.2 s of each. At 15.1 s the remainder
  // of 6 is 3.1, so it is the second hand, and that of 3 is 0.1, so it fires.
  const bool first = std::fmod(Time::time, 2 * kPause) < kPause;
  const auto hand = Player().GetEquipSlot(first ? 0 : 1);
  const auto weapon = hand ? hand->HeldWeapon() : nullptr;
  hands_.Hold(first ? KeyCode::Mouse0 : KeyCode::Mouse1,
              !(weapon && weapon->jumpOnShot) && std::fmod(Time::time, kPause) < kPull);
}

bool Wanderer::Refuses(const Object& thing) const {
  // Entries that have run out stay in the list without effect until a new level clears it. If a
  // thing is listed twice, the later time counts.
  return std::any_of(refused_.begin(), refused_.end(), [&](const auto& entry) {
    return entry.first.Get() == &thing && Time::time < entry.second;
  });
}

/// Healing near by that he needs more than to go on against a great machine.
Ref<AnimatedSwitchable> Wanderer::FindHelp() const {
  constexpr float kBadlyHurt = 0.5f, kNear = 70;  // of his health; metres
  // Relies on the foe that Fight last chose, as this is asked before Fight runs in the frame.
  const bool isInNeed = foe_ && foe_->kind == BodyKind::GreatMachine && !Player().outOfPlay &&
                        Player().HealthFraction() < std::min(kBadlyHurt, HurtBelow());
  if (!isInNeed) return {};
  // Takes the first one that fits, not the nearest.
  for (const auto& help : Object::FindObjectsOfType<UsablePickup>())
    if (!help->used && !Refuses(*help) && RoomAt(help->transform->Position()) == RoomAt(Feet()) &&
        Vector3::Distance(help->transform->Position(), Feet()) < kNear)
      return help;
  return {};
}

}  // namespace halvorn
