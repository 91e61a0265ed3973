/*
 * Counts down and then lets the movable items of the level change places, again and again while
 * there are at least two of them. Update counts, shows the time left, brings up the warning light
 * and calls Shuffle when the time is up. Where there are several shufflers, the first one listed
 * sets the time, and the others copy its timer and only show it. Spots are passed round among the
 * items, so their counts stay as they are unless an item takes a spare spot.
 */
#include "halvorn/world/items/ItemShuffler.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/effects/tints/PropertyBlockTint.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/devices/ScriptedSequenceController.h"
#include "halvorn/world/items/ItemLinks.h"
#include "halvorn/world/items/ItemRestorer.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ItemShuffler,
         FIELDS(period, shuffleSound, warnTime, lightIntensity, alarmLight, changePrefab))

void ItemShuffler::Start() {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  constexpr float kUsual = 6;  // rooms; in larger levels one is on the way for longer
  const auto level = LevelManager::Instance();
  const float size = level ? static_cast<float>(level->levelRooms.size()) / kUsual : 1;
  // A larger level gets more time, a smaller one no less than usual: with a period of 60 and a
  // speedFactor of 1, 9 rooms give 90 seconds and 4 rooms still 60.
  period = std::floor(period * std::max(size, 1.f) / (difficulty ? difficulty->speedFactor : 1));
  item_ = GetComponent<WorldItem>();
  body_ = GetComponentInChildren<StunnableBody>();
  SetLight(0);
}

// Without a StunnableBody it can't be stunned and so counts as running.
bool ItemShuffler::IsRunning() const { return !body_ || !body_->isStunned; }

void ItemShuffler::SetLight(float intensity) {
  if (!alarmLight) return;
  alarmLight->intensity = intensity;
  alarmLight->gameObject->SetActive(intensity > 0);
}

/// Whoever has got to one of them may break it before it is elsewhere.
static bool IsPlayerWithOne() {
  const auto player = PlayerCharacter::Instance();
  return player && player->GetCurrentRoom() &&
         std::ranges::any_of(LevelManager::Instance()->ItemsOf(WorldItemKind::Shuffler),
                             [&](const Ref<WorldItem>& item) {
                               return item && player->IsInCurrentArea(item->gameObject);
                             });
}

/// What changes places. Great machines stay in their halls.
static std::vector<Ref<WorldItem>> FindMovable() {
  auto items = LevelManager::Instance()->worldItems;
  std::erase_if(items, [](const auto& item) { return !item || item->IsGreatMachine(); });
  return items;
}

void ItemShuffler::Update() {
  const auto level = LevelManager::Instance();
  if (!IsRunning() || !level || !level->musicStarted || !LevelManager::CanAct()) return;
  if (item_ && item_->IsCollected()) return;  // its sign has gone before it
  const auto items = FindMovable();
  const bool wasAlone = std::exchange(isAlone_, items.size() < 2);
  if (isAlone_ && !wasAlone) StopCountdown();  // it has nobody to change with
  if (isAlone_) return;
  // Comes before FollowsFirst so that those that only follow show the time as well; the steps
  // after that are for the first alone.
  ShowCountdown();
  if (FollowsFirst()) return;
  // The clock stands while the player is in the area of any shuffler, not just this one.
  if (!IsPlayerWithOne()) timer_ += Time::deltaTime * CheatCommands::litPropFactor;
  // With a period of 60 and a warnTime of 1 the light begins at 59 seconds and is at its full
  // lightIntensity at 60. Clamp01 keeps it there when the timer runs over.
  const float warning = timer_ - (period - warnTime);
  if (warning > 0)
    SetLight(lightIntensity * Mathf::Clamp01(TweenUtility::EaseInCubic(warning, 0, 1, warnTime)));
  if (timer_ <= period) return;
  // A spot in use gets another item, which could close round a player near it. The shuffle then
  // waits with the timer at period, so TimeLeft() gives 0 and not less, and any further time makes
  // it try again.
  if (std::ranges::any_of(items, [](const Ref<WorldItem>& item) {
        return WorldItem::WouldEnclosePlayer(item->transform->Position());
      })) {
    timer_ = period;  // until he has gone on
    return;
  }
  timer_ = 0;
  SetLight(0);
  Shuffle();
}

// Returns false if this is the first itself. Because the time is copied in each frame, the next in
// the list goes on from the same second once the first has been taken away. A stunned first holds
// up the rest, as its timer stands still.
bool ItemShuffler::FollowsFirst() {
  const auto& all = LevelManager::Instance()->ItemsOf(WorldItemKind::Shuffler);
  const auto first = all.empty() || !all[0] ? nullptr : all[0]->GetComponent<ItemShuffler>();
  if (!first || first == Ref<ItemShuffler>(this)) return false;
  timer_ = first->timer_;
  return true;
}

