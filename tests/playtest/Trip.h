#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/Vector.h"
#include "tests/playtest/Onlooker.h"
#include "tests/playtest/Tally.h"

namespace halvorn {

/// What a trip is like.
struct TripPlan {
  int seed = 1;    ///< of the run and of who plays it
  int floor = 1;   ///< on which he begins
  int levels = 2;  ///< that he plays, won or lost
  int lives = 0;   ///< whole runs in their place, each with what the last ones have brought
  // Nothing else than these, as files below assets/; empty for what the run has.
  std::vector<std::string> machines, weapons, items, objectives;
  // Rooms of levels before his first one: that has others, if they fit.
  std::vector<std::string> seenRooms;
  std::string level;            ///< such as levels/kiln
  int levelSeed = 0;            ///< of his first level; 0 leaves it to the run
  std::string kit;              ///< such as characters/Bulwark
  int runs = 0, coins = 0;      ///< that he has behind him, and that he can spend
  int beaten = 0;               ///< how often he has beaten each great machine
  int difficulty = 1;           ///< of ContentRollSettings::difficulties
  std::string scene;            ///< in the place of a run: one fight, such as great/duel
  std::string pictures;         ///< folder for one every few seconds; draws nothing when empty
  float pictureInterval = 2.5;  ///< seconds of play
  Vector2Int pictureSize{960, 540};
  bool flashes = false;     ///< draws each frame, and counts how often it flashes; without pictures
  std::string sound;        ///< folder for what he hears; empty for none
  std::string data;         ///< folder that keeps his profile, below his seed; empty for none
  std::string language;     ///< empty for the first one
  bool controller = false;  ///< in his hands, instead of keyboard and mouse
  float rate = 60;          ///< frames a second
  bool stutters = false;    ///< now and then a frame takes as long as one may
  bool deathless = false;   ///< heals at once
  bool clumsy = false;      ///< sees late, aims aside, forgets
  bool tells = false;       ///< says on the way where he is and what he is after
  float longest = 1500;     ///< seconds of play for each level
};

struct TripReport {
  int won = 0, lost = 0;
  float clumsiness = 0;                 ///< degrees that he aims aside
  float seconds = 0;                    ///< of play
  std::string kit;                      ///< who he was
  int bought = 0, swapped = 0;          ///< things, and changes of hands
  std::vector<std::string> objectives;  ///< of the levels that he won: "Quiet met"
  std::string stuck;                    ///< why he couldn't go on; empty if he got through
  std::vector<std::string> faults;    ///< what machines may not do; warnings and errors in the log
  std::vector<Onlooker::Leap> leaps;  ///< what the eye or ear stumbles over
  /// Of all that moves and sounds, once a second: the same inputs give the same trace.
  std::vector<std::uint64_t> trace;
  Tally tally;                    ///< what happened
  Tally career;                   ///< the same, with a column for each
  std::vector<double> megabytes;  ///< in use each time he stands before the board
};

/// Lets a Wanderer play a new run in a game of its own.
TripReport Travel(const TripPlan& plan);

}  // namespace halvorn
