#pragma once

#include <string>

#include "engine/base/Delegate.h"
#include "halvorn/util/KeyedIntRecord.h"

namespace halvorn {

/// What the player has set; the file `options.json`.
struct GameOptions : KeyedIntRecord {
  int saveSlot = 0;      ///< the profile in use
  std::string language;  ///< empty for the one that the game starts with

  /// Calls back with the options, or with null when there are none that can be read. A damaged file
  /// is set aside.
  static void Load(const Delegate<void(const GameOptions*)>& callback);
  void Save() const;
};

}  // namespace halvorn
