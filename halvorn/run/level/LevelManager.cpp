/*
 * Carries one level from its plan to its end. BeginLevel draws the floor plan and starts Arise, a
 * coroutine that lists the contents, places and prepares the rooms and hands over to Build, while
 * `stage` tells how far that has come. Update counts the time and has the rooms wake and sleep.
 * AbortLevel closes a level that is won and FinishRun one that is lost; each sets its flag first,
 * so that a second call does nothing. What a win earns is marked as owed and paid once by PayOut,
 * a frame later or when the player leaves before that.
 */
#include "halvorn/run/level/LevelManager.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/pickups/Pickups.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/level/modules/ModulePlacer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/menus/results/SlowMotionSequence.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/start/GameBootstrap.h"
#include "halvorn/start/LevelFlagSetter.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(LevelManager,
         FIELDS(slotPrefab, categoryZeroPrefab, categoryOnePrefab, categoryThreePrefab,
                categoryTwoPrefab, tripwirePrefab, holdPlayer, gameplayActive, timeRunning,
                musicStarted, musicEvent, ambienceEvent),
         CALLS(AbortLevel, FinishRun))

bool LevelManager::IsLevelOver() {
  const auto level = Instance();
  return level && (level->runLost || level->levelCleared);
}

// A loss that CountLoss has noted stops everybody as well, even while `runLost` is not set yet.
bool LevelManager::CanAct() {
  const auto level = Instance();
  const auto player = PlayerCharacter::Instance();
  return level && !MainMenuController::isReturning && !*GameBootstrap::IsQuitting && player &&
         !player->IsDead() && !IsLevelOver() && !level->lossCounted_ && level->gameplayActive;
}

int LevelManager::CountSeals() const {
  return static_cast<int>(std::ranges::count_if(
      devices, [](const auto& device) { return device && device->IsSpent(); }));
}

// Where the popup queue is enabled this is true at whatever stage, since Arise places no modules
// there.
bool LevelManager::IsBuilt() const {
  return PopupRequestQueue::IsEnabled() || stage == Stage::Ready;
}

// 61.2 seconds give 62, while exactly 61 stay 61.
float LevelManager::TimeTaken() const { return std::ceil(levelTime); }

Vector3 LevelManager::AverageRoomPosition() const {
  Vector3 sum;
  int count = 0;
  for (const Room& room : Alive(levelRooms)) {
    sum += room.transform->Position();
    ++count;
  }
  // Without a room there is nothing to divide by, so the untouched sum goes back.
  return count ? sum / count : sum;
}

int LevelManager::MachinesLeft() const {
  return static_cast<int>(kindZeroTrackers.size() + kindOneTrackers.size());
}

// Only exactly one machine counts as "Last"; with none left the state is "Many" again.
void LevelManager::TellWhoIsLeft() const {
  SoundEngine::SetState("Machines", MachinesLeft() == 1 ? "Last" : "Many");
}

float LevelManager::RemainingTrackedRatio() const {
  const int total = trackedTotalZero + trackedTotalOne;
  // A level that was built without machines gives 1 instead of a division by zero. The cast keeps
  // the fraction: 3 left of 12 give 0.25, where whole numbers would give 0.
  return total ? float(MachinesLeft()) / total : 1;
}

// ---- From the first wall to the first step -----------------------------------------------------

/// A level that stands in a scene by itself has its sounds at once; one that is built later. The
/// same goes for how bodies lie on its floors: else the first shard to land would hold a frame up.
void LevelManager::Start() {
  if (RunMapManager::Instance()) return;
  PlaySounds();
  for (const Ref<Room>& room : FindObjectsOfType<Room>()) MeshCollider::Prepare(*room->gameObject);
}

void LevelManager::PlaySounds() {
  SoundEventManager::PostEvent(ambienceEvent, gameObject);  // and ends with the level
  if (const auto music = AudioStateController::Instance()) music->PlayLevelMusic();
}

/// It goes with the scene that is thrown away after each level.
void LevelManager::MoveToStage() {
  const auto map = RunMapManager::Instance();
  // Outside a run, or without a stage, the level stays in the scene it is in.
  if (!map || !map->baseScene) return;
  SceneManager::MoveGameObjectToScene(gameObject, map->baseScene);
  SceneManager::SetActiveScene(map->baseScene);
}

