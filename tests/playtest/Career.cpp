/*
 * Follows one player through run after run by comparing each frame with what the fields remember
 * of the one before, and prints a line to stderr for each run that ends. A change of the saved
 * runOver flag makes Look open or close the books of a run. Blows arrive in between through an
 * event of the player's hub, and the latest one overwrites the last. Coins, machines and the last
 * healthy moment are brought up to date before a run is closed, so its final frame still counts.
 */
#include "tests/playtest/Career.h"

#include <algorithm>
#include <cstdio>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/playtest/Footpath.h"
#include "tests/playtest/Surroundings.h"
#include "tests/playtest/Wanderer.h"

namespace halvorn {

void Career::Look() {
  const auto player = PlayerCharacter::Instance();
  const auto level = LevelManager::Instance();
  // Nothing is remembered in such a frame, so a run that ends meanwhile is noticed by the next
  // Look that gets past this.
  if (!player || !level) return;
  if (level->timeRunning) levelTime_ = level->levelTime;
  // The left side stores the new value before the right side reads it, so this holds just in the
  // frame in which the level's time starts to run.
  if (!std::exchange(isInLevel_, level->timeRunning) && isInLevel_)
    freshness_ = player->HealthFraction();
  if (player->hub != Ref(hub_)) {  // a new one for each level
    hub_ = player->hub;
    hub_->DamageTaken.handlers.Add(Bind<&Career::OnHurt>(this));
  }
  if (player->HealthFraction() > 0.5f) wellUntil_ = Time::unscaledTime;
  WatchCoins();
  WatchMachines();
  const bool isOver = SaveManager::Run().runOver;
  // isOver_ begins as true, so the first run opens as soon as the record says it isn't over.
  // WatchCoins has to come before: at the very start coins_ is 0 and the whole purse is booked as
  // earned, which BeginRun then sets back to nothing.
  if (std::exchange(isOver_, isOver) != isOver) isOver ? EndRun() : BeginRun();
}

/// The clock gives seeds to all but the first, here the same to everybody.
void Career::BeginRun() {
  RunRecord& run = SaveManager::Run();
  if (runs > 0) {
    // dice_ starts from the player's number, so the same player draws the same seeds again in the
    // same order.
    run.seed = dice_.Range(1, 10000);
    run.columns.clear();
    RunMapManager::Instance()->BuildRunMap();
  }
  seed_ = run.seed;
  begin_ = Time::unscaledTime;
  earned_ = spent_ = 0;
  coins_ = SaveManager::Instance()->profile.currency;
  met_.clear();
  // Called for known_ alone: the result is dropped, and EndRun later gets what was added after
  // this moment.
  FindNews();
}

void Career::EndRun() {
  const SaveData& profile = SaveManager::Instance()->profile;
  const RunRecord& run = profile.currentRun;
  const float now = Time::unscaledTime;
  const std::vector<std::string> news = FindNews();
  ++runs;
  const auto add = [&](const char* what, double amount) { tally.Add(runs, what, amount); };
  add(Tally::kLevels, 1);
  add("floor reached", run.floor);
  add("minutes", (now - begin_) / 60);
  add("coins earned", earned_);
  add("coins spent", spent_);
  add("coins left", profile.currency);
  add("things owned", static_cast<double>(profile.ownedNames.size()));
  add("kits owned", static_cast<double>(profile.discoveredNames.size()));
  add("new things", static_cast<double>(news.size()));
  add("great machines met", static_cast<double>(met_.size()));

  // The seconds after half are rounded to tenths: 3.27 becomes 33, then 3.3.
  std::string line = Text("player ", player_, " run ", runs, " seed ", seed_, ": floor ", run.floor,
                          ", ", Mathf::RoundToInt(now - begin_), " s as ", profile.lastCharacter,
                          ", ended by ", blow_.who, " from ", Mathf::RoundToInt(blow_.distance),
                          blow_.wasSeen ? " m in view, " : " m unseen, ",
                          Mathf::RoundToInt((now - wellUntil_) * 10) / 10.f, " s after half, ",
                          Mathf::RoundToInt(levelTime_), " s into its level, begun with ",
                          Mathf::RoundToInt(freshness_ * 100), " %; coins +", earned_, " -", spent_,
                          " = ", profile.currency, "; owns ", profile.ownedNames.size(), " and ",
                          profile.discoveredNames.size(), " kits");
  line += "; held";
  for (const auto& hand : PlayerCharacter::Instance()->equipSlots)
    if (const auto weapon = hand->HeldWeapon()) line += ' ' + weapon->displayNameFallback;
  for (const std::string& name : met_) line += "; met " + name;
  for (const std::string& name : news) line += "; new " + name;
  // At once, beside what is collected to the end: a life takes half an hour.
  std::fprintf(stderr, "%s\n", line.c_str());
}

void Career::WatchCoins() {
  const int coins = SaveManager::Instance()->profile.currency;
  // From 30 coins to 45, earned_ grows by 15; from 45 to 20, spent_ grows by 25. What comes and
  // goes within one frame shows up as the difference.
  const int gain = coins - std::exchange(coins_, coins);
  (gain > 0 ? earned_ : spent_) += std::abs(gain);
}

void Career::WatchMachines() {
  // Goes by name, so several machines of one name count once.
  for (const EnemyBase& enemy : Alive(EnemyBase::LiveEnemies()))
    if (enemy.IsHalted() && std::ranges::find(met_, NameOf(enemy)) == met_.end())
      met_.push_back(NameOf(enemy));
}

void Career::OnHurt(DamageInfo damage) {
  if (damage.amount <= 0) return;
  constexpr float kView = 50;  // degrees from the middle of the picture
  // A fresh Blow, so harm without an instigator keeps distance 0 and counts as seen.
  blow_ = {.who = damage.instigator ? NameOf(*damage.instigator->Root())
                  : damage.source   ? "touch of " + NameOf(*damage.source)
                                    : "a fall"};
  if (const auto weapon = dynamic_cast<const WeaponItem*>(damage.cause.Get()))
    blow_.who += "'s " + weapon->displayNameFallback;
  else if (damage.source == damage.instigator && damage.source &&
           damage.source->Root() == PlayerCharacter::Instance()->transform->Root())
    blow_.who = "a maw";
  if (!damage.instigator) return;
  const Transform& eye = *PlayerCharacter::Instance()->cameraRig->transform;
  const auto body = damage.instigator->Root()->GetComponentInChildren<StunnableBody>();
  const Transform& foe = body ? *body->GetAimTransform() : *damage.instigator;
  const Vector3 way = foe.Position() - eye.Position();
  blow_.distance = way.Magnitude();
  // Both must hold: a foe 40 degrees aside is in view, but not from behind a wall, and one 60
  // degrees aside is unseen even in the open.
  blow_.wasSeen = Vector3::Angle(eye.Forward(), way) < kView && IsInSight(eye.Position(), foe);
}

/// What became his since it was last asked.
std::vector<std::string> Career::FindNews() {
  const SaveData& profile = SaveManager::Instance()->profile;
  std::vector<std::string> now = profile.ownedNames, news;
  now.insert(now.end(), profile.discoveredNames.begin(), profile.discoveredNames.end());
  for (const std::string& name : now)
    if (std::ranges::find(known_, name) == known_.end()) news.push_back(name);
  // Comes last, as the loop above still compares with the old list.
  known_ = std::move(now);
  return news;
}

}  // namespace halvorn
