#pragma once

#include <map>
#include <string>

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace halvorn {

class PlayerEventHub;
class StunnableBody;
struct DamageInfo;

/// What happens on each floor: how often one wins, what hurts, which weapons are used.
class Tally {
 public:
  void Add(int floor, const std::string& what, double amount = 1) { rows_[what][floor] += amount; }

  /// For another process: a line each, with a word before it.
  std::string Write(const std::string& word) const;
  void Read(const std::string& line);  ///< adds it; without the word

  /// For people: a column for each floor, and what a level holds on average.
  std::string Describe(const char* title) const;

  static constexpr const char* kLevels = "levels";  ///< they are counted in this row

 private:
  std::map<std::string, std::map<int, double>> rows_;
};

/// Keeps the tally of a run.
class Scorer : public Tracked {
 public:
  void Look();  ///< after each frame

  /// How the fight against a great machine went, and how he was when it began; empty without one.
  std::string DescribeDuel() const;

  Tally tally;
  bool tells = false;       ///< of each blow that he takes
  std::string purpose;      ///< what the player is after now; quiet seconds are counted by it
  Ref<StunnableBody> prey;  ///< whom he fights or walks to in this room; may be none

 private:
  struct Duel {
    std::string name;
    float begin = 0, end = 0;              ///< game time
    float before = 0, after = 0;           ///< his health, 0 to 1
    float left = 1;                        ///< of the machine's, 0 to 1
    std::size_t others = 0;                ///< machines that lived when it began
    std::map<std::string, double> hurt{};  ///< by whom, in points
  };

  struct Machine {
    std::string name;
    float health = 0;
    float hunted = 0;  ///< seconds until it is hurt for the first time
  };

  void Count(const std::string& what, double amount = 1) { tally.Add(floor_, what, amount); }
  void CountLevel(bool goesOn);
  void CountHealing();
  void CountCoins();
  void CountHits();
  void CountSecond();
  void WatchDuel();
  void NoteBlow();
  void OnHurt(DamageInfo damage);

  int floor_ = 0;
  bool goesOn_ = false;
  float health_ = 0;                    ///< the player's in the last frame
  int coins_ = 0;                       ///< the same
  float lastEvent_ = 0, lastBlow_ = 0;  ///< game time
  float longestWalk_ = 0;               ///< seconds without a blow
  float greatHealth_ = 0;               ///< of all that are awake, each 1 while it is unhurt
  float nextSecond_ = 0;
  bool wasAlarm_ = false;
  Ref<PlayerEventHub> hub_;
  std::map<Ref<StunnableBody>, Machine> machines_;
  Duel duel_;
};

}  // namespace halvorn
