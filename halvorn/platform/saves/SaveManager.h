#pragma once

#include <deque>
#include <optional>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/platform/GameOptions.h"
#include "halvorn/platform/saves/SaveData.h"
#include "halvorn/platform/saves/StatisticsRecord.h"

namespace halvorn {

class ContentCatalog;
struct DifficultyLevel;

/// Owns what the player has reached and set, and stores it whenever it changes.
class SaveManager : public SingletonBehaviour<SaveManager> {
 public:
  SaveData profile;
  StatisticsRecord statistics;
  GameOptions options;

  static inline GameEvent CurrencyChanged;
  static inline GameEvent ProfileReloaded;  ///< the player has chosen another profile
  static inline GameEvent InterfaceScaleChanged;

  /// What the player has set; the defaults while nobody keeps it.
  static const GameOptions& Options();
  /// Null while nobody keeps it.
  static RunRecord* CurrentRun();
  /// The same for what makes no sense without; throws while nobody keeps it.
  static RunRecord& Run() { return Instance()->profile.currentRun; }
  /// Null while nobody keeps a profile.
  static const DifficultyLevel* CurrentDifficulty();
  /// Whether he knows the introduction: he has been through it, or asked to go on without.
  static bool KnowsIntroduction();
  bool HasRunInProgress() const { return profile.HasRunInProgress(); }
  /// The character of the run; none when there is none of that name.
  Ref<ContentCatalog> FindRunDefinition() const;
  /// Who he is in this run, or while he hasn't chosen, who he was in his last; else the first.
  Ref<ContentCatalog> FindLastCharacter() const;

  /// Reads options, profile and statistics again: those of SaveFiles::CurrentSlot from now on.
  void ReloadOptions(Delegate<void()> callback = {});

  void StartNewRun();
  void MarkRunInProgress();
  void SaveRun() { MarkRunInProgress(); }
  static void ContinueRun();

  // While a level is played by itself it has a run of its own, which is never stored.
  void SetRunAside();
  void TakeRunBack();
  bool IsRunAside() const { return aside_.has_value(); }

  void NewProfile();    ///< forgets everything, also what was collected
  void ResetProfile();  ///< keeps what was collected
  void WriteProfile();
  void Save() { WriteProfile(); }
  void WriteStatistics() const;
  /// Once more, whatever has happened to the files: nobody has played since, so its date stays.
  void StoreAgain();

  void SetCurrency(int value);  ///< stores it with all else; the run counts as begun
  void SpendCurrency(int amount) { SetCurrency(profile.currency - amount); }
  void AddCurrency(int amount);

  void LogProfile() const;

  // Further names for the same; the game uses those above.
  static bool ProfileFlag() { return KnowsIntroduction(); }

 protected:
  void Awake() override;
  void Update() override;
  void OnApplicationQuit() override;

 private:
  void OnOptionsLoaded(const GameOptions* stored);
  void OnProfileLoaded(const SaveData* stored);
  void OnStatisticsLoaded(const StatisticsRecord* stored);
  SaveData WhatToStore() const;
  void StoreProfile();

  struct Aside {
    RunRecord run;
    bool inProgress;
  };
  std::optional<Aside> aside_;
  int slot_ = 0;                          ///< where profile and statistics came from and go back to
  SaveData stored_;                       ///< what the profile's file holds
  std::deque<Delegate<void()>> reloads_;  ///< those under way, by whom they are awaited

  TYPE(SaveManager, SingletonBehaviour<SaveManager>)
};

}  // namespace halvorn
