/*
 * Carries what one level on offer is made of: its seed, floor and definitions. BaseReward
 * multiplies the reward of the floor definition by the global cheat factor, so floorDefinition
 * must be set by then.
 */
#include "halvorn/run/ContentRoller.h"

#include "halvorn/platform/CheatCommands.h"
#include "halvorn/run/FloorDefinition.h"

namespace halvorn {

ContentRoller::ContentRoller(int seed, int floor, Ref<FloorDefinition> floorDefinition,
                             Ref<RewardDefinition> content)
    : seed(seed), floor(floor), floorDefinition(floorDefinition), content(content) {}

void ContentRoller::ReRollEntries() {}

float ContentRoller::BaseReward() const {
  return floorDefinition->baseReward * CheatCommands::rewardFactor;
}

std::string ContentRoller::ToString() const { return Text("Level on floor ", floor); }

}  // namespace halvorn
