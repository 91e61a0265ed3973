#pragma once

#include "engine/base/Delegate.h"
#include "halvorn/util/KeyedIntRecord.h"

namespace halvorn {

/// For counts by name over all runs of a profile. What the game itself counts is in
/// CollectionRecord.
struct StatisticsRecord : KeyedIntRecord {
  /// Those of a profile; calls back with null when there are none.
  static void Load(int slot, const Delegate<void(const StatisticsRecord*)>& callback);
  void Save(int slot) const;
};

}  // namespace halvorn
