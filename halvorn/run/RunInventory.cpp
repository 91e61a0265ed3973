/*
 * Keeps the lasting record of what a profile has met, beaten, broken and finished, and derives
 * deeds, news and achievements from it. A report from the game raises a number in the record;
 * where a deed may depend on it, KeepDeeds then compares all deeds with the new numbers. Small
 * changes only set a flag, and Update writes them once the save interval is over, while defeats
 * and ended runs are saved at once. Reload fetches the file of the current slot, and OnLoaded
 * replaces the whole record when the data arrives.
 */
#include "halvorn/run/RunInventory.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/menus/station/ActiveStateToggle.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/DeedSettings.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

RECORD(RunTally, runsPlayed, runsWon)
RECORD(ActivityCounters, timerRestarts, roomsEntered, devicesShown, counters)
RECORD(CollectionRecord, runTally, activity, killTally, brokenTally, discoveries, news, runsLost,
       runsLeft, deepestFloor)
DESCRIBE(RunInventory)

namespace {

constexpr const char* kFile = "collection";
constexpr double kSaveInterval = 5;  // seconds; the most that a crash can cost
constexpr std::ptrdiff_t kGreatMachines = 7;
constexpr std::size_t kCharacters = 6;
constexpr int kDeepFloor = 11;

void LogDetail(std::string_view message) {
  if (GameSettings::Debug().logRunInventory) Log::Info(message);
}

// Without a SaveFiles instance the achievement is dropped, not kept for later.
void Unlock(const std::string& achievement) {
  if (SaveFiles::Instance()) SaveFiles::Platform().UnlockAchievement(achievement);
}

/// "Old sun" as the store would write it.
std::string AchievementOf(std::string_view prefix, const std::string& name) {
  // "BEATEN_" and "Old sun" give "BEATEN_old_sun": only the name is put in lower case, the prefix
  // stays as it is.
  std::string result = Text(prefix, ToLower(name));
  std::replace(result.begin(), result.end(), ' ', '_');
  return result;
}

/// Whether the name is new.
bool Count(std::vector<DiscoveryEntry>& tally, const std::string& name) {
  const auto found = std::find_if(tally.begin(), tally.end(),
                                  [&](const DiscoveryEntry& entry) { return entry.name == name; });
  // Has to be settled before push_back, which may move the entries and leave the iterator invalid.
  const bool isNew = found == tally.end();
  if (isNew)
    tally.push_back({name, 1});
  else
    ++found->count;
  return isNew;
}

/// From a damaged number he would soon count on below zero.
void Clamp(CollectionRecord& record) {
  constexpr int kMost = 100'000'000;  // nobody comes that far
  // These names bind by position, so they must follow the order of the members in both structs.
  // They are references, so the pointers gathered below lead into the record itself.
  auto& [runsPlayed, runsWon] = record.runTally;
  auto& [timerRestarts, roomsEntered, devicesShown, counters] = record.activity;
  std::vector<int*> counts = {
      &runsPlayed,   &runsWon,         &timerRestarts,   &roomsEntered,
      &devicesShown, &record.runsLost, &record.runsLeft, &record.deepestFloor};
  for (int& count : counters) counts.push_back(&count);
  for (auto* tally : {&record.killTally, &record.brokenTally, &record.discoveries})
    for (DiscoveryEntry& entry : *tally) counts.push_back(&entry.count);
  // A stored -3 becomes 0 and 2'000'000'000 becomes 100'000'000, which leaves ample room to count
  // on before an int overflows.
  for (int* count : counts) *count = std::clamp(*count, 0, kMost);
}

/// Whether he only tries something that the menu offers, outside any level. It brings him nothing.
bool IsTrial() {
  // Without a SaveManager it is no trial, and what is reported counts.
  const auto saves = SaveManager::Instance();
  return saves && saves->IsRunAside() && !RunMapManager::Instance();
}

/// What the lift says of a great machine comes once the level is won. Whoever fell or left before
/// that hasn't heard it.
bool HasBeenTold(const std::string& machine) {
  const auto saves = SaveManager::Instance();
  const auto& captions = CaptionSettings::Instance()->unlockCaptions;
  const auto own = std::ranges::find(captions, machine, &UnlockCaption::unlockKey);
  // A machine without a caption of its own has nothing to be told and counts as told. One with a
  // caption counts only when the profile has seen it, so never without a SaveManager.
  return own == captions.end() || !own->caption ||
         (saves && saves->profile.HasSeen(own->caption->Name()));
}

void CountEventTime() {
  if (RunStatistics* run = RunInventory::CurrentStatistics()) run->AddEventTime();
}

}  // namespace

