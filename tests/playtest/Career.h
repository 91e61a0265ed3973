#pragma once

#include <string>
#include <vector>

#include "engine/base/Random.h"
#include "engine/base/Tracked.h"
#include "tests/playtest/Tally.h"

namespace halvorn {

/// What run after run brings to one player: how far he comes, who ends it, what is new then.
class Career : public Tracked {
 public:
  explicit Career(int seed) : player_(seed), dice_(seed) {}

  void Look();  ///< after each frame

  int runs = 0;  ///< that are over
  Tally tally;   ///< a column for each

 private:
  /// The last that hurt him.
  struct Blow {
    std::string who = "nobody";
    float distance = 0;   ///< metres
    bool wasSeen = true;  ///< whoever did it stood before his eyes
  };

  void BeginRun();
  void EndRun();
  void WatchCoins();
  void WatchMachines();
  void OnHurt(DamageInfo damage);
  std::vector<std::string> FindNews();

  int player_;
  RandomStream dice_;
  bool isOver_ = true;
  int seed_ = 0;
  float begin_ = 0;  ///< unscaled time
  bool isInLevel_ = false;
  float levelTime_ = 0;  ///< seconds in the level that he played last
  float freshness_ = 1;  ///< his health when it began, 0 to 1
  int coins_ = 0, earned_ = 0, spent_ = 0;
  float wellUntil_ = 0;             ///< unscaled time at which he had half of his health left
  std::vector<std::string> met_;    ///< great machines
  std::vector<std::string> known_;  ///< all that was his when the run began
  Ref<PlayerEventHub> hub_;
  Blow blow_;
};

}  // namespace halvorn
