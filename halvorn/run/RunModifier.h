#pragma once

#include <string>
#include <vector>

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct ContentRoller;

/// An objective that levels may set.
class RunModifierDefinition : public Asset {
 public:
  float rewardMultiplier = 1;
  float weight = 1;      ///< how likely it is beside the others
  int minimumLevel = 0;  ///< the first depth at which it is set
  bool repeatable = false;
  bool completeAtLevelEnd = false;  ///< it is met unless something has failed it
  std::string titleText, descriptionText;
  std::vector<Ref<RunModifierDefinition>> excludedDefinitions;  ///< never beside these

  virtual float Weight() const { return weight; }
  virtual std::string Title() const;
  virtual std::string Description() const;
  virtual float Multiplier() const { return rewardMultiplier; }
  virtual bool IsAvailableFor(ContentRoller& /*choice*/) const { return true; }

  TYPE(RunModifierDefinition, Asset)
};

/// An objective of one level, with what it earns.
struct RunModifier {
  Ref<RunModifierDefinition> definition;
  std::string title, description;
  float reward = 0;
  bool rejected = false;  ///< it doesn't fit the level after all
  bool failed = false, completed = false;

  RunModifier(const ContentRoller& choice, Ref<RunModifierDefinition> definition);
  bool IsAchieved() const { return completed && !failed; }
  int EarnedReward() const { return IsAchieved() ? static_cast<int>(reward) : 0; }
};

}  // namespace halvorn
