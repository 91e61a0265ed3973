#pragma once

#include <string>
#include <vector>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

/// How hard the game is.
struct DifficultyLevel {
  std::string name;
  float damageFactor = 1;    ///< of the player's hits
  float rechargeFactor = 1;  ///< of weapons and gadgets
};

/// What runs are made of; `assets/settings/ContentRollSettings.asset`.
class ContentRollSettings : public SingletonAsset<ContentRollSettings> {
 public:
  std::vector<DifficultyLevel> difficulties;  ///< the easiest first

  TYPE(ContentRollSettings, SingletonAsset<ContentRollSettings>)
};

}  // namespace halvorn
