/*
 * Machines are called into the level by a timer, or several at once through SpawnMany. On the
 * timer's way FixedUpdate picks the next actor early, shows its preview and a marker, and hands it
 * to Bring when the interval is over. Bring looks for a point, and if there is one it plays the
 * sound, sets up a PrefabSpawner there and adds a countdown marker. Both ways share calls_, so
 * alarms use up the same supply of calls as the timer.
 */
#include "halvorn/enemies/spawners/RandomPrefabSpawner.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/effects/movers/ScaleDownAndDestroy.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/spawners/PrefabSpawner.h"
#include "halvorn/enemies/spawners/TakenPlaces.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(RandomPrefabSpawner,
         FIELDS(interval, mostCalls, ownList, spawnPoint, markerPrefab, markerAt, callSound,
                defaultCount, active),
         CALLS(SpawnDefault))

void RandomPrefabSpawner::Start() { timer_ = Random::Range(0.f, interval * 2 / 3); }

bool RandomPrefabSpawner::CanSpawn() {
  constexpr float kFull = 1.9f;  // times as many machines as the level began with
  const auto level = LevelManager::Instance();
  // In a level that began with 10 machines, calls stop bringing more once 19 are there.
  return level && level->RemainingTrackedRatio() < kFull && !LiveActorRegistry::LastHasFallen();
}

const std::vector<Ref<ModuleIdentity>>& RandomPrefabSpawner::Actors() const {
  // Its own list comes first, then the floor's, then the roster's. The level manager must exist
  // when the own list is empty; both callers have checked that before.
  if (!ownList.empty()) return ownList;
  const auto choice = LevelManager::Instance()->levelChoice;
  const auto& ofFloor = choice ? choice->floorDefinition->called : ownList;
  return ofFloor.empty() && ItemRoster::Instance() ? ItemRoster::Instance()->actorListA : ofFloor;
}

Ref<SpatialGridTag> RandomPrefabSpawner::PickPoint(const ModuleIdentity& entry,
                                                   bool nearPlayer) const {
  constexpr int kActorsPerRoom = 3;
  constexpr float kBeforeHim = 5;                        // metres from the player
  constexpr float kStorey = 6;                           // metres
  const bool stands = entry.HasTag(ActorTag::Anywhere);  // others fly to him
  const auto player = PlayerCharacter::Instance();
  const TakenPlaces taken;
  const auto isTaken = [&](const SpatialGridTag& point) {
    const Vector3 spot = point.transform->Position();
    return (player && Vector3::Distance(player->transform->Position(), spot) < kBeforeHim) ||
           taken.AreNear(spot);
  };
  const auto pick = [&](const auto& points) {
    std::vector<Ref<SpatialGridTag>> fit, others;
    for (const auto& point : points) {
      if (!point || point->blocked || isTaken(*point)) continue;
      const auto room = point->owner;
      const bool isOpen = room && !(room->hostsFixedItems && room->dormant);
      // Near the player his current area decides, however many actors are in it; elsewhere an open
      // room with fewer than three will do.
      const bool fits = nearPlayer ? player && player->IsInCurrentArea(point->gameObject)
                                   : isOpen && room->actorCount < kActorsPerRoom;
      // An open room that doesn't fit is kept as second choice; a point that is neither is
      // dropped.
      if (fits || isOpen) (fits ? fit : others).push_back(point);
    }
    const auto prefer = [&](const auto& isBetter) {
      // A wish is applied if at least one point meets it, so it can't empty the list.
      if (nearPlayer && std::ranges::any_of(fit, isBetter))
        std::erase_if(fit, std::not_fn(isBetter));
    };
    prefer([](const auto& point) { return IsBeforePlayer(*point->transform); });
    // Height is compared among those left by the wish before, so being in front of him counts for
    // more. The player is there whenever this runs, since without him nothing fits near him.
    prefer([&](const auto& point) {  // or he climbs a tower for each of them
      const float climb = point->transform->Position().y - player->transform->Position().y;
      return !stands || std::abs(climb) < kStorey;
    });
    // With nothing fitting, the open point nearest to the player is taken; without a player, or
    // with no points left, the answer is empty and Bring gives up.
    if (!fit.empty() || others.empty() || !player) return SharedHelpers::RandomElement(fit);
    return *std::ranges::min_element(others, {}, [&](const auto& point) {
      return Vector3::Distance(point->transform->Position(), player->transform->Position());
    });
  };
  const auto level = LevelManager::Instance();
  // Those that stand and those that fly choose from different lists, so pick takes either kind.
  return stands ? pick(level->actorSpawnPoints) : pick(level->navNodes);
}

