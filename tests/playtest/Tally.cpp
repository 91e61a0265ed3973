/*
 * Counts by floor what happens to a player and turns the counts into lines for another process or
 * a table for people. Scorer::Look compares the state of the game after a frame with what it kept
 * from the frame before, and the differences go into the Tally as amounts under a row name.
 * CountLevel has to come first in it, since it sets goesOn_ and floor_, which the other counters
 * rely on. NoteBlow resets the shared times lastBlow_ and lastEvent_, from which long walks,
 * fights and quiet seconds are measured.
 */
#include "tests/playtest/Tally.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/playtest/Surroundings.h"
#include "tests/playtest/Wanderer.h"

namespace halvorn {

// ---- The table ---------------------------------------------------------------------------------

std::string Tally::Write(const std::string& word) const {
  std::string lines;
  // The name goes last because it may hold spaces and Read takes the rest of the line for it: with
  // the word "tally", 7 points in the row "hurt by falls" on floor 2 become "tally 2 7 hurt by
  // falls". Whoever reads this has to cut off the word before calling Read.
  for (const auto& [what, floors] : rows_)
    for (const auto& [floor, amount] : floors)
      lines += Text(word, ' ', floor, ' ', amount, ' ', what, '\n');
  return lines;
}

void Tally::Read(const std::string& line) {
  std::istringstream words(line);
  int floor = 0;
  double amount = 0;
  std::string what;
  // Amounts add up, so the lines of several processes can be read into one table. A line without
  // two numbers and a name changes nothing.
  if (words >> floor >> amount && std::getline(words >> std::ws, what)) Add(floor, what, amount);
}

std::string Tally::Describe(const char* title) const {
  const auto levels = rows_.find(kLevels);
  if (levels == rows_.end()) return "";
  std::string text;
  const auto add = [&](const char* format, auto... values) {
    char cell[80];
    std::snprintf(cell, sizeof cell, format, values...);
    text += cell;
  };
  add("%-28s", title);
  for (const auto& [floor, count] : levels->second) add("%8d", floor);
  for (const auto& [what, amounts] : rows_) {
    add("\n%-28s", what.c_str());
    for (const auto& [floor, count] : levels->second) {
      const auto amount = amounts.find(floor);
      const double sum = amount == amounts.end() ? 0 : amount->second;
      // Ten coins found on a floor played 4 times show as 2.50; a row that lacks the floor shows
      // 0.00.
      add("%8.2f", what == kLevels ? sum : sum / count);
    }
  }
  return text + '\n';
}

// ---- Keeping it --------------------------------------------------------------------------------

void Scorer::Look() {
  const auto level = LevelManager::Instance();
  const auto player = PlayerCharacter::Instance();
  if (!level || !player) return;
  if (player->hub != Ref(hub_)) {  // a new one for each level
    hub_ = player->hub;
    hub_->DamageTaken.handlers.Add(Bind<&Scorer::OnHurt>(this));
  }
  // Healing and coins are followed between levels too, to keep the last values fresh and to catch
  // the coins paid after the end.
  CountLevel(level->timeRunning && !level->IsLevelOver());
  CountHealing();
  CountCoins();
  if (!goesOn_) return;
  CountHits();
  WatchDuel();
  const auto alerts = LevelAlertManager::Instance();
  // The exchange returns the old value and stores the new one, so an alarm counts in the frame it
  // begins and not in those it lasts.
  if (!std::exchange(wasAlarm_, alerts && alerts->HasAlertTime()) && wasAlarm_) Count("alarms");
  if (Time::time < nextSecond_) return;
  nextSecond_ = Time::time + 1;
  CountSecond();
}

/// He hits or is hit.
void Scorer::NoteBlow() {
  // Has to be read before lastBlow_ is set to now, or the walk would be 0 long.
  longestWalk_ = std::max(longestWalk_, Time::time - lastBlow_);
  lastEvent_ = lastBlow_ = Time::time;
}

void Scorer::CountLevel(bool goesOn) {
  if (std::exchange(goesOn_, goesOn) == goesOn) return;
  const LevelManager& level = *LevelManager::Instance();
  if (goesOn) {
    // Stays until the next level begins, so coins paid after the end go to the floor just played.
    floor_ = level.levelChoice->floor;
    lastEvent_ = lastBlow_ = Time::time;
    longestWalk_ = 0;
    // Bodies left from the last level would otherwise be counted as beaten in this one.
    machines_.clear();
    Count(Tally::kLevels);
    Count("machines at first", static_cast<double>(LiveActorRegistry::LiveActors().size()));
    Count("rooms", static_cast<double>(level.levelRooms.size()));
  } else {
    constexpr float kLongWalk = 40;
    // The end closes the last walk like a blow: with the last one at 100 s and the end at 150 s it
    // was 50 s long, which also adds 1 to the walks too long.
    NoteBlow();
    Count("longest walk", longestWalk_);
    for (const Room& room : Alive(level.levelRooms)) Count("rooms seen", room.entered);
    Count("walks too long", longestWalk_ > kLongWalk);
    Count("won", level.levelCleared);
    Count("seconds", level.levelTime);
  }
}

void Scorer::CountHealing() {
  const float health = PlayerCharacter::Instance()->damageHandler->health;
  const float before = std::exchange(health_, health);
  // A rise from 0 isn't healing: health_ is 0 before the first look.
  if (goesOn_ && before > 0 && health > before) Count("healed", health - before);
}

/// What he picks up, and what the level pays when it is won.
void Scorer::CountCoins() {
  const int coins = SaveManager::Instance()->profile.currency;
  const int before = std::exchange(coins_, coins);
  if (coins > before) Count(goesOn_ ? "coins found" : "coins paid", coins - before);
}

void Scorer::OnHurt(DamageInfo damage) {
  if (damage.amount <= 0 || !goesOn_) return;
  NoteBlow();
  const std::string who = damage.instigator ? NameOf(*damage.instigator->Root())
                          : damage.source   ? "touch of " + NameOf(*damage.source)
                                            : "falls";
  Count("hurt by " + who, damage.amount);
  // Filled outside a duel as well; WatchDuel replaces the whole record when one begins, which
  // drops what came before.
  duel_.hurt[who] += damage.amount;
  if (!damage.instigator) return;
  const Vector3 way = damage.instigator->Position() - Eye();
  const float aside = Vector3::Angle(Player().cameraRig->transform->Forward(), way);
  constexpr float kView = 50;  // degrees to where the picture ends
  if (aside > kView) Count("hurt from out of view", damage.amount);
  if (tells)
    std::printf("%4.0f s  %s takes %.1f from %.0f m, %.0f degrees aside; %.0f %% left\n",
                Time::unscaledTime, who.c_str(), damage.amount, way.Magnitude(), aside,
                Player().HealthFraction() * 100);
}

/// The one he has fired last.
static std::string WeaponInUse() {
  const auto& hands = PlayerCharacter::Instance()->equipSlots;
  const auto last = std::max_element(hands.begin(), hands.end(), [](const auto& a, const auto& b) {
    return a->nextFireTime < b->nextFireTime;
  });
  const auto weapon = last == hands.end() ? nullptr : (*last)->HeldWeapon();
  return weapon ? weapon->displayNameFallback : "others";
}

static bool IsFiring() {
  constexpr float kPause = 1.5f;  // seconds since the last shot
  return std::ranges::any_of(PlayerCharacter::Instance()->equipSlots, [](const auto& hand) {
    return hand->nextFireTime > Time::time - kPause;
  });
}

void Scorer::CountHits() {
  for (LiveActorRegistry& actor : Alive(LiveActorRegistry::LiveActors())) {
    const auto body = actor.GetComponentInParent<StunnableBody>();
    if (!body || !body->damageBody) continue;
    const float health = body->damageBody->health;
    // A body seen for the first time starts with its present health, so it shows no loss in this
    // frame. The name is kept here because it is still needed when the body is gone.
    Machine& machine =
        machines_.try_emplace(body, Machine{NameOf(*body->transform->Root()), health})
            .first->second;
    const float before = std::exchange(machine.health, health);
    if (body == prey) machine.hunted += Time::deltaTime;
    if (health >= before) continue;
    NoteBlow();
    constexpr float kLongHunt = 60;
    if (const auto room = RoomAt(body->transform->Position());
        machine.hunted > kLongHunt && room && body->kind == BodyKind::Machine)
      Count("long hunts for " + machine.name + " in " + NameOf(*room));
    // Adding time to minus infinity leaves it there, so a hunt is judged at the first hit and not
    // again for this machine.
    machine.hunted = -Mathf::kInfinity;
    Count("hits on " + machine.name);
    Count("damage by " + WeaponInUse(), before - health);
  }
  std::erase_if(machines_, [&](const auto& entry) {
    // A Ref to a destroyed body turns false; that is how a defeat is noticed.
    if (entry.first) return false;
    NoteBlow();
    Count("beaten " + entry.second.name);
    return true;
  });
}

/// From its announcement until one of them falls; of a pair the better counts.
void Scorer::WatchDuel() {
  const float health = PlayerCharacter::Instance()->HealthFraction();
  float left = 0, sum = 0;
  for (EnemyBase& enemy : Alive(EnemyBase::LiveEnemies())) {
    if (!enemy.IsHalted()) continue;
    if (duel_.name.empty())
      duel_ = {.name = NameOf(enemy),
               .begin = Time::time,
               .before = health,
               .others = LiveActorRegistry::LiveActors().size() - EnemyBase::LiveEnemies().size()};
    if (enemy.IsDead()) continue;
    sum += enemy.HealthFraction();
    left = std::max(left, enemy.HealthFraction());
    duel_.end = Time::time;
    duel_.after = health;
  }
  duel_.left = left;
  // The sum falls when either of a pair is hurt, say from 2 to 1.9, while the greatest share alone
  // could stay at 1.
  if (sum < std::exchange(greatHealth_, sum)) NoteBlow();
}

std::string Scorer::DescribeDuel() const {
  if (duel_.name.empty()) return "";
  const auto percent = [](float part) { return Text(Mathf::RoundToInt(part * 100), " %"); };
  std::string text =
      Text(duel_.name, " met with ", percent(duel_.before), " and ", duel_.others,
           " others; after ", Mathf::RoundToInt(duel_.end - duel_.begin), " s he had ",
           percent(duel_.after), ", it ", percent(duel_.left), "; hurt by");
  for (const auto& [who, amount] : duel_.hurt)
    text += Text(' ', who, ' ', Mathf::RoundToInt(static_cast<float>(amount)));
  return text;
}

/// What he does in it: fight, fly, or walk where no machine is in the room.
void Scorer::CountSecond() {
  constexpr float kRest = 8;   // seconds that do one good
  constexpr float kFight = 4;  // between two blows
  const bool fights = Time::time - lastBlow_ < kFight;
  if (fights) Count("seconds of fight");
  if (IsFiring()) Count("seconds with " + WeaponInUse());
  if (PlayerCharacter::Instance()->outOfPlay) Count("seconds outside");
  if (machines_.size() <= 3) {
    Count("seconds with the last three");
    Count("last three: " + (fights ? "fighting" : purpose));
  }
  const auto room = PlayerCharacter::Instance()->GetCurrentRoom();
  // The keys can be followed here, since CountHits has erased the empty ones earlier in the same
  // Look.
  const bool hasCompany = std::any_of(machines_.begin(), machines_.end(), [&](const auto& entry) {
    return room && RoomAt(entry.first->transform->Position()) == room;
  });
  if (hasCompany) lastEvent_ = Time::time;
  // With the last company or blow at 100 s, the quiet seconds begin at 108 s.
  if (Time::time - lastEvent_ < kRest) return;
  Count("quiet seconds");
  Count("quiet seconds " + purpose);
  Count("quiet seconds in " + (room ? NameOf(*room) : "the air"));
}

}  // namespace halvorn