RunStatistics* RunInventory::CurrentStatistics() {
  RunRecord* run = SaveManager::CurrentRun();
  // Points into the current run, so fetch it anew for each use instead of keeping it.
  return run ? &run->statistics : nullptr;
}

bool RunInventory::ContainsId(std::string_view id) const {
  // An empty id counts as contained. Deeds and beaten machines share the list of discoveries, so
  // one search covers both.
  return id.empty() || std::ranges::count(record.discoveries, id, &DiscoveryEntry::name) > 0;
}

std::vector<std::string> RunInventory::TakeNews() {
  // Has to look before the list is emptied. The news is part of the file, so taking it must be
  // saved, or it would come again after the next load.
  changed_ |= !record.news.empty();
  return std::exchange(record.news, {});
}

std::string RunInventory::DescribeId(std::string_view id) const {
  const auto translate = [](std::string_view text) {
    return Localizer::Translate(text, Localizer::kThings);
  };
  const Deed* deed = DeedSettings::Instance()->Find(id);
  // What is no deed is taken for the name of a machine to beat.
  if (!deed) return Format(translate("Beat the {0}"), translate(id));
  constexpr struct {
    std::string_view what, first, next;
  } kTasks[] = {{"Runs", "Play more runs", ", or play more runs"},
                {"Floor", "Reach a deeper floor", ", or reach a deeper floor"},
                {"Keys", "Use more keys", ", or use more keys"}};
  // The ways are alternatives and are joined in their order, as in "Play more runs: 3 of 10, or
  // use more keys: 2 of 5".
  std::string text;
  for (const auto& [what, times] : deed->ways) {
    const bool isFirst = text.empty();
    const auto known = std::ranges::find(kTasks, what, [](const auto& it) { return it.what; });
    const std::string task =
        known != std::end(kTasks)
            ? translate(isFirst ? known->first : known->next)
            : Format(translate(isFirst ? "Beat the {0}" : ", or beat the {0}"), translate(what));
    // A single time needs no count, except for runs. The count is capped, so that 12 runs where 10
    // are asked for read "10 of 10" while another way is still open.
    text += times == 1 && what != "Runs" ? task
                                         : Format(translate("{0}: {1} of {2}"), task,
                                                  std::min(HowOften(what), times), times);
  }
  return text;
}

int RunInventory::HowOften(std::string_view what) const {
  // Those that are over. One may win several segments of the same.
  if (what == "Runs") return record.runsLost + record.runsLeft;
  if (what == "Floor") return record.deepestFloor;
  if (what == "Keys") return record.activity.counters[FindKind::Key];
  // The first list that has the name decides, and nothing is added up: 2 in discoveries and 5 in
  // killTally give 2.
  for (const auto* tally : {&record.discoveries, &record.killTally, &record.brokenTally})
    if (const auto found = std::ranges::find(*tally, what, &DiscoveryEntry::name);
        found != tally->end())
      return found->count;
  return 0;
}

void RunInventory::NoteChange() {
  // Is set apart from KeepDeeds because the number that the caller raised has to be saved even if
  // no deed comes of it.
  changed_ = true;
  KeepDeeds();
}

void RunInventory::KeepDeeds() {
  for (const Deed& deed : DeedSettings::Instance()->deeds) {
    const auto isGone = [&](const DeedWay& way) { return HowOften(way.what) >= way.times; };
    // One way is enough, and a deed without ways is never reached. Those already contained are
    // skipped, so this can run after every change without adding a deed twice.
    if (ContainsId(deed.name) || std::ranges::none_of(deed.ways, isGone)) continue;
    record.discoveries.push_back({deed.name, 1});
    record.news.push_back(deed.name);
  }
}

// ---- What is beaten and broken -----------------------------------------------------------------

void RunInventory::ReportBodyDestroyed(Ref<DormancySwitch> body) {
  const auto inventory = Instance();
  if (!body || !inventory) return;
  if (body->kind == BodyKind::Machine) CountEventTime();  // the page after a trial tells of it, too
  // The run's own statistics above include trials; the lasting record below doesn't.
  if (IsTrial()) return;
  if (body->kind == BodyKind::Machine) inventory->RecordKill(body);
  // The item may sit anywhere under the root of the broken object, not just on the body. If there
  // is none, RecordBreak does nothing.
  if (body->kind == BodyKind::Prop)
    inventory->RecordBreak(body->transform->Root()->GetComponentInChildren<WorldItem>());
}

