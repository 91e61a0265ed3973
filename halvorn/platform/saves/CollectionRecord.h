#pragma once

#include <string>
#include <vector>

#include "halvorn/platform/saves/RunRecord.h"

namespace halvorn {

struct RunTally {
  int runsPlayed = 0, runsWon = 0;
};

struct ActivityCounters {
  int timerRestarts = 0;  ///< levels cleared
  int roomsEntered = 0;
  int devicesShown = 0;                      ///< ways that were barred and are open again
  std::vector<int> counters{0, 0, 0, 0, 0};  ///< by halvorn/run/FindKind.h
};

/// What a profile has met and done over all its runs. It has a file of its own.
struct CollectionRecord {
  RunTally runTally;
  ActivityCounters activity;
  std::vector<DiscoveryEntry> killTally;    ///< machines
  std::vector<DiscoveryEntry> brokenTally;  ///< world items
  std::vector<DiscoveryEntry> discoveries;  ///< great machines, and deeds of DeedSettings
  std::vector<std::string> news;            ///< of these, what nobody has told the player of yet
  int runsLost = 0;
  int runsLeft = 0;  ///< for another one, as soon as he had won
  int deepestFloor = 0;
};

}  // namespace halvorn
