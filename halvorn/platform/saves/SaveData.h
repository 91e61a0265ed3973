#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "halvorn/platform/saves/RunRecord.h"  // the run in progress is part of the profile

namespace engine {
class Object;
}

namespace halvorn {

/// A profile: what a player has reached over all runs, and the run in progress.
struct SaveData {
  std::int64_t savedAt = 0;  ///< seconds since 1970
  double playTime = 0;       ///< seconds; a float would stand still after some days
  int difficultyIndex = 1;   ///< of ContentRollSettings::difficulties
  int currency = 0;          ///< may be below 0
  std::vector<std::string> discoveredNames;
  std::vector<std::string> ownedNames;
  std::vector<std::string> seenEncounterNames;  ///< what he has met, or been told of
  std::string lastCharacter;                    ///< who he was in his last run
  bool continueRequested = false;
  bool runInProgress = false;
  bool purchaseMade = false;
  bool introductionDone = false;  ///< the player has found his way into a level
  RunRecord currentRun;

  bool HasRunInProgress() const { return runInProgress && !currentRun.runOver; }

  /// False when it was known already, as is the next one.
  bool MarkDiscovered(const Object& object);
  bool MarkSeen(std::string_view encounter);
  bool HasSeen(std::string_view encounter) const;

  /// The coins that he has found in his level lie there again when he comes back. False for none.
  bool LeaveLevel();

  std::string LastSavedText() const;
  std::string PlayTimeText() const;
};

}  // namespace halvorn
