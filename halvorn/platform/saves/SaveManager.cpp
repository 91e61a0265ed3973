/*
 * Loads a player's options, profile and statistics, holds them while the game runs and queues them
 * for storage. Loading is a chain of callbacks from ReloadOptions over OnOptionsLoaded and
 * OnProfileLoaded to OnStatisticsLoaded, and reloads_ stays filled until it ends. The profile is
 * stored through StoreProfile, which puts a run that was set aside in place of the one being
 * played. On quitting, the profile is written again if it differs from stored_ or a write has
 * failed.
 */
#include "halvorn/platform/saves/SaveManager.h"

#include <algorithm>
#include <ctime>
#include <limits>

#include "engine/scene/Describe.h"
#include "engine/services/SteamClient.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/store/PlatformSettings.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ItemPoolManager.h"

namespace halvorn {

DESCRIBE(SaveManager, CALLS(LogProfile))

constexpr const char* kProfile = "profile";
constexpr int kUsualDifficulty = 1;

const GameOptions& SaveManager::Options() {
  static const GameOptions defaults;
  const auto manager = Instance();
  return manager ? manager->options : defaults;
}

RunRecord* SaveManager::CurrentRun() {
  const auto manager = Instance();
  return manager ? &manager->profile.currentRun : nullptr;
}

const DifficultyLevel* SaveManager::CurrentDifficulty() {
  const auto manager = Instance();
  if (!manager) return nullptr;
  const auto& levels = ContentRollSettings::Instance()->difficulties;
  if (levels.empty()) return nullptr;
  const int index = manager->profile.difficultyIndex, last = static_cast<int>(levels.size()) - 1;
  // An index that isn't there falls back to 1, or to 0 when there is only one level.
  const bool isThere = index >= 0 && index <= last;
  return &levels[isThere ? index : std::min(kUsualDifficulty, last)];
}

bool SaveManager::KnowsIntroduction() {
  const auto manager = Instance();
  return manager && (manager->profile.introductionDone || manager->profile.continueRequested);
}

static Ref<ContentCatalog> FindCharacter(const std::string& name) {
  for (const Ref<ContentCatalog>& character : ContentCatalog::GetAll())
    if (character->Name() == name) return character;
  return {};
}

Ref<ContentCatalog> SaveManager::FindRunDefinition() const {
  return FindCharacter(profile.currentRun.definitionId);
}

// A run that names an unknown character leads to the first one, not to lastCharacter. The catalog
// must not be empty, or front() has nothing to refer to.
Ref<ContentCatalog> SaveManager::FindLastCharacter() const {
  const std::string& inRun = profile.currentRun.definitionId;
  if (const auto last = FindCharacter(inRun.empty() ? profile.lastCharacter : inRun)) return last;
  return ContentCatalog::GetAll().front();
}

void SaveManager::Awake() {
  SingletonBehaviour::Awake();
  ReloadOptions();
}

void SaveManager::ReloadOptions(Delegate<void()> callback) {
  // Even an empty callback is queued, because OnStatisticsLoaded takes one out for each reload and
  // OnApplicationQuit stores nothing while one is left.
  reloads_.push_back(callback);
  GameOptions::Load(Bind<&SaveManager::OnOptionsLoaded>(this));
}

void SaveManager::OnOptionsLoaded(const GameOptions* stored) {
  if (stored) options = *stored;
  InterfaceScaleChanged.Raise();
  // Nothing of one profile may end up in another, even when that can't be read.
  slot_ = SaveFiles::CurrentSlot;
  profile = {};
  statistics = {};
  // The run aside belongs to the former profile and is dropped, but the wish for one stays until
  // the new run is loaded.
  if (aside_) aside_ = Aside{};
  const Delegate<void(const SaveData*)> next = Bind<&SaveManager::OnProfileLoaded>(this);
  SaveFiles::ReadSlotAsync<SaveData>(kProfile, next, slot_);
}

void SaveManager::OnProfileLoaded(const SaveData* stored) {
  if (stored) {
    profile = *stored;
    // Copied before the corrections below, so that they count as a change when the game quits.
    stored_ = profile;
    profile.currentRun.Clamp();
    if (profile.currentRun.floor > 1) profile.introductionDone = true;  // its record is damaged
    // aside_ has to be emptied first, as SetRunAside keeps a run that is there already.
    if (std::exchange(aside_, std::nullopt)) SetRunAside();             // it was asked for before
    Log::Info(Text("Profile ", slot_, ": ", profile.LastSavedText(), ", ", profile.PlayTimeText()));
  } else {
    WriteProfile();
  }
  StatisticsRecord::Load(slot_, Bind<&SaveManager::OnStatisticsLoaded>(this));
}

void SaveManager::OnStatisticsLoaded(const StatisticsRecord* stored) {
  if (stored) statistics = *stored;
  const Delegate<void()> callback = reloads_.front();
  // Taken out before the call: a callback that reloads once more would otherwise find itself at
  // the front again.
  reloads_.pop_front();
  if (callback.IsAlive()) callback();
}

void SaveManager::StartNewRun() {
  profile.currentRun = {};
  profile.currentRun.NewSeed();
  profile.runInProgress = false;
  WriteProfile();
}

void SaveManager::MarkRunInProgress() {
  profile.runInProgress = true;
  if (ItemPoolManager::Instance()) ItemPoolManager::BuildOwnedRecords();
  WriteProfile();
}

void SaveManager::ContinueRun() {
  Instance()->profile.continueRequested = true;
  Instance()->MarkRunInProgress();
}

void SaveManager::SetRunAside() {
  if (!aside_) aside_ = Aside{std::exchange(profile.currentRun, {}), profile.runInProgress};
  profile.runInProgress = false;
}

void SaveManager::TakeRunBack() {
  if (!aside_) return;
  profile.currentRun = std::move(aside_->run);
  profile.runInProgress = aside_->inProgress;
  aside_.reset();
}

void SaveManager::NewProfile() {
  ResetProfile();
  if (const auto inventory = RunInventory::Instance()) inventory->Reset();
}

void SaveManager::ResetProfile() {
  profile = {};
  WriteProfile();
}

void SaveManager::WriteProfile() {
  profile.savedAt = std::time(nullptr);
  StoreProfile();
}

SaveData SaveManager::WhatToStore() const {
  SaveData data = profile;
  if (!aside_) return data;
  data.currentRun = aside_->run;
  data.runInProgress = aside_->inProgress;
  return data;
}

void SaveManager::StoreProfile() {
  // This is what is queued, not yet what is on disk; the write may still fail, which
  // OnApplicationQuit asks about separately.
  stored_ = WhatToStore();
  SaveFiles::WriteSlot(kProfile, stored_, slot_);
}

void SaveManager::WriteStatistics() const { statistics.Save(slot_); }

void SaveManager::StoreAgain() {
  StoreProfile();
  WriteStatistics();
  if (const auto inventory = RunInventory::Instance()) inventory->Save();
}

void SaveManager::SetCurrency(int value) {
  profile.currency = value;
  CurrencyChanged.Raise();
  MarkRunInProgress();
}

void SaveManager::AddCurrency(int amount) {
  const int most = std::max(profile.currency, profile.currentRun.statistics.currencyGained);
  // Neither the coins nor the count of gains may overflow: with 2147483600 as the larger one, 100
  // more are cut to 47. A negative value counts as 0, or the subtraction itself would overflow.
  amount = std::min(amount, std::numeric_limits<int>::max() - std::max(most, 0));
  profile.currentRun.statistics.AddToCounter(amount);
  SetCurrency(profile.currency + amount);
}

void SaveManager::LogProfile() const { Log::Info(Text("Profile: ", FileStorage::ToJson(profile))); }

void SaveManager::Update() {
  if (PlatformSettings::SteamEnabled) SteamClient::RunCallbacks();
}

void SaveManager::OnApplicationQuit() {
  // While a reload is under way the profile may still be blank, and storing it would overwrite the
  // one on disk.
  if (reloads_.empty()) {
    if (ItemPoolManager::Instance()) ItemPoolManager::BuildOwnedRecords();
    if (!aside_) profile.LeaveLevel();
    options.Save();                                                // the settings may still be open
    const bool mayHaveRoom = BackgroundWorker::HasFailedWrites();  // by now
    // Compared as JSON text, and before WriteProfile sets a new savedAt, which would make the two
    // differ.
    const bool hasChanged = FileStorage::ToJson(WhatToStore()) != FileStorage::ToJson(stored_);
    if (mayHaveRoom || hasChanged) WriteProfile();
    if (mayHaveRoom) WriteStatistics();
  }
  if (PlatformSettings::SteamEnabled) SteamClient::Shutdown();
}

}  // namespace halvorn