void ItemShuffler::StopCountdown() {
  timer_ = 0;
  // No time still left gives -1, so the next ShowCountdown is sure to write over the name shown
  // here.
  shownSeconds_ = -1;
  SetLight(0);
  if (item_ && item_->hudIcon) item_->hudIcon->ShowName(item_->GetLocalizedName());
  if (const auto sign = GetComponent<MapIconView>()) sign->ShowText("");
}

void ItemShuffler::ShowCountdown() {
  const int seconds = Mathf::CeilToInt(TimeLeft());
  // Only a new whole second is written out: from 12.9 to 12.1 seconds left it stays at 13.
  if (!item_ || std::exchange(shownSeconds_, seconds) == seconds) return;
  if (item_->hudIcon) item_->hudIcon->Show(TimeLeft(), timer_ / period);
  if (const auto sign = GetComponent<MapIconView>())
    sign->ShowText(TextFormat::FormatSecondsLeft(TimeLeft()));
}

// ---- Changing places ---------------------------------------------------------------------------

/// None if there is none left.
static Ref<ItemSpawnPoint> TakeFreeSlot(const WorldItem& item) {
  // A copy, so that sorting out leaves the level's own list whole. The chosen slot's count goes up
  // at once, and whoever gives the slot up must lower it again.
  auto free = LevelManager::Instance()->itemSpawnPoints;
  std::erase_if(free, [&](const Ref<ItemSpawnPoint>& point) {
    return !point || !point->IsFree() || !item.FitsOn(*point) ||
           WorldItem::WouldEnclosePlayer(point->transform->Position());
  });
  const auto slot = SharedHelpers::RandomElement(free);
  if (slot) ++slot->count;
  return slot;
}

/// Where each item stands. One without a spot gets a free one of its own.
static std::vector<Ref<ItemSpawnPoint>> FindSlots(const std::vector<Ref<WorldItem>>& items) {
  // slots[i] belongs to items[i], so a spot that couldn't be found stays in the list as an empty
  // entry.
  std::vector<Ref<ItemSpawnPoint>> slots;
  for (const auto& item : items)
    slots.push_back(item->spawnPoint ? item->spawnPoint : TakeFreeSlot(*item));
  return slots;
}

static void Move(WorldItem& item, Ref<ItemSpawnPoint> slot) {
  slot->ClearRemains();
  item.transform->SetPosition(slot->transform->Position());
  item.transform->SetRotation(slot->transform->Rotation());
  item.spawnPoint = slot;
  const auto icon = item.GetComponent<MapIconView>();
  if (icon && icon->GetTint()) icon->GetTint()->UpdatePlacement();
  if (const auto hud = HudManager::Instance(); hud && hud->popup) hud->popup->Leave(item);
}

static void RefreshLinks(const WorldItem& item) {
  if (const auto tethers = item.GetComponent<TetherLineSet>()) tethers->UpdateLines();
  if (const auto beam = item.GetComponentInChildren<TrackingBeamProp>()) beam->UpdateBeamLines();
  if (const auto restorer = item.GetComponent<ItemRestorer>()) restorer->UpdateLine();
  if (const auto terminal = item.GetComponentInChildren<ScriptedSequenceController>())
    terminal->Disengage();
}

void ItemShuffler::Shuffle() {
  const auto level = LevelManager::Instance();
  const auto items = FindMovable();
  auto slots = FindSlots(items);
  // One round through all of them leaves none where it was.
  for (int i = static_cast<int>(slots.size()) - 1; i > 0; --i)
    std::swap(slots[i], slots[Random::Range(0, i)]);
  for (std::size_t i = 0; i < items.size(); ++i) {
    // A drawn spot that the item doesn't fit is given up for a free one that suits it, and its
    // count goes down. If there is none, the item goes to the drawn spot all the same.
    if (slots[i] && !items[i]->FitsOn(*slots[i]))
      if (const auto wider = TakeFreeSlot(*items[i])) --std::exchange(slots[i], wider)->count;
    if (!slots[i]) {
      Log::Error(Text("There is no other place for ", items[i]->Name()), items[i].Get());
      continue;
    }
    constexpr float kMiddle = 1.5f;  // metres above the floor
    Move(*items[i], slots[i]);
    Instantiate(changePrefab, items[i]->transform->Position() + Vector3::Up * kMiddle,
                Quaternion::Identity);
  }
  // Only after the last move, or lines between two items could end where one of them no longer
  // stands.
  for (const auto& item : items) RefreshLinks(*item);
  // Items may have passed from a waking room to a sleeping one or back, so each room is put into
  // its present state again.
  for (Room& room : Alive(level->levelRooms))
    room.dormant ? room.Deactivate(true) : room.Activate(true);
  // He is told to look at his map, and a Veil hides that.
  if (level->ItemsOf(WorldItemKind::Illusion).empty())
    FirstEncounterTracker::Mention(CaptionSettings::Instance()->itemsShuffled);
  SoundEventManager::PostEvent(shuffleSound, gameObject);
  ShowNotice(Localizer::Translate("All finds have changed places", kHudTexts));
}

}  // namespace halvorn