void LevelManager::BeginLevel() {
  if (const auto map = RunMapManager::Instance()) {
    // Both checks come before anything is changed. If one fails, `stage` stays Empty and HasBegun
    // false, so that Update leaves the rooms alone.
    if (!map->baseScene) return Log::Error("A level can't begin without its stage");
    if (!map->levelScene) return Log::Error("A level can't begin without its scene");
    levelChoice = map->selectedChoice;
    map->runEndItems.clear();  // those of a level that was lost
    MoveToStage();
  }
  // The currency is read only after LeaveLevel has run, so SetCurrency gets the amount as that
  // call left it.
  if (const auto saves = SaveManager::Instance(); saves && saves->profile.LeaveLevel())
    saves->SetCurrency(saves->profile.currency);  // the game had ended by force
  // The plan is drawn within this call, so it is there before Arise takes its first step in a
  // later frame.
  GenerateLayout();
  stage = Stage::Planned;
  StartCoroutine(Arise());
  // This request outlasts the building: UpdateRoomActivation returns without clearing it until the
  // level is filled, and Update asks again in each frame.
  refreshActivation = true;
  const auto loader = SceneLoader::Instance();
  if (loader && !loader->isLoading) loader->LoadWithoutFirstElement();
}

Routine LevelManager::Arise() {
  co_await NextFrame();
  ListContents();
  if (!PopupRequestQueue::IsEnabled()) co_await PlaceModules();
  // Stands() is true from here on, a frame before PrepareRooms has the rooms cache their bounds.
  stage = Stage::Standing;
  co_await NextFrame();
  PrepareRooms();
  co_await Build();
}

void LevelManager::Update() {
  if (timeRunning && CanAct()) {  // in a trial, too, where nothing is built
    // However long the wreck of the last one lies there.
    if (!LiveActorRegistry::LastHasFallen()) levelTime += Time::deltaTime;
    // Modifiers and statistics go on after the last machine has fallen; only `levelTime` stops.
    // The elapsed time of the run can therefore grow by more than the level's own.
    RunModifierDispatcher::NotifyTime();
    if (RunStatistics* statistics = RunInventory::CurrentStatistics())
      statistics->elapsed += Time::deltaTime;
  }
  if (!HasBegun()) return;
  for (MapIconView& icon : Alive(MapIconView::All())) icon.ScaleModel();
  const auto player = PlayerCharacter::Instance();
  // LetSleep sets this time when a room had to stay awake. It is cleared before
  // UpdateRoomActivation runs below, so that LetSleep can set it anew if the room still can't
  // sleep. `sleepOtherRooms` has to go with it, or rooms would not be put to sleep while the
  // player is in an area.
  if (nextSleep_ != 0 && Time::time > nextSleep_) {
    nextSleep_ = 0;
    refreshActivation = sleepOtherRooms = true;
  }
  // Three things lead to a new pass: somebody asked for one, the switch keeps all rooms awake, or
  // the player has changed his area since the last pass.
  if (refreshActivation || CheatCommands::roomCullingDisabled ||
      (player && player->currentArea != currentArea))
    UpdateRoomActivation();
}

// Turns the names in `levelChoice` into prefabs, and fills in what the level leaves open from its
// content. It has to run before the rooms are placed, since it also fills `moduleList`.
void LevelManager::ListContents() {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  Log::Info(Text(levelChoice->ToString(), ", ", difficulty ? difficulty->name : ""));
  const auto roster = ItemRoster::Instance();
  const auto setter = LevelFlagSetter::Instance();
  // Modules of the setter replace those of the roster, whereas its items further down are added to
  // them.
  moduleList = setter && !setter->modules.empty() ? setter->modules : roster->rosterModules;
  std::erase(moduleList, nullptr);

  std::vector<Ref<WorldItem>> candidates = roster->AllItems();
  if (setter) candidates.insert(candidates.end(), setter->items.begin(), setter->items.end());
  for (const ContentEntry& entry : levelChoice->entries) {
    // The first match is taken, and the roster's items stand first, so one of them wins over an
    // item of the setter with the same key. An entry that is listed twice gives its prefab twice.
    const auto item = std::find_if(candidates.begin(), candidates.end(), [&](const auto& item) {
      return item && item->nameKey == entry.nameKey;
    });
    // A missing item costs the level that item only; the other entries are still looked up.
    if (item == candidates.end()) {
      Log::Error(Text("assets/levels/roster.prefab has no ", entry.nameKey));
      continue;
    }
    itemPrefabs.push_back(*item);
    // A great machine is entered in both lists here.
    if ((*item)->IsGreatMachine()) fixedItems.push_back(*item);
  }
  // Main things come first, and within each half the keys decide, so the result doesn't hang on
  // the order of the entries. With "b" and "c" as main things and "a" as none, the order is "b",
  // "c", "a".
  std::stable_sort(itemPrefabs.begin(), itemPrefabs.end(), [](const auto& a, const auto& b) {
    const bool first = a->IsMainThing(), second = b->IsMainThing();
    return first != second ? first : a->nameKey < b->nameKey;
  });
  deviceRate = levelChoice->content->deviceRate;
  // An event that is set on the level itself wins over that of its content.
  if (musicEvent.empty()) musicEvent = levelChoice->content->musicEvent;
  if (const auto music = AudioStateController::Instance()) music->PrepareLevelMusic();
  buildProgress = 0.1f;
}

