#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

struct RunStatistics;

/// What the player has collected over all runs.
class RunInventory : public SingletonBehaviour<RunInventory> {
 public:
  /// Those of the run in progress; null while nobody keeps it.
  static RunStatistics* CurrentStatistics();

  /// Forgets what is stored of the profile in use.
  void Reset() { ResetRecord(); }

 protected:
  virtual void ResetRecord();

  TYPE(RunInventory, SingletonBehaviour<RunInventory>)
};

}  // namespace halvorn
