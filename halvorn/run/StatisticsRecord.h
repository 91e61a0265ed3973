#pragma once

#include "engine/base/Delegate.h"
#include "halvorn/util/KeyedIntRecord.h"

namespace halvorn {

/// What a profile has counted over all its runs.
struct StatisticsRecord : KeyedIntRecord {
  /// Of the profile in use; calls back with null when there are none.
  static void Load(const Delegate<void(const StatisticsRecord*)>& callback);
  void Save() const;
};

}  // namespace halvorn