void RunInventory::RecordKill(Ref<DormancySwitch> body) {
  LogDetail(Text("Destroyed: ", body->GetNameKey()));
  Count(record.killTally, body->GetNameKey());
  NoteChange();
  RunModifierDispatcher::ForwardHit(body, nullptr);
}

void RunInventory::RecordBreak(Ref<WorldItem> item) {
  if (!item) return;
  LogDetail(Text("Broken: ", item->nameKey));
  Count(record.brokenTally, item->nameKey);
  NoteChange();
  RunModifierDispatcher::ForwardWorldObjectReported(item);
  // Unlike that of machines, this comes after the check for trials, so a prop broken in a trial
  // adds no event time.
  CountEventTime();
}

void RunInventory::ReportDefeat(Ref<WorldItem> identity) {
  const auto inventory = Instance();
  if (identity && inventory && !IsTrial()) inventory->RecordDefeat(identity);
}

void RunInventory::RecordDefeat(Ref<WorldItem> identity) {
  const std::string& name = identity->nameKey;
  LogDetail(Text("Beaten: ", name));
  const bool isNew = Count(record.discoveries, name);
  if (isNew) record.news.push_back(name);  // he may fall before the page that is its own
  // A machine beaten before becomes the newest discovery again as long as its caption hasn't been
  // seen, so that it can still be told.
  if (isNew || !HasBeenTold(name))
    if (RunRecord* run = SaveManager::CurrentRun()) run->newestDiscovery = {name, 1};
  RunModifierDispatcher::ForwardWorldObjectReported(identity);
  // Reads the tally raised above, and comes before Save so that new deeds go into the same write.
  KeepDeeds();
  Save();
  CountEventTime();
  ActiveStateToggle::MarkDirty();
  Unlock(AchievementOf("BEATEN_", name));
  // Deeds are discoveries, too, and must not count as machines: with 6 machines and 3 deeds the
  // list has 9 entries, but the achievement still needs one machine more.
  const auto isMachine = [](const DiscoveryEntry& entry) {
    return !DeedSettings::Instance()->Find(entry.name);
  };
  if (std::ranges::count_if(record.discoveries, isMachine) >= kGreatMachines) Unlock("ALL_BEATEN");
}

// ---- What is done ------------------------------------------------------------------------------

void RunInventory::IncrementCounter(int type) {
  if (IsTrial()) return;
  auto& counters = record.activity.counters;
  // A type outside the list raises no number here, but the modifiers of the run are still told of
  // it.
  if (type >= 0 && type < static_cast<int>(counters.size())) ++counters[type];
  NoteChange();
  RunModifierDispatcher::ForwardCounter(type);
}

void RunInventory::CountRoomEntered() {
  if (IsTrial()) return;
  ++record.activity.roomsEntered;
  changed_ = true;
  const RunRecord* run = SaveManager::CurrentRun();
  // The room is already marked for saving. Deeds need a look only when a new depth is reached:
  // with a deepest floor of 4, a room on floor 4 ends here, and one on floor 5 goes on.
  if (!run || run->floor <= record.deepestFloor) return;
  record.deepestFloor = run->floor;
  NoteChange();
}

void RunInventory::CountDeviceShown() {
  if (IsTrial()) return;
  ++record.activity.devicesShown;
  changed_ = true;
}

void RunInventory::CountTimerRestart() {
  // The run counts its restarts even in a trial or without an inventory; only the lasting number
  // depends on both.
  if (RunStatistics* run = CurrentStatistics()) ++run->timerRestarts;
  const auto inventory = Instance();
  if (!inventory || IsTrial()) return;
  ++inventory->record.activity.timerRestarts;
  inventory->NoteChange();
}

void RunInventory::CountRunWon() {
  ++record.runTally.runsPlayed;
  ++record.runTally.runsWon;
  // KeepDeeds is called directly, without NoteChange, because Save follows anyway and clears the
  // flag.
  KeepDeeds();
  Save();
  const RunRecord* run = SaveManager::CurrentRun();
  if (!run) return;
  // The steps build on each other: a lowest difficulty of 2 unlocks both this and the next.
  if (run->lowestDifficulty > 0) Unlock("WON_NORMAL");
  if (run->lowestDifficulty > 1) Unlock("WON_HARD");
  if (run->floor >= kDeepFloor) Unlock("WON_TWICE");
}

