#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/Delegate.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/platform/saves/CollectionRecord.h"
#include "halvorn/run/FindKind.h"

namespace halvorn {

class DormancySwitch;
class WorldItem;
struct RunModifier;

/// What the player has met and done over all runs. Whoever sees something worth counting reports it
/// here, and the objectives of the level hear of it too.
class RunInventory : public SingletonBehaviour<RunInventory> {
 public:
  CollectionRecord record;

  /// Those of the run in progress; null while nobody keeps it.
  static RunStatistics* CurrentStatistics();

  /// Whether that is among the discoveries: a great machine that was beaten in any run, or a deed
  /// of DeedSettings. True for none.
  bool ContainsId(std::string_view id) const;
  /// "Runs", "Floor" for the deepest one, "Keys"; machines and things go by their names.
  int HowOften(std::string_view what) const;
  /// What it takes and how far it is: "Keys: 4 of 10, or Runs: 3 of 4".
  std::string DescribeId(std::string_view id) const;
  /// The discoveries that nobody has told the player of yet. Whoever asks tells him.
  std::vector<std::string> TakeNews();
  const std::vector<DiscoveryEntry>& GetDiscoveries() const { return record.discoveries; }
  const std::vector<DiscoveryEntry>& GetBrokenTally() const { return record.brokenTally; }
  const RunTally& GetRunTally() const { return record.runTally; }

  /// A machine or a part of a world item is gone for good.
  static void ReportBodyDestroyed(Ref<DormancySwitch> body);
  /// A great machine is beaten that goes by the name of this item.
  static void ReportDefeat(Ref<WorldItem> identity);
  static void CountTimerRestart();  ///< a level was cleared
  static void CountRunLost();
  static void CountRunLeft();  ///< for another one, when he had just won; that was counted
  void CountRunWon();
  void CountRoomEntered();
  void CountDeviceShown();
  void IncrementCounter(int type);  ///< of what he has found and used; a FindKind

  // What the store may honour.
  static void ReportEntryViewed(const Object& entry);  ///< a character was looked at
  static void CheckUnlockAchievements();               ///< something was bought
  static void ReportObjectives(const std::vector<RunModifier>& objectives);  ///< of a level won

  void Save();
  /// Reads the record of the profile that is now in use.
  void Reload(Delegate<void()> whenDone = {});
  void Reset();  ///< forgets everything

 protected:
  void Awake() override;
  void Update() override;
  void OnApplicationQuit() override;

 private:
  void RecordKill(Ref<DormancySwitch> body);
  void RecordBreak(Ref<WorldItem> item);
  void RecordDefeat(Ref<WorldItem> identity);
  void OnLoaded(const CollectionRecord* stored);
  void NoteChange();
  void KeepDeeds();

  int slot_ = 0;          ///< where the record came from and goes back to
  bool changed_ = false;  ///< since it was stored
  double nextSave_ = 0;   ///< real time, as frames count it
  Delegate<void()> whenDone_;

  TYPE(RunInventory, SingletonBehaviour<RunInventory>)
};

}  // namespace halvorn