// Empty entries go first, since the loops below use each room unchecked. All rooms have cached
// their bounds before the first one is trimmed, so trimming finds them ready in its neighbours,
// too.
void LevelManager::PrepareRooms() {
  std::erase(levelRooms, nullptr);
  for (const Ref<Room>& room : levelRooms) room->CacheBounds();
  if (CheatCommands::trackedObjectRefreshDisabled) return;
  for (const Ref<Room>& room : levelRooms) room->TrimExteriorObjects();
}

// ---- The end -----------------------------------------------------------------------------------

void LevelManager::EndAlert() {
  // Raised even where there is no alert manager, so listeners hear of the end in any case.
  LevelAlertManager::IndicatorChanged.Raise();
  if (const auto alerts = LevelAlertManager::Instance()) alerts->CallOff();
}

/// A page lies over the level, or the lift speaks.
static bool IsStillReading() {
  const auto captions = OverlayCaptionPanel::Instance();
  return Time::timeScale == 0 || (captions && captions->IsOverlayActive());
}

/// From a level that was played by itself. No board tells how it went, so a notice does.
static Routine ReturnToMenu(float timeTaken) {
  constexpr float kTimeToSeeTheEnd = 3;
  ShowNotice(Format(Localizer::Translate("Won in {0}", kHudTexts),
                    TextFormat::FormatMinutesSeconds(timeTaken)),
             kTimeToSeeTheEnd);
  // Ends only when the time is up and nobody reads any more. If a page is opened with one second
  // left, that second is kept until the page is closed. A caption that is still shown when the
  // time is up delays the menu until it is gone.
  for (float left = kTimeToSeeTheEnd; left > 0 || IsStillReading();) {
    co_await NextFrame();
    // Unscaled, so that slow motion doesn't stretch the three seconds.
    if (Time::timeScale > 0) left -= Time::unscaledDeltaTime;  // nobody sees it below a page
  }
  MainMenuController::ReturnToMainMenu();
}

/// So that the next levels have others.
static void RememberRooms(const std::vector<Ref<ModulePlacer>>& slots, RunRecord& run) {
  constexpr std::ptrdiff_t kMost = 30;  // half of them all
  std::vector<std::string>& latest = run.latestRooms;
  for (const ModulePlacer& slot : Alive(slots))
    if (slot.chosenModule) latest.push_back(slot.chosenModule->Name());
  // Drops the oldest names from the front. Of 34 names the first 4 go; with 12 the minimum is 12,
  // the range is empty and nothing goes. Without the minimum a short list would lead to a place
  // before its beginning.
  latest.erase(latest.begin(), latest.end() - std::min(std::ssize(latest), kMost));
}

