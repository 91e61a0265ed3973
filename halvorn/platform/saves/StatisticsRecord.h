#pragma once

#include "engine/base/Delegate.h"
#include "halvorn/util/KeyedIntRecord.h"

namespace halvorn {

/// What a profile has counted over all its runs.
struct StatisticsRecord : KeyedIntRecord {
  /// Those of a profile; calls back with null when there are none.
  static void Load(int slot, const Delegate<void(const StatisticsRecord*)>& callback);
  void Save(int slot) const;
};

}  // namespace halvorn
