#pragma once

#include <string_view>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class DormancySwitch;
struct RunStatistics;

/// What the player has collected over all runs.
class RunInventory : public SingletonBehaviour<RunInventory> {
 public:
  /// Those of the run in progress; null while nobody keeps it.
  static RunStatistics* CurrentStatistics();

  /// Whether the player has come upon it, in any run. True for none.
  bool ContainsId(std::string_view id) const;

  static void ReportBodyDestroyed(Ref<DormancySwitch> body);
  static void CountTimerRestart();
  static void CountRunLost();
  void CountRunWon();
  void CountRoomEntered();
  void CountDeviceShown();
  /// 0 keys, 1 pickups, 2 weapons, 3 gadgets to use, 4 gadgets that work by themselves.
  void IncrementCounter(int type);

  /// Forgets what is stored of the profile in use.
  void Reset() { ResetRecord(); }

 protected:
  virtual void ResetRecord();

  TYPE(RunInventory, SingletonBehaviour<RunInventory>)
};

}  // namespace halvorn