void RunInventory::CountRunLost() {
  // Comes first, as it doesn't depend on an inventory.
  Unlock("RUN_OVER");
  const auto inventory = Instance();
  if (!inventory) return;
  ++inventory->record.runsLost;
  ++inventory->record.runTally.runsPlayed;
  inventory->KeepDeeds();
  inventory->Save();
}

void RunInventory::CountRunLeft() {
  const auto inventory = Instance();
  if (!inventory) return;
  // A run that is left doesn't raise runsPlayed, but HowOften includes it in "Runs".
  ++inventory->record.runsLeft;
  inventory->KeepDeeds();
  inventory->Save();
}

void RunInventory::ReportEntryViewed(const Object& entry) {
  Unlock(AchievementOf("MET_", entry.Name()));
  const auto saves = SaveManager::Instance();
  // Goes by the names in the profile, not by the entry, which therefore has to be among them
  // before this is called in order to count.
  if (saves && saves->profile.discoveredNames.size() >= kCharacters) Unlock("ALL_MET");
}

void RunInventory::ReportObjectives(const std::vector<RunModifier>& objectives) {
  for (const RunModifier& objective : objectives)
    if (objective.IsAchieved()) Unlock(objective.definition->Name());
  // all_of holds for an empty list, so a run without objectives has to be ruled out first.
  if (!objectives.empty() && std::ranges::all_of(objectives, &RunModifier::IsAchieved))
    Unlock("ALL_OBJECTIVES");
}

void RunInventory::CheckUnlockAchievements() {
  const auto saves = SaveManager::Instance();
  const auto pools = ItemPoolManager::Instance();
  if (!saves || !pools) return;
  const auto& owned = saves->profile.ownedNames;
  int all = 0, his = 0;
  for (ContentDefinition& item : Alive(pools->pool)) {
    // What has no price is left out of both numbers, even if it is owned.
    if (item.unlockPrice <= 0) continue;
    ++all;
    his += std::find(owned.begin(), owned.end(), item.Id()) != owned.end();
  }
  // Also guards the last check: with two priced items and none owned, 0 >= 2 - 2 would hold.
  if (his == 0) return;
  Unlock("FIRST_BOUGHT");
  // Up to two may be missing; of 30 priced items, 28 are enough.
  if (his >= all - 2) Unlock("ALL_BOUGHT");
}

// ---- Its file ----------------------------------------------------------------------------------

void RunInventory::Awake() {
  SingletonBehaviour::Awake();
  Reload();
}

void RunInventory::Update() {
  if (changed_ && Time::unscaledTime > nextSave_) Save();
}

void RunInventory::OnApplicationQuit() {
  if (changed_ || BackgroundWorker::HasFailedWrites()) Save();  // there may be room by now
}

void RunInventory::Save() {
  changed_ = false;
  nextSave_ = Time::unscaledTime + kSaveInterval;
  // Goes to the slot that the record belongs to, which may no longer be the current one when
  // Reload saves.
  SaveFiles::WriteSlot(kFile, record, slot_);
}

void RunInventory::Reload(Delegate<void()> whenDone) {
  // Must come before slot_ changes, or the numbers of the old profile would end up in the file of
  // the new one.
  if (changed_) Save();
  slot_ = SaveFiles::CurrentSlot;
  whenDone_ = whenDone;
  const Delegate<void(const CollectionRecord*)> next = Bind<&RunInventory::OnLoaded>(this);
  SaveFiles::ReadSlotAsync<CollectionRecord>(kFile, next, slot_);
}

void RunInventory::OnLoaded(const CollectionRecord* stored) {
  record = stored ? *stored : CollectionRecord();
  // The file may hold another number of counters than this version has. Added ones start at 0,
  // surplus ones are cut off, and indexing by kind stays valid.
  record.activity.counters.resize(ActivityCounters().counters.size());
  Clamp(record);
  // KeepDeeds adds to both lists. Putting the stored news back keeps the added deeds as
  // discoveries without announcing them.
  const auto news = record.news;
  KeepDeeds();  // those that a newer version has added are none
  record.news = news;
  if (!stored) Save();
  // The member is emptied before the call, so a callback that calls Reload itself can leave a new
  // one there.
  if (const auto callback = std::exchange(whenDone_, {}); callback.IsAlive()) callback();
}

void RunInventory::Reset() {
  record = {};
  // With a change still pending, Update would soon write the file again that is deleted here.
  changed_ = false;
  SaveFiles::DeleteSlotFile(kFile, slot_);
  Log::Info("What the profile had met and done is forgotten");
}

}  // namespace halvorn
