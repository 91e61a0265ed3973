#pragma once

#include <map>
#include <string>

#include "engine/base/Random.h"
#include "engine/scene/Object.h"
#include "tests/playtest/Hands.h"
#include "tests/playtest/Practice.h"

namespace halvorn {

class ContentDefinition;

/// What somebody who plays by himself does with his coins and his pockets: he buys at the counter,
/// chooses who to be, and now and then takes something else in his hands.
class Shopper {
 public:
  explicit Shopper(int seed) : dice_(seed) {}

  /// He can afford something new, and hasn't been there since the last level.
  bool WantsToBuy() const;
  void LeaveLevel();
  /// Whether he wants to look through his things now; he does that once in a level.
  bool WantsToSwap();
  void RegretSwap() { hasSwapped_ = false, regrets_ = true; }  ///< he looks at his hands once more

  /// Acts on the page that is open; false if it is none of these.
  bool UsePage(Hands& hands);

  int bought = 0, swapped = 0;
  Practice practice;  ///< with his weapons: he takes those that serve him

 private:
  void ChooseKit(Hands& hands);
  void Buy(Hands& hands);
  void Swap(Hands& hands);
  void Take(Hands& hands);
  Ref<ContentDefinition> FindWish() const;

  RandomStream dice_;
  bool hasShopped_ = false, hasSwapped_ = false, regrets_ = false;
  int wishedKit_ = -1;
  std::map<std::string, int> reached_;  ///< the floor, when he was each kit last
  int coins_ = 0;
  float pageStart_ = 0;  ///< unscaled time
  Ref<Object> page_;
};

}  // namespace halvorn