void LevelManager::AbortLevel() {
  // The flag is set before anything else, so whatever is called from here on already finds the
  // level over and CanAct false.
  if (std::exchange(levelCleared, true)) return;
  Log::Info("The level is cleared");
  if (const auto sound = AudioStateController::Instance()) sound->PostPauseEvent();
  SoundEventManager::PostEvent("Level_Won");
  EndAlert();
  // Who still tells him how to fight comes too late.
  const auto captions = OverlayCaptionPanel::Instance();
  if (captions) captions->Hush(false);
  // Comes before HasMoreToTell is asked below, whose answer decides whether a notice has to tell
  // of the win instead.
  FirstEncounterTracker::Mention(CaptionSettings::Instance()->levelCleared);
  // This way out leaves `isOwed_` unset, so a later PayOut gives nothing for such a level, and no
  // record of a run is touched.
  if (PopupRequestQueue::Exists()) {  // there is no run that would go on
    RunInventory::CountTimerRestart();
    StartCoroutine(ReturnToMenu(TimeTaken()));
    return;
  }
  // Unless the lift says so, it would only get slow, for three seconds.
  const bool isTold = captions && captions->HasMoreToTell();
  if (!isTold && levelChoice && levelChoice->content)
    ShowNotice(Format(Localizer::Translate("{0} is silent"), levelChoice->content->Title()));
  if (RunRecord* run = SaveManager::CurrentRun()) {  // all that he has found is his now
    run->foundCurrency = 0;
    run->itemsBefore.clear();
    RememberRooms(moduleSlots, *run);
  }
  // Comes before AdvanceFloor, so that the records are up to date when the map moves on.
  ItemPoolManager::BuildOwnedRecords();  // the next levels ask for what he holds
  if (const auto map = RunMapManager::Instance()) map->AdvanceFloor();
  isOwed_ = true;
  StartCoroutine(PayOutSoon());
  PlayerCharacter::LevelEnded.Raise();
  if (const auto sequence = SlowMotionSequence::Instance()) sequence->Restart();
}

/// Long before the result is shown: whoever leaves the game until then has it. What fell last still
/// counts for the objectives.
Routine LevelManager::PayOutSoon() {
  co_await NextFrame();
  PayOut();
}

void LevelManager::PayOut() {
  // PayOutSoon and WinBeforeHeLeaves may both get here. The first call takes the debt away before
  // it pays, so the second finds none.
  if (!std::exchange(isOwed_, false)) return;
  RunModifierDispatcher::NotifyRunEnd();
  RunInventory::ReportObjectives(levelChoice->modifiers);
  if (const auto pools = ItemPoolManager::Instance()) pools->TakeGifts();
  if (const auto saves = SaveManager::Instance())
    saves->AddCurrency(levelChoice->Earnings() + TokenPickup::PayAhead());
}

void LevelManager::WinBeforeHeLeaves() {
  // The last machine may have fallen without the win having been declared. CanAct keeps a dead
  // player, or one whose loss is counted, from winning on his way out.
  if (LiveActorRegistry::LastHasFallen() && CanAct() && !PopupRequestQueue::Exists()) AbortLevel();
  const auto hud = HudManager::Instance();
  const auto found = hud ? hud->itemInfoPanel : nullptr;
  if (levelCleared && found && found->IsCurrent()) found->Back();  // with what it tells of
  // Pays at once, because the frame that PayOutSoon waits for may not come any more. Without a win
  // nothing is owed and nothing happens.
  PayOut();
}

void LevelManager::CountLoss() {
  const auto saves = SaveManager::Instance();
  // The exchange stands first, so the loss is noted for CanAct even where there is nothing to
  // save.
  if (std::exchange(lossCounted_, true) || !saves || PopupRequestQueue::Exists()) return;
  saves->profile.currentRun.runOver = true;
  RunInventory::CountRunLost();
  if (const auto pools = ItemPoolManager::Instance()) pools->TakeGifts();
  // Stands last, so that what was changed in the profile above is written with it.
  saves->WriteProfile();  // leaving the game now doesn't undo it
}

void LevelManager::FinishRun() {
  if (std::exchange(runLost, true)) return;
  Log::Info("The run is lost");
  // BeginLevel would have moved the level; a run that is lost before that has to make up for it
  // here.
  if (!HasBegun()) MoveToStage();
  EndAlert();
  if (PopupRequestQueue::Exists()) return MainMenuController::ReturnToMainMenu();
  // Does nothing if the loss has been counted before, so the order in which the two are called is
  // free.
  CountLoss();
  PlayerCharacter::LevelEnded.Raise();

  if (const auto anchor = PlayerStartAnchor::Instance()) anchor->SetVisible();
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  player->SetControlSuspended(true);
  // Bound once for both ways out: called at once where there is no picture to fade, else handed to
  // the transition.
  const Delegate<void()> tearDown = Bind<&PlayerCharacter::TearDownRunEnd>(player);
  const auto picture = PostProcessFeedbackDriver::Instance();
  if (!picture) return tearDown();
  if (const auto hud = HudManager::Instance()) {
    hud->HideCaptionGroup(picture->TransitionDuration());
    hud->HideHud(picture->fadeInDuration);
  }
  picture->BeginTransition(tearDown, true);
}

}  // namespace halvorn