void RandomPrefabSpawner::SpawnMany(int count) {
  if (!CanSpawn()) return;
  for (int i = 0; i < count && !IsOutOfBreath(); ++i) {
    // Counted before a place is found, so a call that finds none is used up as well. With one call
    // left, an alarm for three brings one at most.
    ++calls_;
    if (const auto entry = SharedHelpers::RandomElement(Actors())) Bring(entry, true);
  }
}

void RandomPrefabSpawner::Bring(Ref<ModuleIdentity> entry, bool nearPlayer) const {
  constexpr float kArrivalTime = 1.1f;  // seconds
  const auto point = PickPoint(*entry, nearPlayer);
  if (!point) return;
  SoundEventManager::PostEvent(callSound, gameObject);
  Announce(entry, point);
  // This marker isn't kept in marker_, so it doesn't go when this spawner is destroyed.
  SpawnMarker(point->transform->Position(), Quaternion::Identity, kArrivalTime);
}

void RandomPrefabSpawner::Announce(Ref<ModuleIdentity> entry, Ref<SpatialGridTag> point) const {
  const auto arrival = Instantiate(GameSettings::Instance()->spawnAsset);
  if (!arrival) return Log::Error("The settings name nothing that lets machines appear");
  // Setup has to follow at once: it gives the arrival its place and what to do when its pulse
  // settles.
  arrival->GetComponent<PrefabSpawner>()->Setup(entry, point);
}

/// It counts down by what shrinks on it.
Ref<GameObject> RandomPrefabSpawner::SpawnMarker(Vector3 position, Quaternion rotation,
                                                 float seconds) const {
  const auto marker = Instantiate(markerPrefab, position, rotation);
  if (!marker) return {};
  for (const auto& countdown : marker->GetComponentsInChildren<ScaleDownAndDestroy>())
    countdown->duration = seconds;
  return marker;
}

void RandomPrefabSpawner::FixedUpdate() {
  const auto level = LevelManager::Instance();
  if (!active || !level || !level->musicStarted || !LevelManager::CanAct()) return;
  if (IsOutOfBreath() && !chosen_) return;  // whom it has announced still comes
  timer_ += Time::fixedDeltaTime;
  if (!chosen_) {
    // Chosen at the start of the interval rather than its end, so that the preview can show who
    // comes.
    chosen_ = SharedHelpers::RandomElement(Actors());
    if (!chosen_) return;
    if (spawnPoint) preview_ = Instantiate(chosen_->previewPrefab, spawnPoint);
  }
  // The flag is exchanged last, so it is set once the time has come and not before. With an
  // interval of 5 and markerAt at 0.5, the marker appears after 2.5 seconds and runs for 2.25.
  if (spawnPoint && timer_ > markerAt * interval && !std::exchange(isAnnounced_, true)) {
    constexpr float kEarly = 0.9f;  // it is gone a little before
    marker_ = SpawnMarker(spawnPoint->Position(), spawnPoint->Rotation(),
                          (1 - markerAt) * interval * kEarly);
    return;
  }
  if (timer_ <= interval * CheatCommands::spawnThresholdFactor) return;
  // Subtracting keeps what ran over: 5.02 seconds leave 0.02 for the next interval, so steps don't
  // make it drift.
  timer_ -= interval;
  isAnnounced_ = false;
  ++calls_;
  // Emptying chosen_ lets the next step pick somebody new, or stops the timer if the calls are
  // used up. That holds even if the level turns out too full below.
  const auto next = std::exchange(chosen_, {});
  Destroy(std::exchange(preview_, nullptr));
  if (!CanSpawn()) return;
  if (const auto horn = GetComponentInParent<WorldItem>())
    horn->Explain();  // he counts more of them than before, and it may be far off
  const auto& machines = LiveActorRegistry::LiveActors();
  // The list may hold empty references, so its size alone wouldn't tell whether somebody is left
  // to fight.
  const bool isFighting = std::ranges::any_of(machines, [](auto& it) { return bool(it); });
  Bring(next, isFighting);  // to where he is, while he has somebody to fight
}

}  // namespace halvorn
